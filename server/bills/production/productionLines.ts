import type { Bill, Side, WithGoods } from '@rules/bill/types'
import { accMul } from '@rules/exact'
import { priceOfUnit } from '@rules/goods/units'
import { seesCosts } from '../../access/books'
import type { Call } from '../../core/api'
import { field } from '../../core/input'
import { goods, type StoredGoods } from '../../records/goods'
import { withListedSerials } from '../lines/goodsLines'
import type { RequestRecord } from '../bill/head'
import { typedMark } from '../lines/typedCosts'
import {
  costOfLine,
  pricedLines,
  pricedLineConverter,
  readPricedLine,
  type PricedLine,
  type Propose,
} from '../lines/pricedLines'
import { atBookedValue } from '../lines/bookedValues'
import { costMask } from '../stock/stockBills'
import type { StoredBill } from '../bill/store'

/** Lines of disassemblies, pickings, material returns and finished goods receipts. Their prices are costs. */

export type ProductionLine = PricedLine & {
  basicNumber2?: string
  /** By which share a product takes the materials of its picking, as the last audit has noted it. */
  share?: number
  /** What goods that come in usually cost, as the last audit has noted it; null if that was not known. */
  usual?: number | null
}

export interface ProductionBill extends Bill, WithGoods<ProductionLine> {
  department?: string
}

const needFields = { productKey: field.text('成品'), pieces: field.figure('成品用量') }

export const withoutDiscountAndTax = <Price>(price: Price) => ({
  discountRate: 100,
  taxRate: 0,
  discountUnitPrice: price,
  taxUnitPrice: price,
})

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
  return readProductionLine({ ...withListedSerials(sent), goodsPrice, ...withoutDiscountAndTax(goodsPrice) }, side)
}

/** Materials have their cost, and the products for which they are picked their retail price. */
const proposedPrice: Propose = (line) => {
  if (line.side !== 'none') return costOfLine(line)
  const { goodsManyNorms } = goods.get(line.goodsId) as StoredGoods
  return priceOfUnit(
    goodsManyNorms,
    goodsManyNorms.find(({ id }) => id === line.unit_id)!,
  )
}

export const computeLines = (
  bill: ProductionBill,
  { call, stored }: { call: Call; stored?: ProductionBill },
): ProductionBill => ({
  ...bill,
  lines: pricedLines(bill.lines, stored, !seesCosts(call.member), proposedPrice),
})

/** The lines of a bill. If it is audited, their prices and amounts are the booked costs. */
export const bookedLines = (bill: StoredBill<ProductionBill>): ProductionLine[] =>
  atBookedValue(bill).map((line) => ({ ...line, discountUnitPrice: line.salePrice, taxUnitPrice: line.salePrice }))

const notedCosts = ['usual', 'usualCost', 'share', 'costOfUnknown', 'weight', 'needs', 'taken', 'isResold']

export function productionLineConverter(bill: string, call: Call) {
  const lineToReply = pricedLineConverter(bill, call, costMask(call))
  return (line: ProductionLine) => ({
    ...lineToReply(line),
    zsNumber: accMul(line.number, line.unitScale),
    scale: line.unitScale,
    // Costs, which not every user may see. Older versions have noted others here.
    ...Object.fromEntries(notedCosts.map((name) => [name, undefined])),
    ...typedMark(line),
    hmxAccountBookId: call.book.id,
    price: costMask(call)(line.salePrice),
  })
}
