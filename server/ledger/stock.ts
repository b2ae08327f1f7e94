import { db, layOut, sql } from '../database'
import { fromUnits, share } from './figures'

/** What lies in each warehouse, what it cost, and how it came there. */

layOut(() =>
  db.exec(`
    CREATE TABLE IF NOT EXISTS stock (
      goods TEXT NOT NULL, storehouse TEXT NOT NULL,
      number INTEGER NOT NULL, value INTEGER NOT NULL, cost REAL NOT NULL,
      PRIMARY KEY (goods, storehouse)
    ) WITHOUT ROWID;
    CREATE TABLE IF NOT EXISTS movement (
      id INTEGER PRIMARY KEY, posting INTEGER NOT NULL, line TEXT NOT NULL,
      goods TEXT NOT NULL, storehouse TEXT NOT NULL, number INTEGER NOT NULL, value INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS movement_posting ON movement (posting);
    CREATE INDEX IF NOT EXISTS movement_goods ON movement (goods, storehouse);
    CREATE TABLE IF NOT EXISTS hold (
      bill TEXT NOT NULL, goods TEXT NOT NULL, storehouse TEXT NOT NULL, number INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS hold_goods ON hold (goods, storehouse, number);
    CREATE INDEX IF NOT EXISTS hold_bill ON hold (bill)`),
)

/** Goods that come into a warehouse or leave it. The value of what leaves follows from the stock. */
export interface Move {
  line: string
  goods: string
  storehouse: string
  number: number
  value?: number
}

interface Row {
  number: number
  value: number
  /** Of one basic unit, also while nothing is there. */
  cost: number
}

const rowOf = (goods: string, storehouse: string): Row => {
  const row = sql('SELECT number, value, cost FROM stock WHERE goods = ? AND storehouse = ?').get(goods, storehouse)
  return (row as Row | undefined) ?? { number: 0, value: 0, cost: 0 }
}

/** What the goods that leave are worth: their part of what lies there, and the last cost for what does not. */
function valueOf({ number, value, cost }: Row, leaving: number): number {
  if (number <= 0) return Math.round(leaving * cost)
  return leaving >= number ? value + Math.round((leaving - number) * cost) : share(value, leaving, number)
}

export function moveStock(posting: number, { line, goods, storehouse, number, value }: Move): void {
  const row = rowOf(goods, storehouse)
  const moved = value ?? -valueOf(row, -number)
  const after = { number: row.number + number, value: row.value + moved }
  const cost = after.number > 0 && after.value >= 0 ? after.value / after.number : row.cost
  sql('INSERT OR REPLACE INTO stock (goods, storehouse, number, value, cost) VALUES (?, ?, ?, ?, ?)').run(
    goods,
    storehouse,
    after.number,
    after.value,
    cost,
  )
  sql('INSERT INTO movement (posting, line, goods, storehouse, number, value) VALUES (?, ?, ?, ?, ?, ?)').run(
    posting,
    line,
    goods,
    storehouse,
    number,
    moved,
  )
}

export const movesOf = (posting: number) =>
  sql('SELECT line, goods, storehouse, number, value FROM movement WHERE posting = ? ORDER BY id').all(
    posting,
  ) as Required<Move>[]

/** The goods of which less lies in a warehouse than the moves take from it. */
export function missing(moves: Pick<Move, 'goods' | 'storehouse' | 'number'>[], available = inStock): string[] {
  const needs = new Map<string, { goods: string; storehouse: string; number: number }>()
  for (const { goods, storehouse, number } of moves) {
    const key = `${goods}/${storehouse}`
    const known = needs.get(key)?.number ?? 0
    needs.set(key, { goods, storehouse, number: known - number })
  }
  const short = [...needs.values()].filter(
    (need) => need.number > 0 && need.number > available(need.goods, need.storehouse),
  )
  return [...new Set(short.map(({ goods }) => goods))]
}

export const inStock = (goods: string, storehouse: string) => rowOf(goods, storehouse).number

/** What saved bills are about to take, leaving out one of them. */
export const heldByOthers = (bill: string) => (goods: string, storehouse: string) => {
  const held = sql('SELECT coalesce(sum(number), 0) AS held FROM hold WHERE goods = ? AND storehouse = ? AND bill <> ?')
  return (held.get(goods, storehouse, bill) as { held: number }).held
}

export function release(bill: string): void {
  sql('DELETE FROM hold WHERE bill = ?').run(bill)
}

/** A saved bill keeps what it is about to take from being promised twice. */
export function hold(bill: string, moves: Move[]): void {
  release(bill)
  for (const { goods, storehouse, number } of moves) {
    if (number < 0)
      sql('INSERT INTO hold (bill, goods, storehouse, number) VALUES (?, ?, ?, ?)').run(
        bill,
        goods,
        storehouse,
        -number,
      )
  }
}

/** The cost of one basic unit, as it would leave the warehouse now. */
export const costOf = (goods: string, storehouse: string) => rowOf(goods, storehouse).cost

/** Gives goods without a cost the one that the user enters. */
export function setCost(posting: number, goods: string, storehouse: string, cost: number): void {
  const row = rowOf(goods, storehouse)
  moveStock(posting, { line: '', goods, storehouse, number: 0, value: Math.round(row.number * cost) - row.value })
  sql('UPDATE stock SET cost = ? WHERE goods = ? AND storehouse = ?').run(cost, goods, storehouse)
}

export interface StockFigures {
  number: number
  /** What is there less what saved bills are about to take. */
  useNumber: number
  costPrice: number
}

/** The stock of one goods, in one warehouse or in all together. */
export function stockOf(goods: string, storehouse = ''): StockFigures {
  const place = "goods = ? AND (? = '' OR storehouse = ?)"
  const row = sql(
    `SELECT coalesce(sum(number), 0) AS number, coalesce(sum(value), 0) AS value, coalesce(max(cost), 0) AS cost,
       (SELECT coalesce(sum(number), 0) FROM hold WHERE ${place}) AS held
     FROM stock WHERE ${place}`,
  ).get(goods, storehouse, storehouse, goods, storehouse, storehouse) as Row & { held: number }
  return {
    number: fromUnits(row.number),
    useNumber: fromUnits(row.number - row.held),
    costPrice: row.number > 0 ? row.value / row.number : row.cost,
  }
}

/** Whether goods have ever come into the warehouse. */
export const wasUsed = (storehouse: string): boolean =>
  Boolean(sql('SELECT 1 FROM stock WHERE storehouse = ? LIMIT 1').get(storehouse))
