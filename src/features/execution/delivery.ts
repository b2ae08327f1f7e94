import type { Action } from '@/components/ActionBar.vue'
import type { ReportRow } from '@/features/report/definition'
import type { RecordPage } from '@/features/report/detail'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'

interface Delivering {
  /** The name of the page that asks, by which the editor tells a whole order from one of its lines. */
  billPage: string
  billSaleOrderInfoId: unknown
  /** The order's status in words. */
  status: unknown
}

/** Leads from a sales order to the delivery of what is open of it; nothing unless it is audited and still open. */
export function deliveryButton(
  order: ReportRow,
  page: RecordPage,
  { status, ...from }: Delivering,
): Action | undefined {
  if (order.performState_dictText !== '未完成' || status !== '已审核') return
  const params = {
    billId: order.id,
    notDeliverAmount: order.notDeliverAmount,
    ...from,
    billName: billKinds[billTypes.salesOrder].name,
    triggerFrom: 'SalesOrders',
  }
  return { text: '生成销售单', run: () => page.open(billKinds[billTypes.delivery].page, params) }
}
