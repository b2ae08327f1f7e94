import { isBusy } from '../core/busyBooks'
import { currentBookId, defineSchema, defineSchemaWith, sql, writeUnnoticed } from '../core/database'
import { dayLength, today } from '../core/time'
// Imported first, because it creates the table of the triggers below.
import '../ledger/turnover'
import type { ReportQuery } from './query'
import { turnover, type Source } from './sources'
import { tradeSums } from './trade'

/**
 * The turnover of past months, summed by partner, by handler and by goods, so that reports read a year as quickly as a
 * month. The sums of a month are stored when a report first needs them, and again after any of its lines has changed.
 */

const subjects = ['partner', 'handler', 'goods'] as const
export type Subject = (typeof subjects)[number]

const columns = Object.keys(tradeSums)

/** A trigger that drops a month from the list of summed months when a line of it changes. */
const droppingTrigger = (change: string, row: string) => `
  CREATE TRIGGER IF NOT EXISTS turnover_${change} AFTER ${change} ON turnover
  WHEN substr(${row}.date, 1, 7) IN summed_month
  BEGIN DELETE FROM summed_month WHERE month = substr(${row}.date, 1, 7); END;`

const keys = ['subject', 'date', 'kind', 'id', 'storehouse']

// Nothing is lost with the stored sums, so a table with other columns than today's is simply made anew.
defineSchemaWith('book', (database) => {
  const stored = (database.pragma('table_info(turnover_month)') as { name: string }[]).map(({ name }) => name)
  if (String(stored) !== String([...keys, ...columns])) database.exec('DROP TABLE IF EXISTS turnover_month')
})

defineSchema(`
  CREATE TABLE IF NOT EXISTS summed_month (month TEXT PRIMARY KEY) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS turnover_month (
    subject TEXT NOT NULL, date TEXT NOT NULL, kind INTEGER NOT NULL, id TEXT NOT NULL, storehouse TEXT NOT NULL,
    ${columns.map((name) => `${name} INTEGER NOT NULL`)},
    PRIMARY KEY (${keys})
  ) WITHOUT ROWID;
  ${droppingTrigger('insert', 'new')} ${droppingTrigger('update', 'new')} ${droppingTrigger('delete', 'old')}`)

const storedSums = 'FROM turnover_month WHERE subject = ? AND date = ?'

/** Whether the sums of a month are stored and up to date. */
const isSummed = (subject: Subject, month: string) =>
  Boolean(
    sql(`SELECT 1 FROM summed_month WHERE month = ? AND EXISTS (SELECT 1 ${storedSums})`).get(
      month,
      subject,
      `${month}-01`,
    ),
  )

function sumMonth(subject: Subject, month: string): void {
  const [first, last] = [`${month}-01`, `${month}-31`]
  const hasChanged = sql('INSERT OR IGNORE INTO summed_month VALUES (?)').run(month).changes
  if (hasChanged) for (const each of subjects) sql(`DELETE ${storedSums}`).run(each, first)
  sql(
    `INSERT INTO turnover_month SELECT ?, ?, kind, ${subject}, storehouse, ${columns.map((name) => `sum(${name})`)}
     FROM turnover WHERE date BETWEEN ? AND ? GROUP BY kind, ${subject}, storehouse`,
  ).run(subject, first, first, last)
}

/** The months in a period whose sums are to be stored: they have lines, or had some when they were last summed. */
function monthsToSum(subject: Subject, from: string, to: string): string[] {
  const firstDay = sql(
    `SELECT min(date) AS date FROM (
       SELECT min(date) AS date FROM turnover WHERE date >= :day
       UNION ALL SELECT min(date) FROM turnover_month WHERE subject = :subject AND date >= :day)`,
  )
  const nextDay = (day: string) => (firstDay.get({ day, subject }) as { date: string | null }).date
  const months: string[] = []
  for (let day = nextDay(from); day && day < to; day = nextDay(`${day.slice(0, 7)}-32`)) months.push(day.slice(0, 7))
  return months.filter((month) => !isSummed(subject, month))
}

const isLastOfMonth = (day: string) => new Date(Date.parse(day) + dayLength).getUTCDate() === 1

/** The bounds of the complete past months in the period. The days 00 and 32 lie between two months. */
function wholeMonths({ from, to }: ReportQuery): [string, string] {
  const begins = from.endsWith('-01') ? from : `${from.slice(0, 7)}-32`
  const ends = [
    isLastOfMonth(to) ? `${to.slice(0, 7)}-32` : `${to.slice(0, 7)}-00`,
    `${today().slice(0, 7)}-00`,
  ].sort()[0]
  return [begins, ends]
}

/** The turnover, for sums by one subject. It reads the stored sums, unless a filter needs the single lines. */
export const turnoverBy = (subject: Subject): Source => ({
  ...turnover,
  condensed(query) {
    const otherSubjects = subjects.filter((other) => other !== subject).map((other) => query[other])
    const otherFilters = [
      ...otherSubjects,
      query.department,
      query.carrier,
      query.search,
      query.number,
      query.dueFrom,
      query.dueTo,
    ]
    const [monthsFrom, monthsTo] = wholeMonths(query)
    if (otherFilters.some(Boolean) || monthsFrom >= monthsTo) return
    const months = monthsToSum(subject, monthsFrom, monthsTo)
    // Nobody waits for another thread that changes the account book, only to store sums.
    if (months.length && isBusy(currentBookId())) return
    if (months.length) writeUnnoticed(() => months.forEach((month) => sumMonth(subject, month)))
    const lines = `SELECT date, kind, ${subject}, storehouse, ${columns} FROM turnover`
    return {
      values: { monthsFrom, monthsTo },
      // LIMIT stops SQLite from replacing the dates in these queries by those of the whole report.
      rows: `${lines} WHERE date >= :from AND date < :monthsFrom
        UNION ALL ${lines} WHERE date > :monthsTo AND date <= :to
        UNION ALL SELECT date, kind, id, storehouse, ${columns} FROM turnover_month
        WHERE subject = '${subject}' AND date BETWEEN :monthsFrom AND :monthsTo LIMIT -1`,
    }
  },
})
