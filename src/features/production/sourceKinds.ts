import { visibleCost } from '@/common/utils/numbers'
import { figure, records, text, type Wire } from '@/features/bill/wire'
import { billKinds, type BillKind } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { executionTexts } from '@rules/bill/status'
import { billStatus, execution } from '@rules/bill/types'

/** The kinds of bills from which lines can be called into production bills (调单). */

export interface SourceKind {
  kind: BillKind
  /** The parameter with which the picker page is asked for this kind. */
  key: string
  /** The fields of the bill with its lines, its date, its status, and the name of its partner or warehouse. */
  lines: string
  date: string
  status: string
  party: string
  /** The word for the goods on the page: 商品 or 物料. */
  goods: string
  /** The options of the filter for the execution status. */
  executions?: Record<number, string>
  /** Returns a price, or hides it if the user may not see it. */
  visiblePrice(figure: unknown): unknown
  /** Returns a message if the chosen bills cannot be called in. */
  refusal?(chosen: Wire[]): string | false
}

/** The common part of orders and plans. They can be called in only if they are audited and not completed. */
const ordered = {
  date: 'orderTime',
  status: 'orderState',
  party: 'hmxCompanyId_dictText',
  goods: '商品',
  executions: executionTexts,
  visiblePrice: (figure) => figure,
  refusal(chosen) {
    if (chosen.some(({ performState }) => text(performState) !== String(execution.open)))
      return '只能选择执行状态为‘未完成’的单据'
    const isAudited = ({ orderState }: Wire) => Number(orderState ?? billStatus.audited) === billStatus.audited
    return !chosen.every(isAudited) && '只能选择已审核的单据'
  },
} satisfies Partial<SourceKind>

export const salesOrders: SourceKind = {
  ...ordered,
  kind: billKinds[billTypes.salesOrder],
  key: 'salesOrderPage',
  lines: 'hmxSaleOrderInfoList',
}

const planLines = 'hmxProductionPlanInfoList'

/** Whether receipts have completed the plan. One that was completed by hand does not open again without them. */
const isReceived = (plan: Wire) =>
  text(plan.performState) === String(execution.completed) &&
  records(plan[planLines]).every(({ unfinishCount }) => !figure(unfinishCount))

export const plans: SourceKind = {
  ...ordered,
  kind: billKinds[billTypes.plan],
  key: 'productionPlanPage',
  lines: planLines,
  refusal(chosen) {
    const refusal = ordered.refusal(chosen)
    return refusal && chosen.some(isReceived) ? `${refusal}。反审最后一张成品入库单，计划会重新打开` : refusal
  },
}

export const pickings: SourceKind = {
  kind: billKinds[billTypes.picking],
  key: 'hmxClaimMaterialOrderPage',
  lines: 'hmxClaimMaterialOrderInfoList',
  date: 'outTime',
  status: 'orderStatus',
  party: 'hmxOutStorehouseId_dictText',
  goods: '物料',
  visiblePrice: visibleCost,
}
