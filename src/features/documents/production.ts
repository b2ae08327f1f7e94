import { billKinds } from '@rules/bill/kinds'
import { yuan } from '@/common/utils/numbers'
import { hasOwnDates } from '@/features/report/dates'
import type { ReportRow } from '@/features/report/definition'
import type { Filter } from '@/features/report/filter'
import {
  also,
  execution,
  goods,
  handler,
  hideReversed,
  hideVoided,
  oneOf,
  period,
  remembered,
  sentAs,
  typed,
  warehouse,
} from '@/features/report/filters'
import { handlers, warehouses } from '@/features/report/sources'
import { billTypes } from '@rules/bill/numbers'
import { blank, days, pickedPartner, searchOf, withTotals } from './filters'
import { billAmounts, firstFigure, rowAmounts, textOf, total, writtenOn } from './rows'
import { everything, listsFolder, type DocumentTab } from './tab'
import { toAudit } from './todo'

/** The lists of plans, of materials that are picked and returned, and of finished goods. */

interface ProductionKind {
  type: number
  label: string
  /** What the request calls the date. */
  date: string
  detail: string
}

/** Only the user's own dates travel with their time. */
function dates(field: string): Filter {
  const [from, to] = [`${field}_begin`, `${field}_end`]
  const [plain, timed] = [days(from, to), period(from, to, { withTime: true })]
  return { ...plain, fields: (choice) => (hasOwnDates(choice) ? timed : plain).fields(choice) }
}

const wholeList = { pageNo: '1', pageSize: 100_000 }
const storehouse = also(
  { ...warehouse('hmxStorehouseId'), options: () => warehouses(wholeList) },
  sentAs('hmxOutStorehouseId'),
)
const staff = (title: string): Filter => ({ ...handler('sysUserId', title), options: () => handlers(wholeList) })

const unaudited = { value: '0', text: toAudit }
const anyStatus = oneOf('orderState', '单据状态', [
  ['5', '已审核'],
  [unaudited.value, unaudited.text],
  ['10', '已作废'],
  ['20', '已红冲'],
])

const amount = total((sums) => (sums.totalCount ? yuan(firstFigure(sums, billAmounts)) : ''))

const summary = (record: ReportRow) => ({
  date: writtenOn(record),
  title: textOf(record, 'hmxCompanyId_dictText', 'hmxOutStorehouseId_dictText', 'hmxStorehouseId_dictText') || '--',
  note: textOf(record, 'billNumber', 'orderNumber') || '--',
  states: [textOf(record, 'orderStatus_dictText', 'orderState_dictText')],
  amount: yuan(firstFigure(record, [...rowAmounts, 'sumPrice'])),
})

export function productionTabs(state: string | undefined, opening: boolean): DocumentTab[] {
  const status = also({ ...anyStatus, start: () => (state === toAudit ? unaudited : undefined) }, sentAs('orderStatus'))

  function tab({ type, label, date, detail }: ProductionKind, party: Filter, person: string, ...more: Filter[]) {
    const { path, page } = billKinds[type]
    const fixed = { orderType: String(type), ...blank('hmxCompanyId goodsId performState') }
    const when = dates(date)
    return {
      label,
      pageSize: everything,
      ...withTotals(`${path}/queryPageList`, fixed, type === billTypes.materialReturn ? [] : [amount]),
      search: searchOf('请输入单据编号\\关键字', 'orderNumberParam'),
      bar: [when, status, ...more],
      panelTitle: '高级筛选',
      panel: [
        when,
        ...[party, storehouse, staff(person), typed('orderNumber'), status, ...more].map(remembered),
        hideVoided('hideInvalidFlag', opening),
        hideReversed('hideRedRushFlag', opening),
      ],
      summary,
      target: ({ id }) => [`${listsFolder}/${detail}`, { id }],
      editor: () => page,
    } satisfies DocumentTab
  }

  const ofGoods = (kind: ProductionKind) => tab(kind, goods('goodsId'), '经手人')
  const plans = tab(
    { type: billTypes.plan, label: '生产计划', date: 'orderTime', detail: 'ProductionPlanOrderDetails' },
    pickedPartner('hmxCompanyId', '客户', 'selectCompany-scjl'),
    '业务员',
    execution('performState'),
  )
  return [
    {
      ...plans,
      summary: (record) => ({
        ...summary(record),
        states: [textOf(record, 'performState_dictText'), textOf(record, 'orderState_dictText')],
      }),
    },
    ofGoods({ type: billTypes.picking, label: '生产领料', date: 'outTime', detail: 'ProductionPickingOrderDetails' }),
    ofGoods({
      type: billTypes.materialReturn,
      label: '生产退料',
      date: 'inStorehouseDate',
      detail: 'ProductionReturnOrderDetails',
    }),
    {
      ...ofGoods({
        type: billTypes.finishedGoods,
        label: '成品入库',
        date: 'putTime',
        detail: 'FinishedProductWarehousingOrderDetails',
      }),
      summary: (record) => ({ ...summary(record), title: '成品入库单' }),
    },
  ]
}
