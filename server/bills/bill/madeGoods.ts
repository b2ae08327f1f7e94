import { billTypes } from '@rules/bill/numbers'
import { execution } from '@rules/bill/types'
import { defineSchema, sql } from '../../core/database'
import { largestFigure } from '../../core/input'
import { batchesWithMaterials, type ChangedBatch } from '../../ledger/made'
import { revalue } from '../../ledger/postings'
import { insert } from '../../ledger/rows'
import { shareInCents, splitByWeight, sumUnits, toUnits } from '../../ledger/units'

/**
 * What is made here costs what went into it. All products of a plan together cost what was picked for them, less what
 * came back. While the plan is open, each piece costs its part of what has been picked so far. Products without a plan
 * share what was picked for them since the last ones came in, and the goods that come out of a disassembly share what was
 * taken apart. Where nothing was picked, a product costs what it usually does.
 *
 * The values are worked out from the ledger alone, and again whenever something behind them changes.
 */

interface Row {
  posting: number
  kind: number
  line: number
  batch: string
  planLine: number
  number: number
  weight: number
  /** The movement with which the product came in; null on a picking. */
  movement: number | null
  value: number
  isMade: number
  /** The last posting of the batch that was read. */
  upTo: number
}

/** The products that share what was picked for them, all of one line of a plan or of one lot. */
interface Part {
  picked: number
  /** The pieces for which materials were picked, and those that are planned. */
  named: number
  planned: number
  receipts: Row[]
}

function groupBy<Key>(rows: Row[], keyOf: (row: Row) => Key): Map<Key, Row[]> {
  const groups = new Map<Key, Row[]>()
  for (const row of rows) {
    const group = groups.get(keyOf(row))
    if (group) group.push(row)
    else groups.set(keyOf(row), [row])
  }
  return groups
}

const listOf = (ids: unknown[]) => JSON.stringify([...new Set(ids)])
const isIn = (column: string) => `${column} IN (SELECT value FROM json_each(?))`

const figures = (query: string, ids: unknown[]) =>
  new Map((sql(query).all(listOf(ids)) as { id: number; figure: number }[]).map(({ id, figure }) => [id, figure]))

/** Returns a function for what was picked for a product on a picking, less what came back. */
function pickedFor(postings: number[]): (row: Row) => number {
  const rows = sql(`SELECT posting, line, number, weight FROM made WHERE ${isIn('posting')} ORDER BY posting, line`)
  const taken = figures(
    `SELECT posting AS id, 0 - sum(value) AS figure FROM movement WHERE ${isIn('posting')} GROUP BY 1`,
    postings,
  )
  const returned = figures(
    `SELECT picking.id, sum(movement.value) AS figure FROM posting AS picking
     JOIN link ON sourceBill = picking.bill AND link.kind = ${billTypes.materialReturn}
     JOIN movement ON movement.posting = link.posting AND movement.line = link.line
     WHERE ${isIn('picking.id')} GROUP BY 1`,
    postings,
  )
  const products = groupBy(rows.all(listOf(postings)) as Row[], ({ posting }) => posting)
  const values = new Map<string, number>()
  for (const [posting, lines] of products) {
    const value = (taken.get(posting) ?? 0) - (returned.get(posting) ?? 0)
    shareAmong(lines, value).forEach((part, index) => values.set(`${posting}/${lines[index].line}`, part))
  }
  return ({ posting, line }) => values.get(`${posting}/${line}`)!
}

/** Shares a value by weight or, if nothing has any, by pieces. */
const shareAmong = (rows: Pick<Row, 'number' | 'weight'>[], value: number): number[] =>
  splitByWeight(
    value,
    rows.map(({ number, weight }) => (rows.some((row) => row.weight) ? weight : number)),
  )

/** What a product costs while more can come in: its part of what was picked, else its usual cost. */
function presentValue({ picked, named, planned, receipts }: Part, { number, weight }: Row): number {
  const received = sumUnits(receipts, (row) => row.number)
  return picked > 0 ? shareInCents(picked, number, Math.max(received, Math.min(planned, named))) : weight
}

type Change = [movement: number, value: number, former: number]

