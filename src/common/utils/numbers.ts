import { delcommafy, fixed, hiddenFigure, round } from '@rules/exact'
import { placesOfPrice, roundUnitPrice } from '@rules/goods/units'
import { getToFixedListData } from './session'
import { seesCosts } from './permissions'

export { accAdd, accAddMoreParam, accMul, accSub, accSubMoreParam, delcommafy } from '@rules/exact'

/** Formats figures with the number of decimals that the account book has set. */

export function valueFixed(value: unknown, places: number, separators = false): string {
  const text = fixed(value, places)
  if (!separators) return text
  const [whole, ...fraction] = text.split('.')
  return [whole.replace(/\B(?=(\d{3})+$)/g, ','), ...fraction].join('.')
}

/** The decimals to show. There is room for at most two, whatever the account book has set. */
const shownPlaces = (places: number) => Math.min(places, 2)

/** The decimals of typed unit prices. */
export const unitPricePlaces = () => shownPlaces(getToFixedListData().unitPrice)

export const formatUnitPrice = (value: unknown): string =>
  valueFixed(value, placesOfPrice(value, unitPricePlaces()), getToFixedListData().formatUnitPrice)

export function formatPrice(value: unknown): string {
  const { allPrice, formatAllPrice } = getToFixedListData()
  return valueFixed(value, shownPlaces(allPrice), formatAllPrice)
}

/** An amount with ￥. A hidden figure (***) stays as it is. */
export const yuan = (value: unknown, format: (value: unknown) => string = formatPrice): string =>
  value === hiddenFigure ? hiddenFigure : `￥${format(value ?? 0)}`

/** Rounds figures with more than four decimals, which result from a division. */
export const withoutTail = (value: number) =>
  value === round(value, 4) ? value : round(value, placesOfPrice(value, 2))

/** The text of an amount in an input field, with at least two decimals. A typed amount is not rounded. */
export function withCents(value: number | string | null | undefined): string {
  const text = String((typeof value === 'number' ? withoutTail(value) : value) || '')
  return /^-?\d+(\.\d)?$/.test(text) ? Number(text).toFixed(2) : text
}

export const visibleCost = (cost: number) => (seesCosts() ? cost : hiddenFigure)

/** The decimals of typed quantities. */
const quantityPlaces = () => shownPlaces(getToFixedListData().number)

/** A quantity. Even without decimals in the settings, the rest of an order can be 1.5 boxes, which are not 2. */
export function formatNumber(value: unknown): string {
  const places = quantityPlaces()
  return valueFixed(value, round(value, places) === round(value, 2) ? places : 2)
}

/** Reads a typed figure. A sign is ignored, and a text that is no figure counts as 0. */
export const typedNumber = (typed: unknown): number => Math.abs(delcommafy(typed) || 0)
export const typedQuantity = (typed: unknown): number => round(typedNumber(typed), quantityPlaces())
export const typedAmount = (typed: unknown): number => delcommafy(formatPrice(typedNumber(typed)))
/** The cost of one unit, in cents unless it is too small for that. */
export const typedCost = (typed: unknown): number => roundUnitPrice(typedNumber(typed), 2)

/** A figure with two decimals, whatever the account book has set. */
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
