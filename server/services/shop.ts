import { currentBook, parameter } from '../access/books'
import { defineSchema, sql } from '../core/database'
import { qrPicture } from './qrCode'

/** The online shop of a book, and who has looked in. The shop itself runs elsewhere. */

/** A book has a shop once its parameters say where that is. */
export function shops() {
  const address = parameter('store').trim()
  return address ? [{ appletName: currentBook().companyName, appletCode: qrPicture(address) }] : []
}

defineSchema(`
  CREATE TABLE IF NOT EXISTS shop_visit (id INTEGER PRIMARY KEY, time TEXT NOT NULL, visitor TEXT NOT NULL);
  CREATE INDEX IF NOT EXISTS "shop_visit:time" ON shop_visit (time)`)

export const noteVisit = (visitor: string, time: string) =>
  sql('INSERT INTO shop_visit (time, visitor) VALUES (?, ?)').run(time, visitor)

interface Days {
  beginDate: string
  endDate: string
}

const within = 'FROM shop_visit WHERE time BETWEEN ? AND ?'
const times = ({ beginDate, endDate }: Days) => [beginDate, `${endDate || '9999'} 23:59:59`]

export const countVisits = (days: Days) =>
  (sql(`SELECT count(*) AS visits ${within}`).get(...times(days)) as { visits: number }).visits

/** The newest first. */
export function pageOfVisits(days: Days, { pageNo, pageSize }: { pageNo: number; pageSize: number }) {
  const total = countVisits(days)
  const records = sql(
    `SELECT CAST(id AS TEXT) AS id, visitor AS userName, time AS addTime ${within} ORDER BY time DESC LIMIT ? OFFSET ?`,
  ).all(...times(days), pageSize, (pageNo - 1) * pageSize)
  return { records, total, pages: Math.ceil(total / pageSize) }
}
