import { billDetail } from '@/features/documents/billDetail'
import { salesHead } from '@/features/documents/heads'

export default billDetail({
  type: 8,
  table: '销售换货记录',
  columns: salesHead('应收金额 receivablePrice price'),
})
