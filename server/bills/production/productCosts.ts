import { nature } from '@rules/goods/choices'
import type { Link } from '../../ledger/links'
import { batchOfPlan, type Made } from '../../ledger/made'
import { knownCostOf, type Move } from '../../ledger/movements'
import { bookedMoves } from '../../ledger/postings'
import { roundToCents, toUnits, basicUnits } from '../../ledger/units'
import { costOfMaterials } from '../../records/productionTemplates'
import { isUnpriced, typedValue } from '../lines/typedCosts'
import { formerLines } from '../lines/goodsLines'
import type { ProductionBill, ProductionLine } from './productionLines'
import type { StoredBill } from '../bill/store'

/** What products usually cost. By this they share what went into them, and it is their cost where nothing was picked. */

/** Per basic unit: what the materials of its template cost, else its own known cost; undefined if neither is known. */
const usualCostOf = ({ goodsId, goodsNatureId, templateId }: ProductionLine): number | undefined =>
  goodsNatureId === nature.goods ? (costOfMaterials(goodsId, templateId) ?? knownCostOf(goodsId)) : 0

/** Notes the usual costs at the audit, so that a later template or price changes nothing. */
export const withUsualCosts = (lines: ProductionLine[], isProduct: (line: ProductionLine) => boolean) =>
  lines.map((line) => (isProduct(line) ? { ...line, usualCost: line.usualCost ?? usualCostOf(line) } : line))

const enteredIn = ({ goodsId, templateId = '', number, unitScale }: ProductionLine) =>
  [goodsId, templateId, number, unitScale].join()

/** A line that is saved again keeps the noted cost, unless another product, template or quantity was entered. */
export function keepUsualCosts(lines: ProductionLine[], stored?: { lines: ProductionLine[] }): ProductionLine[] {
  const formerOf = formerLines(stored)
  return lines.map((line) => {
    const former = formerOf(line)
    return former && enteredIn(former) === enteredIn(line) ? { ...line, usualCost: former.usualCost } : line
  })
}

const usualValue = (line: ProductionLine) => roundToCents((line.usualCost ?? 0) * basicUnits(line))
const hasUsualCost = ({ usualCost }: ProductionLine) => usualCost !== undefined

const usualValueNow = (line: ProductionLine) => roundToCents((usualCostOf(line) ?? 0) * basicUnits(line))
const priceOf = ({ allPrice }: ProductionLine) => toUnits(allPrice)

/** Products share the materials of a picking by usual cost if all have one, else by price, else by pieces. */
export const sharesOfProducts = (lines: ProductionLine[]): number[] =>
  [lines.map(usualValueNow), lines.map(priceOf)].find((shares) => shares.every(Boolean)) ?? lines.map(basicUnits)

/** Goods that never had a cost share a disassembly by their prices. Without any, all share it by pieces. */
export function sharesOfParts(lines: ProductionLine[]): number[] {
  const isKnown = (line: ProductionLine) => usualCostOf(line) !== undefined
  if (!lines.every((line) => isKnown(line) || line.allPrice)) return lines.map(basicUnits)
  return lines.map((line) => (isKnown(line) ? usualValueNow(line) : priceOf(line)))
}

type Condition = (line: ProductionLine) => boolean

/** Notes at the first audit by which shares these lines divide a value. They stay as long as the lines do. */
export function withShares(lines: ProductionLine[], isSharing: Condition, sharesOf: typeof sharesOfParts) {
  const sharing = lines.filter(isSharing)
  if (sharing.every(({ share }) => share !== undefined)) return lines
  const shares = sharesOf(sharing)
  return lines.map((line) => (isSharing(line) ? { ...line, share: shares[sharing.indexOf(line)] } : line))
}

/** The lines of a bill that is saved again keep their shares, unless other goods or quantities divide the value now. */
export function keepShares(lines: ProductionLine[], isSharing: Condition, stored?: { lines: ProductionLine[] }) {
  const [former, sharing] = [stored?.lines ?? [], lines].map((all) => all.filter(isSharing))
  if (former.map(enteredIn).join(';') !== sharing.map(enteredIn).join(';')) return lines
  return lines.map((line) => (isSharing(line) ? { ...line, share: former[sharing.indexOf(line)].share } : line))
}

/** The value of an incoming line. One without a typed cost has its usual one until the value is worked out. */
export const valueOfProduct = (line: ProductionLine): Partial<Move> =>
  isUnpriced(line) ? { value: usualValue(line), isMade: true } : { value: toUnits(typedValue(line)) }

const inBatch = (line: ProductionLine) => ({
  line: line.id,
  number: basicUnits(line),
  weight: line.share ?? usualValue(line),
})

/** The products of a bill for the ledger. Without a link to a plan, each product is a batch of its own. */
export function productsFor(lines: ProductionLine[], links: Link[]): Made[] {
  const linkOf = new Map(links.map((link) => [link.line, link]))
  return lines.map((line) => {
    const { sourceBill, sourceLine = '' } = linkOf.get(line.id) ?? {}
    const batch = sourceBill ? batchOfPlan(sourceBill) : `goods/${line.goodsId}`
    return { ...inBatch(line), batch, planLine: sourceLine }
  })
}

/** The same for the goods that come out of a disassembly, which is a batch by itself. */
export const partsFor = (bill: string, lines: ProductionLine[]): Made[] =>
  lines.map((line) => ({ ...inBatch(line), batch: `bill/${bill}`, planLine: '' }))

/** The ids of products that came in without any cost: nothing was picked for them, and their usual cost is not known. */
export function productsWithoutCost({ id, lines }: StoredBill<ProductionBill>): string[] {
  const worthless = new Set(bookedMoves(id).flatMap(({ line, value }) => (value ? [] : line)))
  const isUnknown = (line: ProductionLine) => worthless.has(line.id) && isUnpriced(line) && !hasUsualCost(line)
  return lines.filter(isUnknown).map(({ goodsId }) => goodsId)
}
