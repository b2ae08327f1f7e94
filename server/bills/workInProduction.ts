import { createHash } from 'node:crypto'
import { billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import { sql } from '../core/database'
import { memoize } from '../core/memo'
import { callsOf, linksTo } from '../ledger/links'
import { bookedMoves, costsAtAudit, placeOf } from '../ledger/postings'
import { costOf } from '../ledger/stock'
import { fromUnits, roundToCents, sumUnits, toUnits } from '../ledger/units'
import { costsToMake, enabledFor, recipeOf } from '../records/productionTemplates'
import type { MaterialCost, Template } from '../records/productionTemplates'
import { isUnpriced, typedValue } from './computedCosts'
import { findLastLine } from './lastLine'
import { basicUnits } from './moves'
import {
  alsoPicked,
  completes,
  hasKnownCost,
  isService,
  layersOf,
  mostThrift,
  mostWaste,
  pickedWith,
  piecesNamedIn,
  templateNeeds,
  type Amount,
  type Coverage,
  type Layer,
  type Picked,
} from './pickedMaterials'
import type { ProductionBill, ProductionLine } from './productionLines'
import { bills, lineRowsOf, lineRowWithId, type LineRow, type StoredBill } from './store'

/**
 * What products are worth when they come out of production. Products that were picked for by themselves cost what was
 * picked for them. The materials of the others of a plan lie together, as in a workshop. Each product takes from them what
 * it needs by its template, at the price at which they were picked, and the last product that needs a material takes all
 * that is left of it.
 */

const { plan, picking, finishedGoods } = billTypes
const piece = toUnits(1)

/** Which part of a plan can come in beyond it from the same materials. */
const mostYield = 0.1
const positive = (figure: number) => Math.max(0, figure)

/** By which template a product is made: the one by which materials were last picked for it, else its newest recipe. */
export function templateFor(goodsId: string): Template | undefined {
  const active = enabledFor(goodsId)
  if (!active.length) return undefined
  const last = sql(
    `SELECT bill, CAST(id AS TEXT) AS id FROM line INDEXED BY line_goods
     WHERE goods = ? AND kind = ${picking} AND side = 'none' AND status = ${billStatus.audited}
     ORDER BY date DESC, bill DESC, id DESC LIMIT 1`,
  ).get(goodsId) as { bill: number; id: string } | undefined
  const templateId = last && bills.line<ProductionLine>(last.bill, last.id)?.templateId
  return active.find(({ id }) => id === templateId) ?? recipeOf(goodsId)
}

/** By which factor the cost of a product may differ from the usual one before the audit asks about it. */
export const mostUnusual = 1.3

/** With how many former plans the cost of a product is compared. */
const comparedPlans = 6

/** What a piece cost last, if the last plans before this one cost alike; 0 if these differ much, as for goods made to order. */
function steadyCost(goodsId: string, planId: string): number {
  const plans = sql(
    `SELECT 1.0 * sum(value) / sum(movement.number) AS cost
     FROM movement INDEXED BY movement_kind JOIN link ON link.posting = movement.posting AND link.line = movement.line
     WHERE movement.goods = ? AND movement.kind = ${finishedGoods} AND live = 1 AND sourceBill <> ?
     GROUP BY sourceBill ORDER BY max(movement.posting) DESC LIMIT ${comparedPlans}`,
  )
  const costs = (plans.all(goodsId, planId) as { cost: number }[]).map(({ cost }) => cost)
  return costs.length > 1 && Math.max(...costs) < mostUnusual * Math.min(...costs) ? costs[0] : 0
}

/** What a piece cost when it was made last, also by assembly; 0 if it never was. Templates can hold a slip. */
function lastMadeCost(goodsId: string, bill: string): number {
  const last = sql(
    `SELECT 1.0 * sum(value) / sum(number) AS cost
     FROM movement INDEXED BY movement_kind
     WHERE goods = ? AND live = 1 AND kind IN (${finishedGoods}, ${billTypes.disassembly}) AND number > 0 AND bill <> ?
     GROUP BY posting ORDER BY posting DESC LIMIT 1`,
  )
  return (last.get(goodsId, bill) as { cost: number } | undefined)?.cost ?? 0
}

/**
 * What products take of each material, and what they owe for pieces for which nothing was picked: by material, and with ''
 * for the part of their cost that belongs to no known material.
 */
interface Taken {
  materials: [goods: string, need: number, value: number][]
  owed: [goods: string, need: number, value: number][]
}

/** A product of a plan. What was valued already is taken off its pieces. */
interface Planned {
  ids: string[]
  planned: number
  open: number
  /** Those that have come in, and whether some of them did before anything was picked for them. */
  made: number
  hasEarly: boolean
  /** Those for which materials were picked, and all that the pickings have named. */
  picked: number
  named: number
  /** How much of each material one of these pieces needs, and one of those that are to come. */
  needs: Map<string, number>
  openNeeds: Map<string, number>
  /** The same for the pieces of any stretch. */
  needsFrom(first: number, last: number): Map<string, number>
  /** The lowest and the highest price at which each material was picked. */
  priceRanges: Map<string, [lowest: number, highest: number]>
  /** Which part of that others have replaced in its own pickings, such as the cypress that a customer chose for his shed. */
  replaced: Map<string, number>
  /** The value of materials that no template names, less what typed costs have taken beyond the materials. */
  others: number
  /** What each of the materials without a template is for, if their pickings name different pieces. */
  layers: Layer[]
  isComplete: boolean
  /** Whether materials were picked for it. */
  wasPicked: boolean
  /** Whether all its pieces are in, and nothing is to be picked for them any more. */
  hasAll: boolean
  /** Whether the pickings have named it as goods that are only resold. */
  isResold: boolean
}

/** Which part of the layers so many pieces take; undefined if there are none. */
export function partOfLayers(
  { planned, layers }: Pick<Planned, 'planned' | 'layers'>,
  pieces: number,
): number | undefined {
  const valueUpTo = (last: number) =>
    sumUnits(layers, (one) => one.value * Math.max(0, Math.min(1, (last - one.first) / one.pieces)))
  return valueUpTo(planned) ? valueUpTo(pieces) / valueUpTo(planned) : undefined
}

/** What was picked for a plan and has not become products yet. */
interface InProduction {
  lines: Planned[]
  materials: Map<string, Amount>
  /** At which price each material was picked, on average. */
  prices: Map<string, number>
  /** Whether all products have come in, and nothing is to be picked for them any more. */
  isForAll: boolean
}

/**
 * Whether pickings have brought the materials of a product whose pieces have all come in, whatever number they name: some of each,
 * and all of one. Less of the others is thrift, not a picking that is still to be entered. Nor is it if all pieces were picked
 * for, and about the same part of each material is missing.
 */
function hasAllMaterials(product: Planned, lines: Planned[], materials: Map<string, Amount>): boolean {
  const { open, made, named, picked, needs, hasEarly } = product
  if (open - made >= piece || !made) return open < piece
  const needOf = (id: string) =>
    sumUnits(lines, (one) => {
      const pieces = Math.max(one.made, Math.min(one.open, one.picked))
      return pieces * (one.needs.get(id) ?? 0) * (1 - (one.replaced.get(id) ?? 0))
    })
  const ids = [...needs.keys()].filter((id) => !isService(id) && needOf(id) >= 1)
  const parts = ids.map((id) => (materials.get(id)?.need ?? 0) / needOf(id))
  const [least, most] = [Math.min(...parts), Math.max(0, ...parts)]
  const areAllIn = lines.every((one) => one.open - one.made < piece)
  const isThrift = areAllIn && least > mostThrift * most && (least > mostThrift - 0.01 || !hasEarly)
  return least > 0 && (most > 2 - mostWaste || (picked > 0 && made - named < piece && isThrift))
}

function add(materials: Map<string, Amount>, id: string, need: number, value: number): void {
  const former = materials.get(id) ?? { need: 0, value: 0 }
  materials.set(id, { need: former.need + need, value: former.value + value })
}

const valueOf = ({ materials, owed }: Taken) => sumUnits([...materials, ...owed], ([, , value]) => value)

/** The number of pieces for which at least half of the materials by value are there. */
function typicalNumber(coverage: Coverage[][], numberOf: (one: Coverage) => number): number {
  const materials = coverage
    .map((same) => ({ number: sumUnits(same, numberOf), value: sumUnits(same, ({ value }) => value) }))
    .sort((a, b) => a.number - b.number)
  let half = sumUnits(materials, ({ value }) => value) / 2
  // All that is there came in for nothing.
  if (!half) return materials.at(-1)?.number ?? 0
  return materials.find(({ value }) => (half -= value) <= 0)?.number ?? 0
}

/** For how many pieces a picking has materials. */
function coveredBy({ coverage }: Picked): Coverage {
  const materials = [...coverage.values()].map((one) => [one])
  return {
    pieces: typicalNumber(materials, ({ pieces }) => pieces),
    enough: typicalNumber(materials, ({ enough }) => enough),
    value: 0,
  }
}

/**
 * How much of a material each of the pieces from `first` to `last` needs. The template can have changed between the pickings,
 * which are used up one after the other.
 */
function needOf(material: string, pickings: Picked[], covered: Coverage[], first: number, last: number): number {
  const needs = pickings.map((one) => (one.needs.get(material) ?? 0) / one.pieces)
  let [from, needed] = [first, 0]
  let end = 0
  covered.forEach(({ pieces }, index) => {
    end += pieces
    const to = index === covered.length - 1 ? last : Math.min(last, end)
    if (to <= from) return
    needed += (to - from) * needs[index]
    from = to
  })
  return last - first >= 1 ? needed / (last - first) : (needs.at(-1) ?? 0)
}

/**
 * Whether the pickings from one warehouse name more pieces than planned, or bring a material of which another warehouse has
 * brought the rest.
 */
function isNamedTwice(
  planned: number,
  calls: { bill: string; number: number }[],
  billOf: (id: string) => ProductionBill,
): boolean {
  const namedFrom = new Map<string, number>()
  const warehouseOf = new Map<string, string>()
  return calls.some(({ bill, number }) => {
    const { hmxStorehouseId, lines } = billOf(bill)
    const named = (namedFrom.get(hmxStorehouseId) ?? 0) + number
    namedFrom.set(hmxStorehouseId, named)
    const materials = lines.flatMap(({ side, goodsId }) => (side === 'out' ? goodsId : []))
    const isDivided = materials.some((id) => (warehouseOf.get(id) ?? hmxStorehouseId) !== hmxStorehouseId)
    for (const id of materials) warehouseOf.set(id, hmxStorehouseId)
    return isDivided || named > planned
  })
}

/** `pickings`: the ids of pickings for the same pieces, joined by commas. */
type PickedBy = (pickings: string, names: 'right' | 'proposed') => Map<string, Picked>

/** A bill that moves materials or products for a line of a plan. */
interface Call {
  bill: string
  line: string
  number: number
  value: number
  /** In the order of costs. */
  place: number
}

/** Returns the receipts of a line of a plan, with the one that is being valued. */
type Receipts = (planLine: string) => Call[]

const callsInOrder = (planId: string, planLine: string, kind: number): Call[] =>
  callsOf(planId, planLine, kind).map((call) => ({ ...call, place: placeOf(call.bill) }))

const piecesOf = (calls: Call[]) => sumUnits(calls, ({ number }) => number)
const worthOf = (calls: Call[]) => sumUnits(calls, ({ value }) => value)

/** The receipts that brought pieces for which nothing had been picked yet. */
function earlyReceipts(planId: string, planLines: string[], receiptsOf: Receipts): Call[] {
  const [pickings, receipts] = [
    planLines.flatMap((id) => callsInOrder(planId, id, picking)),
    planLines.flatMap((id) => receiptsOf(id)).sort((one, other) => one.place - other.place),
  ]
  return receipts.filter(
    ({ place }, index) =>
      piecesOf(receipts.slice(0, index + 1)) > piecesOf(pickings.filter((one) => one.place < place)),
  )
}

/** A goods of a plan with its lines, its pickings, and what these took for it. */
interface PickedLine extends Pick<LineRow, 'goods' | 'number'> {
  ids: string[]
  isResold: boolean
  ownPickings: Picked[]
  layers: Layer[]
}

/**
 * The pickings for a plan by the first of them, each with those that have completed it. If all pieces of its products that were
 * picked for had come in before a picking, it is for others.
 */
function pickingsTogether(
  planId: string,
  lines: Pick<LineRow, 'id' | 'number'>[],
  receiptsOf: Receipts,
): Map<string, string[]> {
  const calls = lines.map(({ id }) => ({ picked: callsInOrder(planId, id, picking), received: receiptsOf(id) }))
  const together = new Map<string, string[]>()
  const namedIn = memoize(piecesNamedIn)
  // Pieces of several kinds make up the whole plan.
  const mayDiffer = calls.some(({ picked }, index) => piecesOf(picked) === lines[index].number)
  const inOrder = calls.flatMap(({ picked }) => picked).sort((one, other) => one.place - other.place)
  for (const { bill, place } of inOrder) {
    if ([...together.values()].some((pickings) => pickings.includes(bill))) continue
    const numberBefore = (all: Call[]) => piecesOf(all.filter((one) => one.place < place))
    const isOpen = calls.some(
      ({ picked, received }) =>
        picked.some((one) => one.bill === bill) &&
        numberBefore(picked.filter((one) => together.has(one.bill))) > numberBefore(received),
    )
    const forSame = isOpen ? [...together.values()].filter(([first]) => namedIn(first) === namedIn(bill)) : []
    const former = forSame.reverse().find((pickings) => completes(bill, pickings, mayDiffer))
    if (former) former.push(bill)
    else together.set(bill, [bill])
  }
  return together
}

/**
 * Returns what was picked for a plan. The materials of products whose pickings name nothing else lie by themselves, those of
 * the others together.
 */
function pickedForPlan(planId: string, pickedBy: PickedBy, receiptsOf: Receipts): InProduction[] {
  const planned = lineRowsOf(planId)
  const together = pickingsTogether(planId, planned, receiptsOf)
  const pickedFor = (bill: string, names: 'right' | 'proposed') => pickedBy(together.get(bill)!.join(), names)
  // The same dish can be planned for several days, and nobody cares from which line its materials were called in. But
  // banners to measure have their own pickings.
  const groups = [...new Set(planned.map(({ goods }) => goods))].flatMap((goods) => {
    const lines = planned.filter((one) => one.goods === goods)
    const pickings = lines.flatMap(({ id }) => callsOf(planId, id, picking))
    const haveOwn = lines.every(({ id }) => piecesOf(receiptsOf(id)) <= piecesOf(callsInOrder(planId, id, picking)))
    const areApart = haveOwn && new Set(pickings.map(({ bill }) => bill)).size === pickings.length
    return areApart ? lines.map((one) => [one]) : [lines]
  })
  const rows = groups.map((lines) => {
    const { goods } = lines[0]
    const ids = lines.map(({ id }) => id)
    const named = ids.flatMap((id) => callsOf(planId, id, picking)).filter(({ bill }) => together.has(bill))
    const calls = named.filter(({ bill, line }) => pickedFor(bill, 'right').has(line))
    const number = sumUnits(lines, (one) => one.number)
    return { goods, ids, number, calls, isResold: named.length > 0 && !calls.length }
  })
  const billOf = memoize((id) => bills.get<ProductionBill>(id)!)
  const names = rows.some(({ number, calls }) => isNamedTwice(number, calls, billOf)) ? 'proposed' : 'right'
  // If pieces came in for which nothing was picked, their picking was forgotten, and a later one may be for them, too. The
  // pickings of other products can have named them, since the page proposes all open pieces.
  let unpicked = rows.flatMap(({ ids, number, calls }): ProductionLine[] => {
    const picked = Math.round(sumUnits(calls, ({ bill, line }) => coveredBy(pickedFor(bill, names).get(line)!).pieces))
    const isForgotten = piecesOf(ids.flatMap(receiptsOf)) > picked || earlyReceipts(planId, ids, receiptsOf).length > 0
    if (number <= picked || !isForgotten) return []
    return [{ ...bills.line<ProductionLine>(planId, ids[0])!, number: fromUnits(number - picked), unitScale: 1 }]
  })
  // Before that, the page did propose them, and the user has deleted them.
  const wasReceivedBefore = (bill: string) => (line: ProductionLine) => {
    const { ids } = rows.find((row) => row.ids.includes(line.id))!
    return ids.flatMap(receiptsOf).some(({ place }) => place < placeOf(bill))
  }
  const pickedIn = new Map<string, Map<string, Picked>>()
  for (const { bill } of rows.flatMap(({ calls }) => calls)) {
    if (pickedIn.has(bill)) continue
    const pickings = together.get(bill)!
    const also = alsoPicked(pickings, unpicked.filter(wasReceivedBefore(bill)))
    pickedIn.set(bill, also.length ? pickedWith(pickings, names, also) : pickedFor(bill, names))
    const numberOf = new Map(also.map(({ id, number }) => [id, number]))
    unpicked = unpicked
      .map((line) => ({ ...line, number: line.number - (numberOf.get(line.id) ?? 0) }))
      .filter(({ number }) => number > 0)
  }
  const goodsIn = (bill: string) =>
    new Set(
      rows
        .filter(({ ids, calls }) => pickedIn.get(bill)!.has(ids[0]) || calls.some((call) => call.bill === bill))
        .map(({ goods }) => goods),
    )
  const shared = new Set(
    rows
      .filter(({ calls }) => !calls.length || calls.some(({ bill }) => goodsIn(bill).size > 1))
      .map(({ goods }) => goods),
  )
  const lines = rows.map(({ calls, ...row }): PickedLine => {
    const ofNamed = calls.map(({ bill, line }) => pickedIn.get(bill)!.get(line)!)
    const ownPickings = [...ofNamed, ...[...pickedIn.values()].flatMap((one) => one.get(row.ids[0]) ?? [])]
    const hasLayers =
      !shared.has(row.goods) &&
      ownPickings.every(({ needs }) => !needs.size) &&
      !earlyReceipts(planId, row.ids, receiptsOf).length
    const receivedBefore = (bill: string) =>
      piecesOf(row.ids.flatMap(receiptsOf).filter(({ place }) => place < placeOf(bill)))
    // Pickings that together name just the planned pieces are for one part of them after the other.
    const areApart = sumUnits(calls, ({ number }) => number) === row.number
    let named = 0
    const pickings = calls.map(({ bill, number }) => {
      const first = Math.max(receivedBefore(bill), areApart ? named : 0)
      named += number
      return { ids: together.get(bill)!, pieces: number, first }
    })
    return {
      ...row,
      ownPickings,
      layers: hasLayers ? layersOf(pickings, row.number, piecesOf(row.ids.flatMap(receiptsOf))) : [],
    }
  })
  const heapOf = ({ goods }: PickedLine) => (shared.has(goods) ? '' : goods)
  return [...new Set(lines.map(heapOf))].map((heap) =>
    lyingTogether(
      planId,
      lines.filter((one) => heapOf(one) === heap),
      receiptsOf,
    ),
  )
}

const hasTemplateMaterials = ({ materials }: Picked) => materials.size > 0

/** If products were made of none of the materials of their template, this tells nothing about them. */
function withoutWrongNeeds(rows: PickedLine[]): PickedLine[] {
  const pickings = rows.flatMap(({ ownPickings }) => ownPickings)
  const isWrong =
    new Set(rows.map(({ goods }) => goods)).size < 2 &&
    pickings.some(({ others }) => others) &&
    pickings.every((one) => one.needs.size && !hasTemplateMaterials(one))
  if (!isWrong) return rows
  const withoutNeeds = (one: Picked): Picked => ({
    ...one,
    needs: new Map(),
    coverage: new Map([['', { pieces: one.pieces, enough: one.pieces, value: one.others }]]),
    hasReplaced: false,
  })
  return rows.map((row) => ({ ...row, ownPickings: row.ownPickings.map(withoutNeeds) }))
}

function priceRangesOf(pickings: Picked[]): Planned['priceRanges'] {
  const ranges: Planned['priceRanges'] = new Map()
  for (const [id, { need, value }] of pickings.flatMap(({ materials }) => [...materials])) {
    const [lowest, highest] = ranges.get(id) ?? [Infinity, 0]
    if (need >= 1) ranges.set(id, [Math.min(lowest, value / need), Math.max(highest, value / need)])
  }
  return ranges
}

/** What is in production for lines of a plan whose materials lie together. */
function lyingTogether(planId: string, pickedLines: PickedLine[], receiptsOf: Receipts): InProduction {
  const rows = withoutWrongNeeds(pickedLines)
  const materials = new Map<string, Amount>()
  const pickings = rows.flatMap(({ ownPickings }) => ownPickings)
  for (const picked of pickings) for (const [id, { need, value }] of picked.materials) add(materials, id, need, value)
  // The rests of several pickings can come back against one of them. What this one lacks then is no thrift.
  for (const id of materials.keys()) {
    const saved = sumUnits(pickings, (one) => one.materials.get(id)?.saved ?? 0)
    const spare = sumUnits(pickings, (one) => positive((one.materials.get(id)?.need ?? 0) - (one.needs.get(id) ?? 0)))
    add(materials, id, -Math.min(saved, spare), 0)
  }
  // All of a material can have come back.
  const prices = new Map([...materials].map(([id, { need, value }]) => [id, need >= 1 ? value / need : 0]))
  const priceRanges = priceRangesOf(pickings)

  const lines = rows.map(({ ids, number, isResold, ownPickings, layers }): Planned => {
    const named = sumUnits(ownPickings, ({ pieces }) => pieces)
    const covered = ownPickings.map(coveredBy)
    // If the template has changed, the pieces of one picking do not lack what only those of another need.
    const materialIds = new Set(ownPickings.flatMap((one) => [...one.coverage.keys()]))
    const coverage = [...materialIds].map((material) =>
      ownPickings.map((one) => one.coverage.get(material) ?? coveredBy(one)),
    )
    // A drum that was picked for the pieces of one day can also be enough for those that later pickings name.
    const pooled = coverage.map((same): Coverage[] => {
      const enough = sumUnits(same, (one) => one.enough)
      return [{ pieces: Math.min(named, enough), enough, value: sumUnits(same, ({ value }) => value) }]
    })
    const pickedPieces = typicalNumber(pooled, ({ pieces }) => pieces)
    // Without a template, materials can have come back that just happened to be enough for whole pieces, such as nine tenths
    // after too much had been picked. More products than that tell it.
    const made = piecesOf(ids.flatMap(receiptsOf))
    const needIds = new Set(ownPickings.flatMap((one) => [...one.needs.keys()]))
    const wasRest = !needIds.size && pickedPieces > 0 && mostThrift * made > pickedPieces
    const picked = wasRest ? named : pickedPieces
    const needsFrom = (first: number, last: number) =>
      new Map([...needIds].map((material) => [material, needOf(material, ownPickings, covered, first, last)]))
    const needs = needsFrom(0, made)
    // What the pickings have brought tells whether the pieces are made of other materials, such as the last ones after the
    // boards ran out.
    const pieces = Math.min(number, picked)
    const partLacking = (material: string, need: number) => {
      const own = sumUnits(ownPickings, (one) => one.materials.get(material)?.need ?? 0)
      return positive(1 - own / (need * pieces || 1))
    }
    const hasReplaced = ownPickings.some((one) => one.hasReplaced)
    const replaced = new Map(hasReplaced ? [...needs].map(([id, need]) => [id, partLacking(id, need)]) : [])
    return {
      ids,
      planned: number,
      open: number,
      made,
      hasEarly: earlyReceipts(planId, ids, receiptsOf).length > 0,
      picked: Math.round(picked),
      wasPicked: picked > 0,
      hasAll: false,
      named,
      needs,
      needsFrom,
      priceRanges,
      openNeeds: needsFrom(made, Math.max(made, number)),
      replaced,
      others: sumUnits(ownPickings, ({ others }) => others),
      layers,
      isComplete: ownPickings.every((one) => one.isComplete),
      isResold,
    }
  })
  for (const one of lines) one.hasAll = hasAllMaterials(one, lines, materials)
  return { lines, materials, prices, isForAll: lines.every((one) => one.hasAll) }
}

/** The value of a line in ledger units. `basis` is all that it was computed from. */
interface Valued {
  value: number
  costOfUnknown?: number
  isComplete: boolean
  basis: unknown
  /** The spare materials that it includes, unless they are worth next to nothing. */
  spare: string[]
  /** The materials of which much less was picked than of the others, so that the template tells most of the cost. */
  scarce: string[]
  /** Whether it is only resold, so it came in already when it was bought. */
  isResold: boolean
  /** The products without a template for which nothing was picked, though all of the plan are in. */
  unpicked: string[]
  /** What it would be worth by the template, else like the former pieces of this plan or others; 0 if nothing tells that. */
  usual: number
}

/** A product of a plan, with its receipts that have no typed cost, and what all their pieces are worth now. */
export interface ProductOfPlan extends Planned {
  receipts: Call[]
  value: number
  /** How much less than that they shall cost, since a user has answered so. */
  keptDifference: number
  isCostKnown: boolean
  /** Whether it lacks materials that are still to be picked. */
  isOwing: boolean
  spare: string[]
  scarce: string[]
}

/**
 * What the receipts of a product have cost. The difference that a user has kept does not count, unless its reason is gone, as after a
 * slip was corrected.
 */
export function bookedFor({ receipts, value, keptDifference }: ProductOfPlan): number {
  const booked = worthOf(receipts)
  return Math.abs(value - booked) < Math.abs(value - booked - keptDifference) ? booked : booked + keptDifference
}

/** Products that share materials. */
export interface Heap {
  products: ProductOfPlan[]
  /** Whether all of them have come in. */
  isDone: boolean
}

/**
 * Values the products of a receipt as if all that have come in for their plan had come in together: they cost what these are
 * worth now, less what the former receipts have cost. So a correction of the pickings is made up for by the next products.
 * Products for which nothing was picked cost what their template says, else their known cost.
 */
export function productValues(receipt: Pick<StoredBill<ProductionBill>, 'id' | 'lines'>) {
  const knownCostOf = costsAtAudit(receipt.id)
  const namedIn = (pickings: string, names: string) => pickedWith(pickings.split(','), names as 'right' | 'proposed')
  const [pickedBy, costToMake] = [memoize(namedIn) as PickedBy, costsToMake(knownCostOf)]
  const receiptsOf = (planId: string): Receipts => {
    const arriving = receipt.lines.map((line): Call & { planLine: string } => ({
      bill: receipt.id,
      line: line.id,
      planLine: line.callDocumentId,
      number: basicUnits(line),
      value: isUnpriced(line) ? 0 : toUnits(typedValue(line)),
      place: placeOf(receipt.id),
    }))
    return memoize((id) => [
      ...callsInOrder(planId, id, finishedGoods).filter(({ bill }) => bill !== receipt.id),
      ...arriving.filter(({ planLine }) => planLine === id),
    ])
  }
  const costByTemplate = (id: string) => costToMake(id, templateFor(id))
  function knownCost(id: string): MaterialCost | undefined {
    const cost = knownCostOf(id)
    return cost === undefined ? undefined : { cost, isComplete: true }
  }
  const costOfProduct = memoize((id) => costByTemplate(id) ?? knownCost(id) ?? { cost: 0, isComplete: false })
  const costOfMaterial = memoize(
    (id) => knownCost(id) ?? costByTemplate(id) ?? { cost: 0, isComplete: hasKnownCost(id) },
  )

  function needsOfPiece(line: ProductionLine, { needs, picked }: Planned): Map<string, number> {
    // A template that was made after the picking does not tell what this has brought.
    if (needs.size || picked > 0) return needs
    const templateId = templateFor(line.goodsId)?.id as string | undefined
    const byTemplate = templateNeeds({ ...line, templateId })
    return new Map([...byTemplate].map(([id, need]) => [id, need / basicUnits(line)]))
  }

  /** What a product of a plan is worth, and what it takes for that. */
  function take({ lines, materials, prices, isForAll }: InProduction, product: Planned, line: ProductionLine) {
    const [pieces, needs] = [basicUnits(line), needsOfPiece(line, product)]
    // The last pieces take what is there if a picking has named them: their template then says too much. But if these are
    // more than planned, a former receipt was wrong, such as one of another product, and has used their materials.
    // A few more than planned are a good yield, such as 43 soaps from a pot for 40.
    const isYield = pieces - product.open <= mostYield * product.planned && product.open - product.named < piece
    const areLastNamed =
      pieces >= product.open &&
      product.picked >= mostThrift * pieces &&
      (isYield || pieces <= Math.min(product.named, mostWaste * product.open))
    const unpicked = pieces - positive(product.picked)
    // Nobody can pick for a completed plan, and nothing else tells what is missing without a template.
    const areLastWithoutTemplate = !needs.size && pieces >= product.open
    const isPicked =
      product.hasAll || (product.picked > 0 && (unpicked < piece || areLastNamed || areLastWithoutTemplate))
    const owedPieces = isPicked ? 0 : Math.min(pieces, unpicked)
    const covered = pieces - owedPieces
    const coveredOf = (one: Planned) => Math.max(one === product ? covered : 0, Math.min(one.open, one.picked))

    const taken: Taken = { materials: [], owed: [] }
    const spare: { id: string; value: number }[] = []
    const scarce: { id: string; value: number }[] = []
    let hasOthers = false
    let [needed, isComplete] = [0, product.isComplete]
    for (const [id, perPiece] of needs) {
      if (isService(id)) continue
      const takenPart = (one: Planned) => 1 - (one.replaced.get(id) ?? 0)
      const needOf = (piecesOf: (one: Planned) => number) =>
        sumUnits(lines, (one) => {
          const need = (one === product ? perPiece : one.needs.get(id)) ?? 0
          return positive(piecesOf(one)) * need * takenPart(one)
        })
      const [ofCovered, ofOwed] = [covered * perPiece * takenPart(product), owedPieces * perPiece]
      const [ofAllCovered, ofAllOpen] = [needOf(coveredOf), needOf(({ open }) => open)]
      const { need: left, value } = materials.get(id) ?? { need: 0, value: 0 }
      // What is left of a former template goes to the last pieces.
      const isNeeded = perPiece > 0 || pieces >= product.open
      const isLast = isNeeded && !needOf((one) => one.open - (one === product ? pieces : 0))

      let takes = isLast ? left : isForAll ? (left * ofCovered) / ofAllOpen : ofCovered
      if (!isLast && !isForAll) {
        // A little more than all open pieces need is waste. It is little beside the whole plan, since that of each day adds up.
        const isWaste = left >= ofAllOpen && left - ofAllOpen < (mostWaste - 1) * needOf(({ planned }) => planned)
        const sharedBy = isWaste ? ofAllOpen : ofCovered
        if (sharedBy > ofCovered) takes = (left * ofCovered) / sharedBy
        // Pieces for which nothing was picked use what the others leave.
        takes += Math.min(ofOwed, positive(left - (pieces <= product.named ? ofCovered : ofAllCovered)))
      }
      takes = left < 1 ? 0 : Math.min(takes, left)
      if (takes) taken.materials.push([id, takes, (value * takes) / left])

      const price = prices.get(id)
      const { cost, ...known } = price ? { cost: price, isComplete: true } : costOfMaterial(id)
      const owed = Math.min(ofOwed, positive(ofCovered + ofOwed - takes))
      if (owed >= 1) {
        taken.owed.push([id, owed, owed * cost])
        // The picking that names these pieces has brought other materials for them.
        if (price && pieces <= product.named) scarce.push({ id, value: owed * cost })
        isComplete &&= known.isComplete
      } else hasOthers = true
      needed += pieces * perPiece * cost
      if (isLast) spare.push({ id, value: (left - ofCovered - ofOwed) * cost })
    }

    // Products without a template share what the others have left, also if more or less came back than was left of their own
    // picking.
    const hasNoTemplate = (one: Planned) => !one.needs.size && one.picked > 0
    if (!needs.size && covered > 0)
      for (const [id, { need, value }] of materials) {
        if (lines.some((one) => one.open >= piece && one.needs.get(id))) continue
        const part = covered / sumUnits(lines.filter(hasNoTemplate), coveredOf)
        taken.materials.push([id, need * part, value * part])
      }

    // What typed costs have taken too much makes only pieces cheaper for which materials were picked.
    const takesOthers = pieces >= product.open && (covered > 0 || product.others > 0)
    const partOfOthers = partOfLayers(product, covered) ?? covered / (coveredOf(product) || 1)
    const ofOthers = takesOthers ? product.others : product.others * partOfOthers
    const unknown = needs.size || !owedPieces ? { cost: 0, isComplete: true } : costOfProduct(line.goodsId)
    if (unknown.cost) taken.owed.push(['', 0, owedPieces * unknown.cost])
    const notable = spare.filter((one) => one.value > 0.01 * needed)
    // Who types the recipe of a whole batch into a template picks enough for only one piece by it.
    const isForFew = covered >= piece && owedPieces > 2 * covered
    const isScarce = (hasOthers || isForFew) && sumUnits(scarce, (one) => one.value) > 0.25 * needed
    return {
      value: positive(valueOf(taken) + ofOthers),
      isComplete: isComplete && unknown.isComplete,
      taken,
      spare: sumUnits(spare, (one) => positive(one.value)) > 0.1 * needed ? notable.map(({ id }) => id) : [],
      scarce: isScarce ? scarce.map(({ id }) => id) : [],
    }
  }

  function withoutPlan(line: ProductionLine) {
    const { cost, isComplete } = costOfProduct(line.goodsId)
    const pieces = basicUnits(line)
    return {
      value: pieces * cost,
      known: pieces * cost,
      isComplete,
      usual: pieces * lastMadeCost(line.goodsId, receipt.id),
    }
  }

  /**
   * The user can enter a cost for the product, where that of a material is missing. The known materials are a part of it. The
   * next products cost as much more than these as the last ones did. Else they could never become cheaper.
   */
  function enteredCost({ goodsId, hmxStorehouseId }: ProductionLine, ofKnown: number): number {
    const last = findLastLine({ goods: goodsId, kind: finishedGoods })
    if (!last) return costOf(goodsId, hmxStorehouseId)
    return ofKnown + (bills.line<ProductionLine>(last.bill, last.id)!.costOfUnknown ?? 0)
  }

  /** Takes the materials of these pieces of a product. `typed` is their value if their cost was typed. */
  function takeFor(planId: string, production: InProduction, product: Planned, pieces: number, typed?: number) {
    const line = { ...bills.line<ProductionLine>(planId, product.ids[0])!, number: fromUnits(pieces), unitScale: 1 }
    const { taken, ...result } = take(production, product, line)
    for (const [id, need, worth] of taken.materials) add(production.materials, id, -need, -worth)
    product.others -= (typed ?? result.value) - valueOf(taken)
    product.open -= pieces
    product.made -= pieces
    product.picked -= pieces
    product.named -= pieces
    return { ...result, isOwing: taken.owed.length > 0 }
  }

  const isTyped = ({ bill, line }: Call) =>
    !isUnpriced(receipt.lines.find(({ id }) => id === line) ?? bills.line<ProductionLine>(bill, line)!)

  function valueHeap(planId: string, receiptsOfPlan: Receipts, production: InProduction): Heap {
    const callsTo = ({ ids }: Planned) => ids.flatMap(receiptsOfPlan)
    for (const product of production.lines) {
      const typed = callsTo(product).filter(isTyped)
      if (typed.length) takeFor(planId, production, product, piecesOf(typed), worthOf(typed))
    }
    const { keptDifferences = {} } = bills.head(planId)!
    let isOwing = false
    const products = production.lines.map((product): ProductOfPlan => {
      const receipts = callsTo(product).filter((call) => !isTyped(call))
      const keptDifference = keptDifferences[product.ids[0]] ?? 0
      if (!receipts.length)
        return {
          ...product,
          receipts,
          value: 0,
          keptDifference,
          isCostKnown: true,
          isOwing: false,
          spare: [],
          scarce: [],
        }
      const { isComplete, ...result } = takeFor(planId, production, product, piecesOf(receipts))
      isOwing ||= result.isOwing
      return { ...product, ...result, receipts, keptDifference, isCostKnown: isComplete }
    })
    const isDone = products.every(({ open }) => open < piece)
    if (!isDone || isOwing) return { products, isDone }
    // However the materials are divided, nothing of them stays in production.
    const [materials, worth] = [[...production.materials.values()], sumUnits(products, ({ value }) => value)]
    const left = sumUnits(materials, ({ value }) => value) + sumUnits(production.lines, ({ others }) => others)
    const factor = positive(worth + left) / (worth || 1)
    return { products: products.map((one) => ({ ...one, value: one.value * factor })), isDone }
  }

  const heapsOf = memoize((planId: string): Heap[] => {
    const receiptsOfPlan = receiptsOf(planId)
    return pickedForPlan(planId, pickedBy, receiptsOfPlan).map((one) => valueHeap(planId, receiptsOfPlan, one))
  })

  /**
   * What pieces of a product would cost by the template, at the lowest and the highest price at which its materials were picked,
   * or as much as the former pieces of this plan or others.
   */
  function usualCosts(planId: string, product: ProductOfPlan, line: ProductionLine, former: Call[]): number[] {
    const [pieces, first] = [basicUnits(line), piecesOf(former)]
    const needs = product.needs.size ? product.needsFrom(first, first + pieces) : needsOfPiece(line, product)
    const byTemplate = [0, 1].map((bound) =>
      sumUnits([...needs], ([id, need]) => {
        if (isService(id)) return 0
        return pieces * need * (product.priceRanges.get(id)?.[bound] ?? costOfMaterial(id).cost)
      }),
    )
    if (byTemplate[1]) return byTemplate
    const cost =
      costByTemplate(line.goodsId)?.cost || (first ? worthOf(former) / first : steadyCost(line.goodsId, planId))
    return [pieces * cost, pieces * cost]
  }

  /** The product of a plan that a line brings, and those that share its materials. */
  function productOf({ callDocumentId }: ProductionLine) {
    const source = callDocumentId ? lineRowWithId(callDocumentId) : undefined
    if (source?.kind !== plan) return undefined
    const isSource = ({ ids }: Planned) => ids.includes(source.id)
    const heap = heapsOf(source.bill).find(({ products }) => products.some(isSource))
    return heap && { planId: source.bill, heap, product: heap.products.find(isSource)! }
  }

  /** All figures of the pickings and returns of a plan. */
  const pickingsOf = memoize((planId) => {
    const calls = lineRowsOf(planId).flatMap(({ id }) => callsOf(planId, id, picking))
    const ids = [...new Set(calls.map(({ bill }) => bill))]
    const figures = [calls, ids.map(bookedMoves), ids.map((id) => linksTo(id, billTypes.materialReturn))]
    // Each line of a receipt has them in its basis.
    return createHash('sha1').update(JSON.stringify(figures)).digest('base64')
  })

  /** The pickings of others can have named these products: the page proposes only those that are open. */
  const unpickedOf = memoize((planId: string): string[] => {
    const heaps = heapsOf(planId)
    const products = heaps.flatMap((heap) => heap.products)
    if (!heaps.every(({ isDone }) => isDone) || !products.some(({ wasPicked }) => wasPicked)) return []
    // Some pieces of a product, such as those of the second day, can be without a picking, too.
    const isUnpicked = ({ needs, wasPicked, isOwing, named, planned }: ProductOfPlan) =>
      needs.size ? wasPicked && isOwing && -named > mostYield * planned : !wasPicked
    const unpicked = products.filter((one) => one.receipts.length && isUnpicked(one))
    return unpicked.map(({ ids }) => lineRowWithId(ids[0])!.goods).filter((id) => !isService(id))
  })

  /** What a line of the receipt costs, and how much of that is known. */
  function valueOfLine(line: ProductionLine) {
    const found = productOf(line)
    if (!found) return { ...withoutPlan(line), basis: undefined, spare: [], scarce: [], isResold: false, unpicked: [] }
    const { planId, heap, product } = found
    const isArriving = ({ bill }: Call) => bill === receipt.id
    const formerOf = ({ receipts }: ProductOfPlan) => receipts.filter((call) => !isArriving(call))
    const { isCostKnown: isComplete, spare, scarce, isResold } = product
    const pieces = basicUnits(line)
    const known = (product.value * pieces) / piecesOf(product.receipts)
    const arriving = heap.products.filter(({ receipts }) => receipts.some(isArriving))
    const worthArriving = (one: ProductOfPlan) =>
      (one.value * piecesOf(one.receipts.filter(isArriving))) / piecesOf(one.receipts)
    // The last products also make up for the others that share their materials.
    const others = heap.isDone ? heap.products.filter((one) => !arriving.includes(one)) : []
    const rest = sumUnits(others, (one) => one.value - bookedFor(one))
    const ofProduct = product.value - worthOf(formerOf(product)) - product.keptDifference
    const ofRest = (rest * worthArriving(product)) / (sumUnits(arriving, worthArriving) || 1)
    const value = ((ofProduct + ofRest) * pieces) / piecesOf(product.receipts.filter(isArriving))
    const [lowest, highest] = usualCosts(planId, product, line, formerOf(product))
    return {
      value: isComplete ? value : known,
      known,
      basis: pickingsOf(planId),
      isComplete,
      usual: Math.min(highest, Math.max(lowest, value)),
      spare,
      scarce,
      isResold,
      unpicked: unpickedOf(planId),
    }
  }

  // What rounding to cents leaves of one line goes to the next, so that the sum is right.
  let ofRounding = 0

  function valueLine(line: ProductionLine): Valued {
    const pieces = basicUnits(line)
    if (!isUnpriced(line)) {
      const [value, { known, isComplete }] = [toUnits(typedValue(line)), withoutPlan(line)]
      const costOfUnknown = isComplete ? undefined : positive(value - known) / pieces
      const isResold = Boolean(productOf(line)?.product.isResold)
      const found = { spare: [], scarce: [], isResold, unpicked: [] }
      return { ...found, value, costOfUnknown, isComplete: true, basis: undefined, usual: 0 }
    }
    const { value, known, basis, isComplete, usual, ...found } = valueOfLine(line)
    const entered = isComplete ? 0 : enteredCost(line, known / pieces)
    const exact = Math.max(0, value + ofRounding, pieces * entered)
    const booked = roundToCents(exact)
    ofRounding = exact - booked
    return {
      ...found,
      value: booked,
      costOfUnknown: isComplete ? undefined : positive(booked - known) / pieces,
      isComplete: isComplete || entered > 0,
      // Other receipts of the plan can be un-audited at the same time.
      basis: [line.id, pieces, basis ?? [Math.round(value), entered]],
      usual: entered ? 0 : usual,
    }
  }

  return { valueLine, heapsOf }
}
