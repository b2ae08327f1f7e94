import { accAddMoreParam, accMul, round } from '../exact'
import { hasColorSize } from '../goods/record'
import type { GoodsUnit } from '../goods/types'
import { priceInUnit } from '../goods/units'
import type { BillLine } from './types'

/** How goods are counted and priced in another unit, and how a part of a line becomes a line of another bill. */

export const inUnit = ({ id, unit, scale, specs = '', barCode = '' }: GoodsUnit) => ({
  unit_id: id,
  unit,
  unitScale: Number(scale) || 1,
  norms: specs,
  goodsCode: barCode,
})

/** What changes in the prices of a line that is counted in another unit. */
export type PricesFor = (line: BillLine, unit: GoodsUnit) => Partial<BillLine>

/** What was typed or agreed on for one unit holds for the same goods in any other, with its discount and its tax. */
export function pricesInUnit(line: BillLine, { scale }: Pick<GoodsUnit, 'scale'>) {
  const scaled = (price: number) => priceInUnit(price, line.unitScale, Number(scale) || 1)
  return {
    salePrice: scaled(line.salePrice),
    discountUnitPrice: scaled(line.discountUnitPrice),
    taxUnitPrice: scaled(line.taxUnitPrice),
  }
}

export const basicUnitOf = ({ goodsManyNorms }: Pick<BillLine, 'goodsManyNorms'>): GoodsUnit | undefined =>
  goodsManyNorms.find(({ scale }) => Number(scale) === 1)

/** Two decimals can say it; nobody can type more. */
export const isEven = (quantity: number) => round(quantity, 6) === round(quantity, 2)

/**
 * What changes in a line that is counted to so many basic units: in its own unit where two decimals can say it, else in
 * the basic one. Five pieces are no 0.42 of a box of 12, which would take 5.04 of them.
 */
export function countedAs(line: BillLine, pieces: number, pricesFor: PricesFor = pricesInUnit): Partial<BillLine> {
  const number = round(pieces / line.unitScale, 6)
  const basic = isEven(number) ? undefined : basicUnitOf(line)
  return basic ? { ...inUnit(basic), ...pricesFor(line, basic), number: pieces } : { number }
}

const decimals = (figure: number) => String(figure).split('.')[1]?.length ?? 0

/**
 * The basic units in a quantity. An endless fraction travels with some decimals only: 1.583333 boxes of 12 mean 19
 * pieces, the roundest quantity that reads so.
 */
export function piecesIn(number: number, unitScale: number): number {
  const pieces = accMul(number, unitScale)
  const unread = decimals(number) > 2 ? unitScale / 2 / 10 ** decimals(number) : 0
  const places = [0, 1, 2, 3, 4, 5].find((few) => Math.abs(round(pieces, few) - pieces) <= unread) ?? 6
  return round(pieces, places)
}

/**
 * What changes in a line of which only so much is taken over, in its unit. Of a part, those colours and sizes come that
 * are known to be open; where nobody tells, none, and the user enters them.
 */
export function openPart(line: BillLine, open: number): Partial<BillLine> {
  const counted = countedAs(line, piecesIn(open, line.unitScale))
  if (!hasColorSize(line) || open === line.number) return counted
  const cells = line.attributeOrderInfoRequest
    .filter(({ openNumber }) => openNumber)
    .map(({ openNumber, ...cell }) => ({ ...cell, number: openNumber }))
  const areKnown = accAddMoreParam(cells.map(({ number }) => number)) === open
  return areKnown ? { ...counted, attributeOrderInfoRequest: cells } : { number: 0, attributeOrderInfoRequest: [] }
}
