import { closingStates, closingTexts } from '@rules/bill/amounts'
import { executionTexts, getOrderStatusText } from '@rules/bill/status'
import { billStatus, execution, preAudited } from '@rules/bill/types'
import type { ReportRow } from './definition'

/**
 * The status of the bill in a row. A bill that is only saved, void or reversed is inactive: it has no effect on the
 * books. Its progress, such as 未完成 or 未结销, is not shown, because nothing of it is open.
 */

const { saved, voided, reversed } = billStatus
const inactiveTexts = new Set([saved, preAudited, voided, reversed].map(getOrderStatusText))
const progressTexts = new Set([
  ...Object.values(closingStates).map((state) => closingTexts[state]),
  ...[execution.open, execution.completed].map((state) => executionTexts[state]),
])

/** The names of the status field in the rows of different lists. */
const statusFields = 'orderStatus buyOrderStatus orderState purchaseOrderStatus billStatus billOrderStatus status'
  .split(' ')
  .map((name) => `${name}_dictText`)

/** The status text of an inactive bill. Empty for others. */
export function inactiveStatus(row: ReportRow): string {
  if (String(row.invoiceStatus) === '1') return getOrderStatusText(voided)
  return String(statusFields.map((field) => row[field]).find((text) => inactiveTexts.has(String(text))) ?? '')
}

/** Returns the text, or an empty one if it is the progress of an inactive bill. */
export const hideProgressIfInactive = (row: ReportRow, text: string) =>
  progressTexts.has(text) && inactiveStatus(row) ? '' : text

/** The status texts to show for a row. For an inactive bill, its status is added and its progress left out. */
export function statesOf(row: ReportRow, states: string[] = []): string[] {
  const texts = [...new Set([...states, inactiveStatus(row)])].filter(Boolean)
  return texts.some((text) => inactiveTexts.has(text)) ? texts.filter((text) => !progressTexts.has(text)) : texts
}
