/*
 * Builds the detail page for type 23, an increase in payables.
 */
import { billDetail } from '@/features/documents/billDetail'
import { debtChange } from '@/features/documents/heads'

export default billDetail({
  type: 23,
  table: '应收应付调整记录',
  columns: debtChange(),
})
