import { billStatus, execution } from '@rules/bill/types'
import type { Sums } from './selection'
import { amount, quantity } from './formats'

/** How far the lines of orders have come. A line's amount is divided as its quantity is, in whole cents. */

const rest = 'max(number - executed, 0)'
const done = 'CAST(round(amount / 1e4 * executed / number) AS INTEGER) * 10000'
const restAmount = `max(amount - ${done}, 0)`
const ended = (figure: string) => `iif(execution = ${execution.terminated}, ${figure}, 0)`
/** As on the order itself, what is missing stays open when the user has called the order complete. */
const stillOpen = (figure: string) =>
  `iif(status <> ${billStatus.audited} OR execution = ${execution.terminated}, 0, ${figure})`

export const orderSums = {
  number: 'number',
  amount: 'amount',
  executed: 'executed',
  executedAmount: done,
  terminated: ended(rest),
  terminatedAmount: ended(restAmount),
  open: stillOpen(rest),
  openAmount: stillOpen(restAmount),
}

/** Goods are delivered to a customer, and arrive from a supplier. A line counts in its own unit, so many basic ones. */
export function progressFigures(sums: Sums<keyof typeof orderSums>, unitScale = 1) {
  const counted = (units: number) => quantity(Math.round(units / unitScale))
  const [executed, open] = [counted(sums.executed), counted(sums.open)]
  const [executedAmount, openAmount] = [amount(sums.executedAmount), amount(sums.openAmount)]
  return {
    allNumber: counted(sums.number),
    allPrice: amount(sums.amount),
    deliverNumber: executed,
    deliverAmount: executedAmount,
    notDeliverNumber: open,
    notDeliverAmount: openAmount,
    arrivalNumber: executed,
    arrivalAmount: executedAmount,
    notArrivalNumber: open,
    notArrivalAmount: openAmount,
    terminationQuantity: counted(sums.terminated),
    terminationAmount: amount(sums.terminatedAmount),
  }
}
