import { closingStates } from '@rules/bill/amounts'
import { billKinds } from '@rules/bill/kinds'
import { accAddMoreParam } from '@/common/utils/numbers'
import type { ReportRow, Source } from '@/features/report/definition'
import { presetChoice, thisMonth } from '@/features/report/dates'
import type { Choice, ChooseFilter, Query } from '@/features/report/filter'
import { withFields, withSentValue } from '@/features/report/commonFilters'
import { billGroups, billTypes } from '@rules/bill/numbers'
import { billStatus, execution } from '@rules/bill/types'
import { balanceItem, debtChanges, fundChanges, fundItem } from './adjustments'
import {
  withPresetOption,
  blank,
  daysWithTime,
  searchOf,
  stockStatus,
  storehouse,
  undated,
  undatedAtFirst,
} from './filters'
import { amountTotal, count, firstFigure, plainYuan, rowAmounts, textOf, dateOf, type RowSummary } from './rows'
import {
  costOrderType,
  countRecords,
  otherIn,
  otherOut,
  otherInOutRecords,
  recordKeys,
  shortGoodsSearch,
  stockKeys,
  storehouseLines,
  transferRecords,
} from './stock'
import { withTabPosition, type DocumentTab } from './tab'
import { purchases, sales, tradeTab, type TradeKind } from './trade'
import { toAudit, toDeliver, todoDomains, toSettle } from './waitingStates'

/** The lists of bills that wait for audit, delivery or payment. The home page opens them. */

const pageSize = 1_000_000
const totals = [count, amountTotal]

const { saved, audited } = billStatus
/** The fields with the bill number, which are named differently in each list. */
const numberFields = [
  ['hmxAllotOrder.orderNumber'],
  ['profitLossOrder.orderNumber'],
  ['hmxAdjustOrder.orderNumber', 'billNumber', 'orderNumber'],
]

/**
 * The set drops repeated numbers, and `trim` removes the gap that an empty text leaves: '', '' and
 * 'A1' become ' A1' and then 'A1'. The text of the closing status is left out when `closingStatus`
 * is 0, empty or missing, because `Number` then gives 0 or NaN.
 */
const summaryOf = (record: ReportRow, titles: string[], states: string[] = []): RowSummary => ({
  date: dateOf(record),
  title: textOf(record, ...titles),
  note: [...new Set(numberFields.map((fields) => textOf(record, ...fields)))].join(' ').trim(),
  states: states
    .filter((field) => field !== 'closingStatus_dictText' || Number(record.closingStatus))
    .map((field) => textOf(record, field)),
  amount: plainYuan(firstFigure(record, rowAmounts)),
})

/** The fixed parameters of the lists of sales or purchases, by what the bills wait for. */
interface TradeSide {
  kinds: TradeKind[]
  /** `opening` applies when the page opens, and `visited` after the user has tapped a tab. */
  opening: Record<string, Query>
  visited: Record<string, Query>
  /** The parameters that a status chosen by the user replaces. */
  statusKeys: string[]
}

const unsettled = Number(closingStates.open)
/**
 * The same for the first list and for later ones, so both sets of `salesSide` use this object.
 */
const undelivered = { orderState: audited, performState: execution.open }
const salesSide: TradeSide = {
  kinds: sales,
  opening: {
    [toAudit]: { orderState: saved },
    [toDeliver]: undelivered,
    [toSettle]: { closingStatus: unsettled, buyOrderStatus: audited },
  },
  visited: {
    [toAudit]: { orderState: saved, orderStatus: saved },
    [toDeliver]: undelivered,
    [toSettle]: { closingStatus: unsettled, orderStatus: audited },
  },
  statusKeys: ['orderState', 'orderStatus', 'purchaseOrderStatus'],
}

/**
 * The entries that do not depend on `opening`. Only the parameters for audit differ, so
 * `purchaseSide` adds those to each set.
 */
const purchaseParams = {
  [toDeliver]: { purchaseOrderStatus: audited, status: execution.open },
  [toSettle]: { closingStatus: unsettled, buyOrderStatus: audited },
}
const purchaseSide: TradeSide = {
  kinds: purchases,
  opening: { ...purchaseParams, [toAudit]: { purchaseOrderStatus: saved } },
  visited: { ...purchaseParams, [toAudit]: { purchaseOrderStatus: saved, buyOrderStatus: saved } },
  statusKeys: ['purchaseOrderStatus'],
}

