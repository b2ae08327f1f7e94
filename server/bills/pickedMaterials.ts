import { nature } from '@rules/goods/choices'
import { billTypes } from '@rules/bill/numbers'
import { memoize } from '../core/memo'
import { callsOf, linksTo } from '../ledger/links'
import { knownCostOf } from '../ledger/movements'
import { bookedMoves } from '../ledger/postings'
import { stockOf } from '../ledger/stock'
import { splitByWeight, sumUnits, toUnits } from '../ledger/units'
import { goods } from '../records/goods'
import { costsToMake, recipeOf, scaleOf, templates, type Template } from '../records/productionTemplates'
import { findLastLine } from './lastLine'
import { basicUnits } from './moves'
import type { ProductionBill, ProductionLine } from './productionLines'
import { quantityOnOrder } from './replenishment'
import { bills, lineRowWithId, wasEndedByHand } from './store'

/** Which materials a picking took for each of its products, and for how many pieces. */

export const isService = (id: string) => goods.get(id)?.goodsNatureId === nature.service

/** The products that a picking names. Services of a plan, such as the delivery of a table, take no materials. */
const productsNamed = (lines: ProductionLine[]) =>
  lines.filter(({ side, goodsNatureId }) => side === 'none' && goodsNatureId !== nature.service)

/** The products that share the materials of a picking: not the goods for which its audit has noted nothing. */
export function productsOf({ lines }: ProductionBill): ProductionLine[] {
  const products = productsNamed(lines)
  const noted = products.filter(({ weight }) => weight !== undefined)
  return noted.length ? noted : products
}

/** The pickings for the line of a plan with this id, undefined if it is none. */
export function pickingsFor(lineId: string | undefined) {
  const planned = lineId ? lineRowWithId(lineId) : undefined
  return planned?.kind === billTypes.plan ? callsOf(planned.bill, planned.id, billTypes.picking) : undefined
}

/** Whether the first picking for this line of a plan has found goods that are only resold. They can have been delivered since. */
function wasResold({ id, callDocumentId }: ProductionLine): boolean {
  const first = pickingsFor(callDocumentId || id)?.at(0)
  return Boolean(first && bills.line<ProductionLine>(first.bill, first.line)?.isResold)
}

/** Whether nothing was picked for a line of a receipt, though it calls a plan: bought goods can come in with the products by mistake. */
const cameWithoutPicking = ({ callDocumentId }: ProductionLine) => pickingsFor(callDocumentId)?.length === 0

/** Whether the pickings for a line of a receipt have taken the same goods, such as spare taps that were fetched with those for washstands. */
const tookItself = ({ callDocumentId, goodsId }: ProductionLine) =>
  pickingsFor(callDocumentId)?.some(({ bill }) => pickedOf(bills.get<ProductionBill>(bill)!.lines, goodsId) > 0)

/** Whether a goods without a template was bought and never made. */
export function isBought(line: ProductionLine): boolean {
  const { goodsId: goods } = line
  const made = findLastLine({ goods, kind: billTypes.finishedGoods })
  const last = made && bills.line<ProductionLine>(made.bill, made.id)!
  // Somebody may have received resold goods with the products of their plan. Then they have taken no materials.
  const wasMade = last && !last.isResold && !cameWithoutPicking(last) && !tookItself(last)
  if (templateNeeds(line).size || wasMade) return false
  return quantityOnOrder(goods) > 0 || findLastLine({ goods, kind: billTypes.receipt }) !== undefined
}

/**
 * Whether such goods are only resold, such as the doors that a customer ordered with his wardrobe: enough of them is in stock or
 * on order.
 */
export function isResold(line: ProductionLine): boolean {
  if (line.isResold || wasResold(line)) return true
  const { goodsId } = line
  return isBought(line) && toUnits(stockOf(goodsId).number) + quantityOnOrder(goodsId) >= basicUnits(line)
}

/** How much of a material the lines of a picking take. */
export const pickedOf = (lines: ProductionLine[], material: string) =>
  sumUnits(
    lines.filter(({ side, goodsId }) => side === 'out' && goodsId === material),
    basicUnits,
  )

/** How much more than needed is fetched, as by the whole box. */
const mostSpare = 1.2

/**
 * Whether bought goods were fetched with the materials of the others, such as unprinted shirts that a customer has ordered beside
 * printed ones: there is enough for both. A product without a template is taken to need one.
 */
function wasFetchedToo({ goodsId }: ProductionLine, products: ProductionLine[], lines: ProductionLine[]): boolean {
  const [own, others] = [true, false].map((isOwn) => products.filter((one) => (one.goodsId === goodsId) === isOwn))
  const needed = sumUnits(others, (one) => {
    const needs = needsOf(one)
    // Other spare parts that were fetched need none.
    const isSparePart = !needs.size && isBought(one) && pickedOf(lines, one.goodsId) >= mostThrift * basicUnits(one)
    return needs.size || isSparePart ? (needs.get(goodsId) ?? 0) : basicUnits(one)
  })
  const [picked, pieces] = [pickedOf(lines, goodsId), sumUnits(own, basicUnits)]
  const isPart = others.some((one) => needsOf(one).has(goodsId))
  const isEnough = picked >= needed + mostThrift * pieces
  return needed > 0 && isEnough && (isPart || picked <= mostSpare * (needed + pieces))
}

/**
 * Leaves out goods that are only resold, unless nothing else is made. Those that are picked can be worked on, such as shirts
 * that are printed, or become parts, such as the bulbs of lamps. They are parts if a template needs them, or if there is a
 * product that may need them and another quantity was picked than that of the plan.
 */
