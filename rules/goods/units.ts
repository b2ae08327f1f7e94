import { accMul, delcommafy } from '../exact'
import { unitPrices, type GoodsUnit } from './types'

/** The units of a goods and what one of each costs. */

export const baseUnit = (): GoodsUnit => ({ id: '', unitType: '基本单位', isDefault: '1', unit: '', scale: 1 })

/** Prices the unit as so many basic units. */
export function derivePrices(row: GoodsUnit, base: GoodsUnit): void {
  for (const price of unitPrices) row[price] = accMul(row.scale, base[price])
}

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
