import { invoiceKinds } from '@rules/bill/invoice'
import { billKinds } from '@rules/bill/kinds'
import { discountedAmount, invoiceableOf, openOf, type Invoiceable } from '../bills/invoiceable'
import { purchaseNames, saleNames } from '../bills/families/trade'
import { masking } from '../bills/head'
import { bills } from '../bills/store'
import { hidesPrices, writeTradeLines, type Trade } from '../bills/tradeWire'
import { Refusal, type Route } from '../core/api'
import { field } from '../core/input'
import { routeByRequest, queryRoute, withoutCosts, type Context } from './report'
import { billHeads } from './sources'
import { purchasePrices } from './trade'
import { amount } from './formats'

/** Lists the receipts or deliveries that an invoice can cover, with all their lines and what is left to invoice. */

const most = 1000

const stateOf = (part: Invoiceable) => (!part.invoiced ? '未开票' : openOf(part) > 0 ? '部分开票' : '已开票')

function withInvoiced(id: string, { call, bill: reader }: Context) {
  const bill = bills.get<Trade>(id)!
  const buys = billKinds[bill.kind].trade === 'buys'
  const names = buys ? purchaseNames : saleNames
  const partOf = invoiceableOf(bill, field.text('发票')(call.data.invoiceId))
  const mask = masking(hidesPrices(call, bill.kind))
  const shown = (units: number) => mask(amount(units))
  const whole = partOf()
  const lines = writeTradeLines(bill, call, names).map((line, index) => {
    const part = partOf(line.id)
    return {
      ...line,
      discountAmount: mask(discountedAmount(bill.lines[index])),
      invoicedAmount: shown(part.invoiced),
      invoicableAmount: shown(openOf(part)),
    }
  })
  return {
    ...withoutCosts(call, reader(id).head, buys ? purchasePrices : []),
    discountAmount: shown(whole.whole),
    discountAfterPrice: shown(whole.whole),
    taxAmount: shown(whole.tax),
    invoicedOrderAmount: shown(whole.invoiced),
    invoicableOrderAmount: shown(openOf(whole)),
    invoiceStatus: stateOf(whole),
    [names.lines]: lines,
  }
}

function listOf({ menu, covers }: (typeof invoiceKinds)[number]): Route {
  const basis = { menu: [menu, billKinds[covers].menu], over: billHeads, kinds: [covers] }
  return queryRoute({ ...basis, scope: { asks: { pageNo: 1, pageSize: most } } }, (rows, context) => {
    if (rows.count() > most) throw new Refusal('单据太多，请缩小日期范围')
    const wanted = field.text('发票类型')(context.call.data.invoiceType)
    return rows
      .page({})
      .map(({ found }) => String(found.id))
      .filter((id) => !wanted || context.bill(id).stored.invoiceType === wanted)
      .map((id) => withInvoiced(id, context))
  })
}

/** The page uses the path of the ordinary list. Only its requests name a type of invoice. */
export function orBillsToInvoice(kinds: number[], list: Route): Route {
  const kind = invoiceKinds.find(({ covers }) => kinds.includes(covers))
  if (!kind) return list
  const own = listOf(kind)
  return routeByRequest((call) => ('invoiceType' in call.data ? own : list))
}
