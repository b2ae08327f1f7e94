import { accAdd, accAddMoreParam, accSubMoreParam } from '../exact'
import type { BillKind } from './kinds'
import { type BillLine, type Progress, type Side, type TradeBill } from './types'

/** All of them fall below 0 in an exchange in which more goes back than is taken. */
export interface BillAmounts {
  /** What the lines come to, less those that an exchange sets off. */
  total: number
  /** Less the rebate. */
  due: number
  /** What is paid now, by the partner and through the carrier. */
  settled: number
  owed: number
  /** 0 open, 1 partly settled, 2 settled. */
  closingStatus: '0' | '1' | '2'
}

type Summed = Pick<TradeBill, 'rebate' | 'paid' | 'logistics'> & { lines: Pick<BillLine, 'side' | 'allPrice'>[] }

export function billAmounts(
  { lines, rebate, paid, logistics }: Summed,
  { returned }: Pick<BillKind, 'returned'> = {},
): BillAmounts {
  const total = accAddMoreParam(lines.map(({ side, allPrice }) => (side === returned ? -allPrice : allPrice)))
  const due = accSubMoreParam([total, rebate])
  const settled = accAdd(paid, logistics?.expressPayPrice)
  const owed = accSubMoreParam([due, settled])
  const closingStatus = !due || !owed ? '2' : settled > 0 && settled < due ? '1' : '0'
  return { total, due, settled, owed, closingStatus }
}

/** What is still to come of an ordered line, in its unit. */
export const openQuantity = ({ number, executed, terminated }: Pick<BillLine, 'number'> & Progress): number =>
  Math.max(0, accSubMoreParam([number, executed, terminated]))

/** What the lines come to: all of them, or those of one side. */
export const sumOfLines = (lines: { side?: unknown; allPrice?: unknown }[], side?: Side) =>
  accAddMoreParam(lines.map((line) => (!side || line.side === side ? line.allPrice : 0)))

export const sumOfShares = (shares: { price: unknown }[]) => accAddMoreParam(shares.map(({ price }) => price))
