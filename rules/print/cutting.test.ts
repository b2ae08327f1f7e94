/*
 * Checks that `cutIntoLines` breaks texts about goods at the largest part that fits, and that
 * `sharedRows` spreads a very long line over several rows. The first test supplies its own measure
 * of width, so the expected cuts depend on no font or paper. The second goes through a whole bill
 * and then joins the pieces again, to show that no text is lost.
 */
import { expect, test } from 'vitest'
import { sharedRows, type SharedBill } from '../bill/shared'
import { cutIntoLines } from './cutting'

test.each([
  ['纯棉 黑色：30×2、32×30 藏青：36×4', 12, ['纯棉 ', '黑色：30×2、', '32×30 ', '藏青：36×4']],
  ['纯棉 黑色：30×2、32×30 藏青：36×4', 20, ['纯棉 ', '黑色：30×2、32×30 ', '藏青：36×4']],
  ['雨衣,黑色：均码×12 荧光黄：均码×100', 12, ['雨衣,黑色：', '均码×12 ', '荧光黄：', '均码×100']],
  ['A1/A2 B1/B2', 8, ['A1/A2 ', 'B1/B2']],
  ['三百零四不锈钢', 8, ['三百零四', '不锈钢']],
])('%s is cut between colours or, if one is longer than a line, between sizes', (text, length, lines) => {
  // Characters beyond Latin-1 count as two columns. `×` is within it and counts as one, so
  // '黑色：30×2、' measures exactly 12 and still fits the first case.
  const fits = (part: string) => part.replace(/[^\0-\xff]/g, '  ').length <= length
  expect(cutIntoLines(text, fits, true)).toEqual(lines)
})

test('a shared line with many colours goes on in further rows, none of them higher than a spreadsheet allows', () => {
  const colours = Array.from({ length: 40 }, (_, index) => `${index}号色：XL×${index + 1}、XXL×100`)
  const line = { bianhao: 1, goodsName: '长裤', norms: colours.join(' ') }
  const bill = { goodsList: [line], allPrice: '0.00' } as unknown as SharedBill
  const rows = sharedRows(bill, false).flatMap((row) => ('line' in row ? row.line : []))
  const lines = rows.flatMap(({ norms }) => String(norms).split('\n'))
  // 40 colours with two sizes each give 80 lines, hence 25 + 25 + 25 + 5. Only the first row
  // repeats the name of the goods.
  expect(rows.map(({ goodsName, norms }) => [goodsName, String(norms).split('\n').length])).toEqual([
    ['长裤', 25],
    ['', 25],
    ['', 25],
    ['', 5],
  ])
  expect(lines.slice(0, 2)).toEqual(['0号色：XL×1、', 'XXL×100 '])
  expect(lines.join('').trim()).toBe(colours.join(' '))
})
