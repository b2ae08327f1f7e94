import { closingStates, closingTexts } from '@rules/bill/amounts'
import { executionTexts, getOrderStatusText } from '@rules/bill/status'
import { billStatus, execution } from '@rules/bill/types'
import type { ReportRow } from './definition'

/** Whether the bill of a row is in force, that is audited. Other bills show no progress, because nothing is open. */

const { saved, voided, reversed } = billStatus
const outOfForce = new Set([saved, voided, reversed].map(getOrderStatusText))
const progress = new Set([
  ...Object.values(closingStates).map((state) => closingTexts[state]),
  ...[execution.open, execution.completed].map((state) => executionTexts[state]),
])

/** The names of the status field in the rows of different lists. */
const statusFields = 'orderStatus buyOrderStatus orderState purchaseOrderStatus billStatus billOrderStatus status'
  .split(' ')
  .map((name) => `${name}_dictText`)

/** The status text if the bill is not audited, void or reversed. Otherwise empty. */
export function outOfForceText(row: ReportRow): string {
  if (String(row.invoiceStatus) === '1') return getOrderStatusText(voided)
  return String(statusFields.map((field) => row[field]).find((text) => outOfForce.has(String(text))) ?? '')
}

/** Returns the text, or nothing if it is the progress of a bill that is not in force. */
export const ifInForce = (row: ReportRow, text: string) => (progress.has(text) && outOfForceText(row) ? '' : text)

/** The status texts of a row. If the bill is not in force, that is added, and its progress is left out. */
export function statesOf(row: ReportRow, states: string[] = []): string[] {
  const given = [...new Set([...states, outOfForceText(row)])].filter(Boolean)
  return given.some((state) => outOfForce.has(state)) ? given.filter((state) => !progress.has(state)) : given
}
