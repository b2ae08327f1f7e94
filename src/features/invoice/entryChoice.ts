import { figure, withoutFields, records, type Wire } from '@/features/bill/wire'
import { sumOfLines } from '@rules/bill/amounts'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { hiddenFigure } from '@rules/exact'
import { invoiceWay } from '@rules/bill/invoice'

/** Makes the entries of an invoice from the bills and lines that the user has ticked. */

/** A bill or a line in the list, with its state: ticked (`check`) and unfolded (`open`). */
export type Marked = Wire & { id?: string; check: boolean; open: boolean }

/** The bills that an invoice can cover, with their field names, by the `type` of the invoice. */
export const invoiceSources = [
  {
    kind: billKinds[billTypes.receipt],
    type: 'buyType',
    status: 'buyOrderStatus',
    lines: 'hmxBuyOrderInfoList',
    date: 'putTime',
  },
  {
    kind: billKinds[billTypes.delivery],
    type: 'orderType',
    status: 'orderStatus',
    lines: 'hmxSaleStorehouseOrderInfoList',
    date: 'outTime',
  },
]
export type InvoiceSource = (typeof invoiceSources)[number]

const unmarked = (record: Wire): Marked => ({ ...record, check: false, open: false })

export const linesOf = (bill: Wire, from: InvoiceSource) => records<Marked>(bill[from.lines])
export const withMarks = (bill: Wire, from: InvoiceSource): Marked => ({
  ...unmarked(bill),
  [from.lines]: linesOf(bill, from).map(unmarked),
})

export const priceOf = ({ goodsPrice, salePrice }: Wire) => goodsPrice || salePrice

export const totalOf = (priced: Wire[]) =>
  priced.some(({ allPrice }) => allPrice === hiddenFigure) ? hiddenFigure : sumOfLines(priced)

const copied = (record: Wire) =>
  withoutFields(record, 'id', 'createBy', 'createTime', 'updateBy', 'updateTime', 'sysOrgCode')

const mapGoodsData = (line: Wire, bill: Wire, { date }: InvoiceSource): Wire => ({
  ...copied(line),
  orderNumber: bill.orderNumber,
  orderId: bill.id,
  [date]: bill[date],
  orderTime: bill[date],
  // Identifies the line, because a bill may contain the same goods twice.
  orderInfoId: line.id,
  goodsUnit: line.unit,
  discountedUnitPrice: line.discountUnitPrice,
  goodsNorms: line.norms,
  nowInvoiceAmount: 0,
  invoiceCategory: 1,
  taxAmount: ((figure(priceOf(line)) * figure(line.taxRate)) / 100) * figure(line.number),
})

const billEntry = (bill: Wire, { date }: InvoiceSource): Wire => ({
  ...copied(bill),
  orderId: bill.id,
  invoiceCategory: 0,
  orderTime: bill[date],
  invoicableAmount: bill.invoicableOrderAmount ?? bill.allPrice,
  invoicedAmount: bill.invoicedOrderAmount ?? 0,
})

/** Returns the entries, or a message why there are none. Ticked lines only count if their bill is ticked, too. */
export function entriesPicked(bills: Marked[], from: InvoiceSource, way: string): Wire[] | string {
  const ticked = bills.filter(({ check }) => check)
  const lineEntries = (bill: Marked) =>
    linesOf(bill, from).flatMap((line) => (line.check ? [mapGoodsData(line, bill, from)] : []))
  const byGoods = way === invoiceWay.goods
  const entries = byGoods ? ticked.flatMap(lineEntries) : ticked.map((bill) => billEntry(bill, from))
  if (!entries.length) return byGoods ? '请至少选择一个商品' : '请至少选择一个单据'
  const audited = ticked.every((bill) => bill[`${from.status}_dictText`] === '已审核')
  return audited ? entries : '状态为“已审核”的单据才可以选择！'
}