function withoutResold(
  products: ProductionLine[],
  { lines }: ProductionBill,
  areResold: (line: ProductionLine) => boolean = isResold,
): ProductionLine[] {
  const needs = products.map(needsOf)
  function isWorkedOn({ goodsId }: ProductionLine): boolean {
    const picked = pickedOf(lines, goodsId)
    if (!picked || needs.some((one) => one.has(goodsId))) return false
    const pieces = sumUnits(
      products.filter((one) => one.goodsId === goodsId),
      basicUnits,
    )
    const isForThese = picked >= mostThrift * pieces && picked <= mostWaste * pieces
    return isForThese || products.every((one, index) => needs[index].size || pickedOf(lines, one.goodsId))
  }
  const made = products.filter((line) => !areResold(line) || isWorkedOn(line) || wasFetchedToo(line, products, lines))
  return made.length ? made : products
}

/** The bought goods that a picking names beside products that are made, but does not take from the stock to work on them. */
export function boughtBesideProducts(lines: ProductionLine[]): string[] {
  const products = productsNamed(lines)
  const bought = products.filter((one) => isBought(one) && !pickedOf(lines, one.goodsId))
  return bought.length < products.length ? bought.map(({ goodsId }) => goodsId) : []
}

/** By which template materials are picked for a product: the one that was chosen, else the one that the page offers. */
function templateUsed({ templateId, goodsId }: ProductionLine): Template | undefined {
  const chosen = templates.get(templateId)
  return chosen?.goodsId === goodsId ? chosen : recipeOf(goodsId)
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
  const noted = productsOf(bill)
  if (!noted.length) return undefined
  if (noted.every(({ weight, needs }) => weight !== undefined && needs)) return bill.lines
  const products = withoutResold(noted, bill)
  const weights = weightsOf(products)
  const shares = new Map(
    products.map((line, index) => {
      const isFetched = isBought(line) && wasFetchedToo(line, products, bill.lines)
      const needs = isFetched ? [[line.goodsId, basicUnits(line)] as [string, number]] : [...templateNeeds(line)]
      return [line.id, { weight: weights[index], needs }]
    }),
  )
  return bill.lines.map((line) => {
    const isResold = (noted.includes(line) && !shares.has(line.id)) || undefined
    return { ...line, weight: undefined, needs: undefined, isResold, ...shares.get(line.id) }
  })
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
  const formerLines = new Map(former.map((line) => [line.id, line]))
  const isSame = contentOf(lines) === contentOf(former)
  return lines.map((line) => {
    const { goodsId, weight, needs, isResold } = formerLines.get(line.id) ?? {}
    return { ...line, ...(isSame && { weight, needs }), isResold: goodsId === line.goodsId ? isResold : undefined }
  })
}

/** How many pieces of each material a product needs by its template. */
export function templateNeeds(product: ProductionLine): Map<string, number> {
  const template = templateUsed(product)
  const runs = template ? basicUnits(product) / scaleOf(template) : 0
  const needs = new Map<string, number>()
  // A template that was saved from a disassembly names a material twice if its goods were selected twice there.
  for (const one of template?.materials ?? [])
    needs.set(one.goodsId, (needs.get(one.goodsId) ?? 0) + runs * one.count * scaleOf(one))
  return needs
}

/** Pickings of older versions have not noted what their products need. */
export const needsOf = (product: ProductionLine) => (product.needs ? new Map(product.needs) : templateNeeds(product))

export interface Amount {
  number: number
  value: number
}

/** What a picking took for one of its products. */
export interface Picked {
  bill: string
  /** How many pieces it names, and what they need by their template. */
  pieces: number
  /** Which part of the pieces is left if the materials of the others have come back. */
  kept: number
  needs: Map<string, number>
  /** The materials that templates of its products name, and the others. */
  materials: Map<string, Amount>
  others: Map<string, Amount>
  /** Whether some of the materials have come back. */
  hasReturns: boolean
  /** Whether all its materials have a cost. Goods that came in for nothing cost 0, but goods that never came in have none. */
  isComplete: boolean
}

export function add(materials: Map<string, Amount>, id: string, number: number, value: number): void {
  const former = materials.get(id) ?? { number: 0, value: 0 }
  materials.set(id, { number: former.number + number, value: former.value + value })
}

export const hasKnownCost = (id: string) =>
  goods.get(id)?.goodsNatureId !== nature.goods || knownCostOf(id) !== undefined

/** A little more or less than the templates say is waste, or thrift. */
export const mostWaste = 1.05
export const mostThrift = 0.8

/** A material of a picking, less what came back. `kept`: which part that is of the number `taken`. */
interface Material extends Amount {
  goods: string
  taken: number
  kept: number
}

/** The materials of a picking that have come back. */
export function returnsTo(picking: string): (Amount & { goods: string })[] {
  const returns = linksTo(picking, billTypes.materialReturn)
  if (!returns.length) return []
  const goodsOf = new Map(bookedMoves(picking).map((move) => [move.line, move.goods]))
  return returns.map(({ sourceLine, number, value }) => ({ goods: goodsOf.get(sourceLine)!, number, value }))
}

