/*
 * Wraps an existing list route, so that a request naming an invoice type is answered with complete
 * bills and their invoicing state. The rows of the query give the ids, the stored heads narrow
 * them by invoice type, and the size limits are checked before bills are loaded with their lines.
 * One calculation then serves the whole bill and its single lines, and one mask covers the amounts
 * added here.
 */
import { invoiceKinds } from '@rules/bill/invoice'
import { billKinds } from '@rules/bill/kinds'
import { refuseManyLines } from '../bills/bill/access'
import { discountedAmount, invoiceableOf, uninvoicedAmount, type Invoiceable } from '../bills/invoice/invoiceable'
import { purchaseNames, saleNames } from '../bills/trade/deliveries'
import { masking } from '../bills/bill/head'
import { bills } from '../bills/bill/store'
import { hidesPrices, tradeLinesToReply, type Trade } from '../bills/trade/tradeWire'
import { Refusal, type Route } from '../core/api'
import { field } from '../core/input'
import { routeByRequest, queryRoute, withoutCosts, type ReportContext } from './report'
import { billHeads } from './sources'
import { purchasePrices } from './trade'
import { amount } from './formats'

/** Lists the receipts or deliveries that an invoice can cover, with all their lines and what is left to invoice. */

const largestList = 1000

/**
 * The first test wins: a bill with nothing invoiced is 未开票 even if nothing is left to invoice.
 * Once something is invoiced, a remainder of zero or less means 已开票.
 */
const invoiceStatusOf = (part: Invoiceable) =>
  !part.invoiced ? '未开票' : uninvoicedAmount(part) > 0 ? '部分开票' : '已开票'

/** A bill with its lines, and how much of each is invoiced. */
function withInvoiced(id: string, { call, bill: reader }: ReportContext) {
  const bill = bills.get<Trade>(id)!
  const buys = billKinds[bill.kind].trade === 'buys'
  const names = buys ? purchaseNames : saleNames
  const partOf = invoiceableOf(bill, field.text('发票')(call.data.invoiceId))
  const mask = masking(hidesPrices(call, bill.kind))
  const shown = (units: number) => mask(amount(units))
  const whole = partOf()
  // Reply lines and stored lines are paired by index, so tradeLinesToReply must keep the number
  // and order of the lines.
  const lines = tradeLinesToReply(bill, call, names).map((line, index) => {
    const part = partOf(line.id)
    return {
      ...line,
      discountAmount: mask(discountedAmount(bill.lines[index])),
      invoicedAmount: shown(part.invoiced),
      otherInvoices: part.invoices,
      invoicableAmount: shown(uninvoicedAmount(part)),
    }
  })
  return {
    ...withoutCosts(call, reader(id).head, buys ? purchasePrices : []),
    discountAmount: shown(whole.whole),
    discountAfterPrice: shown(whole.whole),
    taxAmount: shown(whole.tax),
    invoicedOrderAmount: shown(whole.invoiced),
    otherInvoices: whole.invoices,
    invoicableOrderAmount: shown(uninvoicedAmount(whole)),
    invoiceStatus: invoiceStatusOf(whole),
    [names.lines]: lines,
  }
}

/** A year of a regular customer has thousands of lines. */
const mostLines = 20_000

function listOf({ menu, covers }: (typeof invoiceKinds)[number]): Route {
  const basis = { menu: [menu, billKinds[covers].menu], source: billHeads, kinds: [covers] }
  return queryRoute({ ...basis, scope: { filters: { pageNo: 1, pageSize: largestList } } }, (rows, context) => {
    // The limit counts rows before the filter by invoice type: 1001 bills are refused even if just
    // ten of them match.
    if (rows.count() > largestList) throw new Refusal('单据太多，请缩小日期范围')
    const invoiceType = field.text('发票类型')(context.call.data.invoiceType)
    const ids = rows
      .page({})
      .map(({ dbRow }) => String(dbRow.id))
      .filter((id) => !invoiceType || context.bill(id).stored.invoiceType === invoiceType)
    // Must precede the map below, which loads each bill with its lines.
    refuseManyLines(ids, mostLines)
    return ids.map((id) => withInvoiced(id, context))
  })
}

/** Adds this list to the path of the ordinary one. Only requests for this list name a type of invoice. */
export function orBillsToInvoice(kinds: number[], list: Route): Route {
  const kind = invoiceKinds.find(({ covers }) => kinds.includes(covers))
  if (!kind) return list
  const billsToInvoice = listOf(kind)
  // Tests for presence, so an empty type also selects this list, and then no bill is filtered out.
  return routeByRequest((call) => ('invoiceType' in call.data ? billsToInvoice : list))
}
