/*
 * Builds the detail page for lowered funds, with the columns shared by fund changes.
 */
import { billDetail } from '@/features/documents/billDetail'
import { fundChange } from '@/features/documents/headColumns'
import { billTypes } from '@rules/bill/numbers'

export default billDetail({
  type: billTypes.fundsLowered,
  table: '资金调整记录',
  columns: fundChange(),
})
