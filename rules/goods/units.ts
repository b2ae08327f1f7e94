import { accMul, delcommafy, round } from '../exact'
import { unitPrices, type GoodsUnit } from './types'

/** The units of a goods and what one of each costs. */

export const baseUnit = (): GoodsUnit => ({ id: '', unitType: '基本单位', isDefault: '1', unit: '', scale: 1 })

/** Prices the unit as so many basic units. */
export function derivePrices(row: GoodsUnit, base: GoodsUnit): void {
  for (const price of unitPrices) row[price] = accMul(row.scale, base[price])
}

/**
 * A price per one unit, said of a unit of another size. It may be finer than a cent: rounded, a piece out of a box
 * of 500 at 17.50 would cost 0.04, and 500 of them 20.00.
 */
export const priceInUnit = (price: number, from: number, to: number): number =>
  // With fewer places on the way up, a price that has gone down comes back as it was.
  round(accMul(price, to) / from, to > from ? 8 : 12)

/** Such a price is that of a small part of something, and what follows from it is not rounded to cents either. */
export const isFinerThanCents = (price: number): boolean => price !== round(price, 2)

export function furtherUnit(base: GoodsUnit): GoodsUnit {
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

/** The units that have a name, to be chosen by it. */
export const unitOptions = (rows: GoodsUnit[]) => rows.flatMap(({ unit }) => (unit ? { value: unit, text: unit } : []))

/** What the user typed as a figure. What is none leaves the field empty, where it is seen to be missing. */
export function typedFigure(typed: string): string {
  const figure = typed.trim() ? delcommafy(typed) : NaN
  return Number.isNaN(figure) ? '' : String(Math.abs(figure))
}
