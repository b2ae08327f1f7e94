/*
 * Checks calculating with figures and showing them, where a figure may be a number or a text with
 * commas, blanks or asterisks. Most tests are tables of inputs and results, and one compares many
 * computed pairs with decimal.js. Tests that depend on the parameters of the account book put them
 * into the storage first.
 */
import { storage } from '@/platform/storage'
import { Decimal } from 'decimal.js'
import { expect, test } from 'vitest'
import {
  accAdd,
  accAddMoreParam,
  accMul,
  accSub,
  accSubMoreParam,
  delcommafy,
  formatFour,
  formatNumber,
  formatPrice,
  formatUnitPrice,
  numToWanYi,
  valueFixed,
  withCents,
} from './numbers'

/**
 * Stores two decimals and no thousands separators for everything, except for what the test
 * changes.
 */
const setDecimals = (changes: object) =>
  storage.set('toFixedList', {
    unitPrice: 2,
    formatUnitPrice: false,
    allPrice: 2,
    formatAllPrice: false,
    number: 2,
    ...changes,
  })

// Sums and products are numbers, but differences are texts with as many decimals as the more
// precise figure: '2.50' less '2.5' is '0.00'.
test.each([
  [0.1, 1.15, 1.25, '-1.05', 0.115],
  ['1.5', '0.25', 1.75, '1.25', 0.375],
  [3, 1, 4, '2', 3],
  ['2.50', '2.5', 5, '0.00', 6.25],
  [-1.5, 0.25, -1.25, '-1.75', -0.375],
  ['', 5, 5, '-5', 0],
  ['******', '1,234.50', 1234.5, '-1234.50', 0],
  [undefined, NaN, 0, '0', 0],
  [0.00000015, 0.0000001, 0.00000025, '0.00000005', 1.5e-14],
  ['12345678901234.56', '0.01', 12345678901234.57, '12345678901234.55', 123456789012.3456],
])('%s and %s', (a, b, sum, difference, product) => {
  expect([accAdd(a, b), accSub(a, b), accMul(a, b)]).toEqual([sum, difference, product])
})

test('hidden and missing figures count as zero in sums and differences of lists', () => {
  expect(accAddMoreParam(['1,200.50', '300', '******', 'abc', null])).toBe(1500.5)
  expect(accAddMoreParam(['abc'])).toBe(0)
  expect(accAddMoreParam([])).toBe(0)
  // Adding 0.1 repeatedly as binary fractions would drift away from 50.
  expect(accAddMoreParam(Array(500).fill(0.1))).toBe(50)
  expect(accSubMoreParam([10, 2.5, 0.25])).toBe(7.25)
  expect(accSubMoreParam([])).toBe(0)
})

test('fast calculation and rounding give the same results as exact decimals', () => {
  // The products can have more digits than the 20 that decimal.js keeps by default.
  Decimal.set({ precision: 60 })
  for (let step = 1; step < 5000; step++) {
    // Sine and cosine give varied figures of both signs that are the same in each run, so a
    // failure can be repeated.
    const a = Number((Math.sin(step) * 10 ** (step % 13)).toFixed(step % 6))
    const b = Number((Math.cos(step) * 10 ** (step % 7)).toFixed(step % 5))
    const shown = new Decimal(a).toDecimalPlaces(step % 5, Decimal.ROUND_HALF_UP).toFixed(step % 5)
    // Adding 0 turns -0 into 0, since `toEqual` tells them apart.
    expect([accAdd(a, b), accMul(a, b) + 0, valueFixed(a, step % 5)], `${a} and ${b}`).toEqual([
      new Decimal(a).plus(b).toNumber(),
      new Decimal(a).times(b).toNumber() + 0,
      shown,
    ])
  }
})

// Halves are rounded away from zero by their decimal digits, although 1.005 is slightly less in
// binary. A result of zero loses its minus sign, and a long text keeps digits that a number could
// not hold.
test.each([
  [1234.567, 2, '1,234.57'],
  ['1,234.4', 0, '1,234'],
  [-1234567.891, 2, '-1,234,567.89'],
  [-123456, 2, '-123,456.00'],
  [1.005, 2, '1.01'],
  [-1.005, 2, '-1.01'],
  [-0.001, 2, '0.00'],
  [1234.5, 6, '1,234.500000'],
  ['12345678901234567.895', 2, '12,345,678,901,234,567.90'],
  [' 12 ', 2, '12.00'],
  ['', 2, '0.00'],
  [undefined, 0, '0'],
  ['abc', 2, '0.00'],
  ['-', 2, '0.00'],
  ['******', 2, '0.00'],
])('%s with %i decimals is formatted as %s', (value, count, text) => {
  expect(valueFixed(value, count, true)).toBe(text)
})

