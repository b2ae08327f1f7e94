import { defineSchema, sql } from '../core/database'
import { isAnyNegative, computeCosts, type StockBalance, type Step } from './costing'
import type { Account } from './entries'
import { queryNumber, insert, type PostingHead } from './rows'
import { writeBalance, balancesByWarehouse, refuseTooLarge, type Quantity } from './stock'

/** The stock movements with their values. Their order, by posting and then by id, is the order of costs. */

defineSchema(`
  CREATE TABLE IF NOT EXISTS movement (
    id INTEGER PRIMARY KEY, posting INTEGER NOT NULL, kind INTEGER NOT NULL,
    bill INTEGER NOT NULL DEFAULT 0, line INTEGER NOT NULL, date TEXT NOT NULL,
    goods TEXT NOT NULL, storehouse TEXT NOT NULL, number INTEGER NOT NULL, value INTEGER NOT NULL,
    -- Basis and cost are figures kept as text, which passes through JSON without losing a digit.
    rule TEXT NOT NULL DEFAULT 'typed', basis TEXT, cost TEXT,
    -- The counter-entry, whose amount follows the value.
    entry INTEGER,
    live INTEGER NOT NULL DEFAULT 1
  );
  CREATE INDEX IF NOT EXISTS movement_line ON movement (posting, line);
  CREATE INDEX IF NOT EXISTS movement_order ON movement (goods, live, posting);
  CREATE INDEX IF NOT EXISTS movement_kind ON movement (goods, live, kind, date, storehouse, number, value)`)

/** A movement is valued at the average cost of its warehouse, unless incoming goods name a value or a source. */
export interface Move extends Quantity {
  line: string
  value?: number
  /** The value is worked out from what went into the goods. Until then it is `value`. */
  isMade?: boolean
  /** The cost per basic unit of incoming goods without a value, if none is known in any warehouse. */
  presetCost?: number
  /** The line with which the same goods left: a line of an audited bill, or of this bill where none is named. */
  source?: { bill?: string; line: string }
  /** The new cost per basic unit, for a cost adjustment. Such a move has no quantity. */
  price?: number
  /** The cost per basic unit that a user has entered because none was known. Such a move has no quantity. */
  missingCost?: number
  /** The account of the counter-entry, which follows the value. Sales have none: the turnover holds their cost. */
  counterAccount?: Account
}

/** A step with its posting, which decides its place in the order of costs. */
interface PlacedStep extends Step {
  posting: number
}

type Row = [number, number, string, number, number, Step['rule'], string | null, string | null]

const columns = 'posting, id, storehouse, number, value, rule, basis, cost'

/** Reads movements of a goods as one JSON text, which is many times faster than row by row. */
function stepsOf(goods: string, range: string, ...values: number[]): PlacedStep[] {
  const { rows } = sql(
    `SELECT json_group_array(json_array(${columns})) AS rows
     FROM (SELECT ${columns} FROM movement INDEXED BY movement_order WHERE goods = ? AND live = 1 AND ${range})`,
  ).get(goods, ...values) as { rows: string }
  // Array destructuring is several times slower here.
  return (JSON.parse(rows) as Row[]).map((row) => ({
    posting: row[0],
    id: row[1],
    storehouse: row[2],
    number: row[3],
    value: row[4],
    rule: row[5],
    basis: Number(row[6]),
    cost: row[7] === null ? null : Number(row[7]),
  }))
}

/** The steps after a posting. Checks first whether there are any: most bills are the last to move their goods. */
const stepsAfter = (goods: string, posting: number): PlacedStep[] =>
  queryNumber(
    'SELECT 1 FROM movement INDEXED BY movement_order WHERE goods = ? AND live = 1 AND posting > ?',
    goods,
    posting,
  )
    ? stepsOf(goods, 'posting > ? ORDER BY posting, id', posting)
    : []

/** Yields the steps before a posting, the latest first. */
function* stepsBefore(goods: string, posting: number): Generator<PlacedStep> {
  const page = (posting: number, id: number) =>
    stepsOf(goods, '(posting, id) < (?, ?) ORDER BY posting DESC, id DESC LIMIT 1000', posting, id)
  for (let steps = page(posting, 0); steps.length; steps = page(steps.at(-1)!.posting, steps.at(-1)!.id)) yield* steps
}

interface Place {
  posting: number
  id: number
}

/** The last known cost before a place in the order of costs. The condition chooses among the earlier movements. */
function lastCostBefore(goods: string, { posting, id }: Place, condition: string, ...values: string[]): number {
  const last = sql(
    `SELECT cost FROM movement INDEXED BY movement_order
     WHERE goods = ? AND live = 1 AND (posting, id) < (?, ?) AND ${condition} ORDER BY posting DESC, id DESC LIMIT 1`,
  ).get(goods, posting, id, ...values) as { cost: string } | undefined
  return Number(last?.cost ?? 0)
}

/** The last known cost in any warehouse. Warehouses that held goods then do not count, since they have an average. */
const lastCostAnywhere = (goods: string, before: Place) => lastCostBefore(goods, before, 'CAST(cost AS REAL) > 0')

