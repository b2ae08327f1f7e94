import { delcommafy, fixed, hiddenFigure, round } from '@rules/exact'
import { getToFixedListData } from './session'
import { seesCosts } from './permissions'

export { accAdd, accAddMoreParam, accMul, accSub, accSubMoreParam, delcommafy } from '@rules/exact'

/** Writing figures as the account book wants them. */

export function valueFixed(value: unknown, places: number, separators = false): string {
  const text = fixed(value, places)
  if (!separators) return text
  const [whole, ...fraction] = text.split('.')
  return [whole.replace(/\B(?=(\d{3})+$)/g, ','), ...fraction].join('.')
}

/** However many places the account book keeps, two fit on the screen. */
const shownPlaces = (places: number) => Math.min(places, 2)

export function formatUnitPrice(value: unknown): string {
  const { unitPrice, formatUnitPrice } = getToFixedListData()
  return valueFixed(value, shownPlaces(unitPrice), formatUnitPrice)
}

export function formatPrice(value: unknown): string {
  const { allPrice, formatAllPrice } = getToFixedListData()
  return valueFixed(value, shownPlaces(allPrice), formatAllPrice)
}

/** An amount with its sign. A figure that is hidden has none. */
export const yuan = (value: unknown, format: (value: unknown) => string = formatPrice): string =>
  value === hiddenFigure ? hiddenFigure : `￥${format(value ?? 0)}`

/** What has more than four decimals was divided. A few cents would be nothing without the digits behind them. */
const withoutTail = (value: number) => (value === round(value, 4) ? value : round(value, Math.abs(value) < 0.1 ? 4 : 2))

/** An amount as it rests in its field: filled up to the cent, and never rounded where it was typed. Nothing leaves it empty. */
export function withCents(value: number | string | null | undefined): string {
  const text = String((typeof value === 'number' ? withoutTail(value) : value) || '')
  return /^-?\d+(\.\d)?$/.test(text) ? Number(text).toFixed(2) : text
}

export const costIfSeen = (cost: number) => (seesCosts() ? cost : hiddenFigure)

export const formatNumber = (value: unknown): string => valueFixed(value, shownPlaces(getToFixedListData().number))

/** What the user has typed as a figure; a sign, or what is no figure, counts for nothing. */
export const typedNumber = (typed: unknown): number => Math.abs(delcommafy(typed) || 0)
export const typedQuantity = (typed: unknown): number => delcommafy(formatNumber(typedNumber(typed)))
export const typedAmount = (typed: unknown): number => delcommafy(formatPrice(typedNumber(typed)))

/** Two places whatever the account book keeps, rounded as the number is held in memory. */
export const formatFour = (value: unknown): string => (delcommafy(value) || 0).toFixed(2)

const largeUnits = [
  { size: 1e12, name: '万亿' },
  { size: 1e8, name: '亿' },
  { size: 1e4, name: '万' },
]

export function numToWanYi(amount: unknown): string {
  const figure = delcommafy(amount)
  const large = largeUnits.find(({ size }) => Math.abs(figure) >= size)
  return large ? formatPrice(figure / large.size) + large.name : formatPrice(figure)
}
