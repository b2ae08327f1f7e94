import { defineSchema, sql, withoutChanging } from '../core/database'
import { dayLength, today } from '../core/time'
// Imported first, because it creates the table of the triggers below.
import '../ledger/turnover'
import type { ReportQuery } from './query'
import { turnover, type Source } from './sources'
import { tradeSums } from './trade'

/**
 * Past months of the turnover, summed up for each partner, handler and goods, so that a year is read as quickly as
 * a month. A month is summed for a subject when it is first asked for, and again after any of its lines has changed.
 */

const subjects = ['partner', 'handler', 'goods'] as const
export type Subject = (typeof subjects)[number]

const figures = Object.keys(tradeSums)

const forgets = (change: string, row: string) => `
  CREATE TRIGGER IF NOT EXISTS turnover_${change} AFTER ${change} ON turnover
  WHEN substr(${row}.date, 1, 7) IN summed_month
  BEGIN DELETE FROM summed_month WHERE month = substr(${row}.date, 1, 7); END;`

defineSchema(`
  CREATE TABLE IF NOT EXISTS summed_month (month TEXT PRIMARY KEY) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS turnover_month (
    subject TEXT NOT NULL, date TEXT NOT NULL, kind INTEGER NOT NULL, id TEXT NOT NULL, storehouse TEXT NOT NULL,
    ${figures.map((name) => `${name} INTEGER NOT NULL`)},
    PRIMARY KEY (subject, date, kind, id, storehouse)
  ) WITHOUT ROWID;
  ${forgets('insert', 'new')} ${forgets('update', 'new')} ${forgets('delete', 'old')}`)

function sumMonth(subject: Subject, month: string): void {
  const [first, last] = [`${month}-01`, `${month}-31`]
  const ofMonth = 'FROM turnover_month WHERE subject = ? AND date = ?'
  const hasChanged = sql('INSERT OR IGNORE INTO summed_month VALUES (?)').run(month).changes
  if (hasChanged) for (const each of subjects) sql(`DELETE ${ofMonth}`).run(each, first)
  else if (sql(`SELECT 1 ${ofMonth}`).get(subject, first)) return
  sql(
    `INSERT INTO turnover_month SELECT ?, ?, kind, ${subject}, storehouse, ${figures.map((name) => `sum(${name})`)}
     FROM turnover WHERE date BETWEEN ? AND ? GROUP BY kind, ${subject}, storehouse`,
  ).run(subject, first, first, last)
}

/** Sums all months of a period that have lines, or had some when they were last summed. */
function sumMonths(subject: Subject, from: string, to: string): void {
  const next = sql(
    `SELECT min(date) AS date FROM (
       SELECT min(date) AS date FROM turnover WHERE date >= :day
       UNION ALL SELECT min(date) FROM turnover_month WHERE subject = :subject AND date >= :day)`,
  )
  const firstFrom = (day: string) => (next.get({ day, subject }) as { date: string | null }).date
  for (let day = firstFrom(from); day && day < to; day = firstFrom(`${day.slice(0, 7)}-32`))
    sumMonth(subject, day.slice(0, 7))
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

/** The turnover for sums by one subject. It uses the summed months, unless a filter needs the single lines. */
export const turnoverBy = (subject: Subject): Source => ({
  ...turnover,
  condensed(asked) {
    const others = subjects.filter((other) => other !== subject).map((other) => asked[other])
    const narrowed = [
      ...others,
      asked.department,
      asked.carrier,
      asked.search,
      asked.number,
      asked.dueFrom,
      asked.dueTo,
    ]
    const [monthsFrom, monthsTo] = wholeMonths(asked)
    if (narrowed.some(Boolean) || monthsFrom >= monthsTo) return
    withoutChanging(() => sumMonths(subject, monthsFrom, monthsTo))
    const lines = `SELECT date, kind, ${subject}, storehouse, ${figures} FROM turnover`
    return {
      values: { monthsFrom, monthsTo },
      // LIMIT keeps SQLite from applying the dates of the whole report inside these queries, in place of their own.
      rows: `${lines} WHERE date >= :from AND date < :monthsFrom
        UNION ALL ${lines} WHERE date > :monthsTo AND date <= :to
        UNION ALL SELECT date, kind, id, storehouse, ${figures} FROM turnover_month
        WHERE subject = '${subject}' AND date BETWEEN :monthsFrom AND :monthsTo LIMIT -1`,
    }
  },
})
