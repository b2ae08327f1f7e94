import { accMul, delcommafy, round } from '../exact'
import { unitPrices, type GoodsUnit, type UnitPrice } from './types'

/** The units of measure of a goods, and the conversion of prices between them. */

/** A new basic unit, without a name yet. */
export const newBaseUnit = (): GoodsUnit => ({ id: '', unitType: '基本单位', isDefault: '1', unit: '', scale: 1 })

/** Sets the prices of a unit from those of the basic unit, multiplied by its conversion factor (`scale`). */
export function derivePrices(row: GoodsUnit, base: GoodsUnit): void {
  for (const price of unitPrices) row[price] = accMul(row.scale, base[price])
}

/**
 * Converts a unit price between two units, given by their conversion factors. The result is not rounded to cents:
 * a piece out of a box of 500 at 17.50 would then cost 0.04, and 500 of them 20.00.
 */
export const priceInUnit = (price: number, from: number, to: number): number =>
  // Prices for larger units get fewer decimals, so that a price converted to a smaller unit and back stays the same.
  round(accMul(price, to) / from, to > from ? 8 : 12)

/**
 * The price of a unit in the goods record. A unit without its own price takes that of the first unit that has one,
 * converted.
 */
export function priceOfUnit(units: GoodsUnit[], unit: GoodsUnit, price: UnitPrice = 'retailPrice'): number {
  const own = delcommafy(unit[price])
  const priced = own ? undefined : units.find((row) => delcommafy(row[price]))
  return priced ? priceInUnit(delcommafy(priced[price]), Number(priced.scale) || 1, Number(unit.scale) || 1) : own
}

/** Whether a price has more than two decimals, as after a unit conversion. */
const isFinerThanCents = (price: number): boolean => price !== round(price, 2)

/**
 * Whether a price must stay exact, as that of a button out of a box of 144: rounded to cents, it would be quite another
 * price, or 0.
 */
export const isTooSmallToRound = (price: number): boolean => Math.abs(price) < 0.5 && isFinerThanCents(price)

/** The decimals of a unit price. One of a few cents needs more: 3000 leaflets at 0.035 are 105.00, not 120.00. */
export const placesOfPrice = (price: unknown, places: number) => (isTooSmallToRound(round(price, 4)) ? 4 : places)

/** Rounds a unit price, unless it is too small for that. */
export const roundUnitPrice = (price: number, places: number): number =>
  round(price, isTooSmallToRound(price) ? 12 : places)

/**
 * Rounds a price after discount or with tax that follows from `price`. It has more decimals if that one has. Otherwise,
 * a screw at 0.03 would cost as much with a tax of 13 %.
 */
export const roundDerivedPrice = (derived: number, price: number, places: number): number =>
  isFinerThanCents(price) ? round(derived, 12) : roundUnitPrice(derived, places)

/** A new auxiliary unit, with the prices of the basic one. */
export function newAuxiliaryUnit(base: GoodsUnit): GoodsUnit {
  const row: GoodsUnit = {
    id: '',
    unitType: '辅助单位',
    isDefault: '0',
    unit: '',
    scale: 1,
    barCode: '',
    specs: '',
    discountRatioOne: base.discountRatioOne || '100',
    discountRatioTwo: base.discountRatioTwo || '100',
  }
  derivePrices(row, base)
  return row
}

/** The options of a unit picker. Units whose name is not entered yet are left out. */
export const unitOptions = (rows: GoodsUnit[]) => rows.flatMap(({ unit }) => (unit ? { value: unit, text: unit } : []))

/** Parses a typed number and drops its sign. Text that is no number empties the field, so that the user notices. */
export function typedFigure(typed: string): string {
  const figure = typed.trim() ? delcommafy(typed) : NaN
  return Number.isNaN(figure) ? '' : String(Math.abs(figure))
}
