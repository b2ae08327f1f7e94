import { nature } from '@rules/goods/choices'
import { billTypes } from '@rules/bill/numbers'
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
import { bills, lineRowWithId } from './store'

/** Which materials a picking took for each of its products, and for how many pieces. */

export const isService = (id: string) => goods.get(id)?.goodsNatureId === nature.service

/**
 * The products that share the materials of a picking. Services of a plan, such as the delivery of a table, take none, nor do
 * the goods for which its audit has noted nothing.
 */
function productsOf({ lines }: ProductionBill): ProductionLine[] {
  const products = lines.filter(({ side, goodsNatureId }) => side === 'none' && goodsNatureId !== nature.service)
  const noted = products.filter(({ weight }) => weight !== undefined)
  return noted.length ? noted : products
}

/**
 * Whether a goods without a template is only resold, such as the doors that a customer ordered with his wardrobe: it was
 * bought and never made, and enough of it is in stock or on order.
 */
function isResold(line: ProductionLine): boolean {
  const { goodsId: goods } = line
  const made = findLastLine({ goods, kind: billTypes.finishedGoods })
  // Somebody may have received resold goods with the products of their plan. Then they have taken no materials.
  const wasMade = made && !bills.line<ProductionLine>(made.bill, made.id)!.isResold
  if (templateNeeds(line).size || wasMade) return false
  const ordered = quantityOnOrder(goods)
  const wasBought = ordered > 0 || findLastLine({ goods, kind: billTypes.receipt })
  return Boolean(wasBought) && toUnits(stockOf(goods).number) + ordered >= basicUnits(line)
}

/** How much of a material the lines of a picking take. */
const pickedOf = (lines: ProductionLine[], material: string) =>
  sumUnits(
    lines.filter(({ side, goodsId }) => side === 'out' && goodsId === material),
    basicUnits,
  )

/**
 * Leaves out goods that are only resold, unless nothing else is made. Those that are picked can be worked on, such as shirts
 * that are printed, or become parts, such as the bulbs of lamps. They are parts if a template needs them, or if there is a
 * product that may need them and another quantity was picked than that of the plan.
 */
function withoutResold(products: ProductionLine[], { lines }: ProductionBill): ProductionLine[] {
  const needs = products.map(templateNeeds)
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
  const made = products.filter((line) => isWorkedOn(line) || !isResold(line))
  return made.length ? made : products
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
    products.map((line, index) => [line.id, { weight: weights[index], needs: [...templateNeeds(line)] }]),
  )
  return bill.lines.map((line) => ({ ...line, weight: undefined, needs: undefined, ...shares.get(line.id) }))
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
const needsOf = (product: ProductionLine) => (product.needs ? new Map(product.needs) : templateNeeds(product))

/** A material of a picking, less what came back. */
interface Material {
  goods: string
  number: number
  value: number
  /** How much of it all products need by their templates. 0 if none of them names it, such as a tool or a substitute. */
  needed: number
  /** Which part that is of the need, or of what was picked if there is none. */
  part: number
}

/** A quantity of a material, as the templates count it. The 11 boards of 12 tables, if one was saved, count as 12. */
export interface Amount {
  need: number
  value: number
  /** How much less was there than it counts for. */
  saved?: number
}

/** For how many of the named pieces a material was picked, for how many in all it is enough, and what it is worth. */
export interface Coverage {
  pieces: number
  enough: number
  value: number
}

/** What a picking took for one of its products. */
export interface Picked {
  /** The pieces that the picking names, and how much of each material they need. */
  pieces: number
  needs: Map<string, number>
  materials: Map<string, Amount>
  /** The value of materials that no template of the picking names. */
  others: number
  /** By material; '' if nobody knows which materials the products take. */
  coverage: Map<string, Coverage>
  /** Whether materials that no template names have taken the place of others. */
  hasReplaced: boolean
  /** Whether all its materials have a cost. Goods that came in for nothing cost 0, but goods that never came in have none. */
  isComplete: boolean
}

