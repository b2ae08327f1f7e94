import { billTypes } from '@rules/bill/numbers'
import { execution } from '@rules/bill/types'
import { defineSchema, sql } from '../../core/database'
import { largestFigure } from '../../core/input'
import { batchesWithMaterials, isWithoutPlan } from '../../ledger/made'
import { revalue } from '../../ledger/postings'
import { insert } from '../../ledger/rows'
import { shareInCents, splitByWeight, sumUnits, toUnits } from '../../ledger/units'

/**
 * What is made here costs what went into it. All products of a plan together cost what was picked for them, less what came
 * back. While the plan is open, each piece costs its part of what has been picked so far. Without a plan, what was picked
 * first is in the pieces that come in first, but never what was picked on a later day. Goods that come out of a disassembly
 * share what was taken apart. Where nothing was picked, a product costs what it usually does.
 *
 * The values are worked out from the ledger alone, and again whenever something behind them changes.
 */

/** A product on a picking, or goods that came in. */
interface Product {
  batch: string
  kind: number
  posting: number
  planLine: number
  /** The pieces that are planned. */
  planned: number
  isOpen: number
  number: number
  /** By this it shares a value with others. */
  share: number
  /** What it usually costs, if it came in; 0 if that was not known. */
  usual: number
  /** What its bill took out of stock for all of its products, less what came back. */
  taken: number
  /** The movement with which it came in; null on a picking. */
  movement: number | null
  /** Its present value or, on a picking, what was picked for it. */
  value: number
  isMade: number
}

function groupBy<Key>(products: Product[], keyOf: (product: Product) => Key): Product[][] {
  const groups = new Map<Key, Product[]>()
  for (const product of products) {
    const group = groups.get(keyOf(product))
    if (group) group.push(product)
    else groups.set(keyOf(product), [product])
  }
  return [...groups.values()]
}

const isPicked = ({ kind }: Product) => kind === billTypes.picking
const cameIn = (product: Product) => !isPicked(product)
const numberOf = ({ number }: Product) => number
const valueOf = ({ value }: Product) => value

/** Divides a value by the noted shares or, if there are none, by pieces. */
const divide = (value: number, products: Product[]): number[] =>
  splitByWeight(
    value,
    products.map(({ number, share }) => (products.some((one) => one.share) ? share : number)),
  )

/** Reads the products of batches by date, and then in order of audit, but the pickings of a day first. */
function productsOf(batches: string[]): Product[] {
  const rows = sql(
    `WITH bills AS MATERIALIZED (
       SELECT id, date,
         (SELECT sum(value) FROM movement WHERE posting = posting.id AND number < 0) AS outgoing,
         (SELECT sum(value) FROM link JOIN movement USING (posting, line)
          WHERE sourceBill = posting.bill AND link.kind = ${billTypes.materialReturn}) AS returned
       FROM posting WHERE id IN (SELECT posting FROM made WHERE batch IN (SELECT value FROM json_each(?)))
     )
     SELECT batch, made.kind, made.posting, planLine, made.number, share, usual,
       0 - coalesce(outgoing, 0) - coalesce(returned, 0) AS taken,
       movement.id AS movement, movement.value, rule = 'made' AS isMade,
       planned.number AS planned, planned.execution = ${execution.open} AS isOpen
     FROM bills JOIN made ON made.posting = bills.id
     LEFT JOIN movement ON movement.posting = made.posting AND movement.line = made.line AND movement.number > 0
     LEFT JOIN line AS planned ON planned.id = planLine
     WHERE made.number > 0 ORDER BY bills.date, made.kind, made.posting, made.line`,
  )
  const products = rows.all(JSON.stringify(batches)) as Product[]
  // A picking can also name products of other batches.
  for (const together of groupBy(products.filter(isPicked), ({ posting }) => posting))
    divide(together[0].taken, together).forEach((value, index) => (together[index].value = value))
  const names = new Set(batches)
  return products.filter(({ batch }) => names.has(batch))
}

/** What products cost that came in. */
type Costs = [product: Product, cost: number][]

