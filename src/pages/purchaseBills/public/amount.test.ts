/*
 * Checks what `typedAmount` leaves of typed text: leading zeros, repeated points, surplus
 * decimals, foreign characters.
 */
import { expect, test } from 'vitest'
import { typedAmount } from './amount'

test.each([
  ['007', '7'],
  ['.', ''],
  ['0.125', '0.12'],
  ['00.5', '0.5'],
  ['1.2.3', '1.2'],
  ['1..5', '1.5'],
  ['-12a', '12'],
  ['5.', '5.'],
])('%s leaves %s', (typed, left) => expect(typedAmount(typed)).toBe(left))
