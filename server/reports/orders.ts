import { billStatus, execution } from '@rules/bill/types'
import type { Sums } from './selection'
import { amount, quantity } from './formats'

/** The executed and the open part of order lines. Amounts are divided like the quantities, in whole cents. */

const openNumber = 'max(number - executed, 0)'
const executedAmount = 'CAST(round(amount / 1e4 * executed / number) AS INTEGER) * 10000'
const openAmount = `max(amount - ${executedAmount}, 0)`
const ifTerminated = (figure: string) => `iif(execution = ${execution.terminated}, ${figure}, 0)`
/** SQL for a figure that counts as open only in audited orders that are not terminated. Completed ones still count. */
const ifInForce = (figure: string) =>
  `iif(status <> ${billStatus.audited} OR execution = ${execution.terminated}, 0, ${figure})`

export const orderSums = {
  number: 'number',
  amount: 'amount',
  executed: 'executed',
  executedAmount,
  terminated: ifTerminated(openNumber),
  terminatedAmount: ifTerminated(openAmount),
  open: ifInForce(openNumber),
  openAmount: ifInForce(openAmount),
}

/** The fields of a row, for sales and for purchases. Quantities are in a unit of `unitScale` basic units. */
export function progressFigures(sums: Sums<keyof typeof orderSums>, unitScale = 1) {
  const inUnits = (units: number) => quantity(Math.round(units / unitScale))
  const [executed, open] = [inUnits(sums.executed), inUnits(sums.open)]
  const [executedAmount, openAmount] = [amount(sums.executedAmount), amount(sums.openAmount)]
  return {
    allNumber: inUnits(sums.number),
    allPrice: amount(sums.amount),
    deliverNumber: executed,
    deliverAmount: executedAmount,
    notDeliverNumber: open,
    notDeliverAmount: openAmount,
    arrivalNumber: executed,
    arrivalAmount: executedAmount,
    notArrivalNumber: open,
    notArrivalAmount: openAmount,
    terminationQuantity: inUnits(sums.terminated),
    terminationAmount: amount(sums.terminatedAmount),
  }
}
