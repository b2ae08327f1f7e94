import { Decimal } from 'decimal.js'

/** Exact decimal arithmetic for money and quantities. Empty, hidden or invalid values count as zero. */

/** Stands in place of a number that the user has no permission to see. */
export const hiddenFigure = '******'

const Exact = Decimal.clone({ precision: 60, rounding: Decimal.ROUND_HALF_UP })

const halfWidth = (text: string) =>
  /[^ -~]/.test(text) ? text.normalize('NFKC').replaceAll('。', '.').replace(/[−–—]/g, '-').replace('¥', '') : text

/**
 * Converts full-width digits and points, as Chinese keyboards type them, to ordinary ones, and the dashes that they offer
 * for a minus. Drops a copied ￥ and the separators of thousands. A comma in another place is a slip for the point, its
 * neighbour on the number keyboard.
 */
export function plainFigure(typed: string): string {
  const text = halfWidth(typed).trim()
  if (!text.includes(',')) return text
  return text.replace(/^(?!-?[1-9]\d{0,2},\d{3}$)(-?\d*),(\d*)$/, '$1.$2').replaceAll(',', '')
}

function read(value: unknown): number | string {
  const figure = typeof value === 'string' ? plainFigure(value) : Number(value)
  return Number.isNaN(Number(figure)) ? 0 : figure || 0
}

const unitPlaces = 4
const unit = 10 ** unitPlaces

/**
 * Converts a number to an integer count of ten-thousandths, or to NaN if it has more decimals or over 15 digits.
 * Integer arithmetic is exact and much faster than the decimal library, which matters since the totals of a long bill
 * are computed on every keystroke.
 */
function inUnits(figure: number | string): number {
  const units = Math.round(Number(figure) * unit)
  const short = typeof figure === 'number' || figure.length <= 15
  return short && Math.abs(units) < 1e15 && units / unit === Number(figure) ? units : NaN
}

export function accAdd(a: unknown, b: unknown): number {
  const [left, right] = [read(a), read(b)]
  const units = inUnits(left) + inUnits(right)
  return Number.isNaN(units) ? new Exact(left).plus(right).toNumber() : units / unit
}

export function accMul(a: unknown, b: unknown): number {
  const [left, right] = [read(a), read(b)]
  const units = inUnits(left) * inUnits(right)
  return Number.isSafeInteger(units) ? units / unit ** 2 : new Exact(left).times(right).toNumber()
}

const writtenPlaces = (figure: number | string) => String(figure).split('.')[1]?.length ?? 0

/** Subtracts exactly. Returns text with as many decimal places as the operand that has more of them. */
export function accSub(a: unknown, b: unknown): string {
  const [left, right] = [read(a), read(b)]
  const difference = new Exact(left).minus(right)
  return difference.toFixed(Math.max(difference.decimalPlaces() || 0, writtenPlaces(left), writtenPlaces(right)))
}

export const accAddMoreParam = (list: unknown[]): number => list.reduce<number>(accAdd, 0)

/** Subtracts all other numbers from the first. */
export const accSubMoreParam = ([first, ...others]: unknown[]): number => accAdd(first, -accAddMoreParam(others))

/** Parses a displayed or typed number with thousands separators; NaN if the text does not begin with a number. */
export function delcommafy(value: unknown): number {
  if (typeof value === 'number') return value
  const text = plainFigure(String(value || ''))
  return text === '' || text === hiddenFigure ? 0 : parseFloat(text)
}

export function fixed(value: unknown, places: number): string {
  const figure = read(value)
  const units = places <= unitPlaces ? inUnits(figure) : NaN
  if (Number.isNaN(units)) return new Exact(figure).toDecimalPlaces(places).toFixed(places)
  const rounded = Math.round(Math.abs(units) / 10 ** (unitPlaces - places)) / 10 ** places
  return (Math.sign(units) * rounded).toFixed(places)
}

/** Rounds to the given number of decimal places, halves away from zero. */
export const round = (value: unknown, places: number): number => Number(fixed(value, places))

/** Turns -0 into 0: the two are equal, but tests and texts tell them apart. */
export const withoutMinusZero = (figure: number): number => figure + 0
