import { layOut, sql } from '../core/database'
import { workOutCosts, type Lying, type Step } from './costing'
import type { Account } from './entries'
import { figure, insert, type Cause } from './rows'
import { keepStock, lyingByWarehouse, type Quantity } from './stock'

/** How goods came and left, in the order of audit, and what they were worth. */

layOut(`
  CREATE TABLE IF NOT EXISTS movement (
    id INTEGER PRIMARY KEY, posting INTEGER NOT NULL, kind INTEGER NOT NULL,
    bill INTEGER NOT NULL DEFAULT 0, line INTEGER NOT NULL, date TEXT NOT NULL,
    goods TEXT NOT NULL, storehouse TEXT NOT NULL, number INTEGER NOT NULL, value INTEGER NOT NULL,
    -- Basis and cost are figures kept as text, which passes through JSON without losing a digit.
    rule TEXT NOT NULL DEFAULT 'typed', basis TEXT, cost TEXT,
    -- The entry that takes the other side of the value.
    entry INTEGER,
    live INTEGER NOT NULL DEFAULT 1
  );
  CREATE INDEX IF NOT EXISTS movement_posting ON movement (posting);
  CREATE INDEX IF NOT EXISTS movement_order ON movement (goods, live);
  CREATE INDEX IF NOT EXISTS movement_kind ON movement (goods, live, kind, date, storehouse, number, value)`)

/** Goods move at the average of their warehouse, unless what comes in names a value or a source. */
export interface Move extends Quantity {
  line: string
  value?: number
  /** The line with which the goods left: of an audited bill, or an earlier move of this one. */
  source?: { bill?: string; line: string }
  /** Nothing moves, and this is what a basic unit costs from now on. */
  price?: number
  /** Takes the other side of the value, now and whenever it changes. The cost of a sale needs none. */
  against?: Account
}

function ruleOf({ goods, number, value, source, price }: Move, { posting }: Cause): Pick<Step, 'rule' | 'basis'> {
  if (price !== undefined) return { rule: 'price', basis: price }
  if (number > 0 && value !== undefined) return { rule: 'typed', basis: 0 }
  const left = number > 0 && source ? departureOf(goods, source, posting) : 0
  return { rule: left ? 'source' : 'average', basis: left }
}

const departureOf = (goods: string, { bill, line }: NonNullable<Move['source']>, own: number) =>
  figure(
    `SELECT id FROM movement INDEXED BY movement_posting WHERE posting = ? AND line = ? AND goods = ? AND number < 0`,
    bill ? figure('SELECT id FROM posting WHERE bill = ? AND live', bill) : own,
    line,
    goods,
  )

const movementWithId = (id: number) =>
  sql('SELECT number, value FROM movement WHERE id = ?').get(id) as Pick<Step, 'number' | 'value'>

const asText = (figure: number | null) => (figure === null ? null : String(figure))

/** Answers the movements whose value is new: this one, and those that it has repriced. */
export function moveStock(cause: Cause, move: Move, entry: number | null): number[] {
  const { posting, kind, bill, date } = cause
  const { goods, storehouse, number } = move
  const stock = lyingByWarehouse(goods)
  const before = stock.get(storehouse) ?? { number: 0, value: 0, cost: 0 }
  const step: Step = { id: 0, storehouse, number, value: move.value ?? 0, cost: null, ...ruleOf(move, cause) }
  const after = workOutCosts(stock, [step], movementWithId).get(storehouse)!
  const { value, rule, basis, cost } = step
  const id = insert('movement', {
    ...{ posting, kind, bill: Number(bill), line: Number(move.line), date, goods, storehouse, number, value },
    ...{ rule, basis: asText(basis || null), cost: asText(cost), entry },
  })
  keepStock(goods, storehouse, after)
  const pricesWhatLeft = before.number < 0 && number >= 0
  return pricesWhatLeft ? [id, ...replay(goods, id, [storehouse])] : [id]
}

type Row = [number, string, number, number, Step['rule'], string | null, string | null]

