/*
 * Defines the lists of stock bills as tab objects: where the rows are read, which filters apply,
 * how a row is summarised and which page it opens. Transfers, losses, overflows and cost
 * adjustments are read line by line from a queryRecords path, so a row is one goods of a bill.
 * Other receipts and issues, serial adjustments and counts come as whole bills from a shared
 * search, and disassemblies from a request of their own. Most tabs are built once when the module
 * loads, from the filters and helpers declared above them.
 */
import { earlyEndMessage } from '@/features/report/dates'
import { billKinds } from '@rules/bill/kinds'
import { formatNumber, yuan } from '@/common/utils/numbers'
import { sumOf } from '@/features/print/figures'
import type { ReportRow, Source } from '@/features/report/definition'
import { figures } from '@/features/report/figures'
import type { Query } from '@/features/report/filter'
import { goods, goodsCategory, oneOf, withName } from '@/features/report/commonFilters'
import { billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import { blank, daysWithTime, categoryOptions, searchOf, staff, stockStatus, storehouse, withTotals } from './filters'
import { amountTotal, count, countTotal, plainYuan, textOf, valueOf, dateOf, type RowSummary } from './rows'
import { allRows, listsFolder, recordPage, type DocumentTab, type Target } from './tab'

/** The lists of stock bills, such as transfers, losses and disassemblies. */

const goodsSearch = '请输入商品名称\\商品编码\\关键字\\拼音码'
export const shortGoodsSearch = '请输入商品名称\\商品编码\\关键字搜索'

export const recordKeys = 'storehouseId billNumber billStatus accountId billType billTypeId sysUserId orderType'
export const stockKeys = 'billOrderType cStorehouseId rStorehouseId commitType'
/**
 * Every key starts empty. Callers spread their own values after these, so a set billTypeId
 * replaces the blank one, while the others still go out.
 */
const lineKeys = blank(`${recordKeys} ${stockKeys} goodsName goodsTypeId`)

/** The page that a row opens. The row is one goods of a bill, and the page lists this goods in bills of the type. */
const linesOfGoods = (type: number, billId: unknown, item: ReportRow): Target => [
  `${listsFolder}/productRelated`,
  { billId, billTypeText: billKinds[type].name, item },
]

/**
 * The part of a row that line lists share; the lists spread it first and add their note, amount
 * and facts.
 */
const lineSummary = (record: ReportRow): RowSummary => ({
  date: dateOf(record),
  title: textOf(record, 'goodsName', 'companyId_dictText', 'billType_dictText'),
  states: [textOf(record, 'billStatus_dictText')],
})

/**
 * The common part of the line lists. It has no request, so it must be combined with one, as the
 * callers do through withTotals.
 */
const lineTab = (type: number, label: string) => ({
  label,
  kinds: [billKinds[type]],
  pageSize: allRows,
  search: searchOf(goodsSearch, 'keywords'),
  // The bill id is read from hmxAllotOrderId for transfers, losses and overflows alike. Cost
  // adjustments have a target of their own, which reads hmxAdjustOrderId.
  target: (record: ReportRow) => linesOfGoods(type, record.hmxAllotOrderId, record),
})

const dates = daysWithTime()
/**
 * The keys start with c for the warehouse that goods leave and r for the one they enter; both are
 * also among the blank stockKeys.
 */
const [from, to] = [storehouse('cStorehouseId', '调出仓库'), storehouse('rStorehouseId', '调入仓库')]
const pricing = oneOf('commitType', '调拨类型', [
  ['1', '同价调拨'],
  ['2', '变价调拨'],
])
const transferTotals = figures(`
  调拨数量 sumNumber number
  调拨金额 sumPrice price`)

/**
 * A function rather than a constant because the caller decides whether billTypeId is the transfer
 * type or empty; `fixed` is spread last to override the blank key.
 */
export const transferRecords = (fixed: Query): DocumentTab => ({
  ...lineTab(billTypes.transfer, '调拨记录'),
  ...withTotals(`${billKinds[billTypes.transfer].path}/queryRecords`, { ...lineKeys, ...fixed }, transferTotals),
  bar: [dates, from, to, pricing],
  panel: [
    dates,
    { ...withName(goods('goodsId'), 'goodsName', ''), direct: true },
    { ...goodsCategory('goodsTypeId'), direct: true },
    staff('sysUserId'),
    to,
    from,
    pricing,
  ],
  // Returns the chosen bill, or a message if it may not be chosen. The status sits in the nested
  // record hmxAllotOrder; if that is absent, Number gives NaN, which equals no status, so the
  // message is returned.
  chooseForCallIn: (record) =>
    Number(valueOf(record, 'hmxAllotOrder.billOrderStatus')) === billStatus.audited
      ? { billId: record.hmxAllotOrderId, billName: billKinds[billTypes.transfer].name }
      : "状态为'已审核'的单据才可以选择！",
  summary: (record) => ({
    ...lineSummary(record),
    note: textOf(record, 'hmxAllotOrderDict.orderNumber'),
    amountTitle: '调拨金额',
    amount: plainYuan(record.sumPrice),
    facts: [
      ['规格', textOf(record, 'norms')],
      ['调拨数量', textOf(record, 'sumNumber')],
      ['调拨均价', plainYuan(record.sumCostPrice)],
      ['调拨差额', plainYuan(record.sumAllotAllprice)],
    ],
  }),
})

const goodsFilters = [categoryOptions, storehouse('storehouseId'), staff('sysUserId')]

/** The `billOrderType` of cost adjustments. For losses and overflows it is the bill type. */
export const costOrderType = 1

/** The requests and filters of a list of lines, for types of bills with one warehouse. */
export const storehouseLines = (type: number, billOrderType = type) => ({
  ...withTotals(`${billKinds[type].path}/queryRecords`, { ...lineKeys, billTypeId: type, billOrderType }, [
    amountTotal,
  ]),
  bar: [dates, ...goodsFilters],
})

/**
 * Losses and overflows differ in type and wording alone, so `word` forms the label and the titles:
 * 报损 gives 报损记录, 报损金额 and 报损数量.
 */
const differenceRecords = (type: number, word: string): DocumentTab => ({
  ...lineTab(type, `${word}记录`),
  ...storehouseLines(type),
  summary: (record) => ({
    ...lineSummary(record),
    note: textOf(record, 'goodsNumber'),
    amountTitle: `${word}金额`,
    amount: plainYuan(record.sumPrice),
    facts: [
      [`${word}数量`, textOf(record, 'sumNumber')],
      ['规格', textOf(record, 'norms')],
    ],
  }),
})

/**
 * These calls run while the module loads and read `dates` and `goodsFilters`, so they must stay
 * below those constants; above them they would throw a ReferenceError.
 */
export const lossRecords = differenceRecords(billTypes.loss, '报损')
export const overflowRecords = differenceRecords(billTypes.overflow, '报溢')

/** The date filter of lists in which 本年 covers the whole year, and 当前账期 the time since the opening. */
const widerDates = daysWithTime({
  wholeYear: true,
  since: 'opening',
  lateStartMessage: earlyEndMessage,
})

/**
 * The fixed parameters of the bill search, also used by the cost adjustment list. Numbers are
 * written as text, including the type, and unused criteria are sent empty.
 */
const billSearchKeys = (type: number): Query => ({
  ...blank('billNumber checkUserId companyId companyName createUserId goodsId goodsName orderRecordType remark'),
  ...blank('sysUserId billStatus'),
  billTypeId: String(type),
  printFlag: '0',
  replaceFlag: '0',
  showCancelFlag: '0',
  showRedFlag: '0',
})

/**
 * The common part of lists that read whole bills. The count comes from `total` in the reply, so no
 * path for totals is given. `satisfies` checks the object but keeps its exact type, so lists that
 * spread it are known to have `search` and `kinds`.
 */
const billSearch = (type: number) =>
  ({
    pageSize: 10_000,
    request: {
      method: 'POST',
      path: '/elasticsearchOrder/queryByOrder',
      fixed: billSearchKeys(type),
      pagesAsText: true,
    },
    totals: { figures: [count], read: ({ total }) => ({ totalCount: total }) },
    search: searchOf(goodsSearch, 'fuzzyQueryParam'),
    kinds: [billKinds[type]],
  }) satisfies Source & Partial<DocumentTab>

export const otherIn = { type: billTypes.otherIn, label: '其他入库', detail: 'detailsOfOtherInboundOrders' }
export const otherOut = { type: billTypes.otherOut, label: '其他出库', detail: 'detailsOfOtherOutboundOrders' }
type OtherKind = typeof otherIn

/**
 * Unlike the other whole bills, these rows are titled by partner, with the name of the kind if
 * there is none, and the number stands below.
 */
export const otherInOutRecords = ({ type, label, detail }: OtherKind): DocumentTab => ({
  label,
  ...billSearch(type),
  bar: [widerDates, storehouse('storehouseId'), stockStatus],
  // dateOf may include a time; ten characters keep the day alone.
  summary: (record) => ({
    date: dateOf(record).slice(0, 10),
    title: textOf(record, 'companyId_dictText') || billKinds[type].name,
    note: textOf(record, 'billNumber'),
    states: [textOf(record, 'billStatus_dictText')],
    facts: [['经手人', textOf(record, 'sysUserId_dictText')]],
  }),
  target: (record) => recordPage(detail, record),
})

/**
 * Serial adjustments and counts have no partner to show, so the bill number is the title. A tap
 * opens the page of the bill kind itself, with the id as its one parameter.
 */
const wholeBills = (type: number, label: string): DocumentTab => ({
  label,
  ...billSearch(type),
  bar: [widerDates, storehouse('storehouseId'), staff('sysUserId')],
  summary: (record) => ({
    date: dateOf(record).slice(0, 10),
    title: textOf(record, 'billNumber'),
    facts: [
      ['仓库', textOf(record, 'storehouseId_dictText')],
      ['经手人', textOf(record, 'sysUserId_dictText')],
    ],
  }),
  target: ({ id }) => [billKinds[type].page, { id }],
})

export const serialNumberRecords = wholeBills(billTypes.serialAdjustment, '序列调整')
export const countRecords = wholeBills(billTypes.count, '盘点记录')

/**
 * No extra figures are passed to withTotals, so the footer shows just the number of records.
 */
export const costAdjustRecords: DocumentTab = {
  label: '成本调整',
  kinds: [billKinds[billTypes.costAdjustment]],
  pageSize: allRows,
  ...withTotals(`${billKinds[billTypes.costAdjustment].path}/queryRecords`, billSearchKeys(billTypes.costAdjustment)),
  search: searchOf(shortGoodsSearch, 'keywords'),
  bar: [widerDates, ...goodsFilters],
  // The amount uses yuan with its default format, whereas the other line lists force the format of
  // plainYuan.
  summary: (record) => ({
    date: dateOf(record).slice(0, 10),
    title: textOf(record, 'goodsId_dictText', 'goodsName'),
    states: [textOf(record, 'billStatus_dictText')],
    amountTitle: '调价金额',
    amount: yuan(record.sumPrice),
    facts: [
      ['商品编码', textOf(record, 'goodsNumber')],
      ['调价数量', formatNumber(record.sumNumber)],
      ['规格', textOf(record, 'norms')],
    ],
  }),
  target: (record) => linesOfGoods(billTypes.costAdjustment, record.hmxAdjustOrderId, record),
}

/** The outgoing and incoming lines of a disassembly, with their totals. */
export function sidesOf(bill: ReportRow) {
  // A bill without this list is treated as having no lines, so both sides are empty arrays.
  const lines = (bill.hmxDisAssemblyOrderInfoList ?? []) as ReportRow[]
  // Number lets 2 and '2' both count as incoming. Any other value, even an absent one, makes the
  // line outgoing.
  const comesIn = ({ commitGoodsType }: ReportRow) => Number(commitGoodsType) === 2
  // Both sides use the same test, so each line lands on exactly one of them. Lines of type 1, '2'
  // and 2 with numbers 5, 3 and 4 put 5 on the outgoing side and 3 and 4 on the incoming side.
  const [outList, inList] = [lines.filter((line) => !comesIn(line)), lines.filter(comesIn)]
  const sum = (side: ReportRow[], field: string) => sumOf(side.map((line) => line[field]))
  return {
    outList,
    inList,
    outNumber: sum(outList, 'number'),
    outPrice: sum(outList, 'allPrice'),
    inNumber: sum(inList, 'number'),
    inPrice: sum(inList, 'allPrice'),
  }
}

/**
 * This request has no path for totals, so countTotal derives the count from the records it is
 * given. The search has two keys, keywords and orderNumberParam, so goods and bill numbers can
 * both be looked for.
 */
export const disassembleRecords: DocumentTab = {
  label: '拆装记录',
  kinds: [billKinds[billTypes.disassembly]],
  pageSize: allRows,
  request: { method: 'GET', path: `${billKinds[billTypes.disassembly].path}/queryRecordsApp` },
  totals: { figures: [count] },
  computeTotals: countTotal,
  search: { ...searchOf(goodsSearch, 'keywords', 'orderNumberParam'), onlyAfterTyping: true },
  bar: [widerDates, storehouse('cStorehouseId'), staff('sysUserId')],
  // The row has no total quantity of its own here, so sidesOf adds up the lines by direction; its
  // price sums are not needed for the summary.
  summary(record) {
    const { outNumber, inNumber } = sidesOf(record)
    return {
      date: dateOf(record).slice(0, 10),
      title: textOf(record, 'orderNumber'),
      facts: [
        ['出库数量', formatNumber(outNumber)],
        ['入库数量', formatNumber(inNumber)],
      ],
    }
  },
  target: ({ id }) => [`${listsFolder}/DisassembleDetail`, { id }],
}
