import { billDetail } from '@/features/documents/billDetail'
import { fundChange } from '@/features/documents/heads'

export default billDetail({
  type: 20,
  table: '资金调整记录',
  columns: fundChange(),
})
