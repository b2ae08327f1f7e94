import { billDetail } from '@/features/report/billDetail'
import { debtChange } from '@/features/report/heads'

export default billDetail({
  type: 23,
  table: '应收应付调整记录',
  columns: debtChange(),
})