export const hasKnownCost = (id: string) =>
  goods.get(id)?.goodsNatureId !== nature.goods || knownCostOf(id) !== undefined

/** A little more or less than the templates say is waste, or thrift. */
export const mostWaste = 1.05
export const mostThrift = 0.8

/** The pickings for the same products of a plan. */
function pickingsForSame(id: string): string[] {
  const productsIn = (bill: string) =>
    bills
      .get<ProductionBill>(bill)!
      .lines.flatMap(({ side, callDocumentId }) => (side === 'none' && callDocumentId) || [])
      .sort()
      .join()
  const products = productsIn(id)
  const [first] = products.split(',')
  const planned = first ? lineRowWithId(first) : undefined
  if (!planned) return [id]
  const calls = callsOf(planned.bill, planned.id, billTypes.picking).map(({ bill }) => bill)
  return [...new Set([id, ...calls])].filter((one) => one === id || productsIn(one) === products)
}

/**
 * The materials of pickings. `needs` is empty if their products share all of them. `areReturnsShared`: the rests of several
 * pickings can have come back against one of them.
 */
function materialsOf(pickings: string[], needs: Map<string, number>[], areReturnsShared = false): Material[] {
  const taken = pickings.flatMap(bookedMoves)
  const others = (areReturnsShared ? pickingsForSame(pickings[0]) : []).filter((id) => !pickings.includes(id))
  const all = [...taken, ...others.flatMap(bookedMoves)]
  const returns = [...pickings, ...others].flatMap((id) => linksTo(id, billTypes.materialReturn))
  const pickedIn = (moves: typeof taken) => 0 - sumUnits(moves, (move) => move.number)
  return [...new Set(taken.map((move) => move.goods))].map((material) => {
    const [lines, allLines] = [taken, all].map((moves) => moves.filter((move) => move.goods === material))
    const back = returns.filter(({ sourceLine }) => allLines.some(({ line }) => line === sourceLine))
    const share = pickedIn(lines) / pickedIn(allLines)
    const number = pickedIn(lines) - share * sumUnits(back, (one) => one.number)
    const needed = sumUnits(needs, (one) => one.get(material) ?? 0)
    return {
      goods: material,
      number,
      value: 0 - sumUnits(lines, (move) => move.value) - share * sumUnits(back, (one) => one.value),
      needed,
      part: number / (needed || pickedIn(lines)),
    }
  })
}

/** A material that was picked for a product without a template, and for which of its pieces. */
export interface Layer {
  value: number
  first: number
  pieces: number
}

/**
 * The materials of a product without a template. Each picking is for the pieces that it names, beginning with the first that had not
 * come in before it: the frames of five sofas, and the leather of one after the other. What is picked again later was used up.
 */
export function layersOf(
  pickings: { ids: string[]; pieces: number; first: number }[],
  planned: number,
  received: number,
): Layer[] {
  const all = pickings.flatMap(({ ids, pieces: named, first }) => {
    const materials = materialsOf(ids, [])
    const covered = named * partWithoutTemplate(named, materials)
    const pieces = received > first + covered ? named : covered
    return materials.map(({ goods: material, value }) => ({ material, value, first, pieces }))
  })
  return all.map(({ material, value, first, pieces }) => {
    const next = Math.min(...all.map((one) => (one.material === material && one.first > first ? one.first : Infinity)))
    return { value, first, pieces: Math.min(pieces, next - first, Math.max(1, planned - first)) }
  })
}

/** The products of a picking with their pieces, also by colour and size. */
export const piecesNamedIn = (id: string) =>
  productsOf(bills.get<ProductionBill>(id)!)
    .map(({ callDocumentId, attributeOrderInfoRequest: cells, ...line }) =>
      [callDocumentId, basicUnits(line), ...cells.map((cell) => [cell.colorId, cell.sizeId, cell.number])].join(),
    )
    .sort()
    .join(';')

