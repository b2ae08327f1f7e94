import { staff } from '../../access/books'
import { defineSchema, sql } from '../../core/database'

/** Reconciliation marks (对账标记) on debts that the user has checked with the partner or carrier. They block nothing. */

defineSchema(`CREATE TABLE IF NOT EXISTS reconciled (
  record TEXT PRIMARY KEY, time TEXT NOT NULL, user TEXT NOT NULL
) WITHOUT ROWID`)

type Party = 'partner' | 'carrier'

/**
 * The columns of a ledger row that identify its mark. A partner has one mark for each bill. A carrier has one for each
 * debt of a bill, since these are listed separately.
 */
const markColumns = { partner: ['subject', 'bill'], carrier: ['subject', 'bill', 'type'] }

/** The id of the mark that belongs to a ledger row. */
export const markIdOf = (party: Party, row: Record<string, unknown>) =>
  [party, ...markColumns[party].map((column) => row[column])].join('-')

/** SQL condition: the ledger row has a reconciliation mark. */
export const isReconciled = (party: Party) =>
  `(${[`'${party}'`, ...markColumns[party]].join(" || '-' || ")}) IN (SELECT record FROM reconciled)`

/** The id of the bill whose row has this mark; "0" for an opening balance. */
export const billOfMark = (record: string) => record.split('-')[2]

/** The fields of a mark for a reply, also if there is none. */
export function markToReply(record: string) {
  const mark = sql('SELECT time, user FROM reconciled WHERE record = ?').get(record) as
    { time: string; user: string } | undefined
  const bill = sql("SELECT doc ->> '$.revision' AS revision FROM bill_head WHERE id = ?").get(billOfMark(record)) as
    { revision: number } | undefined
  return {
    collectionPayId: record,
    /** Comes back with a new mark, which must not be set on amounts that the user has not seen. */
    billRevision: bill?.revision,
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

/** Deletes the marks of a bill, when its content has changed. */
export function deleteMarksOfBill(bill: string): void {
  sql(
    "DELETE FROM reconciled WHERE record GLOB 'partner-*-' || :bill OR record GLOB 'carrier-*-' || :bill || '-*'",
  ).run({
    bill,
  })
}
