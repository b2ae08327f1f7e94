import { nature } from '@rules/goods/choices'
import type { Link } from '../../ledger/links'
import { batchOfDisassembly, batchOfPlan, batchOfProduct, type Made } from '../../ledger/made'
import { knownCostOf, type Move } from '../../ledger/movements'
import { bookedMoves } from '../../ledger/postings'
import { roundToCents, toUnits, basicUnits } from '../../ledger/units'
import { costOfMaterials } from '../../records/productionTemplates'
import { isUnpriced, typedValue } from '../lines/typedCosts'
import type { ProductionBill, ProductionLine } from './productionLines'
import type { StoredBill } from '../bill/store'

/** By which shares products divide what went into them. Mostly this is what they usually cost. */

/** What the materials of its template cost, else its own last cost; undefined if neither is known. */
function usualValueOf(line: ProductionLine): number | undefined {
  const { goodsId, goodsNatureId, templateId } = line
  const cost = goodsNatureId === nature.goods ? (costOfMaterials(goodsId, templateId) ?? knownCostOf(goodsId)) : 0
  return cost === undefined ? undefined : roundToCents(cost * basicUnits(line))
}
const priceOf = ({ allPrice }: ProductionLine) => toUnits(allPrice)

type Shares = (number | undefined)[]

/** What came in has its usual cost until its materials are known. */
export const sharesOfReceived = (lines: ProductionLine[]): Shares => lines.map(usualValueOf)

/** Products share the materials of a picking by usual cost if all have one, else by price, else by pieces. */
export const sharesOfPicked = (lines: ProductionLine[]): Shares =>
  [lines.map(usualValueOf), lines.map(priceOf)].find((shares) => shares.every(Boolean)) ?? lines.map(basicUnits)

/** Goods that never had a cost share a disassembly by their prices. Without any, all share it by pieces. */
export function sharesOfParts(lines: ProductionLine[]): Shares {
  const shares = lines.map((line) => usualValueOf(line) ?? (priceOf(line) || undefined))
  return shares.includes(undefined) ? lines.map(basicUnits) : shares
}

/** Notes the shares at the audit. A later template or price changes them only if the bill is saved again. */
export function withShares(
  lines: ProductionLine[],
  isSharing: (line: ProductionLine) => boolean,
  sharesOf: (lines: ProductionLine[]) => Shares,
): ProductionLine[] {
  const sharing = lines.filter(isSharing)
  const shares = sharesOf(sharing)
  return lines.map((line) => (isSharing(line) ? { ...line, share: line.share ?? shares[sharing.indexOf(line)] } : line))
}

/** The value of an incoming line. One without a typed cost has its share until the value is worked out. */
export const valueOfProduct = (line: ProductionLine): Partial<Move> =>
  isUnpriced(line) ? { value: line.share ?? 0, isMade: true } : { value: toUnits(typedValue(line)) }

const madeOn = (line: ProductionLine) => ({ line: line.id, number: basicUnits(line), share: line.share ?? 0 })

/** The products of a bill for the ledger. Without a link to a plan, each product is a batch of its own. */
export function productsFor(lines: ProductionLine[], links: Link[]): Made[] {
  const linkOf = new Map(links.map((link) => [link.line, link]))
  return lines.map((line) => {
    const { sourceBill, sourceLine = '' } = linkOf.get(line.id) ?? {}
    const batch = sourceBill ? batchOfPlan(sourceBill) : batchOfProduct(line.goodsId)
    return { ...madeOn(line), batch, planLine: sourceLine }
  })
}

/** The same for the goods that come out of a disassembly, which is a batch by itself. */
export const partsFor = (bill: string, lines: ProductionLine[]): Made[] =>
  lines.map((line) => ({ ...madeOn(line), batch: batchOfDisassembly(bill), planLine: '' }))

/** The ids of products that came in without any cost: nothing was picked for them, and their usual cost is not known. */
export function productsWithoutCost({ id, lines }: StoredBill<ProductionBill>): string[] {
  const worthless = new Set(bookedMoves(id).flatMap(({ line, value }) => (value ? [] : line)))
  const isUnknown = (line: ProductionLine) => worthless.has(line.id) && isUnpriced(line) && line.share === undefined
  return lines.filter(isUnknown).map(({ goodsId }) => goodsId)
}