/**
 * Whether a picking that names the same pieces as `former` ones brings other materials for them, such as the cloth of six
 * trousers today and their zips tomorrow, or a little more of some of them. Materials that are worth about as much as the
 * others are for pieces of another kind, such as the half of the kites that is made of cotton, unless only one of the
 * pickings has a single one or there is a template. `mayDiffer`: the pickings name no more and no fewer pieces than planned.
 */
export function completes(id: string, former: string[], mayDiffer: boolean): boolean {
  const [own, others] = [materialsOf([id], []), materialsOf(former, [])]
  const worthOf = (materials: Material[]) => sumUnits(materials, ({ value }) => value)
  const isAlike = mayDiffer && replaces(worthOf(own), worthOf(others))
  const hasTemplate = () => productsOf(bills.get<ProductionBill>(id)!).some((one) => needsOf(one).size)
  if (own.some((one) => others.some((other) => other.goods === one.goods))) {
    // Of a single material, as much can be for fewer pieces. But a tenth is for none.
    const isLess = worthOf(own) < (own.length < others.length ? 0.5 : 0.1) * worthOf(others)
    return isLess && !hasTemplate()
  }
  const haveSeveral = [own, others].filter(({ length }) => length > 1).length
  return !isAlike || haveSeveral === 1 || (haveSeveral === 2 && hasTemplate())
}

/** Separates what the templates need of a material from a rest that is too much for waste. */
function withoutRest(one: Material): Material[] {
  if (!one.needed || one.part <= mostWaste) return [one]
  const value = Math.round(one.value / one.part)
  return [
    { ...one, number: one.needed, value, part: 1 },
    { ...one, number: one.number - one.needed, value: one.value - value, needed: 0, part: 1 },
  ]
}

/**
 * For which of these pieces of a plan, that no picking names, a picking was, too. Somebody who has forgotten it until some
 * products were received picks the materials of all, but the page proposes only the open pieces.
 */
export function alsoPicked(pickings: string[], unnamed: ProductionLine[]): ProductionLine[] {
  if (!unnamed.length) return []
  const hasNoTemplate = (one: ProductionLine) => !needsOf(one).size
  const products = productsOf(bills.get<ProductionBill>(pickings[0])!)
  const [named, others] = [products.filter(hasNoTemplate), unnamed.filter(hasNoTemplate)]
  const materials = materialsOf(pickings, products.map(needsOf))
  const rests = new Map(materials.map(({ goods: material, number, needed }) => [material, number - needed]))
  const valueLeft = () =>
    sumUnits(materials, ({ goods: material, number, needed, value }) => {
      const rest = rests.get(material)!
      return number && rest > (mostWaste - 1) * needed ? (value * rest) / number : 0
    })
  const worthOf = (lines: ProductionLine[]) =>
    sumUnits(lines, (one) => basicUnits(one) * (knownCostOf(one.goodsId) ?? 0))
  const [ofNamed, ofAll] = [worthOf(named), worthOf([...named, ...others])]
  const byTemplate = unnamed.flatMap((product) => {
    const needs = [...needsOf(product)].filter(([material]) => !isService(material))
    if (!needs.length) return []
    // Another picking can have brought what the named products need, too.
    const own = needs.filter(([material]) => !products.some((one) => needsOf(one).has(material)))
    const part = Math.min(...(own.length ? own : needs).map(([material, need]) => (rests.get(material) ?? 0) / need))
    const number = part >= mostThrift ? product.number : Math.floor(product.number * part)
    if (number <= 0) return []
    const take = (pieces: number) => {
      for (const [material, need] of needs) rests.set(material, rests.get(material)! - (need * pieces) / product.number)
      return valueLeft()
    }
    const [before, after] = [valueLeft(), take(number)]
    // Products without a template can need the same materials. Then the right quantity, or their known cost, tells it.
    const isRight = part >= mostThrift && part <= mostWaste
    if (!named.length || isRight || (ofNamed && before * after > ofNamed ** 2)) return { ...product, number }
    take(-number)
    return []
  })

  // Nobody knows what products without a template need. So the value that is left tells whether it was for all of them.
  const left = valueLeft()
  const isForAll = named.length ? ofNamed && left ** 2 > ofNamed * ofAll : left > ofAll / 2
  return others.length && ofAll > ofNamed && isForAll ? [...byTemplate, ...others] : byTemplate
}