/** Reads each picking only once: a plan can have hundreds of them, and each is compared with the others. */
function formerPickings() {
  const pickingsOf = memoize((planLine: string) => (pickingsFor(planLine) ?? []).map(({ bill }) => bill))
  const plannedOf = memoize((planLine: string) => lineRowWithId(planLine)?.number ?? 0)
  const takenBy = memoize((id: string) => {
    const taken = new Map<string, Amount>()
    for (const { goods: material, number, value } of bookedMoves(id)) add(taken, material, -number, -value)
    return taken
  })
  const returnedTo = memoize(returnsTo)
  /** What some pickings have taken, and what has come back of it. */
  function totalsOf(pickings: Iterable<string>) {
    const [taken, returned] = [new Map<string, Amount>(), new Map<string, Amount>()]
    for (const id of pickings) {
      for (const [material, { number, value }] of takenBy(id)) add(taken, material, number, value)
      for (const { goods: material, number, value } of returnedTo(id)) add(returned, material, number, value)
    }
    return { taken, returned }
  }
  /** The same for all pickings for some lines of plans. */
  const totalsFor = memoize((planLines: string) => totalsOf(new Set(planLines.split(',').flatMap(pickingsOf))))
  /** The pickings for the line of a plan that name no products of other plans, and what they have taken less what came back. */
  const apartFor = memoize((planLine: string) => {
    const planOf = (id: string) => lineRowWithId(id)?.bill
    const named = new Set<string>()
    const pickings = [...new Set(pickingsOf(planLine))].filter((id) => {
      const calls = productsNamed(bills.get<ProductionBill>(id)!.lines).map((one) => one.callDocumentId ?? '')
      const isApart = calls.every((one) => planOf(one) === planOf(planLine))
      if (isApart) for (const one of calls) named.add(one)
      return isApart
    })
    const { taken, returned } = totalsOf(pickings)
    for (const [material, { number, value }] of returned) add(taken, material, -number, -value)
    return { named, taken }
  })
  return { pickingsOf, plannedOf, takenBy, totalsOf, totalsFor, apartFor }
}

/** How much of a material is among some that were picked or have come back. */
export const numberIn = (some: { goods: string; number: number }[], material: string) =>
  sumUnits(some, (one) => (one.goods === material ? one.number : 0))

/** Returns a function that tells how much of a material a picking has taken, before anything came back. */
const takenIn = (materials: Material[]) => (material: string) =>
  materials.find((one) => one.goods === material)?.taken ?? 0

/** Returns a function for the materials of a picking. The rests of several pickings can have come back against one of them. */
function materialsReader({ takenBy, totalsOf }: ReturnType<typeof formerPickings>) {
  const productsIn = memoize((bill: string) =>
    bills
      .get<ProductionBill>(bill)!
      .lines.flatMap(({ side, callDocumentId }) => (side === 'none' && callDocumentId) || [])
      .sort()
      .join(),
  )
  /** How much more of each material a picking has taken than its products need. */
  const spareIn = memoize((id: string) => {
    const needs = productsOf(bills.get<ProductionBill>(id)!).map(needsOf)
    const restOf = (material: string, number: number) => number - sumUnits(needs, (one) => one.get(material) ?? 0)
    return new Map([...takenBy(id)].map(([material, { number }]) => [material, Math.max(0, restOf(material, number))]))
  })
  /** What all pickings for the same products of a plan have taken, and what came back of it. */
  const togetherFor = memoize((products: string) => {
    const planned = lineRowWithId(products.split(',')[0])
    const calls = planned ? callsOf(planned.bill, planned.id, billTypes.picking).map(({ bill }) => bill) : []
    const same = [...new Set(calls)].filter((one) => productsIn(one) === products)
    return sumOf(same)
  })
  function sumOf(pickings: string[]) {
    const [{ taken, returned }, spare] = [totalsOf(pickings), new Map<string, Amount>()]
    if (returned.size)
      for (const id of pickings) for (const [material, number] of spareIn(id)) add(spare, material, number, 0)
    return { taken, returned, spare }
  }
  return (id: string): Material[] => {
    const products = productsIn(id)
    const together = products ? togetherFor(products) : sumOf([id])
    return [...takenBy(id)].map(([material, own]) => {
      const back = together.returned.get(material) ?? { number: 0, value: 0 }
      // The rest of a roll is of the day when that was fetched.
      const spare = together.spare.get(material)?.number ?? 0
      const isRest = back.number > 0 && back.number <= mostWaste * spare
      const ofTaken = own.number / (together.taken.get(material)?.number || own.number || 1)
      const part = isRest ? spareIn(id).get(material)! / spare : ofTaken
      const number = own.number - part * back.number
      const value = own.value - part * back.value
      return { goods: material, number, value, taken: own.number, kept: number / (own.number || 1) }
    })
  }
}

export const piece = toUnits(1)
/** So little can be missing of a quantity that was rounded, such as a third of a dozen. Half a piece can be a small blind by the square metre. */
export const crumb = toUnits(0.01)

/** Which part of its need there is of a material, and what it is worth. */
interface Part {
  part: number
  value: number
}

/** For how many whole pieces these materials are, but for a little waste, such as whole boxes of screws; 0 if for none. */
export function wholePieces(pieces: number, parts: Part[]): number {
  const least = pieces * Math.min(...parts.map(({ part }) => part))
  const whole = Math.round(least / piece) * piece
  const waste = sumUnits(parts, ({ part, value }) => value * Math.max(0, 1 - whole / (part * pieces)))
  const isWhole = Math.abs(least - whole) < 0.002 * pieces
  return isWhole && waste <= (mostWaste - 1) * sumUnits(parts, ({ value }) => value) ? Math.min(pieces, whole) : 0
}

/** Whether these are the materials for whole pieces of one of the products with a template, or of all of them. */
export function areForWholePieces(
  products: { pieces: number; needs: Map<string, number> }[],
  materials: { goods: string; number: number; value: number }[],
): boolean {
  const withTemplate = products.filter(({ needs }) => needs.size)
  const isFor = (some: typeof products) => {
    const parts = materials.map(({ goods: material, number, value }) => ({
      part: number / (sumUnits(some, ({ needs }) => needs.get(material) ?? 0) || 1),
      value,
    }))
    return some.every(({ pieces }) => wholePieces(pieces, parts))
  }
  return materials.length > 0 && (isFor(withTemplate) || withTemplate.some((one) => isFor([one])))
}

