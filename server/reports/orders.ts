import { billStatus, execution } from '@rules/bill/types'
import type { Sums } from './selection'
import { amount, quantity } from './formats'

/** The executed and the open part of order lines. Amounts are divided like the quantity, in whole cents. */

const rest = 'max(number - executed, 0)'
const done = 'CAST(round(amount / 1e4 * executed / number) AS INTEGER) * 10000'
const restAmount = `max(amount - ${done}, 0)`
const ended = (figure: string) => `iif(execution = ${execution.terminated}, ${figure}, 0)`
/** SQL for the open part of audited orders that are not terminated. Completing an order by hand leaves it open. */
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

/** Writes the sums under the names for sales and for purchases. `unitScale` is the size of the unit in basic units. */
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
