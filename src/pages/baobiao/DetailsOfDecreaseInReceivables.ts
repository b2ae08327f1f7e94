/*
 * Builds the detail page for lowered receivables, with the columns shared by debt changes.
 */
import { billDetail } from '@/features/documents/billDetail'
import { debtChange } from '@/features/documents/headColumns'
import { billTypes } from '@rules/bill/numbers'

export default billDetail({
  type: billTypes.receivableLowered,
  table: '应收应付调整记录',
  columns: debtChange(),
})