/** Whether just as much of something was picked as is missing of another material. */
export const isAsMuch = (number: number, missing: number) => missing > 0 && Math.abs(number - missing) < 0.01 * missing

export const costOf = (material: string) => knownCostOf(material) ?? 0
export const unitOf = (material: string) => goods.get(material)?.baseUnit

/** What the cheapest of these products needs is worth. If more than a tenth of that is for another one, it matters. */
export function notableFor(products: ProductionLine[]): number {
  const costs = new Map<string, number>()
  for (const one of products) {
    const cost = sumUnits([...needsOf(one)], ([material, need]) => need * costOf(material))
    costs.set(one.goodsId, (costs.get(one.goodsId) ?? 0) + cost)
  }
  return 0.1 * Math.min(...costs.values())
}

/** Where a picking differs from what its products need by their templates. */
interface Difference {
  /** How much less of each material it has. What another picking has fetched, as from a second warehouse, is not missing. */
  missing: Map<string, number>
  /**
   * Which missing material has been replaced by one of which there is too much, such as beech by pine: about as much of a similar one. Waste
   * adds to what there is too much, and takes from what is missing. Of larger stones one takes fewer: only a question allows for that.
   */
  replacedBy: (material: string, isAnySize?: boolean) => string | undefined
}

/** `former` is given if the costs of a plan are worked out, so that all its pickings are known. A question comes before the next ones. */
export function differenceFromNeeds(
  products: ProductionLine[],
  picked: { goods: string; number: number }[],
  former?: ReturnType<typeof formerPickings>,
): Difference {
  const numberOf = (material: string) => numberIn(picked, material)
  const { pickingsOf, plannedOf, takenBy, totalsFor } = former ?? formerPickings()
  // The flour of yesterday's dough is not missing.
  const needs = withReworked(products, numberOf).map((one) => one.needs)
  const neededOf = (material: string) => sumUnits(needs, (one) => one.get(material) ?? 0)
  const materials = [...new Set(needs.flatMap((one) => [...one.keys()]))].filter((one) => !isService(one))
  const lacking = materials.filter((one) => numberOf(one) < neededOf(one))
  /** What other pickings have fetched for the products that need a material. A little cloth to repair one piece is not the cloth of all. */
  function fetchedOf(material: string): number {
    if (numberOf(material) && !former) return 0
    const users = products.filter((_, index) => needs[index].has(material))
    // Who took all of their other materials, too, took them for other pieces: the pine has run out since.
    const own = materials.filter((one) => numberOf(one) && needs.some((all) => all.has(material) && all.has(one)))
    const isForThese = (id: string) =>
      own.length ? own.some((one) => !takenBy(id).has(one)) : users.some((one) => needsOf(one).size > 1)
    const planned = sumUnits(users, (one) => {
      const need = needsOf(one).get(material) ?? 0
      return one.callDocumentId ? (need * plannedOf(one.callDocumentId)) / basicUnits(one) : need
    })
    const planLines = users.flatMap((one) => one.callDocumentId || [])
    const { taken, returned } = totalsFor(planLines.join())
    const all = taken.get(material)?.number ?? 0
    // Yesterday's roll was enough for today, too, if all pickings together have what the plan needs.
    if (numberOf(material)) return all - (returned.get(material)?.number ?? 0) >= 0.95 * planned ? all : 0
    if (all >= mostThrift * planned) return all
    const pickings = [...new Set(planLines.flatMap(pickingsOf))].filter(isForThese)
    return sumUnits(pickings, (id) => takenBy(id).get(material)?.number ?? 0)
  }
  const missing = new Map<string, number>()
  for (const material of lacking) {
    const [needed, fetched] = [neededOf(material), fetchedOf(material)]
    if (fetched < mostThrift * needed) missing.set(material, needed - numberOf(material) - fetched)
  }
  /** Whether something that no template names took the place of a missing material: if black cloth is grey, the lining is waste. */
  const hasSubstitute = (material: string, lack: number) =>
    picked.some(
      ({ goods: other }) =>
        !neededOf(other) && unitOf(other) === unitOf(material) && numberOf(other) > mostThrift * lack,
    )
  function replacedBy(material: string, isAnySize = false): string | undefined {
    const more = numberOf(material) - neededOf(material)
    if (more <= 0) return undefined
    const found = [...missing].find(([one, lack]) => {
      if (neededOf(material) && hasSubstitute(one, lack)) return false
      // Whole sheets and boxes are fetched. If there is nothing of the other material, the last one hides nothing.
      const waste = 0.1 * (neededOf(material) + numberOf(one)) + (numberOf(one) ? 0 : piece)
      const isNotable = more > (mostWaste - 1) * neededOf(material) && lack > 0.1 * neededOf(one)
      const users = products.filter((_, index) => needs[index].has(one) || needs[index].has(material))
      const isOnlyOne = [...missing].every(([other, number]) => other === one || number <= 0.1 * neededOf(other))
      const isOtherSize = isAnySize && isOnlyOne && more > 0.2 * lack && lack > 0.2 * more
      return (
        (isOtherSize || (more > mostThrift * lack && lack > mostThrift * (more - waste))) &&
        // Five grams more of a pound are waste, even if just five grams of the rose oil are missing.
        (isNotable || (isAsMuch(more, lack) && more > 0.02 * neededOf(material))) &&
        unitOf(material) === unitOf(one) &&
        // Screws take no place of batteries, but cheap oil that of dear one.
        (Math.abs(more - lack) < 0.1 * lack || 5 * costOf(material) > costOf(one)) &&
        Math.max(more * costOf(material), lack * costOf(one)) > notableFor(users)
      )
    })
    return found?.[0]
  }
  return { missing, replacedBy }
}

