import type { Bill, BillLine, Side, WithGoods } from '@rules/bill/types'
import { accMul } from '@rules/exact'
import { priceInUnit } from '@rules/goods/units'
import { entersCosts } from '../access/books'
import type { Call } from '../core/api'
import { field } from '../core/input'
import { fromUnits } from '../ledger/units'
import type { RequestRecord } from './head'
import { hasPrice, isProposedPrice, pricedLines, pricedLineConverter, readPricedLine } from './prices'
import { amountAt, atBookedValue, costMask } from './stockBills'
import type { StoredBill } from './store'

/** Lines of disassemblies, pickings, material returns and finished goods receipts. Their prices are costs. */

export type ProductionLine = BillLine & {
  basicNumber2?: string
  /** The user has typed no cost, so the server computes one at the audit. */
  unpriced?: boolean
  /** Older versions have marked a cost so that the server had computed at an audit. */
  isComputed?: boolean
  /** On an audited picking, by which weight the product shares the materials with the others. */
  weight?: number
  /** On an audited picking, how many pieces of each material the product needs. */
  needs?: [goods: string, pieces: number][]
  /** On an audited receipt of finished goods, what the product has taken of the picked materials. */
  taken?: Taken
  /** There, what a basic unit costs beyond its known materials, because others never came in and have no cost. */
  costOfUnknown?: number
}

/**
 * What a product has taken of each material, and what it owes for pieces for which nothing was picked: by material, and
 * with '' for the part of their cost that belongs to no known material.
 */
export interface Taken {
  materials: [goods: string, need: number, value: number][]
  owedPieces: number
  owed: [goods: string, need: number, value: number][]
}

export interface ProductionBill extends Bill, WithGoods<ProductionLine> {
  department?: string
}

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

export const readProductionLine = (sent: RequestRecord, side: Side): ProductionLine => ({
  ...readPricedLine(sent, side),
  isGive: false,
  basicNumber2: field.optional(field.text('辅助单位数量'))(sent.basicNumber2),
  templateId: field.optional(field.text('生产模板'))(sent.templateId),
})

/** Reads a line without discount and tax: its amount is price × quantity. */
export function readPlainLine(sent: RequestRecord, side: Side): ProductionLine {
  const goodsPrice = sent.salePrice ?? sent.goodsPrice ?? sent.price
  return readProductionLine({ ...sent, goodsPrice, ...withoutDiscountAndTax(goodsPrice) }, side)
}

export const computeLines = (
  bill: ProductionBill,
  { call, stored }: { call: Call; stored?: ProductionBill },
): ProductionBill => ({
  ...bill,
  lines: pricedLines(bill.lines, stored, !entersCosts(call.member)),
})

/** Whether the price of a line that is being saved has not changed since the last save, except for another unit. */
export const keepsPrice = (line: ProductionLine, former?: ProductionLine): former is ProductionLine =>
  former?.goodsId === line.goodsId &&
  (former.unitScale === line.unitScale
    ? former.salePrice === line.salePrice
    : hasPrice(line, priceInUnit(former.salePrice, former.unitScale, line.unitScale)))

/**
 * Whether the price of a line that is being saved was only proposed by the page, so that it must not be booked as a
 * cost. If the price has not changed, the answer stays the same. `isTyped` is what the phone tells.
 */
export const hasNoTypedCost = (line: ProductionLine, former?: ProductionLine, isTyped = false): boolean =>
  !isTyped && ((keepsPrice(line, former) ? former.unpriced : undefined) ?? isProposedPrice(line))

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

/** The lines of a bill. If it is audited, their prices and amounts are the booked costs. */
export const bookedLines = (bill: StoredBill<ProductionBill>): ProductionLine[] =>
  atBookedValue(bill).map((line) => ({ ...line, discountUnitPrice: line.salePrice, taxUnitPrice: line.salePrice }))

export function productionLineConverter(bill: string, call: Call) {
  const lineToReply = pricedLineConverter(bill, call, costMask(call))
  return (line: ProductionLine) => ({
    ...lineToReply(line),
    zsNumber: accMul(line.number, line.unitScale),
    scale: line.unitScale,
    // Worked out from costs, which not every user may see.
    weight: undefined,
    needs: undefined,
    taken: undefined,
    hmxAccountBookId: call.book.id,
    price: costMask(call)(line.salePrice),
  })
}
