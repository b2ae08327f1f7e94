import { expect, test } from 'vitest'
import { formatFigure } from './figures'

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