/** Each piece takes its part of the oldest picking that still has some. Without any, it has its usual cost. */
function costsWithoutPlan(products: Product[]): Costs {
  const pickings: { pieces: number; value: number; hasCost: boolean }[] = []
  return products.flatMap((product): Costs => {
    if (isPicked(product)) {
      pickings.push({ pieces: product.number, value: product.value, hasCost: product.value > 0 })
      return []
    }
    let [cost, left, withoutCost] = [0, product.number, 0]
    while (left && pickings.length) {
      const [oldest] = pickings
      const pieces = Math.min(left, oldest.pieces)
      const part = shareInCents(oldest.value, pieces, oldest.pieces)
      if (oldest.hasCost) cost += part
      else withoutCost += pieces
      left -= pieces
      oldest.pieces -= pieces
      oldest.value -= part
      if (!oldest.pieces) pickings.shift()
    }
    return [[product, cost + shareInCents(product.usual, left + withoutCost, product.number)]]
  })
}

/** Products without a typed cost share what the typed ones leave. */
function costsFrom(total: number, products: Product[]): Costs {
  const made = products.filter(({ isMade }) => isMade)
  const typed = sumUnits(products, ({ isMade, value }) => (isMade ? 0 : value))
  return divide(Math.max(0, total - typed), made).map((cost, index) => [made[index], cost])
}

/** The products that came in for a line of a plan. Their share is their part of what has been picked so far. */
function receivedFor(products: Product[]): Product[] {
  const [picked, received] = [products.filter(isPicked), products.filter(cameIn)]
  const value = sumUnits(picked, valueOf)
  const pieces = Math.max(sumUnits(received, numberOf), Math.min(products[0].planned, sumUnits(picked, numberOf)))
  const partOf = ({ number, usual }: Product) => (value > 0 ? shareInCents(value, number, pieces) : usual)
  return received.map((product) => ({ ...product, share: partOf(product) }))
}

function costsInBatch(products: Product[]): Costs {
  const [{ batch, kind, taken, isOpen }] = products
  if (isWithoutPlan(batch)) return costsWithoutPlan(products)
  if (kind === billTypes.disassembly) return costsFrom(taken, products)
  const received = groupBy(products, ({ planLine }) => planLine).flatMap(receivedFor)
  const picked = sumUnits(products.filter(isPicked), valueOf)
  return isOpen || picked <= 0 ? received.map((product) => [product, product.share]) : costsFrom(picked, received)
}

/** The new values of movements. */
type Changes = [movement: number, value: number][]

const changesIn = (batches: string[]): Changes =>
  groupBy(productsOf(batches), ({ batch }) => batch)
    .flatMap(costsInBatch)
    .flatMap(([{ movement, isMade, value }, cost]) => (isMade && value !== cost ? [[movement!, cost]] : []))

defineSchema('CREATE TABLE IF NOT EXISTS restless (name TEXT)')

/** Goods that are partly made of themselves may never come to rest, or grow without end. */
const mostRounds = 300

/**
 * Works out batches whose goods are made of each other. They start from their usual costs, so that the way to their values
 * does not matter. Those that do not come to rest end with their first values, and are worked out again with the next change.
 */
function settle(batches: Set<string>): void {
  const usual = productsOf([...batches]).flatMap(({ movement, isMade, usual }) => (isMade ? [[movement!, usual]] : []))
  let open = [...batches, ...batchesWithMaterials(revalue(new Map(usual as Changes)))]
  const first = new Map<number, number>()
  for (let round = 1; open.length; round++) {
    open.forEach((name) => batches.add(name))
    const changes = changesIn(open)
    for (const [movement, value] of changes) if (!first.has(movement)) first.set(movement, value)
    const isRestless = round === mostRounds || changes.some(([, value]) => value > toUnits(largestFigure))
    const values = changes.map(([movement, value]) => [movement, isRestless ? first.get(movement)! : value] as const)
    open = batchesWithMaterials(revalue(new Map(values)))
    if (isRestless) return open.forEach((name) => insert('restless', { name }))
  }
}

/** Works out what the products of these batches cost, and those whose materials some of these movements moved. */
export function updateMadeGoods(batches: string[], movements: number[] = []): void {
  let open = [...batches, ...batchesWithMaterials(movements)]
  if (!open.length) return
  const restless = sql('DELETE FROM restless RETURNING name').all() as { name: string }[]
  open.push(...restless.map(({ name }) => name))
  const done = new Set<string>()
  while (open.length) {
    if (open.some((name) => done.has(name))) return settle(new Set([...done, ...open]))
    open.forEach((name) => done.add(name))
    open = batchesWithMaterials(revalue(new Map(changesIn(open))))
  }
}
