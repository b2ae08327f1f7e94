import { defineSchema, sql } from '../core/database'
import { queryBillNumber, queryNumber, insert, type PostingHead } from './rows'

/**
 * Links from the lines of audited bills to the lines of other bills from which they were called in (调单), with the
 * quantity. A called-in line that is a mere copy has no link.
 */

defineSchema(`
  CREATE TABLE IF NOT EXISTS link (
    posting INTEGER NOT NULL, kind INTEGER NOT NULL, bill INTEGER NOT NULL, line INTEGER NOT NULL,
    sourceBill INTEGER NOT NULL, sourceLine INTEGER NOT NULL, number INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS link_posting ON link (posting);
  CREATE INDEX IF NOT EXISTS link_source ON link (sourceBill, sourceLine)`)

export interface Link {
  line: string
  sourceBill: string
  sourceLine: string
  /** In basic units. */
  number: number
}

export function insertLinks({ posting, kind, bill }: PostingHead, links: Link[]): void {
  links.forEach((link) => insert('link', { posting, kind, bill, ...link }))
}

/** How much of a line has been called in by audited bills of one kind. */
export const calledInQuantity = (sourceBill: string, sourceLine: string, kind: number): number =>
  queryNumber(
    'SELECT sum(number) FROM link WHERE sourceBill = ? AND sourceLine = ? AND kind = ?',
    sourceBill,
    sourceLine,
    kind,
  )

/** The day of the last bill of one kind that has called in lines of a bill. */
export const lastCallOf = (sourceBill: string, kind: number): string =>
  (
    sql(
      `SELECT coalesce(max(date), '') AS date FROM link JOIN posting ON posting.id = link.posting
       WHERE sourceBill = ? AND link.kind = ?`,
    ).get(sourceBill, kind) as { date: string }
  ).date

/** The bills from which a posting's bill has called in lines. */
export function sourceBillsOf(posting: number): string[] {
  const rows = sql('SELECT DISTINCT sourceBill FROM link WHERE posting = ?').all(posting)
  return (rows as { sourceBill: number }[]).map(({ sourceBill }) => String(sourceBill))
}

/** The links from audited bills of one kind to the lines of a bill, in the order of their audits. */
export const linksTo = (sourceBill: string, kind: number) =>
  sql(
    `SELECT CAST(bill AS TEXT) AS bill, CAST(sourceLine AS TEXT) AS sourceLine, number FROM link
     WHERE sourceBill = ? AND kind = ? ORDER BY posting`,
  ).all(sourceBill, kind) as { bill: string; sourceLine: string; number: number }[]

/** The number of an audited bill that has called in lines of the posting's bill, if there is any. */
export const callingBillNumberOf = (posting: number) =>
  queryBillNumber(
    `SELECT calling.number FROM posting JOIN link ON sourceBill = posting.bill
     JOIN posting AS calling ON calling.id = link.posting WHERE posting.id = ?`,
    posting,
  )