/**
 * Whether all materials for a planned product were picked for it alone. The page proposes it again until it has come in, but then a picking
 * that is also for products without a template is for these.
 */
function hasAll(product: ProductionLine): boolean {
  const planned = lineRowWithId(product.callDocumentId)
  const needs = needsOf(product)
  if (!planned || !needs.size) return false
  const own = pickingsFor(product.callDocumentId)!
    .map(({ bill }) => bills.get<ProductionBill>(bill)!.lines)
    .filter((lines) => productsNamed(lines).every(({ goodsId }) => goodsId === product.goodsId))
  /** Which part of its pieces are for this plan. */
  const partOf = (lines: ProductionLine[]) => {
    const ofPlan = lines.filter(({ callDocumentId }) => callDocumentId === product.callDocumentId)
    return sumUnits(ofPlan, basicUnits) / sumUnits(productsNamed(lines), basicUnits)
  }
  return [...needs].every(([material, need]) => {
    const picked = sumUnits(own, (lines) => partOf(lines) * pickedOf(lines, material))
    const neededForAll = (need * planned.number) / basicUnits(product)
    // Who has picked for 25 of 30, and picks for the last five with other products, has materials for these, too.
    return isService(material) || picked >= Math.max(mostThrift * neededForAll, neededForAll - 0.5 * need)
  })
}

/** Which part of these pieces the customer has cancelled: those that were missing when their plan ended. */
function partCancelled(product: ProductionLine): number {
  const planned = lineRowWithId(product.callDocumentId)
  if (!planned || !needsOf(product).size || !wasEndedByHand(bills.head(planned.bill)!)) return 0
  const receipts = callsOf(planned.bill, planned.id, billTypes.finishedGoods)
  // A picking that was lowered, or was for a part of the pieces, names fewer.
  const named = sumUnits(pickingsFor(product.callDocumentId)!, ({ number }) => number)
  const wanted = Math.min(planned.number, named)
  return Math.max(0, 1 - sumUnits(receipts, ({ number }) => number) / wanted)
}

/**
 * The products of a picking of which something has come back, without the pieces that were cancelled. What the others don't need of it, such
 * as cut tubes, is left to these.
 */
function withoutCancelled(products: ProductionLine[], materials: Material[]): ProductionLine[] {
  if (materials.every((one) => one.kept === 1)) return products
  const parts = new Map(products.map((one) => [one, partCancelled(one)]))
  if ([...parts.values()].every((part) => !part) || [...parts.values()].every((part) => part === 1)) return products
  const neededBy = (material: string, partOf: (one: ProductionLine) => number) =>
    sumUnits(products, (one) => partOf(one) * (needsOf(one).get(material) ?? 0))
  const cancelledOf = (material: string) => neededBy(material, (one) => parts.get(one)!)
  /** As much of each material has come back as the cancelled pieces need. What is left is waste then, or a rest that is still to come. */
  const areAllBack = materials.every(
    ({ goods: material, taken, number }) => taken - number >= mostThrift * cancelledOf(material),
  )
  /** Which part of what they need of a material has not come back, but for the waste of the others. */
  function partLeft(material: string): number {
    const [needed, cancelled] = [neededBy(material, (one) => 1 - parts.get(one)!), cancelledOf(material)]
    const left = numberIn(materials, material) - needed
    // Leather gloves have no use for the wool of the cancelled sweaters, but a product without a template may have.
    const isWaste = areAllBack && (needed > 0 || products.some((one) => !needsOf(one).size))
    return !isWaste && left > Math.min(0.1 * needed, 0.5 * cancelled) ? Math.min(1, left / cancelled) : 0
  }
  return products.flatMap((one) => {
    const part = parts.get(one)!
    if (!part) return one
    // Some more waste than usual is none of the cancelled pieces.
    const isAllBack = part < 1 && [...needsOf(one).keys()].every((material) => partLeft(material) < 0.5)
    const needs = [...needsOf(one)].map(([material, need]): [string, number] => [
      material,
      need * (1 - part + (isAllBack ? 0 : part * partLeft(material))),
    ])
    const left = needs.filter(([, need]) => need > 0)
    if (part === 1) return left.length ? { ...one, needs: left, weight: 0 } : []
    return { ...one, needs: left, ...(isAllBack && { number: one.number * (1 - part) }) }
  })
}

/**
 * Returns a function that divides the materials of a picking among its products. Each takes of a material what its template
 * needs. Nobody knows what products without a template need: they share by pieces what the others leave or, if all is too
 * little even for these, everything. Materials that no template names, such as a tool or a substitute, are shared by what the products cost:
 * the picking has asked for one of its own if only some of them have got these.
 */
export function pickingReader() {
  const former = formerPickings()
  const materialsOf = materialsReader(former)
  // A plan can have a hundred pickings for the same products.
  function once(test: (line: ProductionLine) => boolean) {
    const found = new Map<string, boolean>()
    return (line: ProductionLine): boolean => {
      const key = [line.callDocumentId, line.goodsId, basicUnits(line)].join()
      const known = found.get(key) ?? test(line)
      found.set(key, known)
      return known
    }
  }
  const isResoldOnce = once(isResold)
  const isFetched = once(hasAll)
  return memoize((id: string) => {
    const bill = bills.get<ProductionBill>(id)!
    // Goods for an order are often bought only after its materials were picked.
    const products = withoutResold(productsOf(bill), bill, (line) => !line.needs?.length && isResoldOnce(line))
    const lacking = products.every((one) => needsOf(one).size) ? products : products.filter((one) => !isFetched(one))
    const materials = materialsOf(id)
    const left = withoutCancelled(lacking, materials)
    return divide(id, left, materials, former, left !== lacking)
  })
}