test('prices, amounts and quantities follow the parameters of the account book', () => {
  // No parameters are stored yet, which gives two decimals and separators.
  expect(formatPrice(1234)).toBe('1,234.00')
  setDecimals({ unitPrice: 0, formatUnitPrice: true, allPrice: 4 })
  expect([formatUnitPrice(1234.4), formatPrice(1234.567), formatNumber('1,234.5')]).toEqual([
    '1,234',
    '1234.57',
    '1234.50',
  ])
})

test('a unit price of a few cents is shown with four decimals, or it would not lead to the amount of its line', () => {
  setDecimals({})
  // With two decimals, 0.035 would appear as 0.04, and 100 pieces would seem to cost 4.00 instead
  // of 3.50. 0.25 needs no more than two, and 0.2999999 counts as 0.30.
  const prices = [0.035, '0.004', 1 / 3, 0.25, 0.2999999, 1.235, 0, '******']
  expect(prices.map(formatUnitPrice)).toEqual(['0.0350', '0.0040', '0.3333', '0.25', '0.30', '1.24', '0.00', '0.00'])
})

test('without decimals in the parameters, the rest of an order is still 1.5 boxes and not 2', () => {
  setDecimals({ number: 0 })
  // Whole quantities follow the parameter, while others get two decimals. 0.9999999 rounds to a
  // whole 1 and so has none.
  expect([2, 1.5, 0.25, '1,200', 1 / 3, 0.9999999].map(formatNumber)).toEqual([
    '2',
    '1.50',
    '0.25',
    '1200',
    '0.33',
    '1',
  ])
})

// A comma before three digits separates thousands, as in 1,234, but after a single 0 it is a
// decimal point, so 0,125 is an eighth. Text without a figure is read as NaN, yet shown as 0.00.
test.each([
  ['1,234.50', 1234.5, '1234.50'],
  ['￥1,234.50', 1234.5, '1234.50'],
  ['12kg', 12, '12.00'],
  ['－12.5', -12.5, '-12.50'],
  ['−12.5', -12.5, '-12.50'],
  ['—12.5', -12.5, '-12.50'],
  ['  ', 0, '0.00'],
  [null, 0, '0.00'],
  ['******', 0, '0.00'],
  ['abc', NaN, '0.00'],
  // The comma is beside the point on the number keyboard.
  ['12,5', 12.5, '12.50'],
  ['0,125', 0.125, '0.13'],
  ['-8，50', -8.5, '-8.50'],
  ['1,234', 1234, '1234.00'],
  [1.005, 1.005, '1.00'],
])('%s is read as %d', (value, number, text) => {
  expect(delcommafy(value)).toBe(number)
  expect(formatFour(value)).toBe(text)
})

// The unit is chosen before rounding: 9999.999 stays below 万 (10,000) although it is shown as
// 10,000.00. 亿 is 100,000,000, and the sign does not affect the choice.
test.each([
  [9999.999, '10,000.00'],
  [10000, '1.00万'],
  [-10000, '-1.00万'],
  ['123,456,789', '1.23亿'],
  [1.5e12, '1.50万亿'],
  ['', '0.00'],
  ['0.00', '0.00'],
])('%s in large units is %s', (amount, text) => {
  expect(numToWanYi(amount)).toBe(text)
})

// At least two decimals are shown. 1.2345 keeps its four, the long fraction 8.333333333333 is cut
// to two, and those below 1 are rounded to four. Zero leaves the field empty.
test.each([
  [5, '5.00'],
  ['-10.6', '-10.60'],
  [1.2345, '1.2345'],
  [8.333333333333, '8.33'],
  [0.034666666667, '0.0347'],
  [0.1341875, '0.1342'],
  [0, ''],
])('an input field shows the amount %s as "%s"', (amount, text) => expect(withCents(amount)).toBe(text))
