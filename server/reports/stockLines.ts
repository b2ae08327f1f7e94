import { round } from '@rules/exact'
import type { Context } from './report'
import type { Found } from './selection'
import { amount, quantity } from './formats'

/** A line of a bill that is told at this value, whatever prices were entered. Its price is that of one of its units. */
export function lineAt(value: number, { bill: id, id: line, number }: Found, { bill }: Context) {
  const row = bill(id).withLine(line)
  const price = row.number ? round(amount(value) / row.number, 4) : 0
  const pieces = quantity(number)
  return { ...row, price, goodsPrice: price, allPrice: amount(value), zsNumber: pieces, conversionNumber: pieces }
}
