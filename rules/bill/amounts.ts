import { accAdd, accAddMoreParam, accSubMoreParam } from '../exact'
import type { BillKind } from './kinds'
import { type BillLine, type Progress, type Side, type TradeBill } from './types'

/** How far what is due has been settled. */
export const closingStates = { open: '0', partly: '1', settled: '2' } as const
export type ClosingState = (typeof closingStates)[keyof typeof closingStates]

/** No bill stands so: lists ask by it for what was voided or taken back. */
export const takenBack = '3'

export const closingTexts: Record<string, string> = {
  [closingStates.open]: '未结销',
  [closingStates.partly]: '部分结销',
  [closingStates.settled]: '已结销',
  [takenBack]: '已作废',
}

/** All of them fall below 0 in an exchange in which more goes back than is taken. */
export interface BillAmounts {
  /** What the lines come to, less those that an exchange sets off. */
  total: number
  /** Less the rebate. */
  due: number
  /** What is paid now, by the partner and through the carrier. */
  settled: number
  owed: number
  closingStatus: ClosingState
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
  const unsettled = settled > 0 && settled < due ? closingStates.partly : closingStates.open
  return { total, due, settled, owed, closingStatus: due && owed ? unsettled : closingStates.settled }
}

/** What is still to come of an ordered line, in its unit. */
export const openQuantity = ({ number, executed, terminated }: Pick<BillLine, 'number'> & Progress): number =>
  Math.max(0, accSubMoreParam([number, executed, terminated]))

/** What the lines come to: all of them, or those of one side. */
export const sumOfLines = (lines: { side?: unknown; allPrice?: unknown }[], side?: Side) =>
  accAddMoreParam(lines.map((line) => (!side || line.side === side ? line.allPrice : 0)))

export const sumOfShares = (shares: { price: unknown }[]) => accAddMoreParam(shares.map(({ price }) => price))