/** Which part of each material a product with these needs takes. */
const sharesOf = (needs: Map<string, number>, materials: Material[]) =>
  materials.map(({ goods: id, needed }) => (needs.get(id) ?? 0) / needed)

/**
 * For which part of their pieces the products of a picking have just the right materials. It looks for the combination
 * that fits the quantities best (least squares). Undefined if no whole pieces fit. `shares` tell which part of each
 * material the product takes, and `parts` how much of it is there. `isAnyRight`: several combinations may fit.
 */
function fittingParts(
  products: { pieces: number; shares: number[] }[],
  parts: number[],
  isAnyRight: boolean,
  tolerance = 0.002,
): number[] | undefined {
  const fitting = products.map(() => 0)
  const rests = [...parts]
  function set(product: number, part: number) {
    const step = part - fitting[product]
    products[product].shares.forEach((share, index) => (rests[index] -= share * step))
    fitting[product] = part
    return Math.abs(step)
  }
  for (let [turn, change] = [0, 1]; turn < 500 && change > 1e-9; turn++)
    change = products.reduce((most, { shares }, product) => {
      const size = shares.reduce((sum, share) => sum + share ** 2, 0)
      const rest = shares.reduce((sum, share, index) => sum + share * rests[index], 0)
      return Math.max(most, set(product, Math.min(1, Math.max(0, fitting[product] + rest / (size || 1)))))
    }, 0)
  const fits = () => rests.every((rest) => Math.abs(rest) < tolerance)
  const anyRight = isAnyRight && fits() ? [...fitting] : undefined
  const piece = toUnits(1)
  products.forEach(({ pieces }, product) => {
    if (pieces % piece === 0) set(product, (Math.round((fitting[product] * pieces) / piece) * piece) / pieces)
  })
  return fits() ? fitting : anyRight
}

/**
 * For which part of its pieces a product without a template has materials. What has come back is a rest, unless just the
 * materials of whole pieces have: then these are made on another day.
 */
function partWithoutTemplate(pieces: number, materials: Material[]): number {
  const [shares, parts] = [materials.map(() => 1), materials.map(({ part }) => part)]
  return fittingParts([{ pieces, shares }], parts, false)?.[0] ?? 1
}

/**
 * For which part of its pieces a product has materials, if those of fewer whole pieces are there with a little waste, such as
 * the buttons of 10 shirts and cloth for 10.3 of them. A single material nearly fits any number.
 */
function partWithWaste(pieces: number, materials: Material[]): number | undefined {
  const parts = materials.map(({ part }) => part)
  const piece = toUnits(1)
  const least = Math.min(...parts) * pieces
  const whole = Math.round(least / piece) * piece
  const isExact = Math.abs(least - whole) < 0.002 * pieces
  const isWaste = parts.every((part) => part * pieces <= mostWaste * whole)
  return materials.length > 1 && whole && whole < pieces && isExact && isWaste ? whole / pieces : undefined
}

/**
 * Whether these are the materials of whole pieces of the products with a template, but for a little waste or thrift, such as
 * whole tubes and boxes of screws. Each material counts by its value.
 */
function hasWholePieces(pieces: number[], needs: Map<string, number>[], materials: Material[]): boolean {
  const values = materials.map(({ part, value }) => (value || 1) / Math.max(1, part))
  const total = values.reduce((sum, value) => sum + value, 0)
  const parts = values.map((value) => value / total)
  const products = needs.map((one, product) => ({
    pieces: pieces[product],
    shares: sharesOf(one, materials).map((share, index) => (share * parts[index]) / Math.min(1, materials[index].part)),
  }))
  // A single material nearly fits any number.
  const tolerance = materials.length > 1 ? mostWaste - 1 : undefined
  return Boolean(fittingParts(products, parts, false, tolerance))
}

