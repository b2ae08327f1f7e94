import { layOut, sql } from '../core/database'
import { workOutCosts, type Lying, type Step } from './costing'
import { fromUnits } from './figures'

/** What lies in each warehouse, what it cost, and how it came there. */

layOut(`
    CREATE TABLE IF NOT EXISTS stock (
      goods TEXT NOT NULL, storehouse TEXT NOT NULL,
      number INTEGER NOT NULL, value INTEGER NOT NULL, cost REAL NOT NULL,
      PRIMARY KEY (goods, storehouse)
    ) WITHOUT ROWID;
    CREATE TABLE IF NOT EXISTS movement (
      id INTEGER PRIMARY KEY, posting INTEGER NOT NULL, date TEXT NOT NULL, kind INTEGER NOT NULL,
      line TEXT NOT NULL, goods TEXT NOT NULL, storehouse TEXT NOT NULL,
      number INTEGER NOT NULL, value INTEGER NOT NULL, price REAL,
      -- Nobody has taken it back, and it takes nothing back.
      live INTEGER NOT NULL DEFAULT 1
    );
    CREATE INDEX IF NOT EXISTS movement_posting ON movement (posting);
    CREATE INDEX IF NOT EXISTS movement_place ON movement (goods, storehouse, live);
    CREATE INDEX IF NOT EXISTS movement_date ON movement (goods, live, date, storehouse, kind, number, value);
    CREATE TABLE IF NOT EXISTS hold (
      bill TEXT NOT NULL, goods TEXT NOT NULL, storehouse TEXT NOT NULL, number INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS hold_goods ON hold (goods, storehouse, number);
    CREATE INDEX IF NOT EXISTS hold_bill ON hold (bill)`)

interface Place {
  goods: string
  storehouse: string
}

/** Goods that come into a warehouse with their value, or leave it; or the cost that a user gives those without one. */
export interface Move extends Place {
  line: string
  number: number
  value?: number
  price?: number
}

/** What moves the goods: the entry in the books with its day. */
export interface Cause {
  posting: number
  date: string
  kind: number
}

/** A movement whose cost has turned out to be another. */
export interface Correction {
  posting: number
  kind: number
  line: string
  change: number
}

const lyingAt = ({ goods, storehouse }: Place): Lying => {
  const row = sql('SELECT number, value, cost FROM stock WHERE goods = ? AND storehouse = ?').get(goods, storehouse)
  return (row as Lying | undefined) ?? { number: 0, value: 0, cost: 0 }
}

function keep({ goods, storehouse }: Place, { number, value, cost }: Lying): void {
  const write = sql('INSERT OR REPLACE INTO stock (goods, storehouse, number, value, cost) VALUES (?, ?, ?, ?, ?)')
  write.run(goods, storehouse, number, value, cost)
}

const columns = 'posting date kind line goods storehouse number value price live'.split(' ')

function enter({ posting, date, kind }: Cause, { line, goods, storehouse }: Move, step: Step, live: 0 | 1): number {
  const insert = sql(`INSERT INTO movement (${columns}) VALUES (${columns.map(() => '?')})`)
  const { number, value, price } = step
  const row = insert.run(posting, date, kind, line, goods, storehouse, number, value, price, live)
  return Number(row.lastInsertRowid)
}

type Row = Step & Omit<Correction, 'change'> & { id: number }

/** The movements from the last one on. They come in pages: a statement that is left half-way keeps the database busy. */
function* backwards({ goods, storehouse }: Place): Generator<Row> {
  const size = 100
  const page = sql(
    `SELECT id, posting, kind, line, number, value, price FROM movement
     WHERE goods = ? AND storehouse = ? AND live = 1 AND id < ? ORDER BY id DESC LIMIT ${size}`,
  )
  let rows: Row[]
  let before = Number.MAX_SAFE_INTEGER
  do {
    rows = page.all(goods, storehouse, before) as Row[]
    yield* rows
    before = rows.at(-1)?.id ?? 0
  } while (rows.length === size)
}

/**
 * Works out anew what goods have cost since a movement. Goods that had left before they came are part of it, and
 * so is what they cost last: the way back leads to a time when some lay there.
 */