/** Presets the filters of a type to the bills that wait for `state`. */
function awaiting(kind: TradeKind, state: string, { statusKeys }: TradeSide): TradeKind {
  const { progress, awaits, shares } = kind
  // The key `[awaits]` comes first, and for orders it is the same as `[toDeliver]`. A sales bill
  // gets `audited` for payment or delivery and `saved` for audit. An order that is asked for
  // payment finds no entry, so its preset is undefined.
  const status = withPresetOption(kind.status, { [awaits]: audited, [toDeliver]: audited, [toAudit]: saved }[state])
  // Gives every status key the same value. For sales, a choice with the value '1' sends '1' as
  // `orderState`, `orderStatus` and `purchaseOrderStatus`; without a choice all three are empty.
  const statusParams = (choice?: Choice) => Object.fromEntries(statusKeys.map((key) => [key, choice?.value ?? '']))
  // `dateKey` must stay `createTime`, because `tradeToDos` and `initialChoices` name the same date
  // parameters. A status that the page preset adds no fields, so the fixed parameters of the
  // `TradeSide` remain in force. As soon as the user changes it, the fields replace them.
  return {
    ...kind,
    dateKey: 'createTime',
    status: withFields(status, (choice) => (choice?.setByPage ? {} : { status: '', ...statusParams(choice) })),
    progress: progress && withPresetOption(progress, state === awaits && 0),
    shares: shares && { ...shares, initialChoices: () => ({ createTime_begin: presetChoice(thisMonth) }) },
  }
}

const tradeToDos = (side: TradeSide, state: string, opening: boolean): DocumentTab[] =>
  side.kinds.map((kind) => {
    const tab = tradeTab(awaiting(kind, state, side))
    // The parameters of the state come last, because `tradeTab` already lists some of the same
    // names as blank, such as `purchaseOrderStatus` and `status`.
    const fixed = { ...tab.request.fixed, ...(opening ? side.opening : side.visited)[state] }
    const source = { request: { ...tab.request, fixed }, totals: tab.totals }
    return {
      ...tab,
      pageSize,
      ...undatedAtFirst(source, 'createTime_begin createTime_end'),
      search: { ...tab.search!, placeholder: '请输入单据编号\\往来单位名称\\关键字搜索' },
      summary: (record) =>
        summaryOf(record, ['companyId_dictText', 'hmxCompanyId_dictText', 'billType_dictText'], kind.states),
    }
  })

/**
 * `fixed` follows the blank keys, so a caller can fill any of them. The four flags come after it
 * and stay 0 whatever the caller passes.
 */
const billQuery = (fixed: Query): Source => ({
  request: {
    method: 'GET',
    path: '/hmxStorehouseGoods/hmxStorehouseGoods/billQuery',
    fixed: {
      ...blank(`${recordKeys} ${stockKeys}`),
      ...fixed,
      showRedFlag: 0,
      showCancelFlag: 0,
      replaceFlag: 0,
      printFlag: 0,
    },
  },
  totals: {
    // A total that the server sends is kept even if it is 0, because `??` only replaces null and
    // undefined. Otherwise the count is the number of rows read, and the amount is computed from
    // the first figure of each row.
    read: ({ total, billAccount, records }) => ({
      totalCount: total ?? records.length,
      billAccount: billAccount ?? accAddMoreParam(records.map((record) => firstFigure(record, rowAmounts))),
    }),
  },
})

/**
 * A list of unaudited stock or adjustment bills. It shows bills at first, and their lines after the user has set a
 * filter. With the filters in `billFilters` it still shows bills.
 */
function unaudited(tab: DocumentTab, waiting: Query, billFilters: string[] = []): DocumentTab {
  // `waiting` and `billStatus` come after the tab's own parameters, so the query for lines is
  // limited to unaudited bills as well.
  const fixed = { ...tab.request.fixed, ...waiting, billStatus: saved }
  const [bills, lines] = [
    billQuery({ ...waiting, billStatus: saved }),
    { request: { ...tab.request, fixed }, totals: tab.totals },
  ]
  return {
    ...tab,
    pageSize,
    panel: undefined,
    totals: { figures: totals },
    // `changed` is undefined until a filter is set. With `billFilters` of `sysUserId` and
    // `billTypeId`, a change of `startDate` alone gives the lines, but `startDate` with
    // `sysUserId` gives the bills, since one match is enough. Without `billFilters`, any change
    // gives the lines.
    sourceAfter(changed, filtered) {
      const source = !changed || changed.some((key) => billFilters.includes(key)) ? bills : lines
      // While `filtered` is false, the source passes through `undated` with the names of both date
      // parameters.
      return filtered ? source : undated(source, 'startDate finishDate')
    },
  }
}