/**
 * The products that a picking names, but may not be for: it has only a part of what their templates need, which makes no
 * whole pieces, and also names products without a template. The page proposes all open products of a plan, also to somebody
 * who takes the materials of a single one. `lines` note what the products need.
 */
export function doubtfulProducts(lines: ProductionLine[]): ProductionLine[] {
  const products = lines.filter(({ callDocumentId, needs }) => callDocumentId && needs)
  const needs = products.map(needsOf)
  if (needs.every(({ size }) => size)) return []
  const materials = [...new Set(needs.flatMap((one) => [...one.keys()]))].map((goods): Material => {
    const [number, needed] = [pickedOf(lines, goods), sumUnits(needs, (one) => one.get(goods) ?? 0)]
    return { goods, number, needed, part: number / needed, value: number * (knownCostOf(goods) ?? 0) }
  })
  const picked = materials.filter(({ part }) => part > 0)
  const worthOfAll = sumUnits(materials, ({ goods, needed }) => needed * (knownCostOf(goods) ?? 0))
  const isTrifle = sumUnits(picked, ({ value }) => value) <= 0.01 * worthOfAll
  // Too much of some materials and nothing of others: these are rather for a product without a template.
  const worthOfMissing = sumUnits(materials, ({ goods, needed, part }) =>
    part ? 0 : needed * (knownCostOf(goods) ?? 0),
  )
  const isForOthers = worthOfMissing > 0.1 * worthOfAll && picked.some(({ part }) => part > mostWaste)
  if (isTrifle || (!isForOthers && picked.some(({ part }) => part >= mostThrift))) return []
  if (!isForOthers && hasWholePieces(products.map(basicUnits), needs, picked)) return []
  return products.filter((_, index) => picked.some(({ goods }) => needs[index].has(goods)))
}

/** Whether a former picking has named these products of a plan together. Then the user knows that they share its materials. */
export function werePickedTogether(products: ProductionLine[]): boolean {
  const [first = [], ...others] = products.map(({ callDocumentId: id }) =>
    callsOf(lineRowWithId(id)?.bill ?? '', id, billTypes.picking).map(({ bill }) => bill),
  )
  return first.some((picking) => others.every((pickings) => pickings.includes(picking)))
}

/**
 * The products that a picking names for several plans, though it has materials for fewer pieces: each plan would get a part of
 * these.
 */
export function sharedByPlans(lines: ProductionLine[]): string[] {
  const products = lines.filter(({ callDocumentId, needs }) => callDocumentId && needs?.length)
  const planOf = ({ callDocumentId }: ProductionLine) => lineRowWithId(callDocumentId)?.bill
  return [...new Set(products.map(({ goodsId }) => goodsId))].filter((goods) => {
    const same = products.filter(({ goodsId }) => goodsId === goods)
    const materials = [...new Set(same.flatMap(({ needs }) => needs!.map(([material]) => material)))]
    const parts = materials.map(
      (material) => pickedOf(lines, material) / sumUnits(products, (one) => needsOf(one).get(material) ?? 0),
    )
    return new Set(same.map(planOf)).size > 1 && parts.some(Boolean) && parts.every((part) => part < mostThrift)
  })
}

/** Whether materials that no template names are worth about as much as those that are missing. */
const replaces = (others: number, missing: number) => others > missing / 2 && others < 2 * missing

/**
 * The materials that no template names, such as the insulation of a shed, if different products of a plan share them and
 * they are worth more than a little waste. Those that replace missing ones are for the products that need these, if it is
 * clear which these are.
 */
