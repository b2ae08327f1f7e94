import { accAdd, accAddMoreParam, accSubMoreParam } from '../exact'
import type { BillKind } from './kinds'
import { type BillLine, type Progress, type Side, type TradeBill } from './types'

/** Settlement states of a bill: unpaid, partly paid, paid. */
export const closingStates = { open: '0', partly: '1', settled: '2' } as const
export type ClosingState = (typeof closingStates)[keyof typeof closingStates]

/** The settlement state by which lists show and filter voided bills. It is never stored. */
export const voidedClosingState = '3'

export const closingTexts: Record<string, string> = {
  [closingStates.open]: '未结销',
  [closingStates.partly]: '部分结销',
  [closingStates.settled]: '已结销',
  [voidedClosingState]: '已作废',
}

/** The totals of a bill. They are negative in an exchange whose returned goods are worth more than the new ones. */
export interface BillAmounts {
  /** The sum of the lines; in an exchange, less the returned goods. */
  total: number
  /** The amount due: `total` less the rebate. */
  due: number
  /** The amount paid with the bill, by the partner directly and through the carrier. */
  settled: number
  /** The amount still to be paid. */
  owed: number
  closingStatus: ClosingState
}

type BillWithAmounts = Pick<TradeBill, 'rebate' | 'paid' | 'logistics'> & {
  lines: Pick<BillLine, 'side' | 'allPrice'>[]
}

export function billAmounts(
  { lines, rebate, paid, logistics }: BillWithAmounts,
  { returned }: Pick<BillKind, 'returned'> = {},
): BillAmounts {
  const total = accAddMoreParam(lines.map(({ side, allPrice }) => (side === returned ? -allPrice : allPrice)))
  const due = accSubMoreParam([total, rebate])
  const settled = accAdd(paid, logistics?.expressPayPrice)
  const owed = accSubMoreParam([due, settled])
  // Requests call a refund open until it is paid in full. The server stores its own state (`closingStateOf`).
  const stateIfOpen = settled > 0 && settled < due ? closingStates.partly : closingStates.open
  return { total, due, settled, owed, closingStatus: due && owed ? stateIfOpen : closingStates.settled }
}

/** The quantity of an order line that other bills have not fulfilled yet, in the unit of the line. */
export const openQuantity = ({ number, executed, terminated }: Pick<BillLine, 'number'> & Progress): number =>
  Math.max(0, accSubMoreParam([number, executed, terminated]))

/** The sum of the amounts of all lines, or only of those whose goods come in or go out (`side`). */
export const sumOfLines = (lines: { side?: unknown; allPrice?: unknown }[], side?: Side) =>
  accAddMoreParam(lines.map((line) => (!side || line.side === side ? line.allPrice : 0)))

export const sumOfShares = (shares: { price: unknown }[]) => accAddMoreParam(shares.map(({ price }) => price))