/** As one text, which is many times faster than row by row. */
function stepsOf(goods: string, range: string, id: number): Step[] {
  const { rows } = sql(
    `SELECT json_group_array(json_array(id, storehouse, number, value, rule, basis, cost)) AS rows
     FROM (SELECT id, storehouse, number, value, rule, basis, cost FROM movement INDEXED BY movement_order WHERE goods = ? AND live = 1 AND ${range})`,
  ).get(goods, id) as { rows: string }
  return (JSON.parse(rows) as Row[]).map(([id, storehouse, number, value, rule, basis, cost]) => {
    return { id, storehouse, number, value, rule, basis: Number(basis), cost: cost === null ? null : Number(cost) }
  })
}

function* stepsBefore(goods: string, first: number): Generator<Step> {
  const page = (id: number) => stepsOf(goods, 'id < ? ORDER BY id DESC LIMIT 200', id)
  for (let steps = page(first); steps.length; steps = page(steps.at(-1)!.id)) yield* steps
}

function lastKnownCost(goods: string, storehouse: string, before: number): number {
  const last = sql(
    `SELECT cost FROM movement INDEXED BY movement_order
     WHERE goods = ? AND live = 1 AND id < ? AND storehouse = ? ORDER BY id DESC LIMIT 1`,
  ).get(goods, before, storehouse) as { cost: string } | undefined
  return Number(last?.cost ?? 0)
}

/**
 * The steps since a movement, with what lay there before them. What had left before it came is still to be priced,
 * so the way back goes on until no warehouse that has seen a change since is short of goods.
 */
function rewind(goods: string, first: number, changed: string[]): [start: Map<string, Lying>, steps: Step[]] {
  const start = lyingByWarehouse(goods)
  const touched = new Set(changed)
  const undo = (step: Step) => {
    const lying = start.get(step.storehouse)!
    lying.number -= step.number
    lying.value -= step.value
    touched.add(step.storehouse)
  }
  const isShort = () => [...touched].some((storehouse) => start.get(storehouse)!.number < 0)

  const since = stepsOf(goods, 'id >= ? ORDER BY id', first)
  since.forEach(undo)
  const before: Step[] = []
  for (const step of isShort() ? stepsBefore(goods, first) : []) {
    undo(step)
    before.push(step)
    if (!isShort()) break
  }
  for (const storehouse of touched) {
    const lying = start.get(storehouse)!
    lying.cost = lying.number
      ? lying.value / lying.number
      : lastKnownCost(goods, storehouse, before.at(-1)?.id ?? first)
  }
  return [start, [...before.reverse(), ...since]]
}

/** Works out anew what a goods has cost since a change in some warehouses; answers the movements that it changed. */
function replay(goods: string, first: number, changed: string[]): number[] {
  const [start, steps] = rewind(goods, first, changed)
  const before = steps.map(({ value, cost }) => ({ value, cost }))
  workOutCosts(start, steps, movementWithId).forEach((lying, storehouse) => keepStock(goods, storehouse, lying))
  steps.forEach(({ id, cost }, index) => {
    if (cost !== before[index].cost) sql('UPDATE movement SET cost = ? WHERE id = ?').run(asText(cost), id)
  })
  const revalued = steps.filter(({ value }, index) => value !== before[index].value)
  sql(
    'UPDATE movement SET value = step.value FROM json_each(?) AS step WHERE movement.id = CAST(step.key AS INTEGER)',
  ).run(`{${revalued.map(({ id, value }) => `"${id}":${value}`)}}`)
  return revalued.map(({ id }) => id)
}

export const movementsOf = (posting: number) =>
  sql('SELECT id, CAST(line AS TEXT) AS line, goods, storehouse, number, value FROM movement WHERE posting = ?').all(
    posting,
  ) as (Quantity & { id: number; line: string; value: number })[]

/** What has moved since costs what it would have cost without the posting; answers the movements that have changed. */
export function withdrawMovements(posting: number): number[] {
  const changes = new Map<string, { first: number; storehouses: string[] }>()
  const takeOut = sql('UPDATE stock SET number = number - ?, value = value - ? WHERE goods = ? AND storehouse = ?')
  for (const { id, goods, storehouse, number, value } of movementsOf(posting)) {
    takeOut.run(number, value, goods, storehouse)
    const { first = id, storehouses = [] } = changes.get(goods) ?? {}
    changes.set(goods, { first: Math.min(first, id), storehouses: [...storehouses, storehouse] })
  }
  sql('UPDATE movement SET live = 0 WHERE posting = ?').run(posting)
  return [...changes].flatMap(([goods, { first, storehouses }]) => replay(goods, first, storehouses))
}
