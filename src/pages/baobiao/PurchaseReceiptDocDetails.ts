/*
 * Builds the detail page for purchase receipts; `choosable` reads the bill's state from
 * `buyOrderStatus`.
 */
import { billDetail } from '@/features/documents/billDetail'
import { purchaseHead } from '@/features/documents/headColumns'
import { billTypes } from '@rules/bill/numbers'

export default billDetail({
  type: billTypes.receipt,
  table: '采购入库记录',
  columns: purchaseHead(''),
  choosable: { status: 'buyOrderStatus' },
})
