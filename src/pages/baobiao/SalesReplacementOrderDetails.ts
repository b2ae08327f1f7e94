import { billDetail } from '@/common/report/billDetail'
import { salesHead } from '@/common/report/heads'

export default billDetail({
  type: 8,
  table: '销售换货记录',
  columns: salesHead('应收金额 receivablePrice price'),
})
