/*
 * Describes each type of order, sales bill and purchase bill as a `TradeKind` and turns such a
 * description into a list tab. `sale`, `purchase` and `order` fill in what their types have in
 * common, and the arrays `sales` and `purchases` add the differences. `tradeTab` takes the
 * request, filters, row texts and target from the kind alone, so a caller can change a list by
 * passing a copy of the kind with other fields.
 */
import { closingStates, closingTexts, voidedClosingState } from '@rules/bill/amounts'
import { billKinds } from '@rules/bill/kinds'
import { yuan } from '@/common/utils/numbers'
import { billSearch, type ReportRow } from '@/features/report/definition'
import type { ChooseFilter, Query } from '@/features/report/filter'
import {
  billStatus,
  execution,
  hideReversed,
  hideVoided,
  oneOf,
  remembered,
  withSentValue,
  textFilter,
  period,
} from '@/features/report/commonFilters'
import { partnersNamed } from '@/features/report/sources'
import { billTypes } from '@rules/bill/numbers'
import { blank, listDates, sentOnceSet, pickedPartner, searchOf, staff, storehouse, withTotals } from './filters'
import { amountTotal, firstFilled, rowAmounts, textOf, valueOf, dateOf, type RowSummary } from './rows'
import { allRows, recordPage, type DocumentTab, type Sharing } from './tab'
import { toDeliver, toSettle } from './waitingStates'

/** The lists of orders, purchase bills and sales bills. */

export interface TradeKind {
  /**
   * Must be a key of `billKinds`, which supplies the path of the request and the entry in `kinds`.
   */
  type: number
  label: string
  /** The page that shows the head of a bill. */
  detail: string
  /**
   * The label of the partner filter. It also tells customers from suppliers, while the parameter
   * is `hmxCompanyId` for both.
   */
  partner: string
  /** The parameters for the date and the warehouse in the request. */
  dateKey: string
  storehouseKey: string
  status: ChooseFilter
  /** The filter for the execution or payment status. */
  progress?: ChooseFilter
  /** What an audited bill waits for: delivery or payment. */
  awaits: string
  /** The fields with the texts of both statuses. */
  states: string[]
  /** The parameters that select the type, because several types share a path. */
  typeParams: Query
  shares?: Sharing
}

const collectionFilter = oneOf('collectionState', '收款状态', [
  ['1', '已收款'],
  ['0', '未收款'],
])
const { settled, open, partly } = closingStates
/**
 * The options keep the order settled, open, partly, followed by any further states. The purchase
 * filter passes `voidedClosingState` and so has four options; the one for sales returns has three.
 */
const closingFilter = (label: string, ...more: string[]) =>
  oneOf(
    'closingStatus',
    label,
    [settled, open, partly, ...more].map((state) => [state, closingTexts[state]]),
  )

/**
 * Without `progress` the row leaves out the closing status too. An exchange therefore shows only
 * the order status, while a delivery shows both.
 */
const sale = (type: number, label: string, detail: string, progress?: ChooseFilter): TradeKind => ({
  type,
  label,
  detail,
  partner: '客户',
  dateKey: 'outTime',
  storehouseKey: 'hmxOutStorehouseId',
  status: sentOnceSet(billStatus('orderStatus')),
  progress: progress && sentOnceSet(progress),
  awaits: toSettle,
  states: [...(progress ? ['closingStatus_dictText'] : []), 'orderStatus_dictText'],
  typeParams: { orderType: type },
})

const purchase = (type: number, label: string, detail: string): TradeKind => ({
  type,
  label,
  detail,
  partner: '供应商',
  dateKey: 'putTime',
  storehouseKey: 'hmxStorehouseId',
  status: sentOnceSet(billStatus('buyOrderStatus')),
  progress: sentOnceSet(closingFilter('结算状态', voidedClosingState)),
  awaits: toSettle,
  states: ['closingStatus_dictText', 'buyOrderStatus_dictText'],
  typeParams: { buyType: type },
})

/**
 * The names of the two status parameters also give the names of their text fields: `performState`
 * is read from `performState_dictText`. The partner is missing from the result because sales and
 * purchase orders share this function, so the caller has to add it.
 */
const order = (
  type: number,
  label: string,
  detail: string,
  status: string,
  progress: string,
): Omit<TradeKind, 'partner'> => ({
  type,
  label,
  detail,
  dateKey: 'orderTime',
  storehouseKey: 'hmxStorehouseId',
  status: sentOnceSet(billStatus(status)),
  progress: sentOnceSet(execution(progress)),
  awaits: toDeliver,
  states: [`${progress}_dictText`, `${status}_dictText`],
  typeParams: {},
})

