/*
 * Checks how typed text is reduced to an amount: surplus decimals are cut off, not rounded, so
 * 12.345 becomes 12.34.
 */
import { expect, test } from 'vitest'
import { amountText } from './amountText'

test.for([
  ['05', '5'],
  ['0.5', '0.5'],
  ['00.', '0.'],
  ['12.345', '12.34'],
  ['1..2.3', '1.2'],
  ['.5', ''],
  ['a1b2', '12'],
  ['0.', '0.'],
  ['00.5', '0.5'],
  ['1..5', '1.5'],
  ['1.2.3', '1.2'],
  ['-1a0', '10'],
  ['007', '7'],
  ['.', ''],
  ['0.125', '0.12'],
  ['-12a', '12'],
  ['5.', '5.'],
])('the typed amount %s becomes "%s"', ([typed, amount]) => {
  expect(amountText(typed)).toBe(amount)
})
