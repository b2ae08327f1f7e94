/*
 * Prepares a bill for printing, sharing and the preview pages. `tradePapers` writes the bill in
 * the form of a request, adjusts some fields for display, and passes head and lines to the
 * purchase or sales preview, which formats the prices and names the tables as its page is given
 * them. Bills with a returned side get separate tables for incoming and outgoing goods, the others
 * a single one.
 */
import { formatFour } from '@/common/utils/numbers'
import { namesOfShares } from '@/features/bill/accounts'
import type { BillPapers } from '@/features/bill/definition'
import { record, type Wire } from '@/features/bill/wire'
import { billAmounts } from '@rules/bill/amounts'
import type { Side, TradeBill } from '@rules/bill/types'
import type { TradeDefinition } from './definition'
import { writeTrade, writeTradeLines } from './wire'
import { tradeWires } from './wires'

/** A bill that buys or sells, as it is printed and shared. */

type LinesOf = (side?: Side) => Wire[]

/**
 * Returns a copy and leaves `given` as it is. A listed field that `given` lacks is added with the
 * formatted value of undefined.
 */
const inCents = (given: Wire, fields: string[]): Wire => ({
  ...given,
  ...Object.fromEntries(fields.map((field) => [field, formatFour(given[field])])),
})

const linePrices = ['salePrice', 'allPrice']

function salesPreview({ kind }: TradeDefinition, bill: TradeBill, head: Wire, linesOf: LinesOf) {
  const { names } = tradeWires[kind.type]
  const further = ['discountUnitPrice', 'taxUnitPrice', 'taxPrice', 'discountPrice', 'retailPrice', 'costPrice']
  const table = (side?: Side) => linesOf(side).map((line) => inCents(line, [...linePrices, ...further]))
  // The order counts: the warehouse name is only a fallback that the head may override, while the
  // two amounts after the head are set under fixed names, whatever this bill type calls them.
  const named = {
    hmxOutStorehouseId_dictText: head.hmxStorehouseId_dictText,
    ...head,
    receivablePrice: head[names.due],
    allPrice: head[names.total],
  }
  const amounts = ['allPrice', 'receivablePrice', 'orderRebatePrice', names.rebate, names.paid, names.due, names.owed]
  const params = {
    ...inCents(named, amounts),
    companyName: bill.hmxCompanyName,
    bankName: namesOfShares(bill.accounts, ','),
    billType: kind.name,
    ...(kind.returned ? { tableData: table('in'), tableData1: table('out') } : { tableData: table() }),
  }
  return { page: '/pages/salesBills/printPreview/index', params: { params } }
}

function purchasePreview({ kind }: TradeDefinition, _bill: TradeBill, head: Wire, linesOf: LinesOf) {
  const { names, lines } = tradeWires[kind.type]
  const table = (side?: Side) => linesOf(side).map((line) => inCents(line, [...linePrices, 'goodsPrice']))
  // The last part of the page path: 'pages/a/b' gives 'b'.
  const params = {
    ...inCents(head, [names.total, names.paid, names.due, names.owed]),
    fromPage: kind.page.split('/').at(-1),
    ...(kind.returned
      ? { inGoodsList: table('in'), outGoodsList: table('out') }
      : { goodsList: table(), [lines]: table() }),
  }
  return { page: '/pages/purchaseBills/purchasePreview/purchasePreview', params: { params } }
}

export function tradePapers(definition: TradeDefinition, bill: TradeBill): BillPapers {
  const { kind, asksToPay } = definition
  // Replaces the carrier codes of the request by booleans. As codes, '0' stands for a bill with a
  // carrier, and as a non-empty string it would count as true just like '1'.
  const head = {
    ...record(writeTrade(kind.type, bill)[tradeWires[kind.type].head]),
    isSupplement: bill.isSupplement,
    expressStatus: Boolean(bill.logistics),
    expressPayStatus: Boolean(bill.logistics?.expressPayStatus),
  }
  // Without a side it takes all lines of the bill.
  const linesOf: LinesOf = (side) => {
    const lines = bill.lines.filter((line) => !side || line.side === side)
    // The gift mark is taken from the bill line again, because requests write it as a code and
    // partly under another name. The lookup by place relies on one written line per bill line, in
    // the same order.
    return writeTradeLines(kind.type, bill.id, lines).map((line, place) => ({ ...line, isGive: lines[place].isGive }))
  }
  // Payment is requested only for a positive amount; with 0 or a negative amount due, `orderMoney`
  // stays undefined.
  const { due } = billAmounts(bill, kind)
  return {
    billType: kind.name,
    api: '1',
    billData: { ...head, ...(kind.returned && { inGoodsList: linesOf('in'), outGoodsList: linesOf('out') }) },
    preview: (kind.trade === 'buys' ? purchasePreview : salesPreview)(definition, bill, head, linesOf),
    orderMoney: asksToPay && due > 0 ? due : undefined,
  }
}
