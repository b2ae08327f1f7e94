import { billKinds } from '@rules/bill/kinds'
import { accAddMoreParam } from '@/common/utils/numbers'
import type { ReportRow, Source } from '@/features/report/definition'
import type { ChooseFilter, Query } from '@/features/report/filter'
import { also, sending, warehouse } from '@/features/report/filters'
import { billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import { balanceItem, debtChanges, fundChanges, fundItem } from './adjustments'
import { assuming, blank, daysWithTime, searchOf, stockStatus } from './filters'
import { amountTotal, count, firstFigure, plainYuan, rowAmounts, textOf, writtenOn, type RowSummary } from './rows'
import { otherInOutRecords, recordKeys, shortGoodsSearch, stockKeys, storeLines, transferRecords } from './stock'
import { placed, type DocumentTab } from './tab'
import { purchases, sales, tradeTab, type TradeKind } from './trade'

/** The lists of the bills that wait to be audited, delivered, or collected and paid. */

export const toAudit = '待审核'
const pageSize = 1_000_000
const totals = [count, amountTotal]

const numbers = [['hmxAllotOrder.orderNumber'], ['profitLossOrder.orderNumber']]
const { saved, audited } = billStatus
const ownNumber = ['hmxAdjustOrder.orderNumber', 'billNumber', 'orderNumber']

const summaryOf = (record: ReportRow, titles: string[], states: string[] = []): RowSummary => ({
  date: writtenOn(record),
  title: textOf(record, ...titles),
  note: [...new Set([...numbers, ownNumber].map((fields) => textOf(record, ...fields)))].join(' ').trim(),
  states: states
    .filter((field) => field !== 'closingStatus_dictText' || Number(record.closingStatus))
    .map((field) => textOf(record, field)),
  amount: plainYuan(firstFigure(record, rowAmounts)),
})

/** Until the user narrows it, a list holds what waits, however old. */
const undated = ({ request, totals }: Source, forced: Query): Source => ({ request: { ...request, forced }, totals })

const salesStates = (opening: boolean, { type }: TradeKind): Record<string, Query> => ({
  [toAudit]: { orderState: saved, ...(opening && type === billTypes.salesOrder ? {} : { orderStatus: saved }) },
  待发货: { orderState: audited, performState: 0, ...(type === billTypes.salesOrder ? {} : { orderStatus: audited }) },
  待收付: {
    closingStatus: 0,
    orderStatus: audited,
    ...(opening ? { buyOrderStatus: audited } : {}),
    ...(type === billTypes.delivery ? { collectionState: 0 } : {}),
  },
})

const purchaseStates = (opening: boolean, { type }: TradeKind): Record<string, Query> => ({
  [toAudit]: {
    purchaseOrderStatus: saved,
    ...(opening && type === billTypes.purchaseOrder ? {} : { buyOrderStatus: saved }),
  },
  待发货: {
    purchaseOrderStatus: audited,
    status: 0,
    ...(type === billTypes.purchaseOrder ? {} : { buyOrderStatus: audited }),
  },
  待收付: { closingStatus: 0, buyOrderStatus: audited },
})

function tradeToDo(kind: TradeKind, waiting: Query = {}): DocumentTab {
  const assume = (filter: ChooseFilter) => assuming(filter, waiting[filter.key])
  /** The user's own status replaces the awaited one under each of its names. */
  const names = billKinds[kind.type].trade === 'sells' ? ['orderState', 'orderStatus'] : []
  const status = also(assume(kind.status), (choice) =>
    choice?.assumed
      ? {}
      : {
          status: '',
          ...Object.fromEntries([...names, 'purchaseOrderStatus'].map((key) => [key, choice?.value ?? ''])),
        },
  )
  const tab = tradeTab({ ...kind, date: 'createTime', status, progress: kind.progress && assume(kind.progress) })
  const source = { request: { ...tab.request, fixed: { ...tab.request.fixed, ...waiting } }, totals: tab.totals }
  return {
    ...tab,
    pageSize,
    sourceAfter: (changed) =>
      changed ? source : undated(source, { ...waiting, ...blank('createTime_begin createTime_end') }),
    search: { ...tab.search!, placeholder: '请输入单据编号\\往来单位名称\\关键字搜索' },
    summary: (record) =>
      summaryOf(record, ['companyId_dictText', 'hmxCompanyId_dictText', 'billType_dictText'], kind.states),
  }
}

const billQuery = (fixed: Query): Source => ({
  request: {
    method: 'GET',
    path: '/hmxStorehouseGoods/hmxStorehouseGoods/billQuery',
    fixed: {
      ...blank(`${recordKeys} ${stockKeys}`),
      ...fixed,
      ...{ showRedFlag: 0, showCancelFlag: 0, replaceFlag: 0, printFlag: 0 },
    },
  },
  totals: {
    read: ({ total, billAccount, records }) => ({
      totalCount: total ?? records.length,
      billAccount: billAccount ?? accAddMoreParam(records.map((record) => firstFigure(record, rowAmounts))),
    }),
  },
})

/**
 * Stock and adjustment bills are listed whole at first, and by their lines once the user narrows them;
 * only the filters that `wholeBy` names go on with whole bills.
 */
function unaudited(tab: DocumentTab, waiting: Query, wholeBy: string[] = []): DocumentTab {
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
    sourceAfter(changed) {
      if (!changed) return undated(bills, blank('startDate finishDate'))
      return changed.some((key) => wholeBy.includes(key)) ? bills : lines
    },
  }
}

