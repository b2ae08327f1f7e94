import { round } from '@rules/exact'
import type { Context } from './report'
import type { Found } from './selection'
import { amount, quantity } from './formats'

/** The row of a bill line with this value in place of the entered amount. The price is that of the line's unit. */
export function lineAtValue(value: number, { bill: id, id: line, number }: Found, { bill }: Context) {
  const row = bill(id).withLine(line)
  const price = row.number ? round(amount(value) / row.number, 4) : 0
  const pieces = quantity(number)
  return { ...row, price, goodsPrice: price, allPrice: amount(value), zsNumber: pieces, conversionNumber: pieces }
}
