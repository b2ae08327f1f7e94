import { billDetail } from '@/common/report/billDetail'
import { fundChange } from '@/common/report/heads'

export default billDetail({
  type: 20,
  table: '资金调整记录',
  columns: fundChange(),
})
