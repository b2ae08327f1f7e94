import { billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import { sql } from '../core/database'
import { memoize } from '../core/memo'
import { callsOf } from '../ledger/links'
import { costsAtAudit, postingOf } from '../ledger/postings'
import { costOf } from '../ledger/stock'
import { fromUnits, roundToCents, sumUnits, toUnits } from '../ledger/units'
import { costsToMake, enabledFor, recipeOf } from '../records/productionTemplates'
import type { MaterialCost, Template } from '../records/productionTemplates'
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
  takenBy,
  templateNeeds,
  type Amount,
  type Coverage,
  type Layer,
  type Picked,
} from './pickedMaterials'
import type { ProductionBill, ProductionLine, Taken } from './productionLines'
import { bills, lineRowsOf, lineRowWithId, type LineRow } from './store'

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

/** What a piece has cost in the last two plans before this one; 0 if these differ much, as for goods made to measure. */
function steadyCost(goodsId: string, planId: string): number {
  const plans = sql(
    `SELECT 1.0 * sum(value) / sum(movement.number) AS cost
     FROM movement INDEXED BY movement_kind JOIN link ON link.posting = movement.posting AND link.line = movement.line
     WHERE movement.goods = ? AND movement.kind = ${finishedGoods} AND live = 1 AND sourceBill <> ?
     GROUP BY sourceBill ORDER BY max(movement.posting) DESC LIMIT 2`,
  )
  const [last = 0, former = 0] = (plans.all(goodsId, planId) as { cost: number }[]).map(({ cost }) => cost)
  return last < mostUnusual * former && former < mostUnusual * last ? last : 0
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

/** A line of a plan. What was received already is taken off all its pieces. */
interface Planned {
  ids: string[]
  planned: number
  open: number
  /** Those for which materials were picked, and all that the pickings have named. */
  picked: number
  named: number
  /** How much of each material one piece needs. */
  needs: Map<string, number>
  /** Which part of that others have replaced in its own pickings, such as the cypress that a customer chose for his shed. */
  replaced: Map<string, number>
  /** The value of materials that no template names, less what typed costs have taken beyond the materials. */
  others: number
  /** What each of the materials without a template is for, if their pickings name different pieces. */
  layers: Layer[]
  /** What the received pieces cost on average; 0 if there are none. */
  formerCost: number
  isComplete: boolean
  /** Whether the pickings have named it as goods that are only resold. */
  isResold: boolean
}

/** Which part of what is left of the layers the next pieces take; undefined if there are none. */
function partOfLayers({ planned, open, layers }: Planned, pieces: number): number | undefined {
  const received = planned - open
  const valueUpTo = (last: number) => sumUnits(layers, (one) => (one.value * Math.min(one.pieces, last)) / one.pieces)
  const left = valueUpTo(planned) - valueUpTo(received)
  return left ? (valueUpTo(received + pieces) - valueUpTo(received)) / left : undefined
}

/** What was picked for a plan and has not become products yet. */
interface InProduction {
  lines: Planned[]
  materials: Map<string, Amount>
  /** At which price each material was picked, on average. */
  prices: Map<string, number>
  /** The lowest and the highest price at which each material was picked. */
  priceRanges: Map<string, [lowest: number, highest: number]>
  /** Whether all pieces share the materials, since these are too few by the templates or have been replaced. */
  isShared: boolean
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
 * How much of a material each piece needs that was not received yet. If the template has changed between the pickings,
 * that is what they were for, less what the received pieces have `used`.
 */
function needOfRest(material: string, pickings: Picked[], covered: Coverage[], used: number, received: number): number {
  const needs = pickings.map((one) => (one.needs.get(material) ?? 0) / one.pieces)
  const last = needs.at(-1)!
  if (needs.every((need) => Math.abs(need - last) <= last / 1000)) return last
  const rest = sumUnits(covered, ({ pieces }) => pieces) - received
  const needed = covered.reduce((sum, { pieces }, index) => sum + pieces * needs[index], 0)
  return rest < piece ? last : positive(needed - used) / rest
}

/**
 * Whether the pickings from one warehouse name more pieces than planned, or bring a material of which another warehouse has
 * brought the rest.
 */
function isNamedTwice(planned: number, calls: { bill: string; number: number }[]): boolean {
  const namedFrom = new Map<string, number>()
  const warehouseOf = new Map<string, string>()
  return calls.some(({ bill, number }) => {
    const { hmxStorehouseId, lines } = bills.get<ProductionBill>(bill)!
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

/**
 * The receipts of lines of a plan. If its pickings were corrected, those that are still to be audited again have not taken
 * anything. Otherwise the first that is audited again would take the whole difference.
 */
function receiptsOf(planId: string, lines: string[], isAuditedAgain: boolean) {
  const receipts = lines.flatMap((line) => callsOf(planId, line, finishedGoods))
  return isAuditedAgain ? receipts.filter(({ bill }) => !bills.head<ProductionBill>(bill)!.hasOldMaterials) : receipts
}

/** A goods of a plan with its lines, its pickings, and what these took for it. */
interface PickedLine extends Pick<LineRow, 'goods' | 'number'> {
  ids: string[]
  isResold: boolean
  ownPickings: Picked[]
  layers: Layer[]
}

/**
 * The pickings for a plan by the first of them, each with those that have completed it. If all pieces that were picked for
 * had come in before a picking, it is for others.
 */
function pickingsTogether(
  planId: string,
  lines: Pick<LineRow, 'id' | 'number'>[],
  receiving: (planLines: string[]) => number,
): Map<string, string[]> {
  const placeOf = memoize(postingOf)
  const callsTo = (line: { id: string }, kind: number) =>
    callsOf(planId, line.id, kind).map((call) => ({ ...call, place: placeOf(call.bill) }))
  const calls = lines.map((line) => ({ picked: callsTo(line, picking), received: callsTo(line, finishedGoods) }))
  const together = new Map<string, string[]>()
  // Pieces of several kinds make up the whole plan.
  const mayDiffer = calls.some(({ picked }, index) => sumUnits(picked, ({ number }) => number) === lines[index].number)
  const inOrder = calls.flatMap(({ picked }) => picked).sort((one, other) => one.place - other.place)
  for (const { bill, place } of inOrder) {
    if ([...together.values()].some((pickings) => pickings.includes(bill))) continue
    const numberBefore = (all: typeof inOrder) =>
      sumUnits(
        all.filter((one) => one.place < place),
        ({ number }) => number,
      )
    const isOpen = calls.some(
      ({ picked, received }) => numberBefore(picked.filter((one) => together.has(one.bill))) > numberBefore(received),
    )
    const owed = calls.flatMap(({ received }) => received).filter((one) => takenBy(one.bill, one.line)?.owedPieces)
    const mayAdd = owed.every((one) => one.place > place)
    const former =
      isOpen && [...together.values()].reverse().find((pickings) => completes(bill, pickings, mayAdd, mayDiffer))
    if (former) former.push(bill)
    else together.set(bill, [bill])
  }
  // If more products come in than these name, but just the planned ones were picked for, each picking had its own.
  const areApart = calls.some(({ picked, received }, index) => {
    const { id, number } = lines[index]
    const namedIn = (all: typeof picked) => sumUnits(all, (one) => one.number)
    const isMore = namedIn(received) + receiving([id]) > namedIn(picked.filter(({ bill }) => together.has(bill)))
    return isMore && namedIn(picked) === number
  })
  return areApart ? new Map(inOrder.map(({ bill }) => [bill, [bill]])) : together
}

/**
 * Returns what is in production for a plan. The materials of products whose pickings name nothing else lie by themselves,
 * those of the others together. `receiving` tells how many pieces of these lines of the plan the `receipt` brings.
 * `isAuditedAgain`: these were received before their pickings were corrected.
 */
function inProductionFor(
  receipt: string,
  planId: string,
  pickedBy: PickedBy,
  receiving: (planLines: string[]) => number,
  isAuditedAgain: boolean,
): InProduction[] {
  const planned = lineRowsOf(planId)
  const together = pickingsTogether(planId, planned, receiving)
  const pickedFor = (bill: string, names: 'right' | 'proposed') => pickedBy(together.get(bill)!.join(), names)
  // The same dish can be planned for several days, and nobody cares from which line its materials were called in. But
  // banners to measure have their own pickings.
  const groups = [...new Set(planned.map(({ goods }) => goods))].flatMap((goods) => {
    const lines = planned.filter((one) => one.goods === goods)
    const pickings = lines.flatMap(({ id }) => callsOf(planId, id, picking))
    const haveOwn = lines.every(({ id }) => {
      const received = sumUnits(callsOf(planId, id, finishedGoods), ({ number }) => number) + receiving([id])
      return received <= sumUnits(callsOf(planId, id, picking), ({ number }) => number)
    })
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
  const names = rows.some(({ number, calls }) => isNamedTwice(number, calls)) ? 'proposed' : 'right'
  // If pieces came in for which nothing was picked, their picking was forgotten, and a later one may be for them, too. The
  // pickings of other products can have named them, since the page proposes all open pieces.
  let unpicked = rows.flatMap(({ ids, number, calls }): ProductionLine[] => {
    const picked = Math.round(sumUnits(calls, ({ bill, line }) => coveredBy(pickedFor(bill, names).get(line)!).pieces))
    const receipts = receiptsOf(planId, ids, isAuditedAgain)
    const received = sumUnits(receipts, (call) => call.number) + receiving(ids)
    const isForgotten = received > picked || receipts.some(({ bill, line }) => takenBy(bill, line)?.owedPieces)
    if (number <= picked || !isForgotten) return []
    return [{ ...bills.line<ProductionLine>(planId, ids[0])!, number: fromUnits(number - picked), unitScale: 1 }]
  })
  // Before that, the page did propose them, and the user has deleted them.
  const wasReceivedBefore = (bill: string) => (line: ProductionLine) => {
    const { ids } = rows.find((row) => row.ids.includes(line.id))!
    const receipts = ids.flatMap((id) => callsOf(planId, id, finishedGoods).map((one) => one.bill))
    return [...receipts, ...(receiving(ids) ? [receipt] : [])].some((one) => Number(one) < Number(bill))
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
    const named = calls.map(({ bill, line }) => pickedIn.get(bill)!.get(line)!)
    const ownPickings = [...named, ...[...pickedIn.values()].flatMap((one) => one.get(row.ids[0]) ?? [])]
    const hasLayers = !shared.has(row.goods) && ownPickings.every(({ needs }) => !needs.size)
    const pickings = calls.map(({ bill, number }) => ({ ids: together.get(bill)!, pieces: number }))
    return { ...row, ownPickings, layers: hasLayers ? layersOf(pickings, row.number) : [] }
  })
  const heapOf = ({ goods }: PickedLine) => (shared.has(goods) ? '' : goods)
  return [...new Set(lines.map(heapOf))].map((heap) =>
    lyingTogether(
      planId,
      lines.filter((one) => heapOf(one) === heap),
      receiving,
      isAuditedAgain,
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
    isShared: false,
    hasReplaced: false,
  })
  return rows.map((row) => ({ ...row, ownPickings: row.ownPickings.map(withoutNeeds) }))
}

function priceRangesOf(pickings: Picked[]): InProduction['priceRanges'] {
  const ranges: InProduction['priceRanges'] = new Map()
  for (const [id, { need, value }] of pickings.flatMap(({ materials }) => [...materials])) {
    const [lowest, highest] = ranges.get(id) ?? [Infinity, 0]
    if (need >= 1) ranges.set(id, [Math.min(lowest, value / need), Math.max(highest, value / need)])
  }
  return ranges
}

/** What is in production for lines of a plan whose materials lie together. */
function lyingTogether(
  planId: string,
  pickedLines: PickedLine[],
  receiving: (planLines: string[]) => number,
  isAuditedAgain: boolean,
): InProduction {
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

  const unpaid = new Map<string, Amount>()
  const lines = rows.map(({ ids, number, isResold, ownPickings, layers }): Planned => {
    const named = sumUnits(ownPickings, ({ pieces }) => pieces)
    const needs = new Map<string, number>()
    for (const one of ownPickings)
      for (const [material, need] of one.needs) needs.set(material, (needs.get(material) ?? 0) + need / named)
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
    const receipts = receiptsOf(planId, ids, isAuditedAgain).map((call) => {
      // Receipts of older versions have not noted what they have taken.
      function estimated(): Taken {
        const owed = [...needs].map(([material, need]): Taken['owed'][number] => {
          const pieces = need * call.number
          return [material, pieces, pieces * (prices.get(material) ?? 0)]
        })
        const others = call.value - sumUnits(owed, ([, , value]) => value)
        return { materials: [], owedPieces: call.number, owed: [...owed, ['', 0, others]] }
      }
      return { ...call, taken: takenBy(call.bill, call.line) ?? estimated() }
    })
    const received = sumUnits(receipts, (call) => call.number)
    // Without a template, materials can have come back that just happened to be enough for whole pieces, such as nine tenths
    // after too much had been picked. More products than that tell it.
    const made = sumUnits(receiptsOf(planId, ids, false), (call) => call.number) + receiving(ids)
    const wasRest = !needs.size && pickedPieces > 0 && mostThrift * made > pickedPieces
    const picked = wasRest ? named : pickedPieces
    const owedPieces = sumUnits(receipts, ({ taken }) => taken.owedPieces)
    // Materials that are picked after the products came in are first for these.
    const allPicked = wasRest ? named : typicalNumber(coverage, (one) => one.enough)
    const paidPart = owedPieces && Math.min(1, positive(allPicked - received + owedPieces) / owedPieces)
    // If a picking is taken back after its products came in, they must not use up the materials of others.
    const madeOfPicked = received - owedPieces
    const takenPart = madeOfPicked > 0 ? Math.min(1, Math.max(named, allPicked) / madeOfPicked) : 1
    const used = new Map<string, Amount>()
    for (const { taken } of receipts) {
      for (const [material, need, value] of taken.materials) add(used, material, need * takenPart, value * takenPart)
      for (const [material, need, value] of taken.owed) {
        add(used, material, need * paidPart, value * paidPart)
        add(unpaid, material, need * (1 - paidPart), value * (1 - paidPart))
      }
    }
    for (const [material, { need, value }] of used) if (material) add(materials, material, -need, -value)
    // What the pickings have brought for the pieces that are still in production tells whether these are made of other
    // materials, such as the last ones after the boards ran out.
    const rest = Math.min(number, picked) - received
    const [pieces, isUsed] = rest >= piece ? [rest, 1] : [Math.min(number, picked), 0]
    const lacking = [...needs].map(([material, need]) => {
      const own = sumUnits(ownPickings, (one) => one.materials.get(material)?.need ?? 0)
      const left = positive(own - isUsed * (used.get(material)?.need ?? 0))
      const part = positive(1 - left / (need * pieces || 1))
      return { material, part, value: part > 1 - mostThrift ? part * need * pieces * (prices.get(material) ?? 0) : 0 }
    })
    // Others can be worth many times as much, such as museum glass.
    const valueLacking = sumUnits(lacking, ({ value }) => value)
    const hasReplaced =
      ownPickings.some((one) => one.hasReplaced) ||
      (valueLacking > 0 && sumUnits(ownPickings, ({ others }) => others) > valueLacking / 2)
    const replaced = new Map(hasReplaced ? lacking.map(({ material, part }) => [material, part]) : [])
    const restOf = (material: string) =>
      needOfRest(material, ownPickings, covered, used.get(material)?.need ?? 0, received)
    return {
      ids,
      planned: number,
      open: number - received,
      picked: Math.round(picked) - received,
      named: named - received,
      needs: new Map([...needs.keys()].map((material) => [material, restOf(material)])),
      replaced,
      others:
        sumUnits(ownPickings, ({ others }) => others) -
        sumUnits(receipts, ({ value, taken }) => value - valueOf(taken)) -
        (used.get('')?.value ?? 0),
      layers,
      formerCost: received && sumUnits(receipts, ({ value }) => value) / received,
      isComplete: ownPickings.every((one) => one.isComplete),
      isResold,
    }
  })
  // What is still owed may have been taken from what others have left, such as the rest of a whole hide.
  for (const [material, { need, value }] of unpaid) {
    const ofOpen = sumUnits(lines, (one) => positive(one.open) * (one.needs.get(material) ?? 0))
    const paid = Math.min(need, positive((materials.get(material)?.need ?? 0) - ofOpen))
    if (paid >= 1) add(materials, material, -paid, (-value * paid) / need)
  }
  // A picking from one of two warehouses has too little by itself.
  const isShared = pickings.some(({ hasReplaced }) => hasReplaced) || pickings.every((one) => one.isShared)
  return { lines, materials, prices, priceRanges, isShared }
}

/** The value of a line in ledger units. `basis` is all that it was computed from. */
interface Valued {
  value: number
  taken?: Taken
  costOfUnknown?: number
  isComplete: boolean
  basis: unknown
  /** The spare materials that it includes, unless they are worth next to nothing. */
  spare: string[]
  /** The materials of which much less was picked than of the others, so that the template tells most of the cost. */
  scarce: string[]
  /** Whether it is only resold, so it came in already when it was bought. */
  isResold: boolean
  /** What it would be worth by the template, else like the former pieces of this plan or others; 0 if nothing tells that. */
  usual: number
}

/**
 * Returns a function for the value of finished goods, and what they take of the materials that were picked for their plan.
 * Products for which nothing was picked cost what their template says, else their known cost. `typed` is the value of a
 * line with a typed cost; such lines come first.
 */
export function productValues(bill: string): (line: ProductionLine, typed?: number) => Valued {
  const knownCostOf = costsAtAudit(bill)
  const namedIn = (pickings: string, names: string) => pickedWith(pickings.split(','), names as 'right' | 'proposed')
  const [pickedBy, costToMake] = [memoize(namedIn) as PickedBy, costsToMake(knownCostOf)]
  const { lines, hasOldMaterials = false } = bills.get<ProductionBill>(bill)!
  const receiving = (planLines: string[]) =>
    sumUnits(
      lines.filter(({ callDocumentId }) => planLines.includes(callDocumentId)),
      basicUnits,
    )
  const productionFor = memoize((id) => inProductionFor(bill, id, pickedBy, receiving, hasOldMaterials))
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
  function take(
    planId: string,
    { lines, materials, prices, priceRanges, isShared }: InProduction,
    product: Planned,
    line: ProductionLine,
  ) {
    const [pieces, needs] = [basicUnits(line), needsOfPiece(line, product)]
    // The last pieces take what is there if a picking has named them: their template then says too much. But if these are
    // more than planned, a former receipt was wrong, such as one of another product, and has used their materials.
    // A few more than planned are a good yield, such as 43 soaps from a pot for 40.
    const isYield = pieces - product.open <= mostYield * product.planned && product.open - product.named < piece
    const areLastNamed =
      pieces >= product.open && (isYield || pieces <= Math.min(product.named, mostWaste * product.open))
    const unpicked = pieces - positive(product.picked)
    const isPicked = product.picked > 0 && (unpicked < piece || areLastNamed)
    const owedPieces = isPicked ? 0 : Math.min(pieces, unpicked)
    const covered = pieces - owedPieces
    const coveredOf = (one: Planned) => {
      const isAll = one.picked > 0 && (one.open - one.picked < piece || (isPicked && unpicked >= piece))
      return Math.max(one === product ? covered : 0, isAll ? one.open : Math.min(one.open, one.picked))
    }

    const taken: Taken = { materials: [], owedPieces, owed: [] }
    const spare: { id: string; value: number }[] = []
    const scarce: { id: string; value: number }[] = []
    let hasOthers = false
    let [needed, byTemplate, isComplete] = [0, 0, product.isComplete]
    for (const [id, perPiece] of needs) {
      if (isService(id)) continue
      const takenBy = (one: Planned) =>
        ((one === product ? perPiece : one.needs.get(id)) ?? 0) * (1 - (one.replaced.get(id) ?? 0))
      const needOf = (piecesOf: (one: Planned) => number) =>
        sumUnits(lines, (one) => positive(piecesOf(one)) * takenBy(one))
      const [ofCovered, ofOwed] = [covered * takenBy(product), owedPieces * perPiece]
      const [ofAllCovered, ofAllOpen] = [needOf(coveredOf), needOf(({ open }) => open)]
      const { need: left, value } = materials.get(id) ?? { need: 0, value: 0 }
      // What is left of a former template goes to the last pieces.
      const isNeeded = perPiece > 0 || pieces >= product.open
      const isLast = isNeeded && !needOf((one) => one.open - (one === product ? pieces : 0))

      let takes = isLast ? left : ofCovered
      if (!isLast) {
        // A little more than all open pieces need is waste. It is little beside the whole plan, since that of each day adds up.
        const isWaste = left >= ofAllOpen && left - ofAllOpen < (mostWaste - 1) * needOf(({ planned }) => planned)
        const sharedBy = isWaste ? ofAllOpen : isShared && left < ofAllCovered ? ofAllCovered : ofCovered
        if (sharedBy > ofCovered) takes = (left * ofCovered) / sharedBy
        // Pieces for which nothing was picked use what the others leave.
        takes += Math.min(ofOwed, positive(left - (pieces <= product.named ? ofCovered : ofAllCovered)))
      }
      // More can have come back than was left. Then the last pieces make up for what the others have cost too much.
      takes = left < 1 ? (isLast && left <= -1 ? left : 0) : Math.min(takes, left)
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
      // If a purchase was corrected, the price of the rest also holds the difference of the pieces that came in before.
      const [lowest, highest] = priceRanges.get(id) ?? [cost, cost]
      byTemplate += pieces * perPiece * (left < 1 ? cost : Math.min(highest, Math.max(lowest, value / left)))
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
      value: positive(roundToCents(valueOf(taken) + ofOthers)),
      usual:
        byTemplate ||
        pieces * (costByTemplate(line.goodsId)?.cost || product.formerCost || steadyCost(line.goodsId, planId)),
      isComplete: isComplete && unknown.isComplete,
      taken,
      spare: sumUnits(spare, (one) => positive(one.value)) > 0.1 * needed ? notable.map(({ id }) => id) : [],
      scarce: isScarce ? scarce.map(({ id }) => id) : [],
    }
  }

  function withoutPlan(line: ProductionLine) {
    const { cost, isComplete } = costOfProduct(line.goodsId)
    const pieces = basicUnits(line)
    return { value: roundToCents(pieces * cost), isComplete, usual: pieces * lastMadeCost(line.goodsId, bill) }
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

  return (line, typed) => {
    const pieces = basicUnits(line)
    const source = line.callDocumentId ? lineRowWithId(line.callDocumentId) : undefined
    const isSource = ({ ids }: Planned) => ids.includes(source!.id)
    const production =
      source?.kind === plan ? productionFor(source.bill).find(({ lines }) => lines.some(isSource)) : undefined
    const product = production?.lines.find(isSource)
    const result = product && take(source!.bill, production!, product, line)
    const { value: computed, isComplete, usual } = result ?? withoutPlan(line)
    const entered = isComplete ? 0 : enteredCost(line, computed / pieces)
    const value = typed ?? Math.max(computed, roundToCents(pieces * entered))
    if (result) {
      const { owedPieces, owed } = result.taken
      // Only materials that were picked can become cheaper or dearer for the later pieces by a typed cost.
      if (owedPieces && value !== computed) owed.push(['', 0, ((value - valueOf(result.taken)) * owedPieces) / pieces])
      for (const [id, need, worth] of result.taken.materials) add(production!.materials, id, -need, -worth)
      product!.others -= value - valueOf(result.taken)
      product!.open -= pieces
      product!.picked -= pieces
      product!.named -= pieces
    }
    return {
      value,
      taken: result?.taken,
      costOfUnknown: isComplete ? undefined : positive(value - computed) / pieces,
      isComplete: isComplete || entered > 0,
      basis: [line.id, pieces, computed, entered],
      spare: value === computed ? (result?.spare ?? []) : [],
      scarce: value === computed ? (result?.scarce ?? []) : [],
      isResold: product?.isResold ?? false,
      usual: value === computed ? usual : 0,
    }
  }
}
