import type { Bill, BillLine, Side, WithGoods } from '@rules/bill/types'
import { accMul } from '@rules/exact'
import { priceInUnit } from '@rules/goods/units'
import { seesCosts } from '../access/books'
import type { Call } from '../core/api'
import { field } from '../core/input'
import type { RequestRecord } from './head'
import { withoutDiscountAndTax } from './computedCosts'
import { hasPrice, isProposedPrice, pricedLines, pricedLineConverter, readPricedLine } from './prices'
import { atBookedValue, costMask } from './stockBills'
import type { StoredBill } from './store'

/** Lines of disassemblies, pickings, material returns and finished goods receipts. Their prices are costs. */

export type ProductionLine = BillLine & {
  basicNumber2?: string
  /** The user has typed no cost, so the server computes one at the audit. */
  unpriced?: boolean
  /** Older versions have marked a cost so that the server had computed at an audit. */
  isComputed?: boolean
  /** What a basic unit of the product usually costs, as the last audit has noted it. */
  usualCost?: number
}

export interface ProductionBill extends Bill, WithGoods<ProductionLine> {
  department?: string
}

const needFields = { productKey: field.text('成品'), pieces: field.figure('成品用量') }

export const readProductionLine = (sent: RequestRecord, side: Side): ProductionLine => ({
  ...readPricedLine(sent, side),
  isGive: false,
  basicNumber2: field.optional(field.text('辅助单位数量'))(sent.basicNumber2),
  templateId: field.optional(field.text('生产模板'))(sent.templateId),
  productKey: field.optional(field.text('成品'))(sent.productKey),
  neededFor: field.optional(field.list('成品用量', field.record('成品用量', needFields)))(sent.neededFor),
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
  lines: pricedLines(bill.lines, stored, !seesCosts(call.member)),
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

/** The lines of a bill. If it is audited, their prices and amounts are the booked costs. */
export const bookedLines = (bill: StoredBill<ProductionBill>): ProductionLine[] =>
  atBookedValue(bill).map((line) => ({ ...line, discountUnitPrice: line.salePrice, taxUnitPrice: line.salePrice }))

const notedCosts = ['usualCost', 'costOfUnknown', 'weight', 'needs', 'taken', 'isResold']

export function productionLineConverter(bill: string, call: Call) {
  const lineToReply = pricedLineConverter(bill, call, costMask(call))
  return (line: ProductionLine) => ({
    ...lineToReply(line),
    zsNumber: accMul(line.number, line.unitScale),
    scale: line.unitScale,
    // Costs, which not every user may see. Older versions have noted others here.
    ...Object.fromEntries(notedCosts.map((name) => [name, undefined])),
    hmxAccountBookId: call.book.id,
    price: costMask(call)(line.salePrice),
  })
}