export function sharedMaterials(lines: ProductionLine[]): string[] {
  const products = lines.filter(({ callDocumentId, needs }) => callDocumentId && needs)
  const needs = products.map(needsOf)
  if (new Set(products.map(({ goodsId }) => goodsId)).size < 2 || needs.some(({ size }) => !size)) return []
  const costOf = (material: string, number: number) => number * (knownCostOf(material) ?? 0)
  const needed = [...new Set(needs.flatMap((one) => [...one.keys()]))].map((material) => {
    const number = sumUnits(needs, (one) => one.get(material) ?? 0)
    const picked = pickedOf(lines, material)
    // If several products need it, nobody knows which of them has the rest.
    const isOfOne =
      new Set(products.filter((_, index) => needs[index].has(material)).map(({ goodsId }) => goodsId)).size < 2
    const missing = picked && !isOfOne ? 0 : Math.max(0, number - picked)
    return { material, value: costOf(material, number), missing: costOf(material, missing) }
  })
  const others = lines.filter(({ side, goodsId }) => side === 'out' && needed.every((one) => one.material !== goodsId))
  const worth = sumUnits(others, (line) => costOf(line.goodsId, basicUnits(line)))
  const isWaste = worth <= (mostWaste - 1) * sumUnits(needed, ({ value }) => value)
  const missing = sumUnits(needed, (one) => one.missing)
  if (isWaste || replaces(worth, missing)) return []
  return others.map(({ goodsId }) => goodsId)
}

/**
 * For which part of the pieces the materials that no template names take the place of others; 0 if they are tools. They
 * replace those of which less was picked than of the rest or, if less was picked of all, than the products need.
 */
function replacedPart(others: number, missingFor: (part: number) => number, mostPicked: number, most: number): number {
  const replaced = [mostPicked, most].find((part) => replaces(others, missingFor(part)))
  return replaced ?? (mostPicked ? 0 : others / (missingFor(1) || Infinity))
}

/**
 * What pickings for the same pieces took for each of their products, by the id of the product's line in the first of them.
 * `names` tells whether they are for the pieces that they name. The page proposes all open pieces of a plan, also to somebody who takes the materials of one day.
 * `unnamed`: pieces of a plan for which it was, too.
 */
