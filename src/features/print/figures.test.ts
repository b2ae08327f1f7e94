/*
 * Checks how `readyToPrint` shortens unit prices on the lines of a bill.
 */
import { storage } from '@/platform/storage'
import { expect, test } from 'vitest'
import { readyToPrint } from './figures'
import { picking } from './testing'

test('an average cost is printed as the page shows it, and a typed price as it was typed', () => {
  storage.set('menuPermissions', ['查看商品成本价及经营数据'])
  const [line] = picking.lines
  const prices = [27.116161616162, 0.033333333333, 0.0375, 12.5]
  const { lines } = readyToPrint({ ...picking, lines: prices.map((salePrice) => ({ ...line, salePrice })) })
  // 27.116161616162 is cut to two decimals, but 0.033333333333 keeps four, as two would leave only
  // 0.03.
  expect(lines.map(({ salePrice }) => salePrice)).toEqual([27.12, 0.0333, 0.0375, 12.5])
})
