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
import { bills, lineRowsOf, lineRowWithId } from './store'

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
  if (products.every(({ weight, needs }) => weight !== undefined && needs)) return bill.lines
  const weights = weightsOf(products)
  const noted = new Map(
    products.map((line, index) => [line.id, { weight: weights[index], needs: [...templateNeeds(line)] }]),
  )
  return bill.lines.map((line) => ({ ...line, weight: undefined, needs: undefined, ...noted.get(line.id) }))
}

/** A text that differs if other goods, quantities or templates were chosen. */
const contentOf = (lines: ProductionLine[]) =>
  lines
    .map((line) => [line.id, line.goodsId, basicUnits(line), line.templateId].join())
    .sort()
    .join(';')

/**
 * The lines of a picking that is being saved, with what its last audit has noted on them if they are still the same. Else
 * a corrected remark would share the materials by templates that were changed since.
 */
export function withFormerShares(lines: ProductionLine[], former: ProductionLine[] = []): ProductionLine[] {
  if (contentOf(lines) !== contentOf(former)) return lines
  const formerLines = new Map(former.map((line) => [line.id, line]))
  return lines.map((line) => {
    const { weight, needs } = formerLines.get(line.id)!
    return { ...line, weight, needs }
  })
}

/** The materials that a picking took for one of its products, less those that were returned. */
interface Picked {
  /** Their value in ledger units. */
  value: number
  /** The part of it that is for materials that no template of the picking names, such as a tool or a substitute. */
  otherValue: number
  /** For which part of its pieces there are still materials. */
  part: number
  /** Those that it needs by its template. */
  materials: NeededMaterial[]
  /** Whether its template names several materials. */
  needsSeveral: boolean
  /** Whether all of them have a cost. Goods that came in for nothing cost 0, but goods that never came in have none. */
  isComplete: boolean
}

/** A material that a product needs by its template. */
interface NeededMaterial {
  goods: string
  /** How many were picked for the product, and how many of these have not come back. */
  taken: number
  left: number
  /** How many one piece needs, and what they cost. */
  perPiece: number
  cost: number
}

