/*
 * Builds the detail page for type 24, a decrease in payables.
 */
import { billDetail } from '@/common/report/billDetail'
import { debtChange } from '@/common/report/heads'

export default billDetail({
  type: 24,
  table: '应收应付调整记录',
  columns: debtChange(),
})
