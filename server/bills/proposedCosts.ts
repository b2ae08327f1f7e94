import { round } from '@rules/exact'
import { billTypes } from '@rules/bill/numbers'
import { priceInUnit, roundUnitPrice } from '@rules/goods/units'
import { isOn, seesCosts } from '../access/books'
import type { Call } from '../core/api'
import { knownCostOf } from '../ledger/movements'
import { stockOf } from '../ledger/stock'
import { goods, type StoredGoods } from '../records/goods'
import { recipeOf, scaleOf, templates } from '../records/productionTemplates'
import { atPlainPrice, withoutDiscountAndTax, typedValue } from './computedCosts'
import { formerLines } from './goodsLines'
import { findLastLine } from './lastLine'
import { movesStock } from './moves'
import { firstProposal } from './pricePriorities'
import type { Source } from './priceSources'
import {
  decimalPlaces,
  hasCalledPrice,
  hasPrice,
  isProposedPrice,
  isSamePrice,
  sourceLine,
  takesUnitPrice,
} from './prices'
import { computeLines, keepsPrice } from './productionLines'
import type { ProductionBill, ProductionLine } from './productionLines'
import { bills } from './store'

/**
 * Tells the costs that a user has typed from those that a page has only proposed. Products, and the goods that come out
 * of a disassembly, are worth what went into them unless somebody has typed a cost.
 *
 * The phone tells it for each line (`isPriceTyped`). For a line that keeps its price, the stored mark of that price
 * counts. Other requests are judged by comparing the price with all that a page could have proposed.
 */

/** A price that a page proposes, per unit of the line. */
interface Proposal {
  price: number
  /** A user has typed it, on the bill from which the page takes it. */
  isTyped?: boolean
}

/** What the page of a kind of bill proposes. */
interface Proposals {
  /** All prices that it may have proposed for a line. */
  all(line: ProductionLine): Proposal[]
  /** The price that it proposes for new goods to a user who may see costs. */
  first(line: ProductionLine): number
  /** Whether it proposes another price for a new unit. Otherwise it converts the price. */
  eachUnit?: boolean
  /** Whether a typed 0 is the cost of a line, as for waste. Otherwise the price is missing. */
  takesZero(line: ProductionLine): boolean
}

/** Whether a line has this cost, which the page may also have rounded to cents. */
const hasCost = (line: ProductionLine, cost: number) =>
  hasPrice(line, cost) || isSamePrice(round(cost, 2), line.salePrice, line.unitScale)

/** Whether nobody has typed the price of a stored line; undefined if that is not known. */
const isUntyped = ({ unpriced, isComputed }: ProductionLine) => isComputed || unpriced

/** Whether the proposed cost was typed on the last receipt. It counts as typed again. The phone is told so, too. */
const repeatsTypedCost = (line: ProductionLine, { all }: Proposals) =>
  !line.callDocumentId && all(line).some(({ price, isTyped }) => isTyped && hasCost(line, price))

/** Whether the price of a line is only a proposal. `others` are its stored version, and the line that it copies. */
function isProposed(line: ProductionLine, { all }: Proposals, others: (ProductionLine | undefined)[] = []): boolean {
  for (const other of others) {
    const known = other?.goodsId === line.goodsId ? isUntyped(other) : undefined
    if (known !== undefined && hasCost(line, priceInUnit(other!.salePrice, other!.unitScale, line.unitScale)))
      return known
  }
  const proposal = all(line).find(({ price }) => price && hasCost(line, price))
  return proposal ? !proposal.isTyped : isProposedPrice(line)
}

/**
 * Whether a cost that was typed before the last save has been replaced by the proposed price. Who corrects a slip, and
 * types the proposal again, has not typed a cost. The phone tells this only until the first save.
 */
const isSetBack = (line: ProductionLine, proposals: Proposals, former?: ProductionLine) =>
  former?.unpriced === false && !keepsPrice(line, former) && isProposed(line, proposals)

/** Computes the lines of a bill, and marks incoming ones whose price is only a proposal. */
function withMarks(sent: ProductionBill, context: { call: Call; stored?: ProductionBill }, proposals: Proposals) {
  const bill = computeLines(sent, context)
  const [formerOf, hidden] = [formerLines(context.stored), !seesCosts(context.call.member)]
  const lines = bill.lines.map((computed, index): ProductionLine => {
    if (computed.side !== 'in') return computed
    const [former, source] = [formerOf(computed), sourceLine(sent.lines[index])]
    const other = former?.goodsId === computed.goodsId ? former : source
    const hasNewUnit = proposals.eachUnit && takesUnitPrice(sent.lines[index], other)
    const line = hidden && (!other || hasNewUnit) ? atPlainPrice(computed, proposals.first(computed)) : computed
    const { isPriceTyped } = sent.lines[index]
    const isTyped = hidden
      ? repeatsTypedCost(line, proposals)
      : isPriceTyped &&
        (line.salePrice ? !hasCalledPrice(line) && !isSetBack(line, proposals, former) : proposals.takesZero(line))
    const unpriced = isPriceTyped === undefined ? isProposed(line, proposals, [former, source]) : !isTyped
    return { ...line, unpriced, isComputed: undefined }
  })
  return { ...bill, lines }
}

const unitOf = ({ goodsId, unit_id }: ProductionLine) => {
  const record = goods.get(goodsId) as StoredGoods
  return { record, unit: record.goodsManyNorms.find(({ id }) => id === unit_id) }
}

