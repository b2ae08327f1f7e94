/*
 * Checks the names of exported files and the placing of cells that span others.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { exportName } from './exportExcel'
import { placeCells } from './spreadsheet'

test.each([
  ['期初应收应付', '20261220160300_期初应收应付'],
  ['a/b\\c', '20261220160300_a|b|c'],
  ['', '20261220160300_导出的Excel'],
])('the table %j is exported as %s', (table, name) => {
  // Months count from 0, so 11 is December.
  vi.setSystemTime(new Date(2026, 11, 20, 16, 3))
  onTestFinished(() => void vi.useRealTimers())
  expect(exportName(table)).toBe(name)
})

// The first cell covers two columns in both rows, so b and c both land in the third. Covered
// places hold no cell and appear as "-".
test('a cell that spans several columns and rows moves the following cells', () => {
  const rows = [[{ content: 'a', colspan: 2, rowspan: 2 }, { content: 'b' }], [{ content: 'c' }]]
  expect(placeCells(rows).map((cells) => cells.map((cell) => cell?.content ?? '-').join(''))).toEqual(['a-b', '--c'])
})