const stockRows = {
  search: searchOf(shortGoodsSearch, 'keywords'),
  summary: (record: ReportRow) => summaryOf(record, ['goodsName', 'companyId_dictText', 'billType_dictText']),
}

/**
 * `lines` is spread first, so its own search, summary, label or target gives way to those set
 * here. An omitted `billOrderType` is sent as an empty text.
 */
function stockToDo(type: number, label: string, lines: Source & Partial<DocumentTab>, billOrderType?: number) {
  const tab: DocumentTab = {
    ...lines,
    ...stockRows,
    label,
    pageSize,
    kinds: [billKinds[type]],
    target: (item) => [billKinds[type].page, { billId: item.id, item }],
  }
  return unaudited(tab, { billTypeId: type, billOrderType: billOrderType ?? '' })
}

/**
 * `bills` replaces the request and totals of `records`. Both sources of `unaudited` therefore use
 * the same path and fixed parameters, and the rows remain whole bills after a filter is set.
 */
function wholeBillsToDo(type: number, records: DocumentTab): DocumentTab {
  const bills = billQuery({ billTypeId: type })
  // Without a choice the filter still sends `saved`, so clearing it does not list bills of other
  // states.
  const status = { ...stockStatus, fields: (choice?: Choice) => ({ billStatus: choice?.value ?? saved }) }
  const tab = { ...records, ...bills, ...stockRows }
  return unaudited({ ...tab, bar: [daysWithTime(), storehouse('storehouseId'), status] }, { billTypeId: type })
}

const adjustmentRows = (tab: DocumentTab): DocumentTab => ({
  ...tab,
  summary: (record) => summaryOf(record, ['billType_dictText', 'companyId_dictText'], ['billStatus_dictText']),
})

/** Until the user chooses a type, the list has all of them, because the to-do page counts them all. */
const itemFilter = (item: ChooseFilter, types: number[]) => withSentValue(item, (type) => Number(type) || types.join())

/** Leaves the first list empty if the page was opened for delivery or payment: these bills only wait for audit. */
const onlyToAudit = ([first, ...others]: DocumentTab[], empty: boolean): DocumentTab[] => [
  {
    ...first,
    // Relies on `sourceAfter` being set, which `unaudited` does for every tab passed here. Once a
    // filter has changed, the list loads even if it was empty at first.
    sourceAfter: (changed, filtered) => (changed || !empty ? first.sourceAfter!(changed, filtered) : undefined),
  },
  ...others,
]

/**
 * The order decides the `currentIndex` that a row passes to its page: transfers have 0 and counts
 * have 6.
 */
const stockToDos = () => [
  stockToDo(billTypes.transfer, '调拨记录', transferRecords({})),
  stockToDo(billTypes.loss, '报损记录', storehouseLines(billTypes.loss), billTypes.loss),
  stockToDo(billTypes.overflow, '报溢记录', storehouseLines(billTypes.overflow), billTypes.overflow),
  stockToDo(
    billTypes.costAdjustment,
    '成本调整',
    storehouseLines(billTypes.costAdjustment, costOrderType),
    costOrderType,
  ),
  ...[otherIn, otherOut].map((kind) => wholeBillsToDo(kind.type, otherInOutRecords(kind))),
  wholeBillsToDo(billTypes.count, countRecords),
]

function adjustmentToDos() {
  const funds = fundChanges(itemFilter(fundItem('billTypeId'), billGroups.funds), {})
  const debts = debtChanges(itemFilter(balanceItem('billTypeId'), billGroups.debts), {})
  // A choice of person, partner or type keeps the list on bills. Other filters switch it to the
  // lines of `fundChanges` or `debtChanges`.
  return [unaudited(funds, {}, ['sysUserId', 'billTypeId']), unaudited(debts, {}, ['companyId', 'billTypeId'])].map(
    adjustmentRows,
  )
}

export function todoTabs(domain: number, state: string, opening: boolean): DocumentTab[] {
  const empty = opening && state !== toAudit
  const tabs = {
    [todoDomains.sales]: () => tradeToDos(salesSide, state, opening),
    [todoDomains.purchases]: () => tradeToDos(purchaseSide, state, opening),
    [todoDomains.stock]: () => onlyToAudit(stockToDos(), empty),
    [todoDomains.adjustments]: () => onlyToAudit(adjustmentToDos(), empty),
  }
  return withTabPosition(domain, tabs[domain]())
}
