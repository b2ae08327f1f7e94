import { sql } from '../core/database'

/** Money in a time, in units of the ledger. */

interface Time {
  from: string
  to: string
}

/** What came into the accounts with bills, and what left them. */
export function moneyMoved({ from, to }: Time): { received: number; paid: number } {
  const sums = sql(
    `SELECT coalesce(sum(max(amount, 0)), 0) AS received, coalesce(-sum(min(amount, 0)), 0) AS paid FROM (
       SELECT amount FROM entry
       WHERE ledger = 'account' AND date BETWEEN ? AND ? AND live AND reason NOT IN ('bill', 'transfer')
     )`,
  )
  return sums.get(from, to) as { received: number; paid: number }
}

/** What is still owed on the audited bills of a time. */
export function owedOn(kinds: number[], { from, to }: Time): number {
  const owed = sql(
    `SELECT coalesce(sum(owed), 0) AS owed FROM bill
     WHERE kind IN (${kinds.map(Number)}) AND status = 5 AND date BETWEEN ? AND ?`,
  )
  return (owed.get(from, to) as { owed: number }).owed
}
