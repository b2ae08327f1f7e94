import { accMul, withoutMinusZero } from '@rules/exact'

/** The ledgers store amounts and quantities as whole millionths, so that sums are exact in SQLite and in JavaScript. */
const unit = 1e6

export const toUnits = (figure: number | string): number => Math.round(Number(figure) * unit)
export const fromUnits = (units: number): number => units / unit

/** The quantity of a bill line in basic units. */
export const basicUnits = ({ number, unitScale }: { number: number; unitScale: number }): number =>
  toUnits(accMul(number, unitScale))

/** Sums a figure of all items, in whole millionths. */
export const sumUnits = <Item>(items: Item[], unitsOf: (item: Item) => number): number =>
  items.reduce((sum, item) => sum + unitsOf(item), 0)

/** a × b / c, rounded. It calculates with BigInt, because the product may have too many digits for a number. */
function multiplyDivide(a: number, b: number, c: number): number {
  const [product, divisor] = [BigInt(a) * BigInt(b), BigInt(c)]
  const half = (divisor < 0n ? -divisor : divisor) / 2n
  return Number((product + (product < 0n ? -half : half)) / divisor)
}

const cent = unit / 100
export const roundToCents = (units: number): number =>
  withoutMinusZero(Math.sign(units) * Math.round(Math.abs(units) / cent) * cent)

/** The share part / whole of an amount, rounded to whole cents. */
export const shareInCents = (amount: number, part: number, whole: number): number =>
  multiplyDivide(Math.round(amount / cent), part, whole) * cent

/**
 * Splits an amount by weights without losing a cent: each part is its share of the amount that is still left. The weights are whole
 * numbers, such as units, but for what computing with fractions has left.
 */
export function splitByWeight(amount: number, weights: number[]): number[] {
  const whole = weights.map(Math.round)
  let [left, weightLeft] = [amount, whole.reduce((sum, weight) => sum + weight, 0)]
  return whole.map((weight) => {
    const part = weightLeft ? shareInCents(left, weight, weightLeft) : 0
    left -= part
    weightLeft -= weight
    return part
  })
}