/**
 * The order of the entries is the order of the tabs that are made from them. Only deliveries have
 * `shares`, so only they can be chosen and shared together.
 */
export const sales: TradeKind[] = [
  { ...order(billTypes.salesOrder, '销售订单', 'SalesOrderDetails', 'orderState', 'performState'), partner: '客户' },
  {
    ...sale(billTypes.delivery, '销售出库', 'SalesDeliveryOrderDetails', collectionFilter),
    shares: { type: billTypes.delivery },
  },
  sale(billTypes.salesReturn, '销售退货', 'SalesReturnOrderDetails', closingFilter('退款状态')),
  sale(billTypes.salesExchange, '销售换货', 'SalesReplacementOrderDetails'),
]

export const purchases: TradeKind[] = [
  {
    ...order(billTypes.purchaseOrder, '采购订单', 'PurchaseOrderDetails', 'purchaseOrderStatus', 'status'),
    partner: '供应商',
  },
  purchase(billTypes.receipt, '采购入库', 'PurchaseReceiptDocDetails'),
  purchase(billTypes.purchaseReturn, '采购退货', 'PurchaseReturnOrderDetails'),
  purchase(billTypes.purchaseExchange, '采购换货', 'PurchaseReplacementOrderDetails'),
]

/** The marks before the status of a row, by the code that the server sends in `recordType`. */
const recordTypeMarks: Record<string, string> = { 2: '签', 7: '分' }

/**
 * A code without a mark gives an empty text, as does a row without a code: 2 gives '签', 5 gives
 * ''. The mark always takes the first place in `states`, before the texts of the kind.
 */
export const tradeSummary = ({ states }: TradeKind, record: ReportRow): RowSummary => ({
  date: dateOf(record),
  title: textOf(record, 'companyId_dictText', 'hmxCompanyId_dictText', 'billType_dictText'),
  note: textOf(record, 'billNumber', 'orderNumber'),
  states: [
    recordTypeMarks[String(valueOf(record, 'recordType.code'))] ?? '',
    ...states.map((field) => textOf(record, field)),
  ],
  amount: yuan(firstFilled(record, rowAmounts)),
})

/** The filter for the bill number, which also finds a part of it. */
const numberFilter = sentOnceSet(withSentValue({ ...textFilter('orderNumber'), direct: false }, (part) => `*${part}*`))

/**
 * `action` is the last part of the request path, after the path of the bill type.
 */
export function tradeTab(kind: TradeKind, action = 'queryPageList'): DocumentTab {
  const { type, label, detail, partner, dateKey, storehouseKey, status, progress, shares } = kind
  const dates = period(`${dateKey}_begin`, `${dateKey}_end`, listDates)
  const partnerFilter = pickedPartner('hmxCompanyId', partner)
  // Sales exchanges have no `progress`, so they get one status filter instead of two.
  const statusFilters = progress ? [status, progress] : [status]
  // `typeParams` must come after the blank keys. For sales bills `orderType` is among those keys,
  // and the type would be lost in the reverse order. Purchase bills add `buyType`, and orders add
  // nothing.
  const fixed = { ...blank('orderType orderNumber hmxStorehouseId status purchaseOrderStatus'), ...kind.typeParams }
  return {
    label,
    kinds: [billKinds[type]],
    pageSize: allRows,
    ...withTotals(`${billKinds[type].path}/${action}`, fixed, [amountTotal]),
    search: {
      ...searchOf(billSearch, 'orderNumberParam'),
      onlyAfterTyping: true,
      // The typed text is also looked up among the partners, so a search can find bills by the
      // name of a customer or supplier and not just by number.
      extraParameters: (text) => ({ companyIdParam: partnersNamed(text) }),
    },
    bar: [dates, ...statusFilters],
    panel: [
      dates,
      ...[partnerFilter, sentOnceSet(storehouse(storehouseKey)), staff('sysUserId'), numberFilter].map(remembered),
      ...statusFilters,
      hideReversed('hideRedRushFlag'),
      hideVoided('hideInvalidFlag'),
    ],
    summary: (record) => tradeSummary(kind, record),
    // Opens the page named by `detail` in the folder of the lists, with the row and its id as
    // parameters.
    target: (record) => recordPage(detail, record),
    shares,
  }
}
