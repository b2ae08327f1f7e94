import type { BillLine } from '@rules/bill/types'
import { priceInUnit } from '@rules/goods/units'
import { fromUnits } from '../ledger/units'
import { amountAt, isProposedPrice } from './prices'
import type { ProductionLine } from './productionLines'

/** Lines of products and parts for which nobody has typed a cost, so that the server computes it. */

export const withoutDiscountAndTax = <Price>(price: Price) => ({
  discountRate: 100,
  taxRate: 0,
  discountUnitPrice: price,
  taxUnitPrice: price,
})

/** Sets the price of a line, without discount and tax. */
export const atPlainPrice = (line: ProductionLine, salePrice: number): ProductionLine => ({
  ...line,
  ...withoutDiscountAndTax(salePrice),
  salePrice,
  allPrice: amountAt(salePrice, line),
})

/** Whether a saved line has no typed cost. Old lines, which lack the field `unpriced`, are judged by their price. */
export const isUnpriced = (line: ProductionLine) => line.unpriced ?? isProposedPrice(line)

/** A line with a value that the server has computed, in ledger units. */
export const atComputedValue = (line: ProductionLine, value: number): ProductionLine => ({
  ...atPlainPrice(line, priceInUnit(fromUnits(value), line.number, 1)),
  unpriced: true,
  isComputed: undefined,
})

/** The value of an incoming line: its amount after discount, without tax. */
export const typedValue = (line: BillLine) => (line.isGive ? 0 : amountAt(line.discountUnitPrice, line))