export function pickedWith(
  pickings: string[],
  names: 'right' | 'proposed',
  unnamed: ProductionLine[] = [],
): Map<string, Picked> {
  const products = [...productsOf(bills.get<ProductionBill>(pickings[0])!), ...unnamed]
  const [pieces, needs] = [products.map(basicUnits), products.map(needsOf)]
  const areNoted = !unnamed.length && products.every(({ weight }) => weight !== undefined)
  const weights = areNoted ? products.map(({ weight }) => weight!) : weightsOf(products)
  const fittingFor = (materials: Material[], isAnyRight: boolean) =>
    fittingParts(
      needs.map((one, index) => ({ pieces: pieces[index], shares: sharesOf(one, materials) })),
      materials.map(({ part }) => Math.min(1, part)),
      isAnyRight,
    )
  // Nobody knows what products without a template need. They share what the others leave or, if that is too little even
  // for these, all share everything. But the page also names products that are made on another day. So materials that fit
  // whole pieces of the others are for these, unless it is a single one, which fits any number. But if the plan was picked
  // before, that replaces a spoiled one.
  const areKnown = needs.every(({ size }) => size)
  const byNeed = materialsOf(pickings, needs, !areKnown)
  const divided = areKnown ? byNeed : byNeed.flatMap(withoutRest)
  const isForOthers = () =>
    byNeed.every(({ part }) => part >= mostThrift) ||
    ((byNeed.length > 1 || names === 'proposed') &&
      hasWholePieces(
        pieces,
        needs,
        byNeed.filter(({ part }) => part > 0),
      ))
  const shareAll = !areKnown && divided.every(({ needed }) => needed) && !isForOthers()
  const materials = shareAll ? materialsOf(pickings, [], true) : divided
  const takesOthers = needs.map(({ size }) => areKnown || shareAll || !size)
  const known = materials.filter(({ needed }) => needed)
  const others = materials.filter(({ needed }) => !needed)
  const othersValue = sumUnits(others, ({ value }) => value)

  const isWhole = (part: number) => names === 'right' && part >= mostThrift && part <= mostWaste
  const partNamed = (part: number) => (isWhole(part) ? 1 : part)
  const shares = needs.map((one) => sharesOf(one, known))
  const fittingExactly = known.some(({ part }) => part < 0.998)
    ? fittingFor(known, names === 'proposed' && products.length > known.length)
    : undefined
  const withWaste = fittingExactly || products.length > 1 ? undefined : partWithWaste(pieces[0], known)
  const fitting = withWaste ? [withWaste] : fittingExactly

  const partOf = (material: string) => known.find((one) => one.goods === material)?.part ?? 0
  const costOf = (material: string, number: number) => number * (knownCostOf(material) ?? 0)
  const missingOf = (one: Map<string, number>, part: number) =>
    sumUnits([...one], ([material, number]) => costOf(material, number * Math.max(0, part - partOf(material))))
  const missingFor = (part: number) => sumUnits(needs, (one) => missingOf(one, part))
  const mostPicked = Math.max(0, ...known.map(({ part }) => partNamed(Math.min(1, part))))
  // If there is about the same part of each material, it is for fewer pieces, and the template has forgotten the others.
  const parts = needs.flatMap((one) => [...one.keys()].filter((id) => !isService(id)).map(partOf))
  const isForFewer = parts.length > 1 && Math.min(...parts) >= mostThrift * mostPicked
  const replaced = areKnown ? replacedPart(othersValue, missingFor, mostPicked, isForFewer ? mostPicked : 1) : 0
  // Parts that are made by the same plan, such as the legs of tables, are for the other products. Bought ones are worked on.
  const takersOf = (material: string) => {
    const others = takesOthers.map((takes, index) => takes && products[index].goodsId !== material)
    const isMade = !findLastLine({ goods: material, kind: billTypes.receipt })
    return isMade && others.some(Boolean) ? others : takesOthers
  }
  // What has taken the place of missing materials is for the products that need these.
  const shared = others.map(({ goods: material, value }) => {
    const takers = takersOf(material)
    return splitByWeight(
      value,
      needs.map((one, index) => (replaced ? Math.round(missingOf(one, replaced)) : takers[index] ? weights[index] : 0)),
    )
  })
  const othersOf = products.map((_, index) => sumUnits(shared, (one) => one[index]))

  return new Map(
    products.map((product, index): [string, Picked] => {
      const amounts = new Map<string, Amount>()
      const coverage = new Map<string, Coverage>()
      known.forEach(({ goods: material, part, number, needed, value }, which) => {
        const share = shares[index][which]
        const isAll = isWhole(part) && !(fitting && part < 1)
        const need = withWaste ? withWaste * needed : isAll ? needed : number
        const saved = Math.max(0, need - number) * share
        if (share) amounts.set(material, { need: need * share, value: value * share, saved })
      })
      for (const [material, number] of needs[index]) {
        const ofReplaced = Math.max(0, replaced - partOf(material))
        const picked = amounts.has(material) ? (fitting?.[index] ?? partNamed(partOf(material))) : 0
        const enough = pieces[index] * (picked + ofReplaced)
        const value = (amounts.get(material)?.value ?? 0) + costOf(material, number * ofReplaced)
        coverage.set(material, { pieces: Math.min(pieces[index], enough), enough, value })
      }
      if (!areKnown && takesOthers[index]) {
        const enough = pieces[index] * partNamed(partWithoutTemplate(pieces[index], others))
        coverage.set('', { pieces: enough, enough, value: othersOf[index] })
      }
      const takes = ({ goods: id, needed }: Material) => (needed ? needs[index].has(id) : takesOthers[index])
      return [
        product.id,
        {
          pieces: pieces[index],
          needs: needs[index],
          materials: amounts,
          others: othersOf[index],
          coverage,
          hasReplaced: replaced > 0,
          isComplete: materials.filter(takes).every((one) => one.value || hasKnownCost(one.goods)),
        },
      ]
    }),
  )
}
