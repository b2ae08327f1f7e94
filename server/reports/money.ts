import { sql } from '../core/database'

/** Money in a time, in units of the ledger. */

interface Time {
  from: string
  to: string
}

/** What came into the accounts with bills, and what left them. */
export function moneyMoved(book: string, { from, to }: Time): { received: number; paid: number } {
  const sums = sql(
    `SELECT coalesce(sum(max(amount, 0)), 0) AS received, coalesce(-sum(min(amount, 0)), 0) AS paid FROM (
       SELECT sum(e.amount) AS amount FROM entry e JOIN posting p ON p.id = e.posting
       WHERE p.book = ? AND p.date BETWEEN ? AND ? AND e.ledger = 'account' AND p.kind > 0 AND p.bill <> ''
       GROUP BY p.bill, e.subject, e.reason
     )`,
  )
  return sums.get(book, from, to) as { received: number; paid: number }
}

/** What is still owed on the audited bills of a time. */
export function owedOn(book: string, kinds: number[], { from, to }: Time): number {
  const owed = sql(
    `SELECT coalesce(sum(owed), 0) AS owed FROM bill
     WHERE book = ? AND kind IN (${kinds.map(Number)}) AND status = 5 AND date BETWEEN ? AND ?`,
  )
  return (owed.get(book, from, to) as { owed: number }).owed
}
