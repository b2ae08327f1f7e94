import { billKinds } from '@rules/bill/kinds'
import { yuan } from '@/common/utils/numbers'
import { billSearch, type ReportRow } from '@/features/report/definition'
import type { ChooseFilter, Filter, Query } from '@/features/report/filter'
import {
  billStatus,
  execution,
  handler,
  hideReversed,
  hideVoided,
  oneOf,
  remembered,
  typed,
  warehouse,
} from '@/features/report/filters'
import { partnersNamed } from '@/features/report/sources'
import { billTypes } from '@rules/bill/numbers'
import { blank, days, pickedPartner, searchOf, withTotals } from './filters'
import { amountTotal, firstFilled, rowAmounts, textOf, valueOf, writtenOn, type RowSummary } from './rows'
import { everything, recordPage, type DocumentTab } from './tab'

/** The lists of the bills with which goods are ordered, bought and sold. */

export interface TradeKind {
  type: number
  label: string
  /** The page that shows the head of such a bill. */
  detail: string
  /** What the request calls the date and the warehouse. */
  date: string
  storehouse: string
  status: ChooseFilter
  /** How far the bill is carried out, or paid. */
  progress?: ChooseFilter
  /** The fields in which a row tells both. */
  states: string[]
  /** What tells the kind from the others at its path. */
  asked: Query
}

const collection = oneOf('collectionState', '收款状态', [
  ['1', '已收款'],
  ['0', '未收款'],
])
const closing = (label: string, more: [string, string][] = []) =>
  oneOf('closingStatus', label, [['2', '已结销'], ['0', '未结销'], ['1', '部分结销'], ...more])

const sale = (type: number, label: string, detail: string, progress?: ChooseFilter): TradeKind => ({
  type,
  label,
  detail,
  date: 'outTime',
  storehouse: 'hmxOutStorehouseId',
  status: billStatus('orderStatus'),
  progress,
  states: [...(progress ? ['closingStatus_dictText'] : []), 'orderStatus_dictText'],
  asked: { orderType: type },
})

const purchase = (type: number, label: string, detail: string): TradeKind => ({
  type,
  label,
  detail,
  date: 'putTime',
  storehouse: 'hmxStorehouseId',
  status: billStatus('buyOrderStatus'),
  progress: closing('结算状态', [['3', '已作废']]),
  states: ['closingStatus_dictText', 'buyOrderStatus_dictText'],
  asked: { buyType: type },
})

const order = (type: number, label: string, detail: string, status: string, progress: string): TradeKind => ({
  type,
  label,
  detail,
  date: 'orderTime',
  storehouse: 'hmxStorehouseId',
  status: billStatus(status),
  progress: execution(progress),
  states: [`${progress}_dictText`, `${status}_dictText`],
  asked: {},
})

export const sales = [
  order(billTypes.salesOrder, '销售订单', 'SalesOrderDetails', 'orderState', 'performState'),
  sale(billTypes.delivery, '销售出库', 'SalesDeliveryOrderDetails', collection),
  sale(billTypes.salesReturn, '销售退货', 'SalesReturnOrderDetails', closing('退款状态')),
  sale(billTypes.salesExchange, '销售换货', 'SalesReplacementOrderDetails'),
]

export const purchases = [
  order(billTypes.purchaseOrder, '采购订单', 'PurchaseOrderDetails', 'purchaseOrderStatus', 'status'),
  purchase(billTypes.receipt, '采购入库', 'PurchaseReceiptDocDetails'),
  purchase(billTypes.purchaseReturn, '采购退货', 'PurchaseReturnOrderDetails'),
  purchase(billTypes.purchaseExchange, '采购换货', 'PurchaseReplacementOrderDetails'),
]

const marks: Record<string, string> = { 2: '签', 7: '分' }

export const tradeSummary = ({ states }: TradeKind, record: ReportRow): RowSummary => ({
  date: writtenOn(record),
  title: textOf(record, 'companyId_dictText', 'hmxCompanyId_dictText', 'billType_dictText'),
  note: textOf(record, 'billNumber', 'orderNumber'),
  states: [marks[String(valueOf(record, 'recordType.code'))] ?? '', ...states.map((field) => textOf(record, field))],
  amount: yuan(firstFilled(record, rowAmounts)),
})

/** A part of the number is enough; before the panel has asked, there is none to look for. */
const number: Filter = {
  ...typed('orderNumber'),
  direct: false,
  start: () => ({ value: '', text: '', assumed: true }),
  fields: (choice) => ({ orderNumber: choice?.assumed ? '' : `*${choice?.value ?? ''}*` }),
}

export function tradeTab(kind: TradeKind, action = 'queryPageList'): DocumentTab {
  const { type, label, detail, date, storehouse, status, progress, asked } = kind
  const { path, page, trade } = billKinds[type]
  const dates = days(`${date}_begin`, `${date}_end`)
  const party = pickedPartner('hmxCompanyId', trade === 'buys' ? '供应商' : '客户')
  const standing = progress ? [status, progress] : [status]
  const fixed = { ...blank('orderType hmxStorehouseId status purchaseOrderStatus'), ...asked }
  return {
    label,
    pageSize: everything,
    ...withTotals(`${path}/${action}`, fixed, [amountTotal]),
    search: { ...searchOf(billSearch, 'orderNumberParam'), also: (text) => ({ companyIdParam: partnersNamed(text) }) },
    bar: [dates, ...standing],
    panel: [
      dates,
      ...[party, warehouse(storehouse), handler('sysUserId'), number].map(remembered),
      ...standing,
      hideReversed('hideRedRushFlag'),
      hideVoided('hideInvalidFlag'),
    ],
    summary: (record) => tradeSummary(kind, record),
    target: (record) => recordPage(detail, record),
    editor: () => page,
    shares: type === billTypes.delivery ? type : undefined,
  }
}
