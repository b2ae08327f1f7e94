import { currentBook, parameter } from '../access/books'
import { defineSchema, sql } from '../core/database'
import { qrPicture } from './qrCode'

/** The link to the online shop of an account book, and the log of its visitors. The shop itself runs elsewhere. */

/** The shop with the QR code of its address; empty if the parameter 商城地址 is not set. */
export function shops() {
  const address = parameter('store').trim()
  return address ? [{ appletName: currentBook().companyName, appletCode: qrPicture(address) }] : []
}

defineSchema(`
  CREATE TABLE IF NOT EXISTS shop_visit (id INTEGER PRIMARY KEY, time TEXT NOT NULL, visitor TEXT NOT NULL);
  CREATE INDEX IF NOT EXISTS "shop_visit:time" ON shop_visit (time)`)

export const noteVisit = (visitor: string, time: string) =>
  sql('INSERT INTO shop_visit (time, visitor) VALUES (?, ?)').run(time, visitor)

interface Period {
  beginDate: string
  endDate: string
}

const fromVisitsInPeriod = 'FROM shop_visit WHERE time BETWEEN ? AND ?'
const boundsOf = ({ beginDate, endDate }: Period) => [beginDate, `${endDate || '9999'} 23:59:59`]

export const countVisits = (period: Period) =>
  (sql(`SELECT count(*) AS visits ${fromVisitsInPeriod}`).get(...boundsOf(period)) as { visits: number }).visits

/** One page of the visits, newest first. */
export function pageOfVisits(period: Period, { pageNo, pageSize }: { pageNo: number; pageSize: number }) {
  const total = countVisits(period)
  const records = sql(
    `SELECT CAST(id AS TEXT) AS id, visitor AS userName, time AS addTime ${fromVisitsInPeriod} ORDER BY time DESC LIMIT ? OFFSET ?`,
  ).all(...boundsOf(period), pageSize, (pageNo - 1) * pageSize)
  return { records, total, pages: Math.ceil(total / pageSize) }
}
