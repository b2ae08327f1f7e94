import { executedKind } from '@rules/bill/numbers'
import { rebateOfLines, rebateShares, type RebateLeft } from '@rules/bill/rebates'
import type { TradeBill } from '@rules/bill/types'
import { fromUnits, splitByWeight, sumUnits, toUnits, basicUnits } from '../../ledger/units'
import { executingLines, linksOf, quantitiesBySource } from '../bill/execution'
import { bills, type StoredBill } from '../bill/store'
import type { Trade } from './tradeWire'

/**
 * Divides the rebate (整单优惠) of an order among the bills that execute it, and that of a receipt or delivery among its
 * returns. Each takes, by amount, its share of what earlier ones have left; the one that takes the rest of the goods takes
 * the rest.
 */

/** How much of a bill's rebate belongs to one of the bills that it executes or returns, in ledger units. */
function partOf(bill: string, source: string): number {
  const { rebate, rebateParts } = bills.head<Trade>(bill)!
  return rebateParts ? (rebateParts[source] ?? 0) : toUnits(rebate)
}

/** What the bills that execute or return this one have left of its rebate, by its lines. Does not count `exceptBill`. */
export function rebateLeft(id: string, exceptBill?: string): Map<string, RebateLeft> {
  if (!bills.head<TradeBill>(id)?.rebate) return new Map()
  const source = bills.get<TradeBill>(id)!
  const others = executingLines(source).filter(({ bill }) => bill !== exceptBill)
  const callers = [...new Set(others.map(({ bill }) => bill))]
  const left = Math.max(0, toUnits(source.rebate) - sumUnits(callers, (bill) => partOf(bill, id)))
  const taken = quantitiesBySource(others)
  const open = source.lines.flatMap((line) => {
    const pieces = basicUnits(line) - (taken.get(line.id) ?? 0)
    const amount = (line.allPrice * pieces) / basicUnits(line)
    return amount > 0 ? [{ line: line.id, pieces, amount }] : []
  })
  const total = sumUnits(open, ({ amount }) => amount)
  return new Map(
    open.map(({ line, pieces, amount }) => [
      line,
      { bill: id, amount: (fromUnits(left) * amount) / total, pieces: fromUnits(pieces) },
    ]),
  )
}

type Calling = Pick<StoredBill<TradeBill>, 'id' | 'kind' | 'lines'>

/** Adds to the lines of a bill what others have left for them of the rebates of the bills that it executes or returns. */
export function withCalledRebates({ id, kind, lines }: Calling): TradeBill['lines'] {
  const sources = new Set(linksOf(lines, executedKind(kind)).map(({ sourceBill }) => sourceBill))
  const left = new Map([...sources].flatMap((source) => [...rebateLeft(source, id)]))
  return lines.map((line) => ({ ...line, calledRebate: left.get(line.callDocumentId) }))
}

/** Splits a rebate among several called-in bills: by their shares or, if more was typed, by what is left of each. */
function partsOf(rebate: number, id: string, lines: TradeBill['lines']): Trade['rebateParts'] {
  const shares = rebateShares(lines)
  if (!rebate || shares.size < 2) return undefined
  const isBeyond = rebate > rebateOfLines(lines)
  const weights = [...shares].map(([source, share]) =>
    isBeyond ? sumUnits([...rebateLeft(source, id).values()], ({ amount }) => toUnits(amount)) : toUnits(share),
  )
  const parts = splitByWeight(toUnits(rebate), weights)
  return Object.fromEntries([...shares.keys()].map((source, index) => [source, parts[index]]))
}

/**
 * The rebate of a bill: the one that was typed, or what belongs to its goods. If the user may not see it, that of a stored
 * bill follows his quantities, too, unless somebody has typed another.
 */
export function rebateOf(bill: Calling, typed?: number, stored?: Trade): Pick<Trade, 'rebate' | 'rebateParts'> {
  const lines = withCalledRebates(bill)
  const isTyped = stored && stored.rebate !== rebateOfLines(withCalledRebates({ ...bill, lines: stored.lines }))
  const rebate = typed ?? (isTyped ? stored.rebate : rebateOfLines(lines))
  return { rebate, rebateParts: partsOf(rebate, bill.id, lines) }
}
