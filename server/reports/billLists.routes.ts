import { closingStates, closingTexts, takenBack } from '@rules/bill/amounts'
import { billKinds } from '@rules/bill/kinds'
import { billGroups, billTypes } from '@rules/bill/numbers'
import { billStatus, execution } from '@rules/bill/types'
import { browse } from '../bills/actions'
import { families } from '../bills/familyRegistry'
import type { Call, Routes } from '../core/api'
import { field, read } from '../core/input'
import type { ReportQuery, Names } from './query'
import { accountsOf, usesAccount, wholeAdjustment } from './adjustments'
import { orBillsToCall } from './billsToCall'
import { orBillsToInvoice } from './billsToInvoice'
import { amountsToHide, billList, showsCosts, unsettled, withTotals } from './documents'
import { withoutCosts, type Basis, type Context, type Row } from './report'
import type { Found, Sums } from './selection'
import { billHeads, bookedTotal } from './sources'
import { purchasePrices } from './trade'
import { amount, sumColumns } from './formats'

/** Lists of bills, one row for each, with their totals. */

const [uncollected, collected] = ['0', '1']

const standing = {
  collectionState: field.oneOf('收款状态', [uncollected, collected], ''),
  closingStatus: field.oneOf('结算状态', Object.keys(closingTexts), ''),
  performState: field.text('执行状态'),
  status: field.text('执行状态'),
}

const isOrder = (kind: number) => billGroups.orders.includes(kind)

/** Filters by settlement, for which the pages of sales and of purchases send different fields. */
function bySettlement({ data }: Call): Basis['scope'] {
  const { collectionState, closingStatus } = read(standing, data)
  const standsAt = (state: string) => ({ where: [`closing = '${state}' AND status = ${billStatus.audited}`] })
  if (collectionState === collected) return standsAt(closingStates.settled)
  if (closingStatus === takenBack) return { asks: { status: [billStatus.voided] } }
  if (closingStatus) return standsAt(closingStatus)
  return { where: [collectionState === uncollected && unsettled] }
}

/** Filters a to-do list. Only orders wait for goods. Only other bills wait for money, until they are fully paid. */
function byWaiting(call: Call, ofOrders: boolean): Basis['scope'] {
  const { collectionState, closingStatus, performState, status } = read(standing, call.data)
  const forMoney = closingStatus === closingStates.open
  const forGoods = [performState, status].includes(String(execution.open))
  if (ofOrders ? forMoney : forGoods) return { asks: { status: [] } }
  if (forMoney && collectionState !== collected) return { where: [unsettled] }
  return ofOrders ? {} : bySettlement(call)
}

/** The statuses to list. A requested status is listed even if it would be hidden. */
function statusesShown({ status }: ReportQuery, reversed: boolean, voided: boolean) {
  const hidden = [!reversed && billStatus.reversed, !voided && billStatus.voided]
  return status ?? Object.values(billStatus).filter((one) => !hidden.includes(one))
}

const shownInList = { isShowRedFlag: field.flag('显示红冲单据'), isShowCancelFlag: field.flag('显示作废单据') }

/** Several pages use the same path. They are told apart by fields that only one of them sends. */
function listScope(list: string, call: Call, asked: ReportQuery): Basis['scope'] {
  const ofOrders = asked.kind!.some(isOrder)
  if (list === 'queryPageList' && 'createTime_begin' in call.data) return byWaiting(call, ofOrders)
  if (!('isShowRedFlag' in call.data)) return ofOrders ? {} : bySettlement(call)
  const { isShowRedFlag, isShowCancelFlag } = read(shownInList, call.data)
  return { asks: { status: statusesShown(asked, isShowRedFlag, isShowCancelFlag) } }
}

/** To-do pages send the status fields of all kinds of bills to each list, so a list reads only its own. */
const ownNames: Record<string, Names> = {
  [billKinds[billTypes.purchaseOrder].path]: { statuses: ['purchaseOrderStatus'], execution: ['status'] },
  [billKinds[billTypes.receipt].path]: { statuses: ['buyOrderStatus'], execution: [] },
  [billKinds[billTypes.salesOrder].path]: { statuses: ['orderState'] },
  [billKinds[billTypes.delivery].path]: { statuses: ['orderStatus'], execution: [] },
}

