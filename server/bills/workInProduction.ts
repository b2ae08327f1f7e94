import { nature } from '@rules/goods/choices'
import { billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import { round } from '@rules/exact'
import { sql } from '../core/database'
import { memoize } from '../core/memo'
import { callsOf, linksTo } from '../ledger/links'
import { knownCostOf } from '../ledger/movements'
import { bookedMoves } from '../ledger/postings'
import { roundToCents, shareInCents, splitByWeight, sumUnits, toUnits } from '../ledger/units'
import { costOf } from '../ledger/stock'
import { goods } from '../records/goods'
import { costsToMake, enabledFor, recipeOf, scaleOf, templateOf, templates } from '../records/productionTemplates'
import type { MaterialCost, Template } from '../records/productionTemplates'
import { basicUnits } from './moves'
import { typedValue, type ProductionBill, type ProductionLine } from './productionLines'
import { bills, lineRowWithId } from './store'

/** What products are worth when they come out of production: the materials that were picked for them. */

const { plan, picking, materialReturn, finishedGoods } = billTypes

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

/** Returns a function for what a product costs by its template; undefined if it has none. */
function costsByTemplate() {
  const costToMake = costsToMake()
  return memoize((goodsId): MaterialCost | undefined => costToMake(goodsId, templateFor(goodsId)))
}

/** The products that share the materials of a picking. Services of a plan, such as the delivery of a table, take none. */
const productsOf = ({ lines }: ProductionBill) =>
  lines.filter(({ side, goodsNatureId }) => side === 'none' && goodsNatureId !== nature.service)

/** By which template materials are picked for a product: the one that was chosen, else the one that the page offers. */
function templateUsed({ templateId, goodsId }: ProductionLine): Template | undefined {
  const chosen = templates.get(templateId)
  return chosen?.goodsId === goodsId ? chosen : templateOf(goodsId)
}

/**
 * By which weights the products of a picking share its materials: by what their templates cost, or by pieces if one of
 * them has none.
 */
function weightsOf(products: ProductionLine[]): number[] {
  const costToMake = costsToMake()
  const pieces = products.map(basicUnits)
  const costs = products.map((product, index) =>
    Math.round(pieces[index] * (costToMake(product.goodsId, templateUsed(product))?.cost ?? 0)),
  )
  return costs.every(Boolean) ? costs : pieces
}

/**
 * Notes on the products of a picking, when it is audited, by which weights they share its materials and what they need.
 * Otherwise a later change of the templates, or a picking by another one, would change for how many pieces it was.
 */
export function withShares(bill: ProductionBill): ProductionLine[] | undefined {
  const products = productsOf(bill)
  if (!products.length) return undefined
  const weights = weightsOf(products)
  const noted = new Map(
    products.map((line, index) => [line.id, { weight: weights[index], needs: [...templateNeeds(line)] }]),
  )
  return bill.lines.map((line) => ({ ...line, weight: undefined, needs: undefined, ...noted.get(line.id) }))
}

/** The materials that a picking took, less those that were returned. */
interface Picked {
  /** Their value for each product line, by its id, in ledger units. */
  shares: Map<string, number>
  /** Whether all of them have a cost. Goods that came in for nothing cost 0, but goods that never came in have none. */
  isComplete: boolean
  /** For which part of the pieces of each product line there are still materials. */
  parts: Map<string, number>
  /** What was picked of the materials that each product line needs by its template. */
  materials: Map<string, NeededMaterial[]>
}

/** How much of a material is in production, its value, and how much one piece of the product needs by its template. */
interface NeededMaterial {
  goods: string
  left: number
  value: number
  perPiece: number
}

/**
 * The value of what was picked far beyond the need, such as whole rolls or boxes. Most of that comes back later. A little
 * more than the template says is waste, which the products cost.
 */
const spareValue = (left: number, value: number, needed: number): number =>
  needed && left > 1.2 * needed ? roundToCents((value * (left - needed)) / left) : 0

/** How many pieces of each material a product of a picking needs by its template. */
function templateNeeds(product: ProductionLine): Map<string, number> {
  const template = templateUsed(product)
  const runs = template ? basicUnits(product) / scaleOf(template) : 0
  const needs = new Map<string, number>()
  // A template that was saved from a disassembly names a material twice if its goods were selected twice there.
  for (const one of template?.materials ?? [])
    needs.set(one.goodsId, (needs.get(one.goodsId) ?? 0) + runs * one.count * scaleOf(one))
  return needs
}

/** Pickings of older versions have not noted what their products need. */
const needsOf = (product: ProductionLine) => (product.needs ? new Map(product.needs) : templateNeeds(product))

/** A material that was picked: for which part of the pieces it is missing, and which part of it each product needs. */
interface PickedMaterial {
  goods: string
  left: number
  value: number
  missing: number
  shares: number[]
}

/**
 * Products that have all their materials in common with others can only be told apart by how much of each material is
 * missing. Corrects the missing parts of these products, so that together they fit those quantities best (least
 * squares), but need no more of any material.
 */
function fitMissingParts(parts: number[], materials: PickedMaterial[], products: number[]): void {
  const explainedBy = (shares: number[]) => shares.reduce((sum, share, product) => sum + share * parts[product], 0)
  const rests = materials.map(({ missing, shares }) => ({ shares, rest: missing - explainedBy(shares) }))
  const materialsOf = new Map(products.map((product) => [product, rests.filter(({ shares }) => shares[product])]))
  for (let [turn, change] = [0, 1]; turn < 5000 && change > 1e-13; turn++) {
    change = 0
    for (const [product, needs] of materialsOf) {
      const size = needs.reduce((sum, { shares }) => sum + shares[product] ** 2, 0)
      const unexplained = needs.reduce((sum, { shares, rest }) => sum + shares[product] * rest, 0)
      const step = size && Math.min(1, Math.max(0, parts[product] + unexplained / size)) - parts[product]
      parts[product] += step
      for (const need of needs) need.rest -= step * need.shares[product]
      change = Math.max(change, Math.abs(step))
    }
  }
  const limits = materials.map(({ missing, shares }) => Math.min(1, missing / (explainedBy(shares) || 1)))
  for (const product of products)
    parts[product] *= Math.min(1, ...limits.filter((_, index) => materials[index].shares[product]))
}

/**
 * For which part of the pieces of a picking one of its materials is missing. If what is left is enough for all of them,
 * only spare material came back. If more was picked than they need, such as whole boxes, the spare part came back first.
 * If much less was picked, it was for fewer pieces: the page proposes all open pieces of the plan, also to somebody who
 * takes the materials of one day.
 */
function missingPart(taken: number, returned: number, needed: number): number {
  const left = taken - returned
  if (needed && left >= 0.99 * needed) return 0
  return 1 - left / (taken < 0.8 * needed || (needed && taken > needed) ? needed : taken)
}

function materialsOf(needs: Map<string, number>[], taken: ReturnType<typeof bookedMoves>, picking: string) {
  const returns = linksTo(picking, materialReturn)
  return [...new Set(taken.map(({ goods }) => goods))].map((goods): PickedMaterial => {
    const lines = taken.filter((move) => move.goods === goods)
    const back = returns.filter(({ sourceLine }) => lines.some(({ line }) => line === sourceLine))
    const needed = needs.map((one) => one.get(goods) ?? 0)
    const total = needed.reduce((sum, one) => sum + one, 0)
    const [picked, returned] = [0 - sumUnits(lines, (one) => one.number), sumUnits(back, (one) => one.number)]
    return {
      goods,
      left: picked - returned,
      value: 0 - sumUnits(lines, (one) => one.value) - sumUnits(back, (one) => one.value),
      missing: missingPart(picked, returned, total),
      shares: needed.map((one) => one / (total || 1)),
    }
  })
}

/**
 * For which part of the pieces of each product there are materials. It is that of the material of which the least is
 * missing. If no other product of the picking needs some of them, only these tell it.
 */
function partsLeft(needs: Map<string, number>[], materials: PickedMaterial[]): number[] {
  if (!materials.length) return needs.map(() => 1)
  const own = needs.map((_, index) =>
    materials.filter(({ shares }) => shares.every((share, other) => other === index || !share)),
  )
  const isNeededBy = (index: number) => (one: PickedMaterial) => one.shares[index] > 0
  // What no template names, such as a tool or a substitute, does not tell alone for how many pieces there are materials.
  const fitted = needs.flatMap((_, index) =>
    materials.some(isNeededBy(index)) && !own[index].some(isNeededBy(index)) ? index : [],
  )
  const leastMissing = (some: PickedMaterial[]) => Math.min(1, ...some.map(({ missing }) => missing))
  const parts = own.map((some, index) => leastMissing(some.length && !fitted.includes(index) ? some : materials))
  fitMissingParts(parts, materials, fitted)
  for (const index of fitted) parts[index] = Math.min(parts[index], leastMissing(own[index]))
  return parts.map((part) => round(1 - part, 12))
}

function pickedWith(id: string): Picked {
  const bill = bills.get<ProductionBill>(id)!
  const taken = bookedMoves(id)
  const products = productsOf(bill)
  const isNoted = products.every(({ weight }) => weight !== undefined)
  const weights = isNoted ? products.map(({ weight }) => weight!) : weightsOf(products)
  const needs = products.map(needsOf)
  const materials = materialsOf(needs, taken, id)
  const parts = partsLeft(needs, materials)
  /** What the pieces that are left need of each material. */
  const needed = materials.map(({ goods }) => needs.map((one, index) => (one.get(goods) ?? 0) * parts[index]))
  const total = (figures: number[]) => sumUnits(figures, (one) => one)
  const spare = materials.map(({ left, value }, index) => spareValue(left, value, total(needed[index])))
  const shares = splitByWeight(
    sumUnits(materials, ({ value }) => value) - total(spare),
    weights.map((weight, index) => Math.round(weight * parts[index])),
  )
  // Spare materials belong to the products that need them.
  spare.forEach((value, material) =>
    splitByWeight(value, needed[material].map(Math.round)).forEach((share, index) => (shares[index] += share)),
  )
  const neededBy = (product: ProductionLine, index: number) =>
    materials.flatMap(({ goods, left, value }, material) => {
      const perPiece = (needs[index].get(goods) ?? 0) / basicUnits(product)
      const share = needed[material][index] / total(needed[material])
      return perPiece ? { goods, left: left * share, value: value * share, perPiece } : []
    })
  return {
    isComplete: taken.every((move) => move.value || hasKnownCost(move.goods)),
    shares: new Map(products.map((line, index) => [line.id, shares[index]])),
    parts: new Map(products.map((line, index) => [line.id, parts[index]])),
    materials: new Map(products.map((line, index) => [line.id, neededBy(line, index)])),
  }
}

const hasKnownCost = (id: string) => goods.get(id)?.goodsNatureId !== nature.goods || knownCostOf(id) !== undefined

/** What is left in production for a plan line: the value of the materials, and the pieces for which they were picked. */
interface Rest {
  value: number
  pieces: number
  /** The pieces for which materials were picked besides: beyond the planned ones, or before a part of them came back. */
  furtherPieces: number
  /** The planned pieces that have not been received yet. */
  openPieces: number
  /** The materials of which far more was picked than those pieces need, with the value of that. */
  spare: { goods: string; value: number }[]
  isComplete: boolean
}

/** What was picked for a plan line: for how many pieces, and what of the materials that these need. */
interface Covered {
  number: number
  materials: NeededMaterial[]
}

/**
 * For how many pieces materials were picked. A picking takes them from one warehouse only, so two pickings with different
 * materials of the template are for the same pieces.
 */
function piecesOf(pickings: Covered[]): number {
  const byMaterial = new Map<string, number>()
  for (const { number, materials } of pickings)
    for (const { goods } of materials) byMaterial.set(goods, (byMaterial.get(goods) ?? 0) + number)
  const others = pickings.filter(({ materials }) => !materials.length)
  return Math.max(0, ...byMaterial.values()) + sumUnits(others, ({ number }) => number)
}

/**
 * For how many pieces the materials are enough, if far more was picked of each than the named pieces need: who takes a whole
 * roll for those of the day makes the next ones from it, too, and picks nothing for them.
 */
function piecesWithin(pickings: Covered[], named: number): number {
  const materials = pickings.flatMap((one) => one.materials)
  const enough = materials.map(({ goods, perPiece }) => {
    const same = materials.filter((one) => one.goods === goods)
    return Math.round(sumUnits(same, ({ left }) => left) / perPiece)
  })
  const least = Math.min(...enough)
  return enough.length && least > 1.2 * named ? least : named
}

/** What of the materials for so many pieces is spare. That of one picking may be for the pieces of the next one. */
function spareOf(pickings: Covered[], pieces: number): Rest['spare'] {
  const materials = pickings.flatMap((one) => one.materials)
  return [...new Set(materials.map(({ goods }) => goods))].flatMap((goods) => {
    const same = materials.filter((one) => one.goods === goods)
    const [left, value] = [sumUnits(same, (one) => one.left), sumUnits(same, (one) => one.value)]
    const spare = spareValue(left, value, pieces * Math.max(...same.map(({ perPiece }) => perPiece)))
    return spare > 0 ? { goods, value: spare } : []
  })
}

/**
 * The materials that were picked for a plan line and have not become products yet. More materials can be picked for
 * pieces that had some already, so there are never more pieces than planned or picked for at once.
 */
function restOf(planLine: { id: string; bill: string; number: number }, pickedBy: (id: string) => Picked): Rest {
  const partLeft = ({ bill, line }: { bill: string; line: string }) => pickedBy(bill).parts.get(line) ?? 1
  const pickings = callsOf(planLine.bill, planLine.id, picking).filter(partLeft)
  const received = callsOf(planLine.bill, planLine.id, finishedGoods)
  const picked = sumUnits(pickings, ({ bill, line }) => pickedBy(bill).shares.get(line) ?? 0)
  const covered = pickings.map((call) => ({
    number: Math.round(call.number * partLeft(call)),
    materials: pickedBy(call.bill).materials.get(call.line) ?? [],
  }))
  const most = Math.max(planLine.number, ...covered.map(({ number }) => number))
  const named = piecesOf(covered)
  const pickedFor = Math.min(most, piecesWithin(covered, named))
  const value = picked - sumUnits(received, (one) => one.value)
  const pieces = pickedFor - sumUnits(received, ({ number }) => number)
  const spare = spareOf(covered, Math.max(named, pickedFor))
  const spareWorth = sumUnits(spare, (one) => one.value)
  // Earlier receipts can be un-audited after the last pieces have taken all that was left.
  const isTaken = value - ((picked - spareWorth) * pieces) / pickedFor < spareWorth / 2
  return {
    value,
    pieces,
    furtherPieces: Math.max(0, sumUnits(pickings, ({ number }) => number) - pickedFor),
    openPieces: planLine.number - sumUnits(received, ({ number }) => number),
    spare: isTaken ? [] : spare,
    isComplete: pickings.every(({ bill }) => pickedBy(bill).isComplete),
  }
}

/** The value of a line in ledger units. `basis` is all that it was computed from. */
interface Valued {
  value: number
  isComplete: boolean
  basis: unknown
  /** The spare materials that it includes, unless they are worth next to nothing. */
  spare: string[]
}

/**
 * Returns a function for the value of finished goods. Those that call in a plan take what was picked for it; the last of
 * the pieces for which it was picked take all that is left. Any others cost what their template says, else their known
 * cost. `typed` are the lines of the same receipt with a typed cost, which take this first.
 */
export function productValues(typed: ProductionLine[]): (line: ProductionLine) => Valued {
  const [pickedBy, costByTemplate] = [memoize(pickedWith), costsByTemplate()]
  const rests = new Map<string, Rest>()

  function restFor({ callDocumentId }: ProductionLine): Rest | undefined {
    const source = callDocumentId ? lineRowWithId(callDocumentId) : undefined
    if (source?.kind !== plan) return undefined
    if (!rests.has(source.id)) rests.set(source.id, restOf(source, pickedBy))
    return rests.get(source.id)
  }

  for (const line of typed) {
    const rest = restFor(line)
    if (rest) rest.value -= toUnits(typedValue(line))
    if (rest) rest.pieces -= basicUnits(line)
    if (rest) rest.openPieces -= basicUnits(line)
  }

  function costOfOther({ goodsId }: ProductionLine): MaterialCost {
    const known = costByTemplate(goodsId)
    if (known) return known
    const cost = knownCostOf(goodsId)
    return { cost: cost ?? 0, isComplete: cost !== undefined }
  }

  return (line) => {
    const rest = restFor(line) ?? { value: 0, pieces: 0, furtherPieces: 0, openPieces: 0, spare: [], isComplete: true }
    const pieces = basicUnits(line)
    const covered = Math.max(0, Math.min(pieces, rest.pieces))
    // Spare materials may still come back, or be used for the next pieces. The last planned ones take all that is left.
    const isLast = covered === rest.pieces && pieces >= rest.openPieces
    const spare = sumUnits(rest.spare, ({ value }) => value)
    const available = Math.max(0, isLast ? rest.value : rest.value - spare)
    const picked = covered ? shareInCents(available, covered, rest.pieces) : 0
    // The last planned pieces take all materials, also those for further pieces that come with them.
    const further = covered && covered === rest.pieces ? Math.min(pieces - covered, rest.furtherPieces) : 0
    const otherPieces = pieces - covered - further
    const other = otherPieces ? costOfOther(line) : { cost: 0, isComplete: true }
    const basis = [line.id, pieces, available, rest.pieces, other.cost]
    rest.value -= picked
    rest.pieces -= covered
    rest.openPieces -= pieces
    const isComplete = (!covered || rest.isComplete) && other.isComplete
    // The user can enter a cost for the product, where that of a material is missing.
    const entered = isComplete ? 0 : costOf(line.goodsId, line.hmxStorehouseId)
    if (entered > 0)
      return { value: roundToCents(pieces * entered), isComplete: true, basis: [...basis, entered], spare: [] }
    const value = picked + roundToCents(otherPieces * other.cost)
    const isNamed = covered > 0 && isLast && spare > 0.05 * value
    return { value, isComplete, basis, spare: isNamed ? rest.spare.map(({ goods }) => goods) : [] }
  }
}