const stockRows = {
  search: searchOf(shortGoodsSearch, 'keywords'),
  summary: (record: ReportRow) => summaryOf(record, ['goodsName', 'companyId_dictText', 'billType_dictText']),
}

function stockToDo(type: number, label: string, lines: Source & Partial<DocumentTab>, billOrderType?: number) {
  const { page } = billKinds[type]
  const tab: DocumentTab = {
    ...lines,
    ...stockRows,
    label,
    pageSize,
    target: (item) => [page, { billId: item.id, item }],
    editor: () => page,
  }
  return unaudited(tab, { billTypeId: type, billOrderType: billOrderType ?? '' })
}

function otherToDo(type: number): DocumentTab {
  const bills = billQuery({ billTypeId: type })
  const status = { ...stockStatus, fields: (choice?: { value: string }) => ({ billStatus: choice?.value ?? 0 }) }
  const tab = { ...otherInOutRecords(type), ...bills, ...stockRows }
  return unaudited({ ...tab, bar: [daysWithTime(), warehouse('storehouseId'), status] }, { billTypeId: type })
}

const adjustmentRows = (tab: DocumentTab): DocumentTab => ({
  ...tab,
  summary: (record) => summaryOf(record, ['billType_dictText', 'companyId_dictText'], ['billStatus_dictText']),
})

const itemFrom = (item: ChooseFilter, first: number) => sending(assuming(item, first), (type) => Number(type) || first)

/** Such bills wait for nothing but their audit. */
const onlyToAudit = ([first, ...others]: DocumentTab[], empty: boolean): DocumentTab[] => [
  { ...first, sourceAfter: (changed) => (changed || !empty ? first.sourceAfter!(changed) : undefined) },
  ...others,
]

export function todoTabs(domain: number, state: string, opening: boolean): DocumentTab[] {
  const empty = opening && state !== toAudit
  const tabs: Record<number, () => DocumentTab[]> = {
    11: () => sales.map((kind) => tradeToDo(kind, salesStates(opening, kind)[state])),
    12: () => purchases.map((kind) => tradeToDo(kind, purchaseStates(opening, kind)[state])),
    13: () =>
      onlyToAudit(
        [
          stockToDo(billTypes.transfer, '调拨记录', transferRecords({})),
          stockToDo(billTypes.loss, '报损记录', storeLines(billTypes.loss, 10), 10),
          stockToDo(billTypes.overflow, '报溢记录', storeLines(billTypes.overflow, 11), 11),
          stockToDo(billTypes.costAdjustment, '成本调整', storeLines(billTypes.costAdjustment, 1), 1),
          otherToDo(billTypes.otherIn),
          otherToDo(billTypes.otherOut),
        ],
        empty,
      ),
    15: () =>
      onlyToAudit(
        [
          unaudited(fundChanges(itemFrom(fundItem('billTypeId'), billTypes.fundsRaised), {}), {}, [
            'sysUserId',
            'billTypeId',
          ]),
          unaudited(
            debtChanges(itemFrom(balanceItem('billTypeId'), billTypes.receivableRaised), {}),
            { orderType: billTypes.receivableRaised },
            ['companyId', 'billTypeId'],
          ),
        ].map(adjustmentRows),
        empty,
      ),
  }
  return placed(domain, tabs[domain]())
}
