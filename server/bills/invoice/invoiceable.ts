import type { BillLine } from '@rules/bill/types'
import { accSubMoreParam } from '@rules/exact'
import { shareInCents, splitByWeight, toUnits } from '../../ledger/units'
import { invoicedByLine } from '../../ledger/invoiced'
import type { StoredBill } from '../bill/store'
import type { Trade } from '../trade/tradeWire'

/** Computes how much of a receipt or delivery, and of each of its lines, can still be invoiced. In ledger units. */

export interface Invoiceable {
  /** The amount after the rebate, with tax. */
  whole: number
  tax: number
  invoiced: number
  /** How many invoices cover it. */
  invoices: number
}

export const uninvoicedAmount = ({ whole, invoiced }: Invoiceable) => whole - invoiced

/** The amount of a line after discount, without tax, in yuan. */
export const discountedAmount = ({ isGive, allPrice, taxPrice }: BillLine) =>
  isGive ? 0 : accSubMoreParam([allPrice, taxPrice])

const sum = (figures: number[]) => figures.reduce((total, figure) => total + figure, 0)

function afterRebate({ allPrice, taxPrice }: BillLine, rebate: number) {
  const gross = toUnits(allPrice)
  return { whole: gross - rebate, tax: gross ? shareInCents(toUnits(taxPrice), gross - rebate, gross) : 0 }
}

/**
 * Returns a function that looks up the amounts of the whole bill or of one line. A bill can be invoiced as a whole or
 * by line. What is invoiced of the whole bill is divided among its lines, so that no amount is offered twice.
 * `exceptInvoice` is left out, so that the user can change its amounts.
 */
export function invoiceableOf({ id, lines, rebate }: StoredBill<Trade>, exceptInvoice = '') {
  const byLine = invoicedByLine(id, exceptInvoice)
  const none = { amount: 0, invoices: 0 }
  const ofWhole = byLine.get('') ?? none
  const rebates = splitByWeight(
    toUnits(rebate),
    lines.map(({ allPrice }) => toUnits(allPrice)),
  )
  const amounts = lines.map((line, index) => {
    const { amount: invoiced, invoices } = byLine.get(line.id) ?? none
    return { ...afterRebate(line, rebates[index]), invoiced, invoices: invoices + ofWhole.invoices }
  })
  const [wholes, rests] = [
    amounts.map(({ whole }) => whole),
    amounts.map((line) => Math.max(0, uninvoicedAmount(line))),
  ]
  const shares = splitByWeight(ofWhole.amount, sum(rests) ? rests : wholes)
  const covered = [...byLine.values()]
  const bill = {
    whole: sum(wholes),
    tax: sum(amounts.map(({ tax }) => tax)),
    invoiced: sum(covered.map(({ amount }) => amount)),
    invoices: sum(covered.map(({ invoices }) => invoices)),
  }
  const parts = new Map<string, Invoiceable>(
    amounts.map((line, index) => [lines[index].id, { ...line, invoiced: line.invoiced + shares[index] }]),
  )
  // A line that has been deleted since it was invoiced has no amount.
  return (line = ''): Invoiceable => (line ? (parts.get(line) ?? { whole: 0, tax: 0, invoiced: 0, invoices: 0 }) : bill)
}
