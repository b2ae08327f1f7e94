import type { BillLine } from '@rules/bill/types'
import { accSubMoreParam } from '@rules/exact'
import { centsOf, divide, toUnits } from '../ledger/figures'
import { invoicedByLine } from '../ledger/invoiced'
import type { Kept } from './store'
import type { Trade } from './tradeWire'

/** How much of a receipt or a delivery, and of each of its lines, can be invoiced. In the units of the ledger. */

export interface Invoiceable {
  /** After the rebate, with its tax. */
  whole: number
  tax: number
  invoiced: number
}

export const openOf = ({ whole, invoiced }: Invoiceable) => whole - invoiced

/** What a line comes to after its discount and before its tax, in yuan. */
export const discounted = ({ isGive, allPrice, taxPrice }: BillLine) =>
  isGive ? 0 : accSubMoreParam([allPrice, taxPrice])

const sum = (figures: number[]) => figures.reduce((all, one) => all + one, 0)

function afterRebate({ allPrice, taxPrice }: BillLine, rebate: number) {
  const gross = toUnits(allPrice)
  return { whole: gross - rebate, tax: gross ? centsOf(toUnits(taxPrice), gross - rebate, gross) : 0 }
}

/**
 * What is invoiced of the bill as a whole counts for its lines as far as they are open, so that nothing is offered a
 * second time in the other way. One invoice can be left out: the one that is being looked at.
 */
export function invoiceableOf({ id, lines, rebate }: Kept<Trade>, without = '') {
  const byLine = invoicedByLine(id, without)
  const rebates = divide(
    toUnits(rebate),
    lines.map(({ allPrice }) => toUnits(allPrice)),
  )
  const own = lines.map((line, index) => ({ ...afterRebate(line, rebates[index]), invoiced: byLine.get(line.id) ?? 0 }))
  const [wholes, rests] = [own.map(({ whole }) => whole), own.map((line) => Math.max(0, openOf(line)))]
  const shares = divide(byLine.get('') ?? 0, sum(rests) ? rests : wholes)
  const bill = { whole: sum(wholes), tax: sum(own.map(({ tax }) => tax)), invoiced: sum([...byLine.values()]) }
  const parts = new Map<string, Invoiceable>(
    own.map((line, index) => [lines[index].id, { ...line, invoiced: line.invoiced + shares[index] }]),
  )
  /** The whole bill unless a line is named; nothing of a line that is gone. */
  return (line = ''): Invoiceable => (line ? (parts.get(line) ?? { whole: 0, tax: 0, invoiced: 0 }) : bill)
}
