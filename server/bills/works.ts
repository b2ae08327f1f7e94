import type { Bill, BillLine, Side, WithGoods } from '@rules/bill/types'
import { accMul } from '@rules/exact'
import { seesCosts } from '../access/books'
import type { Call } from '../core/api'
import { field } from '../core/input'
import type { Sent } from './head'
import { isProposed, pricedLines, pricedLineWriter, readPricedLine } from './prices'
import { amountAt, atBookedValue, costMask } from './stockBills'
import type { Kept } from './store'

/** What the bills have in common on which goods are made of other goods. Their prices are costs. */

export type WorkLine = BillLine & {
  basicNumber2?: string
  /** Nobody has given it a price: it is worth what went into it, or what it cost when it left. */
  unpriced?: boolean
}

export interface Work extends Bill, WithGoods<WorkLine> {
  department?: string
}

const withoutTerms = <Price>(price: Price) => ({
  discountRate: 100,
  taxRate: 0,
  discountUnitPrice: price,
  taxUnitPrice: price,
})

export const atPlainPrice = (line: WorkLine, salePrice: number): WorkLine => ({
  ...line,
  ...withoutTerms(salePrice),
  salePrice,
  allPrice: amountAt(salePrice, line),
})

export const readWorkLine = (sent: Sent, side: Side): WorkLine => ({
  ...readPricedLine(sent, side),
  isGive: false,
  basicNumber2: field.optional(field.text('辅助单位数量'))(sent.basicNumber2),
})

/** A line whose amount is its price times its quantity, whatever it says of discount and tax. */
export function readPlainLine(sent: Sent, side: Side): WorkLine {
  const goodsPrice = sent.salePrice ?? sent.goodsPrice ?? sent.price
  return readWorkLine({ ...sent, goodsPrice, ...withoutTerms(goodsPrice) }, side)
}

export const workOutLines = (bill: Work, { call, stored }: { call: Call; stored?: Work }): Work => ({
  ...bill,
  lines: pricedLines(bill.lines, stored, !seesCosts(call.member)),
})

/** A selling price that a page has only proposed is no cost. Whether somebody has typed one is known when it is saved. */
export function withoutTypedCost(line: WorkLine, former?: WorkLine): boolean {
  const isSame = former?.goodsId === line.goodsId && former.salePrice === line.salePrice
  return (isSame ? former.unpriced : undefined) ?? isProposed(line)
}

/** Bills from before this was noted are asked at their audit. */
export const isUnpriced = (line: WorkLine) => line.unpriced ?? isProposed(line)

/** What comes in is worth its price after the discount and without the tax. */
export const typedValue = (line: BillLine) => (line.isGive ? 0 : amountAt(line.discountUnitPrice, line))

export const bookedLines = (bill: Kept<Work>): WorkLine[] =>
  atBookedValue(bill).map((line) => ({ ...line, discountUnitPrice: line.salePrice, taxUnitPrice: line.salePrice }))

export function workLineWriter(bill: string, call: Call) {
  const shownLine = pricedLineWriter(bill, call, costMask(call))
  return (line: WorkLine) => ({
    ...shownLine(line),
    ...{ zsNumber: accMul(line.number, line.unitScale), scale: line.unitScale, hmxAccountBookId: call.book.id },
    price: costMask(call)(line.salePrice),
  })
}