/** All that was picked of a material for a plan line. */
interface PickedInAll extends NeededMaterial {
  /** What a piece takes of it at the lowest and at the highest price at which it was picked. */
  lowest: number
  highest: number
}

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
  taken: number
  left: number
  /** The value of those that are left, and the price of all. */
  value: number
  price: number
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
    const worth = 0 - sumUnits(lines, (one) => one.value)
    return {
      goods,
      taken: picked,
      left: picked - returned,
      value: worth - sumUnits(back, (one) => one.value),
      price: worth / picked,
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

/** What a picking took for each of its products, by the id of the product's line. */
function pickedWith(id: string): Map<string, Picked> {
  const bill = bills.get<ProductionBill>(id)!
  const taken = bookedMoves(id)
  const products = productsOf(bill)
  const isNoted = products.every(({ weight }) => weight !== undefined)
  const weights = isNoted ? products.map(({ weight }) => weight!) : weightsOf(products)
  const needs = products.map(needsOf)
  const materials = materialsOf(needs, taken, id)
  const parts = partsLeft(needs, materials)
  // Without the template of one of them, nobody knows which of the materials it takes.
  const areKnown = needs.every(({ size }) => size)
  const needed = areKnown ? materials.filter(({ shares }) => shares.some(Boolean)) : []
  const others = materials.filter((one) => !needed.includes(one))
  const otherValues = splitByWeight(
    sumUnits(others, ({ value }) => value),
    weights.map((weight, index) => Math.round(weight * parts[index])),
  )
  const values = [...otherValues]
  for (const { value, shares } of needed) {
    const ofProducts = shares.map((share, index) => toUnits(share * parts[index]))
    splitByWeight(value, ofProducts.some(Boolean) ? ofProducts : shares.map(toUnits)).forEach(
      (share, index) => (values[index] += share),
    )
  }
  const isComplete = taken.every((move) => move.value || hasKnownCost(move.goods))
  const neededBy = (product: ProductionLine, index: number) =>
    needed.flatMap((one): NeededMaterial[] => {
      const share = one.shares[index]
      const perPiece = (needs[index].get(one.goods) ?? 0) / basicUnits(product)
      const [taken, left] = [one.taken * share, one.left * share]
      return share ? [{ goods: one.goods, taken, left, perPiece, cost: perPiece * one.price }] : []
    })
  return new Map(
    products.map((line, index) => [
      line.id,
      {
        value: values[index],
        otherValue: otherValues[index],
        part: parts[index],
        materials: neededBy(line, index),
        needsSeveral: needs[index].size > 1,
        isComplete,
      },
    ]),
  )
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
  /** What one piece needs by its template, at the cost of what was picked. Undefined without a template. */
  costOfPiece?: number
  /** What would be left if each received piece had taken just what it needs. */
  leftByNeed: number
  /** The value of each material that was picked for it and that its template names. */
  materials: Map<string, number>
  /** The value of its part of the materials that no template names. */
  otherValue: number
  /** The materials of which far more was picked than all pieces need, such as whole rolls. */
  spare: string[]
  isComplete: boolean
}

/** What was picked for a plan line, and for how many pieces. */
interface Covered extends Picked {
  number: number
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
  const [most, ofOthers] = [Math.max(0, ...byMaterial.values()), sumUnits(others, ({ number }) => number)]
  // A tool or a substitute alone makes no product of several materials.
  return pickings.some(({ needsSeveral }) => needsSeveral) ? Math.max(most, ofOthers) : most + ofOthers
}

/** All that was picked of each material that a product needs. */
function materialsPicked(pickings: Covered[]): PickedInAll[] {
  const materials = pickings.flatMap((one) => one.materials)
  return [...new Set(materials.map(({ goods }) => goods))].map((goods) => {
    const same = materials.filter((one) => one.goods === goods)
    const taken = sumUnits(same, (one) => one.taken)
    const average = (figure: (one: NeededMaterial) => number) =>
      sumUnits(same, (one) => (figure(one) * one.taken) / taken)
    const costs = same.map(({ cost }) => cost)
    return {
      goods,
      taken,
      left: sumUnits(same, (one) => one.left),
      perPiece: average(({ perPiece }) => perPiece),
      cost: average(({ cost }) => cost),
      lowest: Math.min(...costs),
      highest: Math.max(...costs),
    }
  })
}

/**
 * The materials that were picked for a plan line and have not become products yet. More materials can be picked for
 * pieces that had some already, so there are never more pieces than planned or picked for at once.
 */
function restOf(planLine: { id: string; bill: string; number: number }, pickedBy: typeof pickedWith): Rest {
  const pickings = callsOf(planLine.bill, planLine.id, picking).flatMap(({ bill, line, number }) => {
    const one = pickedBy(bill).get(line)
    return one?.part ? { ...one, number: Math.round(number * one.part), named: number } : []
  })
  const received = callsOf(planLine.bill, planLine.id, finishedGoods)
  const receivedPieces = sumUnits(received, ({ number }) => number)
  const materials = materialsPicked(pickings)
  const covered = Math.min(piecesOf(pickings), Math.max(planLine.number, ...pickings.map(({ number }) => number)))
  // Whole rolls that were picked for the first pieces can be enough for the next ones, too.
  const enough = materials.length ? Math.round(Math.min(...materials.map(({ left, perPiece }) => left / perPiece))) : 0
  const pickedFor = Math.max(covered, enough)
  const picked = sumUnits(pickings, ({ value }) => value)
  // Substitutes take the place of materials of which too little was picked.
  const pieces = covered || 1
  const otherValue = sumUnits(pickings, (one) => one.otherValue)
  const ofOthers = otherValue / pieces
  const ofMissing = sumUnits(materials, ({ left, perPiece, cost }) => cost * Math.max(0, 1 - left / perPiece / pieces))
  const ofSubstitutes = Math.max(0, ofOthers - ofMissing)
  const [average, lowest, highest] = (['cost', 'lowest', 'highest'] as const).map(
    (figure) => sumUnits(materials, (one) => one[figure]) + ofSubstitutes,
  )
  // If the price of a material has changed between the pickings, the value that is left tells at which price it was picked.
  // All values are rounded to cents, so it can be a little beyond the lowest or the highest price.
  const value = picked - sumUnits(received, (one) => one.value)
  const costOfLeft = value / (pickedFor - receivedPieces)
  const tellsPrice = highest > 1.001 * lowest && costOfLeft > 0.998 * lowest && costOfLeft < 1.002 * highest
  const costOfPiece = tellsPrice ? costOfLeft : average
  return {
    value,
    pieces: pickedFor - receivedPieces,
    furtherPieces: Math.max(0, sumUnits(pickings, ({ named }) => named) - pickedFor),
    openPieces: planLine.number - receivedPieces,
    costOfPiece: materials.length ? costOfPiece : undefined,
    leftByNeed: tellsPrice ? value : picked - receivedPieces * costOfPiece,
    materials: new Map(materials.map(({ goods, left, perPiece, cost }) => [goods, (left / perPiece) * cost])),
    otherValue,
    spare: materials
      .filter(({ left, perPiece }) => left > 1.2 * perPiece * Math.max(planLine.number, receivedPieces))
      .map(({ goods }) => goods),
    isComplete: pickings.every((one) => one.isComplete),
  }
}

const nothingPicked: Rest = {
  value: 0,
  pieces: 0,
  furtherPieces: 0,
  openPieces: 0,
  leftByNeed: 0,
  materials: new Map(),
  otherValue: 0,
  spare: [],
  isComplete: true,
}

/**
 * What a product has left of its materials, or has taken beyond them, as a negative value. A typed cost that differs from
 * them does not count.
 */
const unusedBy = ({ value, leftByNeed }: Rest): number =>
  value < 0 === leftByNeed < 0 ? roundToCents(Math.sign(value) * Math.min(Math.abs(value), Math.abs(leftByNeed))) : 0

/** The value of the materials of a product that can also have gone into others. */
const commonValue = ({ materials, otherValue }: Rest, others: Rest[]): number =>
  roundToCents(
    otherValue +
      sumUnits([...materials], ([goods, value]) => (others.some((one) => one.materials.has(goods)) ? value : 0)),
  )

/** What a product has taken beyond its materials for pieces for which nothing was picked. */
const unpickedBy = (rest: Rest): number =>
  Math.min(-Math.min(0, unusedBy(rest)), roundToCents(Math.max(0, -rest.pieces) * (rest.costOfPiece ?? 0)))

/** The value of a line in ledger units. `basis` is all that it was computed from. */
interface Valued {
  value: number
  isComplete: boolean
  basis: unknown
  /** The spare materials that it includes, unless they are worth next to nothing. */
  spare: string[]
}

/**
 * Returns a function for the value of finished goods. Those that call in a plan take what they need of the materials that
 * were picked for it, and the last planned ones all that is left. Without a template, nobody knows what they need, so
 * materials are shared by pieces. Products for which nothing was picked cost what their template says, else their known
 * cost. `typed` are the lines of the same receipt with a typed cost, which take this first.
 */
export function productValues(typed: ProductionLine[]): (line: ProductionLine) => Valued {
  const [pickedBy, costByTemplate] = [memoize(pickedWith), costsByTemplate()]
  const restsOf = memoize((id) => new Map(lineRowsOf(id).map((line) => [line.id, restOf(line, pickedBy)])))

  /** What is left for the plan line that a product calls in, and for all lines of that plan. */
  function restFor({ callDocumentId }: ProductionLine): { rest?: Rest; ofPlan: Rest[] } {
    const source = callDocumentId ? lineRowWithId(callDocumentId) : undefined
    const rests = source?.kind === plan ? restsOf(source.bill) : undefined
    return { rest: rests?.get(source!.id), ofPlan: [...(rests?.values() ?? [])] }
  }

  for (const line of typed) {
    const [{ rest }, pieces] = [restFor(line), basicUnits(line)]
    if (!rest) continue
    rest.value -= toUnits(typedValue(line))
    rest.pieces -= pieces
    rest.openPieces -= pieces
    rest.leftByNeed -= pieces * (rest.costOfPiece ?? 0)
  }

  function costOfOther({ goodsId }: ProductionLine): MaterialCost {
    const known = costByTemplate(goodsId)
    if (known) return known
    const cost = knownCostOf(goodsId)
    return { cost: cost ?? 0, isComplete: cost !== undefined }
  }

  /**
   * The value of pieces for which materials were picked that their template names. `needed` is what they need of these, and
   * `ofFurther` the value of those for which nothing was picked.
   */
  function valueByNeed(rest: Rest, ofPlan: Rest[], pieces: number, needed: number, ofFurther: number) {
    const others = ofPlan.filter(
      (one) => one !== rest && [...one.materials.keys()].some((id) => rest.materials.has(id)),
    )
    const open = others.filter(({ openPieces }) => openPieces > 0)
    // They are made of the same rolls, so they can have taken more than their share, or have left something. But what they
    // alone need, such as a part that was exchanged after they were finished, does not come out of these materials.
    const taken = 0 - sumUnits(others, (one) => Math.min(0, unusedBy(one)) + unpickedBy(one))
    const unused = sumUnits(others, (one) => Math.max(0, unusedBy(one)))
    const shared = rest.value - Math.min(taken, unused + commonValue(rest, others))
    // Pieces that came in before their materials were booked have taken nothing but spare materials.
    const spare = Math.max(0, shared - Math.max(needed, roundToCents(rest.openPieces * rest.costOfPiece!)))
    const own = shared - Math.min(spare, sumUnits(others, unpickedBy))
    const isAboutNeed = (value: number, need: number) => value >= 0.9 * need && value <= 1.2 * need
    if (pieces < rest.openPieces) {
      // Spare materials may still come back, or be used for the next pieces. A little more or less is waste, or thrift.
      // Other products can have used common materials, unless what is left is just the need of the pieces picked for.
      const ofPicked = rest.pieces * rest.costOfPiece!
      const isExact = Math.abs(own - ofPicked) < 0.01 * ofPicked
      const isPickedFor = pieces <= rest.pieces && (isExact || !others.length)
      const all = isPickedFor ? Math.min(rest.pieces, rest.openPieces) : rest.openPieces
      return isAboutNeed(own, all * rest.costOfPiece!) ? shareInCents(own, pieces, all) : needed
    }
    if (open.length) {
      const available = own + sumUnits(open, ({ value }) => Math.max(0, value))
      return (isAboutNeed(own, needed) || needed > available ? Math.max(0, own) : needed) + ofFurther
    }
    const left = Math.max(0, own + unused)
    // Pieces for which nothing was picked use the spare materials first.
    return Math.max(left, Math.min(left, needed) + ofFurther)
  }

  return (line) => {
    const { rest = { ...nothingPicked }, ofPlan } = restFor(line)
    const pieces = basicUnits(line)
    const covered = Math.max(0, Math.min(pieces, rest.pieces))
    const isByNeed = rest.costOfPiece !== undefined && rest.openPieces > 0
    const isLast = pieces >= rest.openPieces
    // The last planned pieces take all materials, also those for further pieces that come with them.
    const further = covered && covered === rest.pieces ? Math.min(pieces - covered, rest.furtherPieces) : 0
    const otherPieces = isByNeed && !isLast ? 0 : pieces - covered - further
    const other = otherPieces ? costOfOther(line) : { cost: 0, isComplete: true }
    const ofOther = roundToCents(otherPieces * other.cost)
    const needed = roundToCents((pieces - otherPieces) * (rest.costOfPiece ?? 0))
    const picked = covered && shareInCents(Math.max(0, rest.value), covered, rest.pieces)
    const value = isByNeed ? valueByNeed(rest, ofPlan, pieces, needed, ofOther) : picked + ofOther
    const basis = [line.id, pieces, value, rest.pieces, other.cost]
    rest.value -= isByNeed ? value : picked
    rest.pieces -= pieces
    rest.openPieces -= pieces
    rest.leftByNeed -= needed
    const isComplete = (!(covered || isByNeed) || rest.isComplete) && other.isComplete
    // The user can enter a cost for the product, where that of a material is missing.
    const entered = isComplete ? 0 : costOf(line.goodsId, line.hmxStorehouseId)
    if (entered > 0)
      return { value: roundToCents(pieces * entered), isComplete: true, basis: [...basis, entered], spare: [] }
    const takesSpare = isByNeed && isLast && value - needed - ofOther > 0.05 * value
    return { value, isComplete, basis, spare: takesSpare ? ofPlan.flatMap(({ spare }) => spare) : [] }
  }
}
