import { closingStates, closingTexts, voidedClosingState } from '@rules/bill/amounts'
import { billKinds } from '@rules/bill/kinds'
import { billGroups, billTypes } from '@rules/bill/numbers'
import { billStatus, execution, preAudited } from '@rules/bill/types'
import { browse } from '../bills/bill/actions'
import { families } from '../bills/families'
import type { Call, Routes } from '../core/api'
import { field, read } from '../core/input'
import type { FilterFields, ReportQuery } from './query'
import { accountsOf, usesAccount, wholeAdjustment } from './adjustments'
import { orBillsToCall } from './billsToCall'
import { orBillsToInvoice } from './billsToInvoice'
import { amountsToHide, billList, showsCosts, unsettled, withTotals } from './billList'
import { withoutCosts, type Basis, type ReportContext, type Row } from './report'
import type { DbRow, Sums } from './selection'
import { billHeads, bookedTotal } from './sources'
import { purchasePrices } from './trade'
import { amount, sumColumns } from './formats'

/** Lists of bills, one row for each, with their totals. */

const [uncollected, collected] = ['0', '1']

const settlementFields = {
  collectionState: field.oneOf('收款状态', [uncollected, collected], ''),
  closingStatus: field.oneOf('结算状态', Object.keys(closingTexts), ''),
  performState: field.text('执行状态'),
  status: field.text('执行状态'),
}

const isOrder = (kind: number) => billGroups.orders.includes(kind)

/** Filters by settlement, for which the pages of sales and of purchases send different fields. */
function bySettlement({ data }: Call): Basis['scope'] {
  const { collectionState, closingStatus } = read(settlementFields, data)
  const withState = (state: string) => ({ where: [`closing = '${state}' AND status = ${billStatus.audited}`] })
  if (collectionState === collected) return withState(closingStates.settled)
  if (closingStatus === voidedClosingState) return { filters: { status: [billStatus.voided] } }
  if (closingStatus) return withState(closingStatus)
  return { where: [collectionState === uncollected && unsettled] }
}

/**
 * Filters the list of a to-do page, which shows bills whose goods or money are outstanding. Only orders wait for goods.
 * Only other bills wait for money, until they are fully paid.
 */
function byOutstanding(call: Call, ofOrders: boolean): Basis['scope'] {
  const { collectionState, closingStatus, performState, status } = read(settlementFields, call.data)
  const forMoney = closingStatus === closingStates.open
  const forGoods = [performState, status].includes(String(execution.open))
  if (ofOrders ? forMoney : forGoods) return { filters: { status: [] } }
  if (forMoney && collectionState !== collected) return { where: [unsettled] }
  return ofOrders ? {} : bySettlement(call)
}

/** The statuses to list. A requested status is listed even if it would be hidden. */
function statusesShown({ status }: ReportQuery, showsReversed: boolean, showsVoided: boolean) {
  const hidden = [!showsReversed && billStatus.reversed, !showsVoided && billStatus.voided]
  return status ?? [...Object.values(billStatus), preAudited].filter((one) => !hidden.includes(one))
}

const switchesOfLists = { isShowRedFlag: field.flag('显示红冲单据'), isShowCancelFlag: field.flag('显示作废单据') }

/** Several pages use the same path. They are told apart by fields that only one of them sends. */
function listScope(list: string, call: Call, query: ReportQuery): Basis['scope'] {
  const ofOrders = query.kind!.some(isOrder)
  if (list === 'queryPageList' && 'createTime_begin' in call.data) return byOutstanding(call, ofOrders)
  if (!('isShowRedFlag' in call.data)) return ofOrders ? {} : bySettlement(call)
  const { isShowRedFlag, isShowCancelFlag } = read(switchesOfLists, call.data)
  return { filters: { status: statusesShown(query, isShowRedFlag, isShowCancelFlag) } }
}

/** To-do pages send the status fields of all kinds of bills to each list. Of these, a list may only read its own. */
const statusFields: Record<string, FilterFields> = {
  [billKinds[billTypes.purchaseOrder].path]: { statuses: ['purchaseOrderStatus'], execution: ['status'] },
  [billKinds[billTypes.receipt].path]: { statuses: ['buyOrderStatus'], execution: [] },
  [billKinds[billTypes.salesOrder].path]: { statuses: ['orderState'] },
  [billKinds[billTypes.delivery].path]: { statuses: ['orderStatus'], execution: [] },
}

/** The kinds whose total, once they are audited, is the booked value and not the sum of the entered prices. */
const shownAtBookedValue = [
  billTypes.loss,
  billTypes.overflow,
  billTypes.transfer,
  billTypes.costAdjustment,
  billTypes.disassembly,
  billTypes.picking,
  billTypes.materialReturn,
  billTypes.finishedGoods,
]
const sums = { due: `iif(kind IN (${shownAtBookedValue}), ${bookedTotal}, due)` }

function listedHead({ id, kind }: DbRow, { bill, figures }: ReportContext & { figures: Sums<'due'> }): Row {
  const due = amount(figures.due)
  return {
    ...bill(id).head,
    ...(shownAtBookedValue.includes(kind) && { billAccount: due, allPrice: due, orderAllPrice: due }),
  }
}

const totalDue = ({ due }: Sums<'due'>, { call, query }: ReportContext) =>
  withoutCosts(call, { billAccount: amount(due) }, query.kind!.some(showsCosts) ? purchasePrices : [])

/** The list of the kinds of bills with this path, unless their family has its own. */
function listRoutes(path: string, kinds: number[], list: string): Routes {
  if (`GET ${list}` in (families.find((family) => family.kinds.includes(kinds[0]))?.actions(kinds[0]) ?? {})) return {}
  const { rows, totals } = billList({
    source: billHeads,
    kinds,
    filterFields: statusFields[path],
    scope: { search: ['bill', 'partner'] },
    scopeOf: (call, query) => listScope(list, call, query),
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

/** The kinds of bills by their path. Some kinds share one. */
const paths = new Map<string, number[]>()
for (const { path, type } of Object.values(billKinds)) paths.set(path, [...(paths.get(path) ?? []), type])

const expenses = billList({
  source: billHeads,
  kinds: billGroups.fees,
  sums: sumColumns('paid'),
  row: ({ id }, { bill }) => ({ ...bill(id).head, bankId_dictText: accountsOf(id) }),
  totals: ({ paid }) => ({ payPrice: amount(paid) }),
})

const switchesOfSearch = { showRedFlag: field.flag('显示红冲单据'), showCancelFlag: field.flag('显示作废单据') }

/** Searches bills of all kinds, or of the kind in `billTypeId`. */
const billSearch = billList({
  source: billHeads,
  kinds: Object.keys(billKinds).map(Number),
  filterFields: { kinds: ['billTypeId'], statuses: ['billStatus'] },
  scope: { search: ['bill', 'partner', 'goods', 'handler'] },
  scopeOf({ data }, query) {
    const { showRedFlag, showCancelFlag } = read(switchesOfSearch, data)
    return {
      filters: { status: statusesShown(query, showRedFlag, showCancelFlag) },
      where: [Boolean(query.account) && usesAccount('id')],
    }
  },
  sums,
  row: (dbRow, context) => ({ ...listedHead(dbRow, context), ...wholeAdjustment(dbRow.kind, context.bill(dbRow.id)) }),
  costsOf: amountsToHide,
  totals: totalDue,
})

/** Rows and totals in one reply, because the page does not request the totals separately. */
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
