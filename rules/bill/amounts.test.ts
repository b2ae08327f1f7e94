/*
 * Checks the amount owed and settlement state of a 100 bill, by default with a rebate of 10, so 90
 * is due.
 */
import { expect, test } from 'vitest'
import { billAmounts } from './amounts'

const lines = [{ side: 'out' as const, allPrice: 100 }]
/**
 * The total is 100 - 160 = -60; once 20 is refunded, -40 is still owed.
 */
const exchanged = [...lines, { side: 'in' as const, allPrice: 160 }]

test.each([
  [{ paid: 0 }, 90, '0'],
  [{ paid: 40 }, 50, '1'],
  [{ paid: 90 }, 0, '2'],
  [{ paid: 0, rebate: 100 }, 0, '2'],
  [{ paid: -60, rebate: 0, lines: exchanged }, 0, '2'],
  [{ paid: -20, rebate: 0, lines: exchanged }, -40, '0'],
])('with %o, %d is still owed and the settlement state is %s', (given, owed, closingStatus) => {
  const bill = { lines, rebate: 10, logistics: null, ...given }
  expect(billAmounts(bill, { returned: 'in' })).toMatchObject({ owed, closingStatus })
})
