import type { BillLine } from '@rules/bill/types'
import type { Call } from '../../core/api'
import { seesCosts } from '../../access/books'
import { formerLines } from './goodsLines'
import { amountAt, hasPriceOf, isProposedPrice, markedLines, type PricedLine, type Propose } from './pricedLines'

/**
 * The prices of goods that come in without a purchase. Only a typed one is their cost. Any other is a proposal, and the
 * books work out what the goods are worth.
 */

/** Whether nobody has typed the price of a saved line. Older ones without a mark are judged by their price. */
export const isUnpriced = (line: PricedLine): boolean => line.isComputed || (line.unpriced ?? isProposedPrice(line))

/**
 * The same for a line that is being saved. The phone marks typed prices. From other clients, a saved line keeps its mark as
 * long as its price.
 */
function isSavedUnpriced(line: PricedLine, former?: PricedLine): boolean {
  if (line.isPriceTyped !== undefined) return !line.isPriceTyped
  if (line.unpriced !== undefined) return line.unpriced
  return former?.goodsId === line.goodsId && hasPriceOf(line, former) ? isUnpriced(former) : isProposedPrice(line)
}

/** Completes the lines of a bill like `pricedLines`, and notes on incoming ones whether somebody has typed their cost. */
export function linesWithCosts(
  lines: PricedLine[],
  { call, stored }: { call: Call; stored?: { lines: PricedLine[] } },
  propose?: Propose,
): PricedLine[] {
  const formerOf = formerLines(stored)
  return markedLines(lines, stored, !seesCosts(call.member), propose).map((line) => ({
    ...line,
    unpriced: line.side === 'in' ? isSavedUnpriced(line, formerOf(line)) : undefined,
    isPriceTyped: undefined,
    isComputed: undefined,
  }))
}

/**
 * The mark for a reply. It has another name than in a request: other clients send back what they have read, also when the
 * user has typed another price.
 */
export const typedMark = ({ unpriced }: PricedLine) => unpriced !== undefined && { wasPriceTyped: !unpriced }

/** The value of an incoming line: its amount after discount, without tax. */
export const typedValue = (line: BillLine) => (line.isGive ? 0 : amountAt(line.discountUnitPrice, line))