/** The new values of products without a typed cost. If nothing more comes in, they share the `total`. */
function changesIn(parts: Part[], total?: number): Change[] {
  const receipts = parts.flatMap((part) => part.receipts.map((row) => ({ ...row, weight: presentValue(part, row) })))
  const made = receipts.filter(({ isMade }) => isMade)
  const typed = sumUnits(receipts, ({ isMade, value }) => (isMade ? 0 : value))
  const values = total === undefined ? made.map(({ weight }) => weight) : shareAmong(made, Math.max(0, total - typed))
  return made.flatMap(({ movement, value }, index) =>
    value === values[index] ? [] : [[movement!, values[index], value]],
  )
}

/**
 * Products without a plan: those that came in after some pickings, and before the next one, share what these took. The
 * last lot is complete once all pieces are in for which materials were picked.
 */
function changesInLots(rows: Row[], pickedOf: (row: Row) => number): Change[] {
  const lots: Part[] = []
  for (const row of rows) {
    const isPicking = row.kind === billTypes.picking
    if (!lots.length || (isPicking && lots.at(-1)!.receipts.length))
      lots.push({ picked: 0, named: 0, planned: Infinity, receipts: [] })
    const lot = lots.at(-1)!
    if (!isPicking) lot.receipts.push(row)
    else Object.assign(lot, { picked: lot.picked + pickedOf(row), named: lot.named + row.number })
  }
  return lots.flatMap((lot) => {
    const isLast = lot === lots.at(-1) && rows[0].upTo === wholeBatch[1]
    const isComplete = !isLast || sumUnits(lot.receipts, ({ number }) => number) >= lot.named
    return changesIn([lot], (isComplete && lot.picked) || undefined)
  })
}

const isWithoutPlan = (batch: string) => batch.startsWith('goods/')
const wholeBatch = [0, Number.MAX_SAFE_INTEGER]

/**
 * The first and last postings of the lots that a change can touch: those in which it lies, and the ones beside them. The
 * others of a product that is made every day need not be read.
 */
function lotsAround({ name, first, last }: ChangedBatch): number[] {
  const products = sql('SELECT posting, kind FROM made WHERE batch = ? ORDER BY posting').all(name) as Row[]
  const starts = products
    .filter(({ kind }, index) => kind === billTypes.picking && products[index - 1]?.kind !== billTypes.picking)
    .map(({ posting }) => posting)
  const lotOf = (posting: number) => starts.filter((start) => start <= posting).length - 1
  const [start, next] = [starts[lotOf(first) - 1], starts[lotOf(last) + 2]]
  return [start ?? wholeBatch[0], next ? next - 1 : wholeBatch[1]]
}

const rowsOf = (batches: ChangedBatch[]) =>
  sql(
    `WITH changed AS (
       SELECT value ->> 0 AS batch, value ->> 1 AS first, value ->> 2 AS last FROM json_each(?)
     )
     SELECT made.posting, made.kind, made.line, batch, planLine, made.number, weight,
       movement.id AS movement, movement.value, movement.rule = 'made' AS isMade, last AS upTo
     FROM changed JOIN made USING (batch)
     LEFT JOIN movement ON movement.posting = made.posting AND movement.line = made.line AND movement.number > 0
     WHERE made.posting BETWEEN first AND last ORDER BY made.posting, made.line`,
  ).all(
    JSON.stringify(batches.map((one) => [one.name, ...(isWithoutPlan(one.name) ? lotsAround(one) : wholeBatch)])),
  ) as Row[]

const usualValues = (batches: ChangedBatch[]) =>
  new Map(rowsOf(batches).flatMap(({ movement, isMade, weight }) => (isMade ? [[movement!, weight]] : [])))

