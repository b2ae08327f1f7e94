import { round } from '@rules/exact'
import type { ReportContext } from './report'
import type { DbRow } from './selection'
import { amount, quantity } from './formats'

/** The row of a bill line with its booked value in place of the entered amount. The price is for the line's unit. */
export function lineAtValue(value: number, { bill: id, id: line, number }: DbRow, { bill }: ReportContext) {
  const row = bill(id).withLine(line)
  const price = row.number ? round(amount(value) / row.number, 4) : 0
  const inBasicUnits = quantity(number)
  return {
    ...row,
    price,
    goodsPrice: price,
    allPrice: amount(value),
    zsNumber: inBasicUnits,
    conversionNumber: inBasicUnits,
  }
}
