/*
 * Builds the detail page for purchase returns, passing `sortable` to the shared purchase columns.
 */
import { billDetail } from '@/features/documents/billDetail'
import { purchaseHead } from '@/features/documents/headColumns'
import { billTypes } from '@rules/bill/numbers'

export default billDetail({
  type: billTypes.purchaseReturn,
  table: '采购退货记录',
  columns: purchaseHead('sortable'),
})
