import { sql } from '../core/database'

/** The stock movements of goods, by the day of the bill that moved them. What was taken back has moved nothing. */

const place = "(? = '' OR storehouse = ?)"
const among = 'goods IN (SELECT value FROM json_each(?))'

export interface Sum {
  number: number
  value: number
}

export interface Moved extends Sum {
  goods: string
  kind: number
  /** What came in, and what went out. */
  side: 1 | -1
  /** After the time that is asked for. */
  later: 0 | 1
}

/**
 * What each kind of bill has moved since a day. With what lies there now it tells what lay there
 * at any time since, without reading the years before.
 */
export const movementsSince = (goods: string[], storehouse: string, from: string, to: string) =>
  sql(
    `SELECT goods, kind, date > ? AS later,
       CASE WHEN number > 0 OR (number = 0 AND value > 0) THEN 1 ELSE -1 END AS side,
       sum(number) AS number, sum(value) AS value
     FROM movement WHERE ${among} AND live = 1 AND date >= ? AND ${place} GROUP BY goods, kind, later, side`,
  ).all(to, JSON.stringify(goods), from, storehouse, storehouse) as Moved[]

/** What the carriers took for purchases, up to the end of a time and within it. */
export const purchaseFreight = (goods: string[], storehouse: string, from: string, to: string) =>
  sql(
    `SELECT goods, sum(CASE WHEN date < ? THEN freight ELSE 0 END) AS before,
       sum(CASE WHEN date < ? THEN 0 ELSE freight END) AS within
     FROM turnover WHERE date <= ? AND kind IN (2, 3, 4) AND ${among} AND ${place} AND freight <> 0 GROUP BY goods`,
  ).all(from, from, to, JSON.stringify(goods), storehouse, storehouse) as {
    goods: string
    before: number
    within: number
  }[]

export interface Movement {
  id: number
  posting: number
  date: string
  time: string
  kind: number
  bill: string
  line: string
  storehouse: string
  number: number
  value: number
  /** It undoes the movement of an earlier posting. */
  reverses: number | null
  /** What has moved since the beginning of the time, this movement included. */
  moved: number
}

export interface LedgerQuery {
  goods: string
  storehouse: string
  from: string
  to: string
  /** Reversed bills stand in the ledger twice: as they were, and taken back. */
  showReversed: boolean
}

const wanted = `FROM movement m WHERE goods = ? AND live IN (0, 1) AND date BETWEEN ? AND ? AND ${place} AND (
  live = 1 OR ?)`

const values = ({ goods, storehouse, from, to, showReversed }: LedgerQuery) => [
  goods,
  from,
  to,
  storehouse,
  storehouse,
  Number(showReversed),
]

/** One page of the movements, in the order in which the bills of a day were audited. */
export const ledgerPage = (query: LedgerQuery, pageNo: number, pageSize: number) =>
  sql(
    `SELECT row.*, CAST(m.line AS TEXT) AS line, p.time, iif(p.bill, CAST(p.bill AS TEXT), '') AS bill, p.reverses FROM (
       SELECT id, posting, date, kind, storehouse, number, value, sum(number) OVER (ORDER BY date, id) AS moved
       ${wanted} ORDER BY date, id LIMIT ? OFFSET ?
     ) AS row JOIN movement m ON m.id = row.id JOIN posting p ON p.id = row.posting ORDER BY row.date, row.id`,
  ).all(...values(query), pageSize, (pageNo - 1) * pageSize) as Movement[]

export const ledgerSums = (query: LedgerQuery) =>
  sql(
    `SELECT count(*) AS total, coalesce(sum(max(number, 0)), 0) AS came, coalesce(-sum(min(number, 0)), 0) AS went
     ${wanted}`,
  ).get(...values(query)) as { total: number; came: number; went: number }
