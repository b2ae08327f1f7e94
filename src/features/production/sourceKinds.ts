import { costIfSeen } from '@/common/utils/numbers'
import { text, type Wire } from '@/features/bill/wire'
import { billKinds, type BillKind } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { executionTexts } from '@rules/bill/status'
import { billStatus, execution } from '@rules/bill/types'

/** The kinds of bills among which a bill of production chooses what it calls in. */

export interface SourceKind {
  kind: BillKind
  /** By which the picker may be asked for it. */
  key: string
  /** The fields of its lines, its status and whom or where it is for, and the word for its goods. */
  lines: string
  status: string
  party: string
  goods: string
  /** The states of execution by which it can be narrowed. */
  executions?: Record<number, string>
  /** One of its prices as the user may see it. */
  priced(figure: unknown): unknown
  /** Why these cannot be called in. */
  refusal?(chosen: Wire[]): string | false
}

/** An order or a plan is carried out while it is in force and open. */
const ordered = {
  status: 'orderState',
  party: 'hmxCompanyId_dictText',
  goods: '商品',
  executions: executionTexts,
  priced: (figure) => figure,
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

export const plans: SourceKind = {
  ...ordered,
  kind: billKinds[billTypes.plan],
  key: 'productionPlanPage',
  lines: 'hmxProductionPlanInfoList',
}

export const pickings: SourceKind = {
  kind: billKinds[billTypes.picking],
  key: 'hmxClaimMaterialOrderPage',
  lines: 'hmxClaimMaterialOrderInfoList',
  status: 'orderStatus',
  party: 'hmxOutStorehouseId_dictText',
  goods: '物料',
  priced: costIfSeen,
}