/** A product that a picking names, and what its pieces need by their template. */
interface Named {
  pieces: number
  needs: Map<string, number>
}

/**
 * If the same part of all materials has come back, some whole pieces are made on another day, or a customer has cancelled them. Returns
 * a function that tells which part of the pieces of a product is left then.
 */
function partsKept(named: Named[], materials: Material[]): (pieces: number) => number {
  const picked = sumUnits(materials, ({ value, kept }) => value / (kept || 1))
  const kept = picked ? sumUnits(materials, ({ value }) => value) / picked : 1
  // Nobody returns just half of everything that was cut. Most of a single material can be the rest of a roll.
  const accuracy = kept < 0.7 && materials.length > 1 ? 0.05 : 0.002
  const ofWhole = (pieces: number) => (Math.round((kept * pieces) / piece) * piece) / pieces
  const isForFewer =
    materials.every((one) => Math.abs(one.kept - kept) < accuracy) &&
    named.every(({ pieces }) => ofWhole(pieces) && Math.abs(ofWhole(pieces) - kept) < accuracy)
  return isForFewer ? ofWhole : () => 1
}

/** Whether whole boxes were fetched, and what is left is enough for all pieces, with mugs for the order that has no template. */
function areOnlyRests(named: Named[], materials: Material[]): boolean {
  const neededOf = (material: string) => sumUnits(named, (one) => one.needs.get(material) ?? 0)
  const isEnough = named.every(({ needs }) =>
    [...needs.keys()].every((one) => numberIn(materials, one) >= neededOf(one)),
  )
  return isEnough && materials.some((one) => !neededOf(one.goods) && one.number > crumb)
}

/** Whether the materials for pieces of a product with a template have come back, so that the other products keep theirs. */
function wereCancelled(named: Named[], materials: Material[]): boolean {
  const returned = materials
    .filter((one) => one.kept < 1)
    .map(({ goods: material, taken, number, value }) => ({ goods: material, number: taken - number, value }))
  return named.some((one) => {
    const needs = [...one.needs]
    // A cut board is never just what the template says.
    const areAllBack = needs.every(([material, need]) => numberIn(returned, material) >= mostThrift * need)
    // Half of a ream can be just what one flyer needs. If no ink has come back, and enough paper is left for all flyers, it is only a rest.
    const isRest =
      (needs.length < 2 || needs.some(([material]) => !numberIn(returned, material))) &&
      needs.every(([material, need]) => numberIn(materials, material) >= need)
    // The rest of a sack tells nothing about products that need none of it.
    const isForThis = returned.some((other) => one.needs.has(other.goods))
    return isForThis && (areAllBack || (!isRest && areForWholePieces([one], returned)))
  })
}

/**
 * What a picking has beside the materials that the templates of its products name, or instead of these. If all cloth is leather, this went
 * where the cloth would have gone. Other extras make up for what is missing, and the rest is shared by what the products cost. The picking
 * has asked if only some of them can have got it.
 */
function extrasOf(
  products: (Picked & { line: ProductionLine; weight: number })[],
  materials: Material[],
  former: ReturnType<typeof formerPickings>,
) {
  const neededOf = (material: string) => sumUnits(products, ({ needs }) => needs.get(material) ?? 0)
  const takenOf = takenIn(materials)
  const lines = products.map(({ line }) => line)
  const { missing, replacedBy } = differenceFromNeeds(lines, materials, former)
  const extras = materials.filter((one) => !neededOf(one.goods) || replacedBy(one.goods))
  const numberOf = (one: Material) => (extras.includes(one) ? Math.max(0, one.number - neededOf(one.goods)) : 0)
  // Nobody notes a few screws.
  const notable = notableFor(lines)
  const unpicked = [...missing.keys()].filter((one) => !takenOf(one) && neededOf(one) * costOf(one) > notable)
  const unnamed = extras.filter((one) => !neededOf(one.goods))
  // If there is some of the usual cloth, too, the chosen one is only for a part of the products.
  const isForSome = (material: string) =>
    [...missing].some(
      ([one, number]) => takenOf(one) && number > (1 - mostThrift) * neededOf(one) && unitOf(one) === unitOf(material),
    )
  /** One badge for each piece, or two, costs a shirt as much as a suit. The rest of a bag or roll can have come back. */
  function isForEach(material: string): boolean {
    const pieces = sumUnits(products, (one) => one.pieces)
    const isWhole = (all: number) => [1, 2, 3].some((each) => Math.abs(all / pieces - each) < 0.001)
    // A hundred metres of grey cloth are no badges, if all of the black one is missing.
    const isByPart = (part: number) => Math.abs(part - Math.round(part)) > 0.001
    const isCloth = unpicked.some(
      (one) =>
        unitOf(one) === unitOf(material) &&
        products.some(({ needs, pieces }) => isByPart((needs.get(one) ?? 0) / pieces)),
    )
    return !neededOf(material) && !isCloth && (isWhole(takenOf(material)) || isWhole(numberIn(materials, material)))
  }
  /** Which materials one has replaced altogether. Leather has other measures than cloth, and one cloth can replace two others. */
  function replacedAll(material: string): string[] {
    const isOnlyOne =
      unnamed.length === 1 && unnamed[0].goods === material && !isForSome(material) && !isForEach(material)
    const areAlike = unpicked.length > 1 && unpicked.every((one) => unitOf(one) === unitOf(material))
    if (isOnlyOne && areAlike) return unpicked
    const replaced = replacedBy(material)
    if (replaced && !takenOf(replaced)) return [replaced]
    // A hundred printed tins are for the hundred that are missing of the usual ones, not for couverture that another picking has fetched.
    const alike = [...missing].find(
      ([one, number]) =>
        unitOf(one) === unitOf(material) &&
        Math.abs(takenOf(material) - number) < 0.05 * number &&
        products.filter(({ needs }) => needs.has(one)).length === 1,
    )
    if (alike && !neededOf(material)) return [alike[0]]
    return isOnlyOne && unpicked.length === 1 ? unpicked : []
  }
  const replaced = new Set(extras.flatMap((one) => replacedAll(one.goods)))
  const lacking = products.map(({ needs }) =>
    sumUnits([...missing], ([material, number]) =>
      replaced.has(material) ? 0 : ((needs.get(material) ?? 0) / neededOf(material)) * number * costOf(material),
    ),
  )
  const others = extras.filter((one) => !replacedAll(one.goods).length)
  const worth = sumUnits(others, (one) => (one.value * numberOf(one)) / (one.number || 1))
  const allLacking = sumUnits(lacking, (one) => one)
  const partLacking = Math.min(1, worth / (allLacking || Infinity))
  const left = (worth - partLacking * allLacking) / sumUnits(products, ({ weight }) => weight)
  function weightsOf(material: string): number[] {
    const all = replacedAll(material)
    const weights = products.map(({ weight, needs, pieces }, index) => {
      if (all.length) return Math.round(sumUnits(all, (one) => needs.get(one) ?? 0))
      return isForEach(material) ? pieces : Math.round(partLacking * lacking[index] + left * weight)
    })
    return weights.some(Boolean) ? weights : products.map(({ weight }) => weight)
  }
  return { numberOf, weightsOf }
}

