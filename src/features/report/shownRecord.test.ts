/*
 * Checks that a shown row is found again in a reloaded list by its identifying fields first, then
 * by the most equal fields.
 */
import { expect, test } from 'vitest'
import type { ReportRow } from './definition'
import { findRow } from './shownRecord'

/**
 * The price follows the unit, so the right unit counts twice: 个 with number 6 has 4 equal fields,
 * 箱 with number 5 has 3. Without the price both would have 3, and the first row would win.
 */
const prices: Record<string, number> = { 箱: 90, 个: 2 }
const line = (goodsId: string, unit: string, number: number) => ({
  id: '7',
  goodsId,
  unit,
  goodsPrice: prices[unit],
  number,
})
const entry = (goodsNumber: string, amount: number, balance: number) => ({
  documentOrderId: '7',
  goodsNumber,
  amount,
  balance,
})

// The last value is the index of the expected row; `toBe` demands that very object, not a copy.
test.each<[string, ReportRow, ReportRow[], number | undefined]>([
  ['a changed line of an order', line('2', '箱', 5), [line('1', '箱', 5), line('2', '箱', 6)], 1],
  ['one of two lines with the same goods', line('2', '个', 5), [line('2', '箱', 5), line('2', '个', 6)], 1],
  ['no line in place of a removed one', line('2', '箱', 5), [line('1', '箱', 5), line('3', '箱', 5)], undefined],
  ['an entry without an id', entry('B', 30, 130), [entry('A', 100, 90), entry('B', 30, 120)], 1],
  ['an entry rather than its reversal', entry('B', 30, 130), [entry('B', -30, 90), entry('B', 30, 120)], 1],
  [
    'the sums of a partner',
    { companyId: '3', sum: 10 },
    [
      { companyId: '4', sum: 10 },
      { companyId: '3', sum: 20 },
    ],
    1,
  ],
])('finds %s after a change', (_, shown, rows, place) =>
  expect(findRow(rows, shown)).toBe(place === undefined ? undefined : rows[place]),
)