export const costsOfProducts = 5
const lastReceipt = '最近入库价'

/** What the price priorities propose for a product. A cost that was typed on its last receipt counts as typed again. */
function proposalForProduct(line: ProductionLine): Proposal | undefined {
  const { record, unit } = unitOf(line)
  const found = firstProposal(costsOfProducts, { goods: record, places: line.hmxStorehouseId, unit })
  return found && { price: found.proposal.val, isTyped: wasTyped(line, found.source) }
}

/**
 * Whether a proposed cost is that of the last receipt of a product, in the same unit if there is one, and somebody has
 * typed it there.
 */
export function wasTyped({ goodsId, unit_id }: Pick<ProductionLine, 'goodsId' | 'unit_id'>, source: Source): boolean {
  if (source.name !== lastReceipt) return false
  const search = { goods: goodsId, kind: billTypes.finishedGoods, priced: true }
  const last = findLastLine({ ...search, unit: unit_id }) ?? findLastLine(search)
  return Boolean(last && !isUntyped(bills.line<ProductionLine>(last.bill, last.id)!))
}

/** Whether a product takes the value of materials: those that were picked for its plan, or those of its template. */
export const takesMaterials = ({ callDocumentId, goodsId }: ProductionLine) =>
  Boolean(callDocumentId || recipeOf(goodsId))

const proposalsForProducts = ({ lines }: ProductionBill): Proposals => ({
  eachUnit: true,
  // A by-product can be worth nothing. For other products, users also type 0 over a selling price to have it computed.
  takesZero: (line) => !takesMaterials(line) && lines.some(takesMaterials),
  all: (line) => [proposalForProduct(line)].flatMap((proposal) => proposal ?? []),
  // The page rounds the tracked price, unless it is too small. If nothing is left of it, the retail price stays.
  first(line) {
    const tracked = isOn('enable_price_tracking') ? (proposalForProduct(line)?.price ?? 0) : 0
    return roundUnitPrice(tracked, decimalPlaces('unit_price')) || Number(unitOf(line).unit?.retailPrice ?? 0)
  },
})

/** The goods of a disassembly have the price of the template from which they were taken, else their present cost. */
function proposalsForParts({ lines }: ProductionBill): Proposals {
  const items = [...new Set(lines.map(({ goodsId }) => goodsId))]
    .flatMap((goodsId) => templates.find({ goodsId }))
    .flatMap(({ id, ...template }) => [template, ...template.materials].map((item) => ({ ...item, templateId: id })))
  const itemsOf = (line: ProductionLine) => items.filter(({ goodsId }) => goodsId === line.goodsId)
  const costIn = ({ goodsId }: ProductionLine, storehouse = '') => stockOf(goodsId, storehouse).costPrice
  const inUnit = ({ unitScale }: ProductionLine, price: number, scale = 1) => priceInUnit(price, scale, unitScale)
  return {
    takesZero: () => true,
    all: (line) =>
      [
        ...[costIn(line, line.hmxStorehouseId), costIn(line)].map((cost) => inUnit(line, cost)),
        ...itemsOf(line).map((item) => inUnit(line, item.price, scaleOf(item))),
      ].map((price) => ({ price })),
    first(line) {
      const item = itemsOf(line).find(({ templateId }) => templateId === line.templateId)
      return item ? inUnit(line, item.price, scaleOf(item)) : inUnit(line, costIn(line, line.hmxStorehouseId))
    },
  }
}

/** Removes the discount and the tax of the customer, which a line has taken over from its plan. */
function withoutTermsOfPlan(line: ProductionLine): ProductionLine {
  const planned = line.callDocumentId ? sourceLine(line) : undefined
  const isTakenOver = planned?.discountRate === line.discountRate && planned.taxRate === line.taxRate
  return isTakenOver ? { ...line, ...withoutDiscountAndTax(line.salePrice) } : line
}

export const computeProducts: typeof computeLines = (sent, context) =>
  withMarks({ ...sent, lines: sent.lines.map(withoutTermsOfPlan) }, context, proposalsForProducts(sent))

export const computeParts: typeof computeLines = (sent, context) => withMarks(sent, context, proposalsForParts(sent))

/**
 * Whether goods that come out of a disassembly are proposed at 0 because somebody has typed 0 for them the last time, as
 * for waste.
 */
export function isWasteAgain({ goodsId, salePrice }: ProductionLine): boolean {
  if (salePrice || knownCostOf(goodsId)) return false
  const last = findLastLine({ goods: goodsId, kind: billTypes.disassembly, side: 'in' })
  return Boolean(last && !last.net && isUntyped(bills.line<ProductionLine>(last.bill, last.id)!) === false)
}

/**
 * The incoming goods of a saved disassembly for which nobody has typed a cost. Older versions did not mark them. Waste at
 * a typed price of 0 leaves its value to the other goods; if all of them have this price, it is missing. Services of a
 * template, such as painting, take no value.
 */
export function unpricedParts(bill: ProductionBill): ProductionLine[] {
  const incoming = bill.lines.filter((line) => line.side === 'in' && movesStock(line))
  const unpriced = incoming.filter((line) => line.unpriced ?? isProposed(line, proposalsForParts(bill)))
  return unpriced.length || incoming.some(typedValue) ? unpriced : incoming
}
