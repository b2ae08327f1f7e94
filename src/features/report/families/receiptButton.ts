/*
 * Builds an action that opens the creation page with the row as its `item`, or a dialog if the
 * status does not allow it.
 */
import type { Action } from '@/components/ActionBar.vue'
import { mayGenerate } from '@/features/bill/open'
import { showDialog } from '@/platform/dialogs'
import { billTypes } from '@rules/bill/numbers'
import { reportFolder, type ReportRow } from '../definition'
import type { RecordPage } from '../detail'

/** The button that generates a receipt from an open purchase order. */
export const receiptButton = (item: ReportRow, page: RecordPage): Action => ({
  text: '生成采购单',
  disabled: !mayGenerate(billTypes.purchaseOrder, billTypes.receipt),
  // The status is compared by its display text, so a row without one gets the dialog too.
  run: () =>
    item.status_dictText === '未完成'
      ? page.open(`${reportFolder}/PurchaseOrderExecution/PurchaseOrderCreate`, { item })
      : showDialog({ content: '请先选择执行状态为\n未完成的订单！', confirmText: '确认', cancelText: '取消' }),
})
