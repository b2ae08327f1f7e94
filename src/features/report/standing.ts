import { closingStates, closingTexts } from '@rules/bill/amounts'
import { executionTexts, getOrderStatusText } from '@rules/bill/status'
import { billStatus, execution } from '@rules/bill/types'
import type { ReportRow } from './definition'

/** Whether the bill of a row is in force. One that is not has nothing open, however far it had come. */

const { saved, voided, reversed } = billStatus
const outOfForce = new Set([saved, voided, reversed].map(getOrderStatusText))
const progress = new Set([
  ...Object.values(closingStates).map((state) => closingTexts[state]),
  ...[execution.open, execution.completed].map((state) => executionTexts[state]),
])

/** What rows of different lists call the status of their bill. */
const statusFields = 'orderStatus buyOrderStatus orderState purchaseOrderStatus billStatus billOrderStatus status'
  .split(' ')
  .map((name) => `${name}_dictText`)

/** The status of a bill that is not in force; empty for any other. */
export function standingOf(row: ReportRow): string {
  if (String(row.invoiceStatus) === '1') return getOrderStatusText(voided)
  return String(statusFields.map((field) => row[field]).find((text) => outOfForce.has(String(text))) ?? '')
}

/** A text of a row, unless it tells how far a bill has come that is not in force. */
export const ifInForce = (row: ReportRow, text: string) => (progress.has(text) && standingOf(row) ? '' : text)

/** The states that a row shows beside each other: these, and that its bill is not in force. */
export function statesOf(row: ReportRow, states: string[] = []): string[] {
  const given = [...new Set([...states, standingOf(row)])].filter(Boolean)
  return given.some((state) => outOfForce.has(state)) ? given.filter((state) => !progress.has(state)) : given
}