/** The kinds whose total, once they are audited, is the booked value and not the sum of the entered prices. */
const atBookedValue = [
  billTypes.loss,
  billTypes.overflow,
  billTypes.transfer,
  billTypes.costAdjustment,
  billTypes.picking,
  billTypes.materialReturn,
]
const sums = { due: `iif(kind IN (${atBookedValue}), ${bookedTotal}, due)` }

function listedHead({ id, kind }: Found, { bill, own }: Context & { own: Sums<'due'> }): Row {
  const due = amount(own.due)
  return {
    ...bill(id).head,
    ...(atBookedValue.includes(kind) && { billAccount: due, allPrice: due, orderAllPrice: due }),
  }
}

const totalDue = ({ due }: Sums<'due'>, { call, asked }: Context) =>
  withoutCosts(call, { billAccount: amount(due) }, asked.kind!.some(showsCosts) ? purchasePrices : [])

function listRoutes(path: string, kinds: number[], list: string): Routes {
  if (`GET ${list}` in (families.find((family) => family.kinds.includes(kinds[0]))?.actions(kinds[0]) ?? {})) return {}
  const { rows, totals } = billList({
    over: billHeads,
    kinds,
    names: ownNames[path],
    scope: { search: ['bill', 'partner'] },
    scopeOf: (call, asked) => listScope(list, call, asked),
    sums,
    row: listedHead,
    totals: totalDue,
    costsOf: amountsToHide,
  })
  // The editors use the same path to step to the previous or next bill.
  const listOrStep = {
    ...rows,
    answer: (call: Call) => (call.data.orderFlag ? browse(call, kinds) : rows.answer(call)),
  }
  return withTotals(`${path}/${list}`, { rows: orBillsToCall(kinds, orBillsToInvoice(kinds, listOrStep)), totals })
}

const paths = new Map<string, number[]>()
for (const { path, type } of Object.values(billKinds)) paths.set(path, [...(paths.get(path) ?? []), type])

const expenses = billList({
  over: billHeads,
  kinds: billGroups.fees,
  sums: sumColumns('paid'),
  row: ({ id }, { bill }) => ({ ...bill(id).head, bankId_dictText: accountsOf(id) }),
  totals: ({ paid }) => ({ payPrice: amount(paid) }),
})

const shown = { showRedFlag: field.flag('显示红冲单据'), showCancelFlag: field.flag('显示作废单据') }

/** Searches bills of all kinds, or of the kind in `billTypeId`. */
const billSearch = billList({
  over: billHeads,
  kinds: Object.keys(billKinds).map(Number),
  names: { kinds: ['billTypeId'], statuses: ['billStatus'] },
  scope: { search: ['bill', 'partner', 'goods', 'handler'] },
  scopeOf({ data }, asked) {
    const { showRedFlag, showCancelFlag } = read(shown, data)
    return {
      asks: { status: statusesShown(asked, showRedFlag, showCancelFlag) },
      where: [Boolean(asked.account) && usesAccount('id')],
    }
  },
  sums,
  row: (found, context) => ({ ...listedHead(found, context), ...wholeAdjustment(found.kind, context.bill(found.id)) }),
  costsOf: amountsToHide,
  totals: totalDue,
})

/** Rows and totals in one reply, because the page does not ask for the totals separately. */
const billQuery = {
  ...billSearch.rows,
  answer: (call: Call) => ({ ...(billSearch.rows.answer(call) as Row), ...(billSearch.totals.answer(call) as Row) }),
}

export default Object.assign(
  {
    ...withTotals(`${billKinds[billTypes.expense].path}/orderManageList`, expenses),
    'GET /hmxStorehouseGoods/hmxStorehouseGoods/billQuery': billQuery,
    'POST /elasticsearchOrder/queryByOrder': billSearch.rows,
  },
  ...[...paths].flatMap(([path, kinds]) => ['queryPageList', 'list'].map((list) => listRoutes(path, kinds, list))),
) as Routes
