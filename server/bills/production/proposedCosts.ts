import { billTypes } from '@rules/bill/numbers'
import { priceInUnit, priceOfUnit, roundUnitPrice } from '@rules/goods/units'
import { isOn } from '../../access/books'
import type { Call } from '../../core/api'
import { goods, type StoredGoods } from '../../records/goods'
import { scaleOf, templates } from '../../records/productionTemplates'
import { linesWithCosts } from '../lines/typedCosts'
import { costsOfProducts, firstProposal } from '../prices/pricePriorities'
import { costOfLine, decimalPlaces, type Propose } from '../lines/pricedLines'
import { withoutDiscountAndTax, type ProductionBill, type ProductionLine } from './productionLines'

/** The costs that pages propose for goods that are made here. */

/** A product has the cost of the price priorities, else its retail price. */
const costOfProduct: Propose = ({ goodsId, unit_id, hmxStorehouseId: places }) => {
  const record = goods.get(goodsId) as StoredGoods
  const unit = record.goodsManyNorms.find(({ id }) => id === unit_id)!
  const found = isOn('enable_price_tracking')
    ? firstProposal(costsOfProducts, { goods: record, places, unit })
    : undefined
  const price = roundUnitPrice(found?.val ?? 0, decimalPlaces('unit_price'))
  return price || priceOfUnit(record.goodsManyNorms, unit)
}

/** What comes out of a disassembly has the price of the template from which it was taken, else its present cost. */
const costOfPart: Propose = (line) => {
  const template = templates.get(line.templateId ?? '')
  const item = template && [template, ...template.materials].find(({ goodsId }) => goodsId === line.goodsId)
  return item ? priceInUnit(item.price, scaleOf(item), line.unitScale) : costOfLine(line)
}

/** A customer's discount and tax, which a line has taken over from its plan, are no part of a cost. */
const withoutTerms = (line: ProductionLine): ProductionLine =>
  line.callDocumentId ? { ...line, ...withoutDiscountAndTax(line.salePrice) } : line

/** Completes the lines of a disassembly or of a finished goods receipt. */
export const computeCostLines = (
  bill: ProductionBill & { kind: number },
  context: { call: Call; stored?: ProductionBill },
): ProductionBill => {
  const propose = bill.kind === billTypes.finishedGoods ? costOfProduct : costOfPart
  return { ...bill, lines: linesWithCosts(bill.lines.map(withoutTerms), context, propose) }
}
