import { billKinds } from '@rules/bill/kinds'
import { layOut, sql } from '../core/database'
import { valuesOf, type Correction } from './stock'

/**
 * What was bought and sold, line by line, of the bills that are audited now. Reports sum it up.
 * What comes back counts below zero. The key keeps the lines of a time together.
 */
layOut(`
    CREATE TABLE IF NOT EXISTS turnover (
      book TEXT NOT NULL, date TEXT NOT NULL, kind INTEGER NOT NULL, bill INTEGER NOT NULL, line TEXT NOT NULL,
      posting INTEGER NOT NULL,
      goods TEXT NOT NULL, storehouse TEXT NOT NULL, partner TEXT NOT NULL, handler TEXT NOT NULL,
      number INTEGER NOT NULL, list INTEGER NOT NULL, net INTEGER NOT NULL, tax INTEGER NOT NULL,
      gross INTEGER NOT NULL, rebate INTEGER NOT NULL, worth INTEGER NOT NULL, freight INTEGER NOT NULL, cost INTEGER NOT NULL,
      given INTEGER NOT NULL, giftPrice INTEGER NOT NULL,
      PRIMARY KEY (book, date, kind, bill, line)
    ) WITHOUT ROWID;
    CREATE INDEX IF NOT EXISTS turnover_posting ON turnover (posting, line);
    CREATE INDEX IF NOT EXISTS turnover_goods ON turnover (goods, partner, kind, date, bill)`)

/** In basic units and, for the amounts, in millionths. */
export interface Turnover {
  number: number
  /** At the price before the discount. */
  list: number
  /** After the discount, without the tax. */
  net: number
  tax: number
  /** With the tax. */
  gross: number
  /** The line's part of what was taken off the whole bill. */
  rebate: number
  /** What is left of it after the rebate, without the tax. */
  worth: number
  /** The line's part of what the carrier takes. */
  freight: number
  cost: number
  given: number
  giftPrice: number
}
const figures = 'number list net tax gross rebate worth freight cost given giftPrice'.split(' ') as (keyof Turnover)[]

export const noTurnover: Turnover = {
  number: 0,
  list: 0,
  net: 0,
  tax: 0,
  gross: 0,
  rebate: 0,
  worth: 0,
  freight: 0,
  cost: 0,
  given: 0,
  giftPrice: 0,
}

/** A line of a bill; what it cost follows from the stock. */
export interface TurnoverLine extends Omit<Turnover, 'cost'> {
  line: string
  goods: string
  storehouse: string
  partner: string
  handler: string
}

/** Sales count what leaves, purchases what comes in. */
const costIn = (kind: number, value: number) => (billKinds[kind]?.trade === 'sells' ? -value : value)

const keys = 'book date kind bill line posting goods storehouse partner handler'.split(' ')

export function enterTurnover(
  posting: number,
  { book, date, kind, bill }: { book: string; date: string; kind: number; bill: string },
  lines: TurnoverLine[],
): void {
  if (!lines.length) return
  const values = valuesOf(posting)
  const columns = [...keys, ...figures]
  const insert = sql(`INSERT INTO turnover (${columns}) VALUES (${columns.map(() => '?')})`)
  for (const line of lines) {
    const value = values.get(line.line) ?? 0
    const row = { ...line, book, date, kind, bill, posting, cost: costIn(kind, value) }
    insert.run(...columns.map((column) => row[column as keyof typeof row]))
  }
}

export function dropTurnover(posting: number): void {
  sql('DELETE FROM turnover WHERE posting = ?').run(posting)
}

export function correctCosts(corrections: Correction[]): void {
  const correct = sql('UPDATE turnover SET cost = cost + ? WHERE posting = ? AND line = ?')
  corrections.forEach(({ posting, kind, line, change }) => correct.run(costIn(kind, change), posting, line))
}

export interface TurnoverFilter {
  book: string
  kinds: number[]
  from?: string
  to?: string
  goods?: string[]
  partners?: string[]
  handler?: string
  storehouse?: string
  bills?: string[]
}

function where({ book, kinds, from = '', to = '9999', ...filter }: TurnoverFilter): [string, string[]] {
  const conditions = ['book = ?', 'date BETWEEN ? AND ?', `kind IN (${kinds.map(Number)})`]
  const values = [book, from, to]
  const lists = {
    goods: filter.goods,
    partner: filter.partners,
    handler: filter.handler,
    storehouse: filter.storehouse,
    bill: filter.bills,
  }
  for (const [column, wanted] of Object.entries(lists)) {
    if (!wanted) continue
    conditions.push(`${column} IN (SELECT value FROM json_each(?))`)
    values.push(JSON.stringify([wanted].flat()))
  }
  return [conditions.join(' AND '), values]
}

export type TurnoverKey = 'goods' | 'partner' | 'handler' | 'storehouse' | 'bill' | 'date' | 'kind'

/** The sums of a time, one row for each value of the key, or for each pair of values. */
export function turnoverBy<Key extends TurnoverKey>(
  keys: Key[],
  filter: TurnoverFilter,
): (Turnover & Record<Key, string>)[] {
  const [condition, values] = where(filter)
  const sums = figures.map((figure) => `sum(${figure}) AS ${figure}`)
  const rows = sql(`SELECT ${[...keys, ...sums]} FROM turnover WHERE ${condition} GROUP BY ${keys}`)
  return rows.all(...values) as (Turnover & Record<Key, string>)[]
}

/** What all of a time comes to. */
export function totalTurnover(filter: TurnoverFilter): Turnover {
  const [condition, values] = where(filter)
  const sums = figures.map((figure) => `coalesce(sum(${figure}), 0) AS ${figure}`)
  return sql(`SELECT ${sums} FROM turnover WHERE ${condition}`).get(...values) as Turnover
}

/** How many bills and partners stand behind the turnover of a time, and what they came to. */
export function countTurnover(filter: TurnoverFilter): { bills: number; partners: number; amount: number } {
  const [condition, values] = where(filter)
  const counts = sql(
    `SELECT count(DISTINCT bill) AS bills, count(DISTINCT partner) AS partners,
       coalesce(sum(gross - rebate), 0) AS amount FROM turnover WHERE ${condition}`,
  )
  return counts.get(...values) as { bills: number; partners: number; amount: number }
}

/** The one gross profit of every report. */
export const profitOf = ({ worth, cost }: Pick<Turnover, 'worth' | 'cost'>) => worth - cost

/** The bill in which the partner last bought or sold the goods; a gift has no price. */
export const lastBill = (goods: string, partner: string, kinds: number[]): string | undefined => {
  const last = sql(
    `SELECT bill FROM turnover WHERE goods = ? AND partner = ? AND kind IN (${kinds.map(Number)}) AND number <> 0
     ORDER BY date DESC, bill DESC LIMIT 1`,
  ).get(goods, partner) as { bill: number } | undefined
  return last && String(last.bill)
}
