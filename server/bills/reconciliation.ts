import { staff } from '../access/books'
import { layOut, sql } from '../core/database'

/** The marks with which a user tells that he has gone through a debt with the partner or the carrier. They block nothing. */

layOut(`CREATE TABLE IF NOT EXISTS reconciled (
  record TEXT PRIMARY KEY, time TEXT NOT NULL, user TEXT NOT NULL
) WITHOUT ROWID`)

type Party = 'partner' | 'carrier'

/** A partner's bill has one mark. A carrier's has one for each of its debts, which are listed apart. */
const marked = { partner: ['subject', 'bill'], carrier: ['subject', 'bill', 'type'] }

/** The id of the mark that belongs to a row of the entries or the items. */
export const recordOf = (party: Party, row: Record<string, unknown>) =>
  [party, ...marked[party].map((column) => row[column])].join('-')

/** SQL for whether such a row is marked. */
export const isReconciled = (party: Party) =>
  `(${[`'${party}'`, ...marked[party]].join(" || '-' || ")}) IN (SELECT record FROM reconciled)`

export function markOf(record: string) {
  const mark = sql('SELECT time, user FROM reconciled WHERE record = ?').get(record) as
    { time: string; user: string } | undefined
  return {
    collectionPayId: record,
    reconciliationFlag: mark ? '1' : '0',
    reconciliationDate: mark?.time ?? '',
    reconciliationBy: mark?.user ?? '',
    reconciliationBy_dictText: staff.get(mark?.user ?? '')?.realname ?? '',
  }
}

export function setMark(record: string, mark?: { time: string; user: string }): void {
  sql('DELETE FROM reconciled WHERE record = ?').run(record)
  if (mark) sql('INSERT INTO reconciled (record, time, user) VALUES (?, ?, ?)').run(record, mark.time, mark.user)
}

/** What was gone through is no longer what the bill says. */
export function dropMarks(bill: string): void {
  sql(
    "DELETE FROM reconciled WHERE record GLOB 'partner-*-' || :bill OR record GLOB 'carrier-*-' || :bill || '-*'",
  ).run({
    bill,
  })
}