/** The lines for which finished pieces of the same product were picked: six old lamps are for the order of six, not for that of fifty. */
function linesToRework(lines: ProductionLine[], material: string, taken: number): ProductionLine[] {
  const own = lines.filter(({ goodsId }) => goodsId === material)
  const exact = own.filter((one) => isAsMuch(taken, basicUnits(one)))
  return exact.length ? exact : own
}

/**
 * The products that a picking names, and what they need. Finished ones that go into them again, such as the rest of an old batch of paint or
 * boards that are repaired, take the place of what is missing.
 */
function withReworked(lines: ProductionLine[], takenOf: (material: string) => number): Named[] {
  const needs = lines.map(needsOf)
  const neededOf = (material: string) => sumUnits(needs, (one) => one.get(material) ?? 0)
  return lines.map((line, index) => {
    const pieces = basicUnits(line)
    const isReworked = linesToRework(lines, line.goodsId, takenOf(line.goodsId)).includes(line)
    const reworked = neededOf(line.goodsId) || !isReworked ? 0 : Math.min(1, takenOf(line.goodsId) / pieces)
    if (!reworked) return { pieces, needs: needs[index] }
    const isMissing = ([material, need]: [string, number]) =>
      neededOf(material) - takenOf(material) >= 0.8 * reworked * need
    const hasSpare = ([material]: [string, number]) => takenOf(material) > mostWaste * neededOf(material)
    // The rest of an old batch saves something of each material, also of one that was fetched by the block.
    const isOldBatch =
      [...needs[index]].some(isMissing) && [...needs[index]].every((one) => isMissing(one) || hasSpare(one))
    const ofOthers = [...needs[index]].map(([material, need]): [string, number] => {
      const missing = isOldBatch ? Infinity : Math.max(0, neededOf(material) - takenOf(material))
      return [material, need - Math.min(missing, reworked * need)]
    })
    return { pieces, needs: new Map(ofOthers.filter(([, need]) => need > 0)) }
  })
}

/**
 * What the products of a plan need of the materials that were also picked for other plans: no cloth if another one was picked for these by
 * themselves, and about as much, and that is missing. If red wool was exchanged for as much black one, they need less of the common wool.
 * Products of the same plan settle that among themselves.
 */
function withoutReplaced(
  line: ProductionLine,
  lines: ProductionLine[],
  wanted: Named[],
  materials: Material[],
  { plannedOf, apartFor }: ReturnType<typeof formerPickings>,
): Named {
  const takenOf = takenIn(materials)
  const lackOf = (material: string) =>
    sumUnits(wanted, ({ needs }) => needs.get(material) ?? 0) - numberIn(materials, material)
  const { pieces, needs } = wanted[lines.indexOf(line)]
  const planLine = line.callDocumentId
  if (!planLine) return { pieces, needs }
  const { named, taken } = apartFor(planLine)
  /** What all products need that these pickings name: a customer can want another paint for his fence and his gate. */
  const neededOf = (material: string) =>
    sumUnits(
      wanted.filter((_, index) => named.has(lines[index].callDocumentId ?? '')),
      ({ needs }) => needs.get(material) ?? 0,
    )
  const isAbout = (number: number, other: number) => Math.abs(number / other - 1) < 1 / 3
  const isReplaced = (material: string) =>
    !taken.has(material) &&
    lackOf(material) > 0.5 * neededOf(material) &&
    [...taken].some(
      ([other, { number }]) =>
        !neededOf(other) &&
        // A second glass door that was fetched because the first one broke is not in the place of the usual one.
        !takenOf(other) &&
        unitOf(other) === unitOf(material) &&
        isAbout(number, neededOf(material)),
    )
  // Else the second picking is for other pieces.
  const areNamedTwice = sumUnits(pickingsFor(planLine) ?? [], ({ number }) => number) > plannedOf(planLine) + crumb
  /** Which part of what they need was exchanged. */
  function partExchanged(material: string): number {
    const number = taken.get(material)?.number ?? 0
    const isBack = takenOf(material) > numberIn(materials, material)
    return areNamedTwice && isBack && isAbout(number, lackOf(material)) ? Math.min(1, number / neededOf(material)) : 0
  }
  const left = [...needs]
    .filter(([material]) => !isReplaced(material))
    .map(([material, need]): [string, number] => [material, need * (1 - partExchanged(material))])
  return { pieces, needs: left.length ? new Map(left) : needs }
}

