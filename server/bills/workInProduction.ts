import { createHash } from 'node:crypto'
import { billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import { sql } from '../core/database'
import { memoize } from '../core/memo'
import { callsOf, linksTo } from '../ledger/links'
import { bookedMoves, costsAtAudit, placeOf } from '../ledger/postings'
import { queryNumber } from '../ledger/rows'
import { costOf } from '../ledger/stock'
import { roundToCents, sumUnits, toUnits } from '../ledger/units'
import { costsToMake, enabledFor, recipeOf } from '../records/productionTemplates'
import type { MaterialCost, Template } from '../records/productionTemplates'
import { isUnpriced, typedValue } from './computedCosts'
import { findLastLine } from './lastLine'
import { basicUnits } from './moves'
import {
  add,
  crumb,
  hasKnownCost,
  isResold,
  isService,
  mostThrift,
  mostWaste,
  needsOf,
  notableFor,
  piece,
  productsOf,
  templateNeeds,
  unitOf,
  type Picked,
} from './pickedMaterials'
import {
  callsInOrder,
  claimOthers,
  layersOf,
  materialsIn,
  mostYield,
  needsBetween,
  needsUpTo,
  pickedForPlan,
  piecesOf,
  positive,
  valueUpTo,
  worthOf,
  type Call,
  type Layer,
  type Needs,
  type Planned,
  type Receipts,
} from './plannedProducts'
import type { ProductionBill, ProductionLine } from './productionLines'
import { bills, lineRowsOf, lineRowWithId, wasEndedByHand, type StoredBill } from './store'

/**
 * What products are worth when they come out of production: what was picked for them. The materials of products that were
 * picked for together lie together, as in a workshop. Until all of these are in, each costs what its template needs, at the
 * price at which the materials were picked. Then they share all that was picked.
 */

const { plan, picking, finishedGoods } = billTypes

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

/** Some businesses never note what they pick. Who did so for these goods before has forgotten it now. */
const wasPickedFor = (goodsId: string) =>
  sql(
    `SELECT 1 FROM line INDEXED BY line_goods
     WHERE goods = ? AND kind = ${picking} AND side = 'none' AND status = ${billStatus.audited} LIMIT 1`,
  ).get(goodsId) !== undefined

/** Whether these goods are made for the first time, such as a cabinet to order, and most of the last plans were picked for. */
const isFirstOfPicked = ({ goods, ids }: Planned, planId: string) =>
  sql(
    `SELECT 1 FROM line INDEXED BY line_goods
     WHERE goods = ? AND kind = ${finishedGoods} AND status = ${billStatus.audited}
       AND source NOT IN (SELECT value FROM json_each(?)) LIMIT 1`,
  ).get(goods, JSON.stringify(ids.map(Number))) === undefined &&
  queryNumber(
    `SELECT avg(picked) > 0.5 FROM (
       SELECT EXISTS (SELECT 1 FROM link WHERE sourceBill = bill.id AND kind = ${picking}) AS picked FROM bill
       WHERE kind = ${plan} AND id <> ? AND EXISTS (SELECT 1 FROM link WHERE sourceBill = bill.id AND kind = ${finishedGoods})
       ORDER BY id DESC LIMIT ${comparedPlans})`,
    planId,
  ) > 0

/** By which factor the cost of a product may differ from the usual one before the audit asks about it. */
export const mostUnusual = 1.3

/** With how many former plans the cost of a product is compared. */
const comparedPlans = 6

/** What a piece cost last, if the last plans before this one cost alike; 0 if these differ much, as for goods made to order. */
export function steadyCost(goodsId: string, planId: string): number {
  const plans = sql(
    `SELECT 1.0 * sum(value) / sum(movement.number) AS cost, max(movement.posting) AS posting
     FROM movement INDEXED BY movement_kind JOIN link ON link.posting = movement.posting AND link.line = movement.line
     WHERE movement.goods = ? AND movement.kind = ${finishedGoods} AND live = 1 AND sourceBill <> ?
     GROUP BY sourceBill ORDER BY max(movement.posting) DESC LIMIT ${comparedPlans}`,
  )
  // Those that came in together had shared a picking, too, so that they cost alike in any case.
  const byReceipt = new Map(
    (plans.all(goodsId, planId) as { cost: number; posting: number }[]).map(({ cost, posting }) => [posting, cost]),
  )
  const costs = [...byReceipt.values()]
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

/** What the pieces of a product need that were picked for, the others that have come in, and those to come. */
type NeedsOfProduct = Record<'named' | 'others' | 'open', Needs>

/** How many pieces of a product that have come in need materials, and how many of these were picked for. */
function piecesToMake({ made, planned, named, covered }: Planned, isDone: boolean) {
  // A few pieces more than planned are a good yield.
  const all = made - planned > mostYield * planned ? made : Math.min(made, Math.max(planned, named))
  // Materials for fewer pieces than the pickings name can be thrift, but then not before all are in.
  return { all, named: Math.min(all, isDone && covered ? named : covered) }
}

/** What a goods needs by its template, if nothing was picked for these pieces. */
type NeedsWithoutPicking = (goods: string, pieces: number) => Needs

/** What the pieces of a product need: those that have come in and that its pickings name, the others, and those to come. */
function needsOfProduct(
  product: Planned,
  { all, named }: ReturnType<typeof piecesToMake>,
  needsWithoutPicking: NeedsWithoutPicking,
): NeedsOfProduct {
  if (!product.pickings.length) {
    const needsOf = (pieces: number) => needsWithoutPicking(product.goods, pieces)
    return { named: new Map(), others: needsOf(all), open: needsOf(positive(product.open)) }
  }
  return {
    named: needsUpTo(product, named),
    others: needsBetween(product, named, all),
    open: needsBetween(product, all, Math.max(all, product.planned)),
  }
}

/**
 * Divides the materials of products that lie together: how much of its need of each material a product gets.
 */
function shareMaterials(planned: Planned[], needsWithoutPicking: NeedsWithoutPicking) {
  const isDone = planned.every(({ open }) => open < crumb)
  const materials = materialsIn(planned.flatMap(({ pickings }) => pickings))
  const products = planned.map((product) => {
    const pieces = piecesToMake(product, isDone)
    return { product, pieces, needs: needsOfProduct(product, pieces, needsWithoutPicking) }
  })
  const neededFor = (id: string, which: keyof NeedsOfProduct) =>
    sumUnits(products, ({ needs }) => needs[which].get(id) ?? 0)
  const neededOf = (id: string) => neededFor(id, 'named') + neededFor(id, 'others')
  /** What all products need for these pieces, but for no more than are planned or have come in. */
  function neededBy(piecesOfProduct: (product: Planned) => number) {
    const needs = planned.map((one) => needsUpTo(one, Math.min(Math.max(one.planned, one.made), piecesOfProduct(one))))
    return (id: string) => sumUnits(needs, (one) => one.get(id) ?? 0)
  }
  const neededForNamed = neededBy(({ covered }) => covered)
  const usersOf = (id: string) => products.filter(({ needs }) => Object.values(needs).some((one) => one.get(id)))
  const areIn = (some: typeof products) => some.every(({ product }) => product.open < crumb)
  /** Whether a picking was for several of these products, or has a material that several of them need. */
  const isShared = memoize((bill: string, id: string) => {
    const hasPart = ({ pickings }: Planned) => pickings.some((one) => one.bill === bill && (!id || one.needs.has(id)))
    return planned.filter(hasPart).length > 1
  })
  const replaced = new Map<string, number>()
  for (const id of new Set(products.flatMap(({ needs }) => [...needs.named.keys()]))) leaveReplaced(id)
  /**
   * Pieces that have a picking of their own with something else, such as leather for cloth, leave what there is of a scarce material to the
   * others. Nobody knows how much more or less they take of it than of the usual one.
   */
  function leaveReplaced(id: string): void {
    const { number = 0, value = 0 } = materials.get(id) ?? {}
    // Litres that were spoiled have taken their malt, too.
    const lacking = Math.max(neededOf(id), neededForNamed(id)) - number
    if (!areIn(usersOf(id))) return
    const candidates = usersOf(id).flatMap(({ product, needs }) =>
      product.pickings.flatMap((one) => {
        const missing = isShared(one.bill, '')
          ? 0
          : positive((one.needs.get(id) ?? 0) - (one.materials.get(id)?.number ?? 0))
        const worth = sumUnits([...one.others.values()], (other) => other.value)
        const ratios = [...one.others].flatMap(([other, amount]) =>
          unitOf(other) === unitOf(id) ? amount.number / missing : [],
        )
        const isAlike = ratios.some((ratio) => Math.abs(ratio - 1) < 1 / 3)
        const isInstead = ratios.some((ratio) => ratio > 0.2 && ratio < 5)
        // No other picking has brought any of it for this product.
        const isSure = isAlike && product.pickings.every(({ materials: picked }) => !picked.get(id)?.number)
        // Chicken in the place of prawns is worth little, also if there is more of it, and labels in the place of paint next to nothing.
        const isNotable = worth && worth >= ((isInstead ? 0.05 : 0.2) * missing * value) / (number || 1)
        return missing && isNotable ? [{ needs, missing, isAlike, isSure }] : []
      }),
    )
    // Twelve metal feet are no cloth if there are also 13 m of another one.
    const alike = candidates.filter((one) => one.isAlike)
    // Nor are the rails that others have got besides, if just the cloth of these is missing.
    const exact = alike.filter((one) => Math.abs(one.missing - lacking) < 0.1 * lacking)
    const left = exact.length === 1 ? exact : alike.length ? alike : candidates
    const all = sumUnits(left, ({ missing }) => missing)
    // A little less than needed is thrift, and waste can hide what is lacking.
    const isThrift = lacking <= (mostWaste - 1) * neededOf(id) && 2 * lacking < all
    const part = isThrift ? 0 : lacking < mostThrift * all ? lacking / all : 1
    for (const { needs, missing, isSure } of left) {
      const number = (isSure ? 1 : part) * missing
      replaced.set(id, (replaced.get(id) ?? 0) + number)
      needs.named.set(id, positive((needs.named.get(id) ?? 0) - number))
    }
  }
  // Some of each material, and all of one, tells that nothing is to be picked for a product any more. The rest is thrift.
  const complete = products.filter(({ product, needs }) => {
    const ids = [...needs.named.keys(), ...needs.others.keys()].filter((id) => !isService(id))
    const numberOf = (id: string) => materials.get(id)?.number ?? 0
    const isAll = (id: string) => mostWaste * numberOf(id) >= neededOf(id) + neededFor(id, 'open')
    return product.open < crumb && ids.every(numberOf) && ids.some(isAll)
  })
  const areComplete = (some: typeof products) => some.every((one) => complete.includes(one))
  // Those that came in before their picking need materials beside those for which it was.
  const neededForAll = neededBy(({ early, covered }) => early + covered)
  const lackingOf = (id: string) =>
    areComplete(usersOf(id))
      ? 0
      : Math.max(neededOf(id), neededForAll(id) - (replaced.get(id) ?? 0)) - (materials.get(id)?.number ?? 0)
  const claimed = claimOthers(planned, lackingOf)
  for (const [id, { number, value }] of claimed.materials) add(materials, id, number, value)

  /**
   * Which part of their need of a material the pieces take that were picked for, and the others, which use what these leave.
   */
  const partsOf = memoize((id: string) => {
    const { number } = materials.get(id) ?? { number: 0 }
    const [named, others] = [neededFor(id, 'named'), neededFor(id, 'others')]
    const users = usersOf(id)
    // The last product that needs a material takes all that is left of it.
    if (users.every(({ product }) => product.open < crumb)) {
      const all = number / (named + others || Infinity)
      const isThrift = areComplete(users)
      if (all >= 1 || !named || isThrift)
        return { named: all, others: all, missingNamed: 0, missingOthers: isThrift ? 0 : positive(1 - all) }
    }
    if (isDone) {
      const left = Math.min(others, positive(number - named))
      const part = left / (others || Infinity)
      return { named: (number - left) / named, others: part, missingNamed: 0, missingOthers: 1 - part }
    }
    const ofAllNamed = neededForNamed(id)
    const part = number / (ofAllNamed || Infinity)
    // Products that share materials take what they need: nobody knows which of them has wasted some of it, or saved some.
    const withTemplate = planned.filter(({ pickings }) => pickings.some((one) => one.needs.size))
    const isOwn = withTemplate.length < 2 || users.every(({ product }) => product.hasSubstitutes)
    const wanted = isOwn && part <= mostWaste ? part : 1
    const ofNamed = Math.min(wanted, number / (named || Infinity))
    const ofOthers = Math.min(1, positive(number - ofAllNamed) / (others || Infinity))
    return { named: ofNamed, others: ofOthers, missingNamed: wanted - ofNamed, missingOthers: 1 - ofOthers }
  })
  /**
   * Once all products that need a material are in, each has what was picked for it by itself. What was picked for several is for what they
   * still need or, if it is nearly enough for all, for everything: then the own materials of one are more for it and fill no gap.
   */
  const namedParts = memoize((id: string): Map<Planned, number> => {
    const { number = 0, value = 0 } = materials.get(id) ?? {}
    const users = products.filter(({ needs }) => needs.named.get(id))
    const hasUnpicked = products.some(({ needs }) => needs.others.get(id))
    if (!value || hasUnpicked || !areIn(usersOf(id))) return new Map()
    const shares = users.map(({ product: one, needs }) => {
      const used = needs.named.get(id)!
      // It was picked for the pieces that were planned, also if a few more came in, or some have dried out.
      const wereBack = one.made < one.planned && one.pickings.some(({ hasReturns }) => hasReturns)
      const areFewer = one.made < mostThrift * one.planned
      const need = wereBack || areFewer ? used : (used * one.planned) / one.made
      const ownPickings = one.pickings.filter(({ bill }) => !isShared(bill, id))
      const own = materialsIn(ownPickings).get(id) ?? { number: 0, value: 0 }
      const picked = (materialsIn(one.pickings).get(id)?.number ?? 0) - own.number
      // More meat for the boxes of one day is not for those of another.
      const needOfOwn = sumUnits(ownPickings, ({ needs: wanted }) => wanted.get(id) ?? 0)
      const covered = picked ? Math.min(own.number, needOfOwn) : own.number
      return { one, used, need, own, picked, missing: positive(need - covered) }
    })
    // But the rest of a bag of soles is, if nobody has fetched enough for these.
    const sharedOf = number - sumUnits(shares, ({ own }) => own.number)
    if (sharedOf < mostThrift * sumUnits(shares, ({ missing }) => missing))
      for (const one of shares) one.missing = positive(one.need - one.own.number)
    const needed = sumUnits(shares, (one) => one.need)
    const allMissing = sumUnits(shares, (one) => one.missing)
    const shared = number - sumUnits(shares, ({ own }) => own.number)
    const wanted = 2 * shared > needed + allMissing || !allMissing ? 'need' : 'missing'
    // The pickings tell who got more, such as the malt of a brew that was spoiled.
    const areEnough = shares.every((one) => one.picked >= 0.999 * one.missing)
    // But what a customer has cancelled is not for the rest of his pieces, if its materials have come back.
    const areBack = shares.some(
      ({ one }) => one.made < one.planned - crumb && one.pickings.some(({ hasReturns }) => hasReturns),
    )
    const weightOf = areEnough && !areBack && shares.some((one) => one.picked) ? 'picked' : wanted
    // Cloth that was forgotten is picked for the products that are still open, also for those that are in.
    const spareOf = ({ own, need }: (typeof shares)[number]) => positive(own.number - need)
    const isForOthers = allMissing - shared > (1 - mostThrift) * allMissing
    const lent = isForOthers ? Math.min(1, (allMissing - shared) / (sumUnits(shares, spareOf) || Infinity)) : 0
    const worthOfOwn = (one: (typeof shares)[number]) =>
      one.own.value * (1 - (lent * spareOf(one)) / (one.own.number || 1))
    const rest = value - sumUnits(shares, worthOfOwn)
    const allWeights = sumUnits(shares, (one) => one[weightOf])
    return new Map(
      shares.map((share) => {
        const worth = worthOfOwn(share) + (share[weightOf] / allWeights) * rest
        return [share.one, (worth * number) / value / share.used]
      }),
    )
  })
  function partsFor(product: Planned, id: string) {
    const parts = partsOf(id)
    return { ...parts, named: namedParts(id).get(product) ?? parts.named }
  }
  return { isDone, materials, products, pickingsOf: claimed.pickingsOf, partsFor, neededOf }
}

/** Each other material can have taken the place of one of these, such as oak of pine, but not of the locks, too. */
function withoutReplaced(absent: [string, number][], others: Set<string>): [string, number][] {
  const left = [...absent]
  for (const other of others) {
    const index = left.findIndex(([id]) => unitOf(id) === unitOf(other))
    left.splice(Math.max(index, 0), 1)
  }
  return left
}

/** What a line has that brings no question about its materials. */
const noDoubts = { spare: [], scarce: [], forgotten: [], unpicked: [] }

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
  /** The materials of its template that nobody has picked, though all of the plan are in. */
  forgotten: string[]
  /** Whether it is only resold, so it came in already when it was bought. */
  isResold: boolean
  /** The products without a template for which nothing was picked, though all of the plan are in. */
  unpicked: string[]
  /** What it would be worth by the template, else like the former pieces of this plan or others; 0 if nothing tells that. */
  usual: number
  /**
   * Whether only the former pieces of its plan make it unusual, which have cost too much or too little. All are in now, and the audit offers to
   * make them alike.
   */
  isEvened?: boolean
}

/** A product of a plan, with its receipts that have no typed cost, and what all their pieces are worth now. */
export interface ProductOfPlan extends Planned {
  receipts: Call[]
  value: number
  /** How much less than that they shall cost, since a user has answered so. */
  keptDifference: number
  isCostKnown: boolean
  /** What each of the materials that no template names is for. */
  layers: Layer[]
  /** The lowest and the highest price at which each material was picked. */
  priceRanges: Map<string, [lowest: number, highest: number]>
  /** Whether pieces of it have come in for which nothing was picked. */
  isOwing: boolean
  used: Used[]
  /** The materials of which much less was picked than of the others, so that the template tells most of the cost. */
  scarce: string[]
  /** The materials of its template that nobody has picked, though all of the plan are in. */
  forgotten: string[]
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
  /** The materials of which they have got much more than they need, if that matters for one of them. */
  spare: string[]
}

function priceRangesOf(pickings: Picked[]): ProductOfPlan['priceRanges'] {
  const ranges: ProductOfPlan['priceRanges'] = new Map()
  for (const [id, { number, value }] of pickings.flatMap(({ materials }) => [...materials])) {
    const [lowest, highest] = ranges.get(id) ?? [Infinity, 0]
    if (number >= 1) ranges.set(id, [Math.min(lowest, value / number), Math.max(highest, value / number)])
  }
  return ranges
}

/** What a product needs of a material, and what it has got of that. */
interface Used {
  id: string
  needed: number
  got: number
}

/** The materials of which a product has got much more than it needs, if that makes it more than 15 % dearer. */
function spareIn(used: Used[]): string[] {
  const needed = sumUnits(used, (one) => one.needed)
  const restOf = (one: Used) => positive(one.got - one.needed)
  return sumUnits(used, restOf) > 0.15 * needed
    ? used.filter((one) => restOf(one) > 0.01 * needed).map(({ id }) => id)
    : []
}

/**
 * The materials of which pickings for several products have brought much more than these need, if it may all be for one that becomes 15 %
 * dearer by that: lamps beyond those for the showcases can be for a few counters.
 */
function spareForOne(products: Pick<ProductOfPlan, 'pickings' | 'used'>[]): string[] {
  const allUsed = products.flatMap(({ used }) => used)
  return [...new Set(allUsed.map(({ id }) => id))].filter((id) => {
    const uses = allUsed.filter((one) => one.id === id)
    const [needed, got] = [sumUnits(uses, (one) => one.needed), sumUnits(uses, (one) => one.got)]
    if (got <= 1.2 * needed) return false
    const pickings = products.flatMap((one) => one.pickings.filter(({ materials }) => materials.get(id)?.number))
    const lines = [...new Set(pickings.map(({ bill }) => bill))]
      .flatMap((bill) => productsOf(bills.get<ProductionBill>(bill)!))
      .filter((line) => needsOf(line).size)
    const areSeveral = new Set(lines.map(({ callDocumentId }) => callDocumentId)).size > 1
    return areSeveral && got - needed > 1.5 * notableFor(lines)
  })
}

/**
 * Values the products of a receipt as if all that have come in for their plan had come in together: they cost what these are
 * worth now, less what the former receipts have cost. So a correction of the pickings is made up for by the next products.
 * Products for which nothing was picked cost what their template says, else their known cost.
 */
export function productValues(receipt: Pick<StoredBill<ProductionBill>, 'id' | 'lines'>) {
  const knownCostOf = costsAtAudit(receipt.id)
  const costToMake = costsToMake(knownCostOf)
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

  const needsOfPiece = memoize((goodsId) => {
    const templateId = templateFor(goodsId)?.id as string | undefined
    return templateNeeds({ goodsId, number: 1, unitScale: 1, templateId } as ProductionLine)
  })
  const needsWithoutPicking: NeedsWithoutPicking = (goodsId, pieces) =>
    new Map([...needsOfPiece(goodsId)].map(([id, need]) => [id, (need * pieces) / piece]))

  const isTyped = ({ bill, line }: Call) =>
    !isUnpriced(receipt.lines.find(({ id }) => id === line) ?? bills.line<ProductionLine>(bill, line)!)

  /** Values products whose materials lie together. */
  function valueHeap(planId: string, receiptsOfPlan: Receipts, planned: Planned[]): Heap {
    const { isDone, materials, products, pickingsOf, partsFor, neededOf } = shareMaterials(planned, needsWithoutPicking)
    const priceOf = (id: string) => {
      const { number, value } = materials.get(id) ?? { number: 0, value: 0 }
      return number >= 1 ? { cost: value / number, isComplete: true } : costOfMaterial(id)
    }
    const { keptDifferences = {} } = bills.head(planId)!
    const unused = isDone ? [...materials].filter(([id]) => !neededOf(id)) : []
    const worthUnused = sumUnits(unused, ([, { value }]) => value)

    const valued = products.map(({ product, pieces, needs }) => {
      const { ids, goods, planned: number, made } = product
      const pickings = pickingsOf(product)
      const layers = layersOf(pickings, Math.max(number, made))
      let [picked, lacking, isCostKnown] = [0, 0, pickings.every(({ isComplete }) => isComplete)]
      const scarce: { id: string; value: number }[] = []
      const used: Used[] = []
      for (const id of new Set([...needs.named.keys(), ...needs.others.keys()])) {
        if (isService(id)) continue
        const [parts, { cost, isComplete }] = [partsFor(product, id), priceOf(id)]
        const [named, others] = [needs.named.get(id) ?? 0, needs.others.get(id) ?? 0]
        const got = (named * parts.named + others * parts.others) * cost
        picked += got
        used.push({ id, needed: (named + others) * cost, got })
        const missing = named * parts.missingNamed + others * parts.missingOthers
        if (missing < 1) continue
        lacking += missing * cost
        if (materials.has(id)) scarce.push({ id, value: missing * cost })
        isCostKnown &&= isComplete
      }
      // What no template names has taken the place of what is missing. The rest of that is still to be picked.
      const [allOthers, receipts] = [sumUnits(layers, ({ value }) => value), ids.flatMap(receiptsOfPlan)]
      // If materials have come back, nobody knows whether the open pieces are still to come, or a customer has cancelled them. The
      // others keep their cost if it is right for either of these, or lies between.
      const former = receipts.filter(({ bill }) => bill !== receipt.id)
      const asBefore = positive((worthOf(former) * made) / (piecesOf(former) || Infinity) - picked)
      const isKept = pickings.some((one) => one.hasReturns) && asBefore < 1.1 * allOthers
      const ofNamed = valueUpTo(layers, pieces.named)
      const others = isDone ? allOthers : isKept ? Math.max(ofNamed, Math.min(allOthers, asBefore)) : ofNamed
      const hasNeeds = needs.named.size + needs.others.size > 0
      // Nobody can pick for a completed plan, and nothing else tells what is missing without a template.
      const unpicked = pieces.all - pieces.named
      const isUnknown = !hasNeeds && unpicked >= piece && (!isDone || !pieces.named)
      const unknown = isUnknown ? costOfProduct(goods) : { cost: 0, isComplete: true }
      const typed = receipts.filter(isTyped)
      // The pickings name these pieces, but have brought far less of some materials than their template needs, or of all.
      const isForFew = pieces.named >= piece && unpicked > 2 * pieces.named
      const isScarce =
        made <= product.named &&
        !pickings.some((one) => one.hasReturns) &&
        (isForFew || scarce.length < needs.named.size) &&
        sumUnits(scarce, ({ value }) => value) > 0.25 * (picked + lacking)
      const value = picked + Math.max(others, lacking) + unpicked * unknown.cost
      const absent = [...needs.named].filter(([id]) => isDone && !isService(id) && !materials.has(id))
      const worthOfNeeds = (some: typeof absent) => sumUnits(some, ([id, need]) => need * priceOf(id).cost)
      const extras = [...product.pickings.flatMap((one) => [...one.others.keys()]), ...unused.map(([id]) => id)]
      const wanted = isDone ? [...needsUpTo(product, made)].filter(([id]) => !isService(id) && !materials.has(id)) : []
      const left = withoutReplaced(wanted, new Set(extras))
      // Something else can have taken their place.
      const isAbsent = worthOfNeeds(absent) > Math.max(0.05 * picked, 2 * (allOthers + worthUnused))
      const forgotten = isAbsent ? absent : worthOfNeeds(left) > 0.05 * (picked + allOthers) ? left : []
      return {
        ...product,
        layers,
        receipts: receipts.filter((one) => !isTyped(one)),
        // What typed costs differ from the materials is for the other pieces.
        value: pieces.named ? value - worthOf(typed) : value * (1 - piecesOf(typed) / (pieces.all || 1)),
        keptDifference: keptDifferences[ids[0]] ?? 0,
        isCostKnown: isCostKnown && unknown.isComplete,
        isOwing: unpicked > mostYield * product.planned && (isUnknown || lacking > others),
        priceRanges: priceRangesOf(pickings),
        used,
        scarce: isScarce ? scarce.map(({ id }) => id) : [],
        forgotten: forgotten.map(([id]) => id),
      }
    })
    // What typed costs have left, and materials that no product needs any more, are for the others.
    const own = valued.filter(({ receipts }) => receipts.length)
    const ofTyped = isDone ? valued.filter(({ receipts }) => !receipts.length) : []
    const left = worthUnused + sumUnits(ofTyped, ({ value }) => value)
    const factor = 1 + left / (sumUnits(own, ({ value }) => positive(value)) || Infinity)
    return {
      isDone,
      products: valued.map((one) => ({ ...one, value: positive(one.value) * factor })),
      spare: isDone ? [...new Set([...valued.flatMap(({ used }) => spareIn(used)), ...spareForOne(valued)])] : [],
    }
  }

  const heapsOf = memoize((planId: string): Heap[] => {
    const receiptsOfPlan = receiptsOf(planId)
    return pickedForPlan(planId, receiptsOfPlan).map((heap) => valueHeap(planId, receiptsOfPlan, heap))
  })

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

  /**
   * What pieces of a product would cost by the template, at the lowest and the highest price at which its materials were picked,
   * or as much as the former pieces of this plan or others.
   */
  function usualCosts(planId: string, product: ProductOfPlan, line: ProductionLine, former: Call[]): number[] {
    const [pieces, first] = [basicUnits(line), piecesOf(former)]
    const needs = product.pickings.length
      ? needsBetween(product, first, first + pieces)
      : needsWithoutPicking(line.goodsId, pieces)
    const byTemplate = [0, 1].map((bound) =>
      sumUnits([...needs], ([id, need]) => {
        if (isService(id)) return 0
        return need * (product.priceRanges.get(id)?.[bound] ?? costOfMaterial(id).cost)
      }),
    )
    // Who has been asked about the better taps of the first washstands is not asked again about the next.
    const before = first ? (pieces * worthOf(former)) / first : byTemplate[0]
    // The rest of an old batch takes the place of materials, which are not among the needs then.
    const withOld = product.pickings.filter(({ others }) => others.has(line.goodsId))
    const worthOfOld = sumUnits(withOld, ({ others }) => others.get(line.goodsId)!.value)
    const highest = byTemplate[1] + (worthOfOld * pieces) / (sumUnits(withOld, (one) => one.pieces) || 1)
    if (byTemplate[1]) return [Math.min(byTemplate[0], before), Math.max(highest, before)]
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
    // Those that are audited again come last, although nothing has changed.
    const ids = [...new Set(calls.map(({ bill }) => bill))].sort()
    const numbers = calls.map(({ line, number }) => `${line}:${number}`).sort()
    const moves = ids.flatMap(bookedMoves).map(({ line, number, value }) => [line, number, value])
    const figures = [numbers, moves, ids.map((id) => linksTo(id, billTypes.materialReturn))]
    // Each line of a receipt has them in its basis.
    return createHash('sha1').update(JSON.stringify(figures)).digest('base64')
  })

  /** Bought goods and services of the plan stay open, because nobody makes them. */
  const isAllIn = memoize(
    (planId: string) =>
      wasEndedByHand(bills.head(planId)!) ||
      heapsOf(planId)
        .flatMap((heap) => heap.products)
        .every(
          ({ open, goods, ids }) =>
            open < crumb || isService(goods) || isResold(bills.line<ProductionLine>(planId, ids[0])!),
        ),
  )

  /** The pickings of others can have named these products: the page proposes only those that are open. */
  const unpickedOf = memoize((planId: string): string[] => {
    const products = heapsOf(planId).flatMap((heap) => heap.products)
    const isNoted = products.some((one) => one.covered || wasPickedFor(one.goods) || isFirstOfPicked(one, planId))
    if (!isNoted || !isAllIn(planId)) return []
    // Who returned all materials of a product knows that there are none.
    const isUnpicked = ({ covered, isOwing, pickings }: ProductOfPlan) =>
      isOwing && (covered > 0 || !pickings.some(({ needs, hasReturns }) => needs.size && hasReturns))
    const unpicked = products.filter((one) => one.receipts.length && isUnpicked(one))
    return unpicked.map(({ ids }) => lineRowWithId(ids[0])!.goods).filter((id) => !isService(id))
  })

  /** The materials that were forgotten for any product of the plan. */
  const forgottenOf = memoize((planId: string): string[] =>
    isAllIn(planId) ? heapsOf(planId).flatMap(({ products }) => products.flatMap((one) => one.forgotten)) : [],
  )

  /** What a line of the receipt costs, and how much of that is known. */
  function valueOfLine(line: ProductionLine) {
    const found = productOf(line)
    if (!found) return { ...withoutPlan(line), ...noDoubts, basis: undefined, isResold: false }
    const { planId, heap, product } = found
    const isArriving = ({ bill }: Call) => bill === receipt.id
    const formerOf = ({ receipts }: ProductOfPlan) => receipts.filter((call) => !isArriving(call))
    const { isCostKnown: isComplete, scarce, isResold } = product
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
    const wasPicked = heap.products.some(({ pickings }) => pickings.length)
    return {
      value: isComplete ? value : known,
      known,
      basis: pickingsOf(planId),
      isComplete,
      usual: Math.min(highest, Math.max(lowest, value)),
      isEvened: heap.isDone && wasPicked && known < 1.1 * highest && known > lowest / 1.1,
      // Others that came in before can have got the materials of this one.
      spare: heap.spare,
      scarce,
      forgotten: forgottenOf(planId),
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
      return { ...noDoubts, isResold, value, costOfUnknown, isComplete: true, basis: undefined, usual: 0 }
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

  return { valueLine, heapsOf, unpickedOf, forgottenOf }
}
