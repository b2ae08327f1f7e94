/*
 * On every sixth day counted back from the last, the handler tries one invoice for type 0 and one
 * for type 1, each against an audited bill of the kind that type covers. Type and way go to
 * invoice, which looks up the bill, collects what is still uninvoiced as entries, and hands the
 * result to saveInvoice. One seeded sequence supplies the invoice numbers, so they depend on the
 * order in which days are run.
 */
import { invoiceKinds, invoiceWay } from '@rules/bill/invoice'
import { billStatus } from '@rules/bill/types'
import { accAddMoreParam } from '@rules/exact'
import { invoiceableOf, uninvoicedAmount } from '../../bills/invoice/invoiceable'
import { saveInvoice } from '../../bills/invoice/invoicing'
import { bills } from '../../bills/bill/store'
import type { Trade } from '../../bills/trade/tradeWire'
import { fromUnits } from '../../ledger/units'
import type { Day, SampleBills } from '../days'
import { seededRandom } from '../seededRandom'

/**
 * Every few days, a recent receipt and a recent delivery are invoiced: either the whole bill, or its first two lines.
 */

const everyDays = 6

export default ((call) => {
  const { roll } = seededRandom(43)

  function invoice(type: number, way: string, { date, timeAt }: Day) {
    const recent = { kinds: [invoiceKinds[type].covers], status: [billStatus.audited] }
    // With one record to a page, page 3 is the third match; with fewer than three matches there is
    // no id to look up.
    const bill = bills.get<Trade>(bills.page(recent, { pageNo: 3, pageSize: 1 }).records[0]?.id)
    if (!bill) return
    const invoiceableAmount = invoiceableOf(bill)
    const coveredLines = way === invoiceWay.goods ? bill.lines.slice(0, 2).map(({ id }) => id) : ['']
    const entries = coveredLines
      .filter((line) => !invoiceableAmount(line).invoiced)
      .map((line) => ({
        orderId: bill.id,
        orderInfoId: line,
        nowInvoiceAmount: fromUnits(uninvoicedAmount(invoiceableAmount(line))),
      }))
    const invoicePrice = accAddMoreParam(entries.map(({ nowInvoiceAmount }) => nowInvoiceAmount))
    const { tax } = invoiceableAmount()
    const head = { type, invoiceTime: date, invoiceNumber: String(2e7 + roll(1e7)), invoiceType: tax ? '2' : '1' }
    const money = { invoiceWay: way, invoicePrice, taxAmount: way === invoiceWay.bills ? fromUnits(tax) : 0 }
    const parties = { hmxCompanyId: bill.hmxCompanyId, sysUserId: bill.sysUserId }
    // A bill with nothing left to invoice gives a price of 0 and is skipped.
    if (invoicePrice) saveInvoice(call, { ...head, ...money, ...parties, hmxInvoiceInfoList: entries }, timeAt(17))
  }

  return (day: Day) => {
    if (day.daysLeft % everyDays) return
    const ways = [invoiceWay.bills, invoiceWay.goods]
    // Adding the day's turn swaps the ways: with 12 days left type 0 gets bills and type 1 gets
    // goods, with 6 left the reverse.
    for (const type of [0, 1]) invoice(type, ways[(type + day.daysLeft / everyDays) % 2], day)
  }
}) satisfies SampleBills
