import type { Action } from '@/components/ActionBar.vue'
import { mayGenerate } from '@/features/bill/open'
import type { ReportRow } from '@/features/report/definition'
import type { RecordPage } from '@/features/report/detail'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'

interface DeliverySource {
  /** The name of the page with the button. By it, the editor knows whether to deliver the whole order or one line. */
  billPage: string
  billSaleOrderInfoId: unknown
  /** The display text of the order's status. */
  status: unknown
}

/**
 * The button that opens a new delivery of the open quantities of an order. Undefined if the order is not audited and
 * open.
 */
export function deliveryButton(
  order: ReportRow,
  page: RecordPage,
  { status, ...from }: DeliverySource,
): Action | undefined {
  if (order.performState_dictText !== '未完成' || status !== '已审核') return
  const params = {
    billId: order.id,
    notDeliverAmount: order.notDeliverAmount,
    ...from,
    billName: billKinds[billTypes.salesOrder].name,
    triggerFrom: 'SalesOrders',
  }
  return {
    text: '生成销售单',
    disabled: !mayGenerate(billTypes.salesOrder, billTypes.delivery),
    run: () => page.open(billKinds[billTypes.delivery].page, params),
  }
}
