import { accAddMoreParam, accMul, round } from '../exact'
import { hasColorSize } from '../goods/record'
import type { GoodsUnit } from '../goods/types'
import { priceInUnit } from '../goods/units'
import type { BillLine } from './types'

/** Converting bill lines to another unit, and taking over a part of a line into another bill. */

export const inUnit = ({ id, unit, scale, specs = '', barCode = '' }: GoodsUnit) => ({
  unit_id: id,
  unit,
  unitScale: Number(scale) || 1,
  norms: specs,
  goodsCode: barCode,
})

/** Computes the price fields of a line for another unit. */
export type PricesFor = (line: BillLine, unit: GoodsUnit) => Partial<BillLine>

/** Converts the prices of a line to another unit. Discount and tax rates stay the same. */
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

/** Whether two decimals are enough for a quantity; users cannot type more. */
export const isEven = (quantity: number) => round(quantity, 6) === round(quantity, 2)

/**
 * The changed fields of a line whose quantity is set in basic units. The line keeps its unit if two decimals are
 * enough, and else changes to the basic unit: 5 pieces as 0.42 boxes of 12 would be 5.04 pieces.
 */
export function countedAs(line: BillLine, pieces: number, pricesFor: PricesFor = pricesInUnit): Partial<BillLine> {
  const number = round(pieces / line.unitScale, 6)
  const basic = isEven(number) ? undefined : basicUnitOf(line)
  return basic ? { ...inUnit(basic), ...pricesFor(line, basic), number: pieces } : { number }
}

const decimals = (figure: number) => String(figure).split('.')[1]?.length ?? 0

/**
 * Converts a quantity to basic units and undoes the rounding of repeating decimals: 1.583333 boxes of 12 are 19
 * pieces, the number with the fewest decimals that would have been rounded to 1.583333.
 */
export function piecesIn(number: number, unitScale: number): number {
  const pieces = accMul(number, unitScale)
  const unread = decimals(number) > 2 ? unitScale / 2 / 10 ** decimals(number) : 0
  const places = [0, 1, 2, 3, 4, 5].find((few) => Math.abs(round(pieces, few) - pieces) <= unread) ?? 6
  return round(pieces, places)
}

/**
 * The changed fields of a line when another bill takes over its open quantity, given in the unit of the line.
 * For a part of a line with colours and sizes, their open quantities are used. If these do not add up to the open
 * quantity, the line comes empty and the user enters them.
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
