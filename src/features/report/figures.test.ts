/*
 * Checks how raw values become text, through `formatFigure` alone and through `figureText`, which
 * adds ￥ or the unit.
 */
import { expect, test } from 'vitest'
import { stockCard } from './families/stockCard'
import { figures, figureText, formatFigure } from './figures'

// Without a format, only midnight is cut off, and only if the date is the whole text: after 至 it
// stays.
test.each([
  ['2024-03-01 00:00:00', '2024-03-01'],
  ['2024-03-01 10:00:00', '2024-03-01 10:00:00'],
  ['2024-03-01', '2024-03-01'],
  ['至 2024-03-01 00:00:00', '至 2024-03-01 00:00:00'],
  [12, '12'],
  [null, ''],
])('a field with %s shows "%s"', (value, text) => {
  expect(formatFigure(value)).toBe(text)
})

// The figure comes from the real card, so a changed label or format there fails here.
test.each([
  [0.0031, '￥0.0031'],
  [2.5, '￥2.50'],
])('the stock report shows a cost of %s as %s', (costPrice, text) => {
  const cost = stockCard.figures.find(({ label }) => label === '成本价')!
  expect(figureText(cost, { costPrice })).toBe(text)
})

test('a line of a bill shows its quantity in its unit', () => {
  const [quantity] = figures('数量 number number inUnit')
  expect(figureText(quantity, { number: 0.5, unit: '箱' })).toBe('0.50箱')
})
