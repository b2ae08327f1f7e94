import { accAddMoreParam, accMul, round } from '../exact'
import { sumOfLines } from './amounts'
import type { BillLine } from './types'

/** What is left of the rebate (整单优惠) of a called-in bill for one of its lines, and for how many basic units. */
export interface RebateLeft {
  bill: string
  amount: number
  pieces: number
}

type CalledLine = Pick<BillLine, 'callDocumentId' | 'number' | 'unitScale' | 'allPrice' | 'calledRebate'>

/** The share of these lines in the rebate of each bill that they execute or return. The last goods take all that is left. */
export function rebateShares(lines: CalledLine[]): Map<string, number> {
  const called = new Map<string, RebateLeft & { taken: number }>()
  for (const { callDocumentId: id, calledRebate, number, unitScale } of lines)
    if (calledRebate)
      called.set(id, { ...calledRebate, taken: (called.get(id)?.taken ?? 0) + accMul(number, unitScale) })
  const shares = new Map<string, number>()
  for (const { bill, amount, pieces, taken } of called.values())
    shares.set(bill, (shares.get(bill) ?? 0) + amount * Math.min(1, taken / pieces))
  return new Map([...shares].map(([bill, share]) => [bill, round(share, 2)]))
}

/** The rebate that belongs to these lines. It never exceeds their amount. */
export const rebateOfLines = (lines: CalledLine[]): number =>
  Math.min(accAddMoreParam([...rebateShares(lines).values()]), sumOfLines(lines))