function changesInBatches(batches: ChangedBatch[]): Change[] {
  const rows = rowsOf(batches)
  const pickings = rows.filter(({ kind }) => kind === billTypes.picking)
  const pickedOf = pickedFor(pickings.map(({ posting }) => posting))
  const planned = figures(
    `SELECT id, number AS figure FROM line WHERE ${isIn('id')}`,
    rows.map(({ planLine }) => planLine),
  )
  const idIn = (batch: string) => batch.slice(batch.indexOf('/') + 1)
  const states = figures(
    `SELECT id, execution AS figure FROM bill WHERE ${isIn('id')}`,
    batches.map(({ name }) => Number(idIn(name))),
  )
  const partsTaken = figures(
    `SELECT posting AS id, 0 - sum(value) AS figure FROM movement WHERE ${isIn('posting')} AND number < 0 GROUP BY 1`,
    rows.flatMap(({ kind, posting }) => (kind === billTypes.disassembly ? posting : [])),
  )

  return [...groupBy(rows, ({ batch }) => batch)].flatMap(([batch, products]) => {
    if (isWithoutPlan(batch)) return changesInLots(products, pickedOf)
    const parts = [...groupBy(products, ({ planLine }) => planLine)].map(([planLine, rowsOfLine]): Part => {
      const [picked, receipts] = [true, false].map((is) =>
        rowsOfLine.filter((row) => (row.kind === billTypes.picking) === is),
      )
      return {
        picked: sumUnits(picked, pickedOf),
        named: sumUnits(picked, ({ number }) => number),
        planned: planned.get(planLine) ?? 0,
        receipts,
      }
    })
    if (products[0].kind === billTypes.disassembly) return changesIn(parts, partsTaken.get(products[0].posting) ?? 0)
    const isEnded = states.get(Number(idIn(batch))) !== execution.open
    return changesIn(parts, (isEnded && sumUnits(parts, ({ picked }) => picked)) || undefined)
  })
}

/** Goods can be partly made of themselves. Their values can then swing by a cent for ever, or grow without end. */
const mostPasses = 20
const areSteady = (changes: Change[]) => changes.every(([, value, former]) => Math.abs(value - former) <= toUnits(0.01))
const isGrowing = (changes: Change[]) => changes.some(([, value]) => value > toUnits(largestFigure))

defineSchema('CREATE TABLE IF NOT EXISTS restless (name TEXT, first INTEGER, last INTEGER)')

/** Batches that have not come to rest are worked out again with the next change, which mostly ends their circle. */
const takeRestless = () => sql('DELETE FROM restless RETURNING name, first, last').all() as ChangedBatch[]

/** Each batch only once, with all that has changed in it. */
function joined(batches: ChangedBatch[]): ChangedBatch[] {
  const byName = new Map<string, ChangedBatch>()
  for (const { name, first, last } of batches) {
    const known = byName.get(name) ?? { first, last }
    byName.set(name, { name, first: Math.min(first, known.first), last: Math.max(last, known.last) })
  }
  return [...byName.values()]
}

/** Works out batches until nothing changes, and returns those that had to be worked out more than once. */
function settle(batches: ChangedBatch[]): ChangedBatch[] {
  const [firstValues, repeated] = [new Map<number, number>(), new Set<string>()]
  let [open, done] = [joined(batches), [] as ChangedBatch[]]
  for (let pass = 1; open.length && pass <= mostPasses; pass++) {
    const names = new Set(done.map(({ name }) => name))
    for (const { name } of open) if (names.has(name)) repeated.add(name)
    done = joined([...done, ...open])
    const changes = changesInBatches(open)
    for (const [movement, value] of changes) if (!firstValues.has(movement)) firstValues.set(movement, value)
    const isRestless = isGrowing(changes) || (pass === mostPasses && !areSteady(changes))
    const values = changes.map(([id, value]) => [id, isRestless ? firstValues.get(id)! : value] as const)
    open = batchesWithMaterials(revalue(new Map(values)))
    if (isRestless) break
  }
  const circle = done.filter(({ name }) => repeated.has(name))
  if (open.length) circle.forEach((one) => insert('restless', { ...one }))
  return circle
}

/**
 * Works out what the products of these batches cost, and those whose materials some of these movements moved. Goods that
 * are partly made of themselves start from their usual cost, so that the way to their values does not matter.
 */
export function updateMadeGoods(batches: ChangedBatch[], movements: number[] = []): void {
  const changed = [...batches, ...batchesWithMaterials(movements)]
  if (!changed.length) return
  let repeated = settle([...changed, ...takeRestless()])
  for (let circle: ChangedBatch[] = []; repeated.some(({ name }) => !circle.some((one) => one.name === name));) {
    circle = joined([...circle, ...repeated])
    revalue(usualValues(circle))
    repeated = settle(circle)
  }
}
