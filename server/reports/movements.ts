import { sql } from '../database'

/** The stock movements of goods, by the day of the bill that moved them. */

export interface Moved {
  goods: string
  kind: number
  /** What came in, and what went out. */
  side: 1 | -1
  number: number
  value: number
}

const place = "(? = '' OR m.storehouse = ?)"

/** What lay there before a day. */
export function before(goods: string, storehouse: string, day: string): { number: number; value: number } {
  const sum = sql(
    `SELECT coalesce(sum(m.number), 0) AS number, coalesce(sum(m.value), 0) AS value
     FROM movement m JOIN posting p ON p.id = m.posting
     WHERE m.goods = ? AND ${place} AND p.date < ?`,
  )
  return sum.get(goods, storehouse, storehouse, day) as { number: number; value: number }
}

/**
 * What each kind of bill moved in a time. A bill that was taken back has moved nothing:
 * its reversal counts on the side of the movement that it undoes.
 */
export function movedBy(goods: string, storehouse: string, from: string, to: string): Moved[] {
  const sums = sql(
    `SELECT m.goods, p.kind, CASE WHEN (m.number > 0) = (p.reverses IS NULL) THEN 1 ELSE -1 END AS side,
       sum(m.number) AS number, sum(m.value) AS value
     FROM movement m JOIN posting p ON p.id = m.posting
     WHERE m.goods = ? AND ${place} AND p.date BETWEEN ? AND ? GROUP BY p.kind, side`,
  )
  return sums.all(goods, storehouse, storehouse, from, to) as Moved[]
}

export interface Movement {
  id: number
  bill: string
  line: string
  storehouse: string
  number: number
  value: number
  /** It undoes the movement of an earlier posting. */
  reverses: number | null
  posting: number
  time: string
}

/** Every movement of a goods in a time, in the order in which the bills were audited. */
export const movementsOf = (goods: string, storehouse: string, from: string, to: string) =>
  sql(
    `SELECT m.id, p.bill, m.line, m.storehouse, m.number, m.value, p.reverses, p.id AS posting, p.time, p.date, p.kind
     FROM movement m JOIN posting p ON p.id = m.posting
     WHERE m.goods = ? AND ${place} AND p.date BETWEEN ? AND ? ORDER BY p.date, m.id`,
  ).all(goods, storehouse, storehouse, from, to) as (Movement & { date: string; kind: number })[]