/** Whether one of the steps brings goods into a warehouse that is below zero, which revalues the goods that left it. */
function coversShortfall(balances: Map<string, StockBalance>, steps: Step[]): boolean {
  const quantities = new Map([...balances].map(([storehouse, { number }]) => [storehouse, number]))
  return steps.some(({ storehouse, number }) => {
    const before = quantities.get(storehouse) ?? 0
    quantities.set(storehouse, before + number)
    return before < 0 && number >= 0
  })
}

/**
 * Returns the steps that must be computed again when a posting is added or removed, and the stock before them. They
 * begin at the posting. If they revalue goods that left below zero, they begin earlier, where no warehouse was below
 * zero yet.
 */
function rewind(goods: string, posting: number, added: PlacedStep[], removed: PlacedStep[]) {
  const start = balancesByWarehouse(goods)
  const changed = new Set<string>()
  function undo({ storehouse, number, value }: Step): void {
    const balance = start.get(storehouse)!
    balance.number -= number
    balance.value -= value
    changed.add(storehouse)
  }

  const later = stepsAfter(goods, posting)
  const [formerSteps, newSteps] = [removed, added].map((steps) => [...steps, ...later])
  formerSteps.forEach(undo)
  const before: PlacedStep[] = []
  if (isAnyNegative(start) && [formerSteps, newSteps].some((steps) => coversShortfall(start, steps))) {
    for (const step of stepsBefore(goods, posting)) {
      undo(step)
      before.push(step)
      if (!isAnyNegative(start)) break
    }
  }
  const first = before.at(-1) ?? { posting, id: 0 }
  for (const storehouse of changed) {
    const balance = start.get(storehouse)!
    balance.cost =
      balance.number > 0 ? balance.value / balance.number : lastCostBefore(goods, first, 'storehouse = ?', storehouse)
  }
  return { start, steps: [...before.reverse(), ...newSteps], findLastCost: () => lastCostAnywhere(goods, first) }
}

const movementWithId = (id: number) =>
  sql('SELECT number, value FROM movement WHERE id = ?').get(id) as Pick<Step, 'number' | 'value'>

const asText = (figure: number | null) => (figure === null ? null : String(figure))

/** Updates many movements at once. `changes` are members of a JSON object: movement id to new value. */
function updateMovements(column: 'value' | 'cost', changes: string[]): void {
  if (!changes.length) return
  sql(
    `UPDATE movement SET ${column} = step.value FROM json_each(?) AS step WHERE movement.id = CAST(step.key AS INTEGER)`,
  ).run(`{${changes}}`)
}

/**
 * Computes the costs of a goods again when a posting is added or removed. Writes the new values into the added steps
 * and, for all other movements, into the database. Returns the ids of those whose value has changed.
 */
function replay(
  goods: string,
  posting: number,
  added: PlacedStep[],
  removed: PlacedStep[],
  newValues = new Map<number, number>(),
): number[] {
  const { start, steps, findLastCost } = rewind(goods, posting, added, removed)
  const [values, costs] = [steps.map(({ value }) => value), steps.map(({ cost }) => cost)]
  for (const step of steps) step.value = newValues.get(step.id) ?? step.value
  computeCosts(start, steps, movementWithId, findLastCost).forEach((balance, storehouse) => {
    if (added.length) refuseTooLarge(goods, balance)
    writeBalance(goods, storehouse, balance)
  })
  const isOther = (step: PlacedStep) => step.posting !== posting
  const recosted = steps.filter((step, index) => isOther(step) && step.cost !== costs[index])
  updateMovements(
    'cost',
    recosted.map(({ id, cost }) => `"${id}":${JSON.stringify(asText(cost))}`),
  )
  const revalued = steps.filter((step, index) => isOther(step) && step.value !== values[index])
  updateMovements(
    'value',
    revalued.map(({ id, value }) => `"${id}":${value}`),
  )
  return revalued.map(({ id }) => id)
}

/** The id of the movement with which a line of an audited bill took goods out of stock; 0 if there is none. */
const departureIdOf = (goods: string, bill: string, line: string) =>
  queryNumber(
    `SELECT id FROM movement INDEXED BY movement_line WHERE posting = ? AND line = ? AND goods = ? AND number < 0`,
    queryNumber('SELECT id FROM posting WHERE bill = ? AND live', bill),
    line,
    goods,
  )

/**
 * The rule by which a move is valued. `departures` are the movements of the same posting that took goods out of stock.
 * If the source of the move is not found, it is valued at average cost.
 */
