/*
 * Turns a small table of production bill kinds into full list tabs. Each table entry holds what
 * differs, such as the date field, the subject filter, the totals and the detail page, and
 * productionTabs adds the request, the filters and the row layout they share. The state passed in
 * can preset the status to waiting bills, in which case the list also starts without dates.
 */
import { billKinds } from '@rules/bill/kinds'
import { yuan } from '@/common/utils/numbers'
import { hasCustomDates } from '@/features/report/dates'
import type { ReportRow } from '@/features/report/definition'
import type { Figure } from '@/features/report/figures'
import type { Filter } from '@/features/report/filter'
import {
  withFields,
  billStatus,
  execution,
  goods,
  hideReversed,
  hideVoided,
  period,
  remembered,
  sentAs,
  textFilter,
} from '@/features/report/commonFilters'
import { billTypes } from '@rules/bill/numbers'
import { billStatus as statuses } from '@rules/bill/types'
import { blank, listDates, pickedPartner, searchOf, staff, storehouse, undatedAtFirst, withTotals } from './filters'
import { billAmounts, firstFigure, rowAmounts, textOf, total, dateOf, type RowSummary } from './rows'
import { allRows, listsFolder, type DocumentTab } from './tab'
import { toAudit } from './waitingStates'

/** The lists of production plans, pickings, material returns and receipts of finished goods. */

interface ProductionKind {
  type: number
  /**
   * Also the tab's label; the title of a row comes from `summary` or `row`.
   */
  label: string
  /** The name of the date in the request. */
  date: string
  /**
   * The name of the detail page inside listsFolder.
   */
  detail: string
  /** The filter for the customer or the goods. */
  subject: Filter
  /** The title of the filter for the handler. */
  handlerTitle: string
  /**
   * Filters on progress, shown both in the bar and at the end of the panel's own filters.
   */
  progress: Filter[]
  /** The totals besides the number of bills. */
  totals: Figure[]
  /** Replaces parts of the usual row. */
  row?(record: ReportRow): Partial<RowSummary>
}

/**
 * Stays empty while the count is 0 or absent. Otherwise the first amount that is not 0 is shown:
 * totalCount 3, billAccount 0 and allPrice 250 give 250.
 */
const amount = total((sums) => (sums.totalCount ? yuan(firstFigure(sums, billAmounts)) : ''))
/**
 * The defaults for kinds filtered by goods. Entries spread this first, so a later key replaces it,
 * as the empty `totals` of the material returns does; that list then shows just the number of
 * bills.
 */
const ofGoods = { subject: goods('goodsId'), handlerTitle: '经手人', progress: [], totals: [amount] }

const kinds: ProductionKind[] = [
  {
    type: billTypes.plan,
    label: '生产计划',
    date: 'orderTime',
    detail: 'ProductionPlanOrderDetails',
    subject: pickedPartner('hmxCompanyId', '客户', 'selectCompany-scjl'),
    handlerTitle: '业务员',
    progress: [execution('performState')],
    totals: [amount],
    // Replaces the single status of the usual row with two, progress first.
    row: (record) => ({ states: [textOf(record, 'performState_dictText'), textOf(record, 'orderState_dictText')] }),
  },
  { ...ofGoods, type: billTypes.picking, label: '生产领料', date: 'outTime', detail: 'ProductionPickingOrderDetails' },
  {
    ...ofGoods,
    type: billTypes.materialReturn,
    label: '生产退料',
    date: 'inStorehouseDate',
    detail: 'ProductionReturnOrderDetails',
    totals: [],
  },
  {
    ...ofGoods,
    type: billTypes.finishedGoods,
    label: '成品入库',
    date: 'putTime',
    detail: 'FinishedProductWarehousingOrderDetails',
    row: () => ({ title: '成品入库单' }),
  },
]

/** The date filter. A time is sent only with custom dates (自定义). */
function dates(field: string): Filter {
  // For `putTime` these are putTime_begin and putTime_end. productionTabs builds the same two
  // names to blank the dates, so both places must change together.
  const [from, to] = [`${field}_begin`, `${field}_end`]
  const [plain, timed] = [period(from, to, { ...listDates, reloadButton: true }), period(from, to, { withTime: true })]
  // The look and the start value come from `plain`; just the conversion into request fields
  // switches with the choice.
  return { ...plain, fields: (choice) => (hasCustomDates(choice) ? timed : plain).fields(choice) }
}

/**
 * Asks for everything on one large first page, so that the options for warehouses and handlers
 * need no paging.
 */
const wholeList = { pageNo: '1', pageSize: 100_000 }
const storehouseFilter = withFields(storehouse('hmxStorehouseId', '仓库', wholeList), sentAs('hmxOutStorehouseId'))

/**
 * Choices hold their value as text, hence the conversion of the status number.
 */
const unaudited = { value: String(statuses.saved), text: toAudit }
const anyStatus = billStatus('orderState', undefined, toAudit)

/**
 * Kinds name their fields differently, so each value is taken from the first field that is filled.
 * sumPrice comes last and counts only if the other amounts are absent or 0.
 */
const summary = (record: ReportRow) => ({
  date: dateOf(record),
  title: textOf(record, 'hmxCompanyId_dictText', 'hmxOutStorehouseId_dictText', 'hmxStorehouseId_dictText') || '--',
  note: textOf(record, 'billNumber', 'orderNumber') || '--',
  states: [textOf(record, 'orderStatus_dictText', 'orderState_dictText')],
  amount: yuan(firstFigure(record, [...rowAmounts, 'sumPrice'])),
})

export function productionTabs(state: string | undefined, opening: boolean): DocumentTab[] {
  // One status filter serves both the bar and the panel. Outside the audit state `start` returns
  // undefined, so nothing is preset.
  const status = withFields(
    { ...anyStatus, start: () => (state === toAudit ? unaudited : undefined) },
    sentAs('orderStatus'),
  )
  return kinds.map(({ type, label, date, detail, subject, handlerTitle, progress, totals, row }) => {
    // These keys go out empty even for kinds that have no such filter; performState, for example,
    // has a filter only for plans.
    const fixed = { orderType: String(type), ...blank('hmxCompanyId goodsId performState') }
    const source = withTotals(`${billKinds[type].path}/queryPageList`, fixed, totals)
    const filters = [
      subject,
      storehouseFilter,
      staff('sysUserId', handlerTitle, wholeList),
      textFilter('orderNumber'),
      status,
      ...progress,
    ]
    return {
      label,
      kinds: [billKinds[type]],
      pageSize: allRows,
      masked: true,
      ...source,
      ...(state === toAudit && undatedAtFirst(source, `${date}_begin ${date}_end`)),
      search: searchOf('请输入单据编号\\关键字', 'orderNumberParam'),
      bar: [dates(date), status, ...progress],
      panelTitle: '高级筛选',
      panel: [
        dates(date),
        ...filters.map(remembered),
        hideVoided('hideInvalidFlag', opening),
        hideReversed('hideRedRushFlag', opening),
      ],
      // The parts from `row` are spread last and win. Kinds without `row` spread undefined, which
      // adds nothing.
      summary: (record) => ({ ...summary(record), ...row?.(record) }),
      target: ({ id }) => [`${listsFolder}/${detail}`, { id }],
    }
  })
}
