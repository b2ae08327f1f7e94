import { nature } from '@rules/goods/choices'
import { movesStock } from '../lines/moves'
import type { Link } from '../../ledger/links'
import { batchOfDisassembly, batchOfPlan, batchOfProduct, type Made } from '../../ledger/made'
import { knownCostOf, type Move } from '../../ledger/movements'
import { roundToCents, toUnits, basicUnits } from '../../ledger/units'
import { costOfMaterials } from '../../records/productionTemplates'
import { isUnpriced, typedValue } from '../lines/typedCosts'
import type { ProductionBill, ProductionLine } from './productionLines'

/** What products usually cost, and by which shares they divide what went into them. */

/** What the materials of its template cost, else its own last cost; undefined if neither is known. */
function usualValueOf(line: ProductionLine): number | undefined {
  const { goodsId, goodsNatureId, templateId } = line
  const cost = goodsNatureId === nature.goods ? (costOfMaterials(goodsId, templateId) ?? knownCostOf(goodsId)) : 0
  return cost === undefined ? undefined : roundToCents(cost * basicUnits(line))
}
const priceOf = ({ allPrice }: ProductionLine) => toUnits(allPrice)

/**
 * Notes at the audit what goods that come in without a typed cost usually cost. A later template or cost changes it only if
 * the bill is saved again.
 */
export function withUsualCosts({ lines }: ProductionBill): ProductionLine[] {
  const isUntyped = (line: ProductionLine) => line.side === 'in' && movesStock(line) && isUnpriced(line)
  const usualOf = (line: ProductionLine) => (line.usual === undefined ? (usualValueOf(line) ?? null) : line.usual)
  return lines.map((line) => (isUntyped(line) ? { ...line, usual: usualOf(line) } : line))
}

/** Notes the shares of the products on a picking: by usual cost if all have one, else by price, else by pieces. */
export function withShares(lines: ProductionLine[], isProduct: (line: ProductionLine) => boolean): ProductionLine[] {
  const products = lines.filter(isProduct)
  const known = [products.map(usualValueOf), products.map(priceOf)].find((shares) => shares.every(Boolean))
  const shares = known ?? products.map(basicUnits)
  return lines.map((line) =>
    isProduct(line) ? { ...line, share: line.share ?? shares[products.indexOf(line)] } : line,
  )
}

/** The value of an incoming line. One without a typed cost has its usual cost until the value is worked out. */
export const valueOfProduct = (line: ProductionLine): Partial<Move> =>
  isUnpriced(line) ? { value: line.usual ?? 0, isMade: true } : { value: toUnits(typedValue(line)) }

const madeOn = (line: ProductionLine) => ({
  line: line.id,
  number: basicUnits(line),
  share: line.share ?? 0,
  usual: line.usual ?? 0,
})

/** The products of a bill for the ledger. Without a link to a plan, each product is a batch of its own. */
export function productsFor(lines: ProductionLine[], links: Link[]): Made[] {
  const linkOf = new Map(links.map((link) => [link.line, link]))
  return lines.map((line) => {
    const { sourceBill, sourceLine = '' } = linkOf.get(line.id) ?? {}
    const batch = sourceBill ? batchOfPlan(sourceBill) : batchOfProduct(line.goodsId)
    return { ...madeOn(line), batch, planLine: sourceLine }
  })
}

/**
 * The same for the goods that come out of a disassembly, which is a batch by itself. They share it by usual cost, and goods
 * that never had one by their price. If there is none, all share it by pieces.
 */
export function partsFor(bill: string, lines: ProductionLine[]): Made[] {
  const isUnknown = (line: ProductionLine) => line.usual === null && !priceOf(line)
  const shareOf = lines.some(isUnknown) ? basicUnits : (line: ProductionLine) => line.usual ?? priceOf(line)
  return lines.map((line) => ({
    ...madeOn(line),
    share: shareOf(line),
    batch: batchOfDisassembly(bill),
    planLine: '',
  }))
}

/** The lines of products whose usual cost was not known, and for which nobody has entered one since. */
export const productsWithoutCost = ({ lines }: ProductionBill): string[] =>
  lines.filter((line) => line.usual === null && !knownCostOf(line.goodsId)).map(({ id }) => id)
