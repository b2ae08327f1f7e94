/*
 * Builds the detail page for purchase exchanges, passing `sortable` to the shared purchase
 * columns.
 */
import { billDetail } from '@/features/documents/billDetail'
import { purchaseHead } from '@/features/documents/headColumns'
import { billTypes } from '@rules/bill/numbers'

export default billDetail({
  type: billTypes.purchaseExchange,
  table: '采购换货记录',
  columns: purchaseHead('sortable'),
})