function rework(place: Place, first: number): Correction[] {
  const start = { ...lyingAt(place), cost: 0 }
  const rows: Row[] = []
  for (const row of backwards(place)) {
    if (row.id < first && start.number > 0) break
    rows.push(row)
    start.number -= row.number
    start.value -= row.value
  }
  rows.reverse()
  if (start.number > 0) start.cost = start.value / start.number
  const before = rows.map(({ value }) => value)
  keep(place, workOutCosts(start, rows))
  return rows.flatMap(({ id, posting, kind, line, value }, index) => {
    const change = value - before[index]
    if (!change) return []
    sql('UPDATE movement SET value = ? WHERE id = ?').run(value, id)
    return { posting, kind, line, change }
  })
}

export function moveStock(cause: Cause, move: Move): Correction[] {
  const lying = lyingAt(move)
  const step = { number: move.number, value: move.value ?? 0, price: move.price ?? null }
  if (lying.number >= 0 || step.number < 0) {
    keep(move, workOutCosts(lying, [step]))
    enter(cause, move, step, 1)
    return []
  }
  const id = enter(cause, move, step, 1)
  keep(move, { ...lying, number: lying.number + step.number, value: lying.value + step.value })
  return rework(move, id)
}

/** Takes the movements of a posting back. What has left since costs what it would have cost without them. */
export function reverseStock(posting: number, cause: Cause): Correction[] {
  const moves = sql(
    'SELECT id, line, goods, storehouse, number, value, price FROM movement WHERE posting = ? ORDER BY id DESC',
  ).all(posting) as (Move & Step & { id: number })[]
  const places = new Map<string, Place & { first: number }>()
  for (const move of moves) {
    const { id, goods, storehouse, number, value } = move
    const { cost, ...lying } = lyingAt(move)
    sql('UPDATE movement SET live = 0 WHERE id = ?').run(id)
    enter(cause, move, { number: -number, value: -value, price: null }, 0)
    keep(move, { number: lying.number - number, value: lying.value - value, cost })
    places.set(`${goods}/${storehouse}`, { goods, storehouse, first: id })
  }
  return [...places.values()].flatMap((place) => rework(place, place.first))
}

/** What the movements of a posting were worth, by the lines of its bill. */
export function valuesOf(posting: number): Map<string, number> {
  const rows = sql('SELECT line, value FROM movement WHERE posting = ?').all(posting)
  return new Map((rows as { line: string; value: number }[]).map(({ line, value }) => [line, value]))
}

/** The goods of which less is there than the moves take, counted apart by the key. */
export function missing<M extends { goods: string; number: number }>(
  moves: M[],
  keyOf: (move: M) => string,
  available: (move: M) => number,
): string[] {
  const needs = new Map<string, { move: M; taken: number }>()
  for (const move of moves) {
    const key = keyOf(move)
    needs.set(key, { move, taken: (needs.get(key)?.taken ?? 0) - move.number })
  }
  const short = [...needs.values()].filter(({ move, taken }) => taken > 0 && taken > available(move))
  return short.map(({ move }) => move.goods)
}

export const inStock = (goods: string, storehouse: string) => lyingAt({ goods, storehouse }).number

/** What is left when every saved bill but one has taken what it is about to take. */
export const usableStock = (bill: string) => (goods: string, storehouse: string) => {
  const held = sql('SELECT coalesce(sum(number), 0) AS held FROM hold WHERE goods = ? AND storehouse = ? AND bill <> ?')
  return inStock(goods, storehouse) - (held.get(goods, storehouse, bill) as { held: number }).held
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
export const costOf = (goods: string, storehouse: string) => lyingAt({ goods, storehouse }).cost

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
  ).get(goods, storehouse, storehouse, goods, storehouse, storehouse) as Lying & { held: number }
  return {
    number: fromUnits(row.number),
    useNumber: fromUnits(row.number - row.held),
    costPrice: row.number > 0 ? row.value / row.number : row.cost,
  }
}

/** Whether goods have ever come into the warehouse. */
export const wasUsed = (storehouse: string): boolean =>
  Boolean(sql('SELECT 1 FROM stock WHERE storehouse = ? LIMIT 1').get(storehouse))
