import { withoutMinusZero } from '@rules/exact'
/** Ledgers store amounts and quantities as whole millionths, so that sums are exact in SQLite and in JavaScript. */
const unit = 1e6

export const toUnits = (figure: number | string): number => Math.round(Number(figure) * unit)
export const fromUnits = (units: number): number => units / unit

/** Sums whole millionths; plain addition is exact. */
export const sumUnits = <Item>(items: Item[], unitsOf: (item: Item) => number): number =>
  items.reduce((sum, item) => sum + unitsOf(item), 0)

/** a × b / c, rounded, without losing digits on the way. */
function multiplyDivide(a: number, b: number, c: number): number {
  const [product, divisor] = [BigInt(a) * BigInt(b), BigInt(c)]
  const half = (divisor < 0n ? -divisor : divisor) / 2n
  return Number((product + (product < 0n ? -half : half)) / divisor)
}

const cent = unit / 100
export const roundToCents = (units: number): number =>
  withoutMinusZero(Math.sign(units) * Math.round(Math.abs(units) / cent) * cent)
/** amount × b / c, rounded to whole cents. */
export const shareInCents = (amount: number, b: number, c: number): number =>
  multiplyDivide(Math.round(amount / cent), b, c) * cent

/** Splits an amount by weights without losing a cent: each part is its share of the amount that is still left. */
export function splitByWeight(whole: number, weights: number[]): number[] {
  let [left, weightLeft] = [whole, weights.reduce((sum, weight) => sum + weight, 0)]
  return weights.map((weight) => {
    const part = weightLeft ? shareInCents(left, weight, weightLeft) : 0
    left -= part
    weightLeft -= weight
    return part
  })
}