function divide(
  id: string,
  lines: ProductionLine[],
  materials: Material[],
  former: ReturnType<typeof formerPickings>,
  /** Whether the lines are without the pieces that a customer has cancelled. */
  areWithoutCancelled: boolean,
): Map<string, Picked> {
  const hasReturns = materials.some((one) => one.kept < 1)
  const isShared = lines.some(({ goodsId }) => goodsId !== lines[0].goodsId)
  const takenOf = takenIn(materials)
  const areOfPlans = new Set(lines.map((one) => lineRowWithId(one.callDocumentId)?.bill)).size > 1
  const wanted = withReworked(lines, takenOf)
  const named = areOfPlans ? lines.map((one) => withoutReplaced(one, lines, wanted, materials, former)) : wanted
  const partKept = partsKept(named, materials)
  const piecesUnknown = sumUnits(named, ({ pieces, needs }) => (needs.size ? 0 : pieces))
  const hasUnknown = piecesUnknown > 0
  const neededOf = (material: string) => sumUnits(named, ({ needs }) => needs.get(material) ?? 0)
  const mayBeCancelled = hasUnknown && hasReturns && !areWithoutCancelled && !areOnlyRests(named, materials)
  const isCancelled = mayBeCancelled && wereCancelled(named, materials)
  const offered = ({ taken, number }: Material) => (isCancelled ? taken : number)
  // A rest of labels that comes back changes nothing for the other materials.
  const isTooLittle = materials.every((one) => one.taken < mostThrift * neededOf(one.goods))
  const isForAll = hasUnknown && isTooLittle && !areForWholePieces(named, materials)

  const products = lines.map((line, index): Picked & { line: ProductionLine; weight: number } => {
    const [{ pieces }, needs] = [named[index], isForAll ? new Map<string, number>() : named[index].needs]
    const weight = hasUnknown ? (needs.size ? 0 : pieces) : (line.weight ?? pieces)
    const result = { materials: new Map(), others: new Map(), hasReturns, isComplete: true }
    return { ...result, bill: id, line, weight, pieces, kept: needs.size ? 1 : partKept(pieces), needs }
  })
  const extras = isShared && !hasUnknown ? extrasOf(products, materials, former) : undefined
  // The better cables of a hundred lamps are not for the one sample without a template that was picked with them.
  const { replacedBy } = differenceFromNeeds(
    hasUnknown && !isForAll ? lines.filter((_, index) => named[index].needs.size) : [],
    materials.map(({ goods: material, taken }) => ({ goods: material, number: taken })),
    former,
  )
  /** Who gets what no template names, or what is left of a material. */
  function weightsOfRest(material: string): number[] {
    // Twelve bottles are rather for twelve gift boxes.
    const isForUnknown = named.some(({ pieces, needs }) => !needs.size && isAsMuch(takenOf(material), pieces))
    const replaced = isForUnknown ? undefined : replacedBy(material)
    // Pipes and canvas are not both in the place of the same cloth.
    const isClear = () => materials.filter((one) => replacedBy(one.goods) === replaced).length === 1
    if (replaced && isClear()) return products.map(({ needs }) => Math.round(needs.get(replaced) ?? 0))
    const weights = extras?.weightsOf(material) ?? products.map(({ weight }) => weight)
    const isOwn = lines.map(({ goodsId }) => goodsId === material)
    // Old paint goes into the new one.
    const reworked = linesToRework(lines, material, takenOf(material))
    if (!hasUnknown && reworked.length) return lines.map((line) => Number(reworked.includes(line)))
    // Parts that are made by the same plan, such as the legs of tables, are for the other products. Bought ones are worked on.
    const isMade = !findLastLine({ goods: material, kind: billTypes.receipt })
    const ofOthers = weights.map((weight, index) => (isMade && isOwn[index] ? 0 : weight))
    return ofOthers.some(Boolean) ? ofOthers : weights
  }

  for (const one of materials) {
    const { goods: material, number, value } = one
    const needed = isForAll ? 0 : neededOf(material)
    // A little that is left of a material is waste, but not what a few pieces without a template need beside many others.
    const users = named.filter(({ needs }) => needs.has(material))
    const needByPiece = needed / (sumUnits(users, ({ pieces }) => pieces) || 1)
    const left = offered(one) - needed
    const isWaste = left <= (mostWaste - 1) * needed && left < 0.5 * needByPiece * piecesUnknown
    const leftToUnknown = hasUnknown && left > 0 && !isWaste ? Math.min(number, left) : 0
    const rest = needed ? (extras?.numberOf(one) ?? leftToUnknown) : number
    const ofRest = number ? (value * rest) / number : value
    const weights = needed && !ofRest ? [] : weightsOfRest(material)
    const shares = weights.length ? splitByWeight(Math.round(ofRest), weights) : []
    products.forEach((product, index) => {
      const need = needed && (product.needs.get(material) ?? 0)
      const part = need / (needed || 1)
      if (need) product.materials.set(material, { number: (number - rest) * part, value: (value - ofRest) * part })
      if (shares[index])
        product.others.set(material, { number: (rest * shares[index]) / (ofRest || 1), value: shares[index] })
      const takes = need || (!needed && weights[index])
      if (takes && !value && !hasKnownCost(material)) product.isComplete = false
    })
  }
  return new Map(products.map((one) => [one.line.id, one]))
}
