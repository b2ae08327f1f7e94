import type { BillLine } from '@rules/bill/types'
import { accSubMoreParam } from '@rules/exact'
import { shareInCents, splitByWeight, toUnits } from '../ledger/figures'
import { invoicedByLine } from '../ledger/invoiced'
import type { StoredBill } from './store'
import type { Trade } from './tradeWire'

/** The amount of a receipt or delivery, and of each line, that can still be invoiced, in ledger units. */

export interface Invoiceable {
  /** The amount after the rebate, with tax. */
  whole: number
  tax: number
  invoiced: number
}

export const openOf = ({ whole, invoiced }: Invoiceable) => whole - invoiced

/** The amount of a line after discount, without tax, in yuan. */
export const discountedAmount = ({ isGive, allPrice, taxPrice }: BillLine) =>
  isGive ? 0 : accSubMoreParam([allPrice, taxPrice])

const sum = (figures: number[]) => figures.reduce((all, one) => all + one, 0)

function afterRebate({ allPrice, taxPrice }: BillLine, rebate: number) {
  const gross = toUnits(allPrice)
  return { whole: gross - rebate, tax: gross ? shareInCents(toUnits(taxPrice), gross - rebate, gross) : 0 }
}

/**
 * Bills can be invoiced as a whole or by line. Amounts for the whole bill also count for its lines, so that nothing is
 * offered twice. `without` leaves out the invoice that is being shown.
 */
export function invoiceableOf({ id, lines, rebate }: StoredBill<Trade>, without = '') {
  const byLine = invoicedByLine(id, without)
  const rebates = splitByWeight(
    toUnits(rebate),
    lines.map(({ allPrice }) => toUnits(allPrice)),
  )
  const own = lines.map((line, index) => ({ ...afterRebate(line, rebates[index]), invoiced: byLine.get(line.id) ?? 0 }))
  const [wholes, rests] = [own.map(({ whole }) => whole), own.map((line) => Math.max(0, openOf(line)))]
  const shares = splitByWeight(byLine.get('') ?? 0, sum(rests) ? rests : wholes)
  const bill = { whole: sum(wholes), tax: sum(own.map(({ tax }) => tax)), invoiced: sum([...byLine.values()]) }
  const parts = new Map<string, Invoiceable>(
    own.map((line, index) => [lines[index].id, { ...line, invoiced: line.invoiced + shares[index] }]),
  )
  /** Looks up the whole bill or one line. A deleted line has nothing to invoice. */
  return (line = ''): Invoiceable => (line ? (parts.get(line) ?? { whole: 0, tax: 0, invoiced: 0 }) : bill)
}