function ruleOf(move: Move, departures: Map<string, number>) {
  const { goods, number, value, isMade, source, price, missingCost, presetCost } = move
  if (price !== undefined) return { rule: 'price', basis: price } as const
  if (missingCost !== undefined) return { rule: 'missing', basis: missingCost } as const
  if (number < 0) return { rule: 'average', basis: 0 } as const
  if (value !== undefined) return { rule: isMade ? 'made' : 'typed', basis: 0 } as const
  const departureOf = ({ bill, line }: Required<Move>['source']) =>
    bill ? departureIdOf(goods, bill, line) : departures.get(`${line}/${goods}`)
  const departure = source && departureOf(source)
  if (departure) return { rule: 'source', basis: departure } as const
  return presetCost === undefined
    ? ({ rule: 'average', basis: 0 } as const)
    : ({ rule: 'known', basis: presetCost } as const)
}

/** Groups the steps of movements by their goods. */
function byGoods(moves: Quantity[], steps: PlacedStep[]): Map<string, PlacedStep[]> {
  const groups = new Map<string, PlacedStep[]>()
  steps.forEach((step, index) => {
    const { goods } = moves[index]
    if (!groups.has(goods)) groups.set(goods, [])
    groups.get(goods)!.push(step)
  })
  return groups
}

/**
 * The values with which goods would leave the warehouses if a posting took them now, in the order of the movements.
 * Writes nothing.
 */
export function valuesOnLeaving(posting: number, moves: Quantity[]): number[] {
  const steps = moves.map(({ storehouse, number }, index): PlacedStep => ({
    posting,
    id: Number.MAX_SAFE_INTEGER - moves.length + index,
    storehouse,
    number,
    value: 0,
    rule: 'average',
    basis: 0,
    cost: null,
  }))
  for (const [goods, added] of byGoods(moves, steps)) {
    const { start, steps: computed, findLastCost } = rewind(goods, posting, added, [])
    computeCosts(start, computed, movementWithId, findLastCost)
  }
  return steps.map(({ value }) => 0 - value)
}

/**
 * Writes the movements of a posting; `entry` is the id of the counter-entry. Returns the ids of all movements with a
 * new value: these, and later ones that have been computed again.
 */
export function moveStock(head: PostingHead, moves: (Move & { entry: number | null })[]): number[] {
  const { posting, kind, bill, date } = head
  const departures = new Map<string, number>()
  let id = queryNumber('SELECT max(id) FROM movement')
  const steps = moves.map((move): PlacedStep => {
    const { line, goods, storehouse, number, value = 0 } = move
    const step = { posting, id: ++id, storehouse, number, value, cost: null, ...ruleOf(move, departures) }
    if (number < 0) departures.set(`${line}/${goods}`, id)
    return step
  })

  const revalued = [...byGoods(moves, steps)].flatMap(([goods, added]) => replay(goods, posting, added, []))
  steps.forEach(({ id, storehouse, number, value, rule, basis, cost }, index) => {
    const { line, goods, entry } = moves[index]
    insert('movement', {
      id,
      posting,
      kind,
      bill: Number(bill),
      line: Number(line),
      date,
      goods,
      storehouse,
      number,
      value,
      rule,
      basis: asText(basis || null),
      cost: asText(cost),
      entry,
    })
  })
  return [...steps.map(({ id }) => id), ...revalued]
}

export const movementsOf = (posting: number) =>
  sql('SELECT id, CAST(line AS TEXT) AS line, goods, storehouse, number, value FROM movement WHERE posting = ?').all(
    posting,
  ) as (Quantity & { id: number; line: string; value: number })[]

/**
 * The cost of one basic unit: the average of the warehouses that hold the goods, else the last known cost. Undefined if
 * the goods never came in.
 */
export function knownCostOf(goods: string): number | undefined {
  const { number, value } = sql(
    'SELECT coalesce(sum(number), 0) AS number, sum(value) AS value FROM stock WHERE goods = ? AND number > 0',
  ).get(goods) as Pick<StockBalance, 'number' | 'value'>
  if (number) return value / number
  const lastCost = lastCostAnywhere(goods, { posting: Number.MAX_SAFE_INTEGER, id: 0 })
  const cameIn = () =>
    queryNumber('SELECT 1 FROM movement INDEXED BY movement_order WHERE goods = ? AND live = 1 AND number > 0', goods)
  return lastCost || cameIn() ? lastCost : undefined
}

/** Undoes the movements of a posting. Returns the ids of the other movements whose value has changed. */
export function withdrawMovements(posting: number): number[] {
  const goods = [...new Set(movementsOf(posting).map((move) => move.goods))]
  const removed = goods.map((one) => stepsOf(one, 'posting = ?', posting))
  sql('UPDATE movement SET live = 0 WHERE posting = ?').run(posting)
  return goods.flatMap((one, index) => replay(one, posting, [], removed[index]))
}

/** Gives movements other values, by their ids. Returns the ids of all movements whose value has changed. */
export function revalueMovements(values: Map<number, number>): number[] {
  if (!values.size) return []
  const changed = sql(
    `SELECT goods, min(posting) AS first FROM movement WHERE id IN (SELECT value FROM json_each(?)) GROUP BY goods`,
  ).all(JSON.stringify([...values.keys()])) as { goods: string; first: number }[]
  // The costs are computed again from just before the first posting.
  return changed.flatMap(({ goods, first }) => replay(goods, first - 0.5, [], [], values))
}
