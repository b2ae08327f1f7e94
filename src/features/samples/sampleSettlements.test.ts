/*
 * Pins what stays of a typed amount: digits, one point and at most two decimals.
 */
import { expect, test } from 'vitest'
import { filteredAmount } from './sampleSettlements'

test.for([
  ['05', '5'],
  ['0.5', '0.5'],
  ['00.', '0.'],
  ['12.345', '12.34'],
  ['1..2.3', '1.2'],
  ['.5', ''],
  ['a1b2', '12'],
])('of the typed amount %s stays %s', ([typed, left]) => {
  expect(filteredAmount(typed)).toBe(left)
})
