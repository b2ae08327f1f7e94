import { accAddMoreParam, accMul, round } from '../exact'
import { hasColorSize } from '../goods/record'
import type { GoodsUnit } from '../goods/types'
import { priceInUnit } from '../goods/units'
import type { BillLine } from './types'

/** Converts bill lines to another unit, and takes over a part of a line into another bill. */

/** The fields of a bill line that belong to its unit. */
export const unitFields = ({ id, unit, scale, specs = '', barCode = '' }: GoodsUnit) => ({
  unit_id: id,
  unit,
  unitScale: Number(scale) || 1,
  norms: specs,
  goodsCode: barCode,
  suggestionId: undefined,
})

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

/** Whether a quantity has at most two decimals, as many as users can type. */
export const hasTwoDecimals = (quantity: number) => round(quantity, 6) === round(quantity, 2)

/**
 * The fields that change when the quantity of a line is set to a number of basic units (`pieces`). The line keeps its
 * unit if two decimals are enough, also for the quantities of its colours and sizes (`cells`). Otherwise it changes to
 * the basic unit: 5 pieces as 0.42 boxes of 12 would be 5.04 pieces.
 */
export function changesForQuantity(line: BillLine, pieces: number, cells: number[] = []): Partial<BillLine> {
  const inUnit = (quantity: number) => round(quantity / line.unitScale, 6)
  const number = inUnit(pieces)
  const basic = [pieces, ...cells].map(inUnit).every(hasTwoDecimals) ? undefined : basicUnitOf(line)
  return basic ? { ...unitFields(basic), ...pricesInUnit(line, basic), number: pieces } : { number }
}

const decimals = (figure: number) => String(figure).split('.')[1]?.length ?? 0

/**
 * Converts a quantity to basic units and undoes the rounding of repeating decimals: 1.583333 boxes of 12 are 19
 * pieces, the number with the fewest decimals that would have been rounded to 1.583333. Quantities with less than six
 * decimals have not been rounded.
 */
export function toBasicUnits(number: number, unitScale: number): number {
  const pieces = accMul(number, unitScale)
  const roundingError = decimals(number) >= 6 ? unitScale / 2 / 10 ** decimals(number) : 0
  const places = [0, 1, 2, 3, 4, 5].find((few) => Math.abs(round(pieces, few) - pieces) <= roundingError) ?? 6
  return round(pieces, places)
}

/**
 * The fields that change when another bill takes over only the open quantity of a line (`open`, in the unit of the
 * line). Colours and sizes get their own open quantities. If these do not add up to `open`, the quantity is 0 and the
 * user enters them.
 */
export function openPart(line: BillLine, open: number): Partial<BillLine> {
  const inPieces = (quantity = 0) => toBasicUnits(quantity, line.unitScale)
  if (!hasColorSize(line) || open === line.number) return changesForQuantity(line, inPieces(open))
  const cells = line.attributeOrderInfoRequest.filter(({ openNumber }) => openNumber)
  const piecesInCells = cells.map(({ openNumber }) => inPieces(openNumber))
  if (accAddMoreParam(piecesInCells) !== inPieces(open)) return { number: 0, attributeOrderInfoRequest: [] }
  const changes = changesForQuantity(line, inPieces(open), piecesInCells)
  const { unitScale = line.unitScale } = changes
  const attributeOrderInfoRequest = cells.map(({ openNumber, ...cell }) => ({
    ...cell,
    number: round(inPieces(openNumber) / unitScale, 6),
  }))
  return { ...changes, attributeOrderInfoRequest }
}
