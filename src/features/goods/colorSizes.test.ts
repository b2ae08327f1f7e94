/*
 * Checks how the sizes of a goods take over the quantities of a line, and how a quantity is cut to
 * the usable stock, where a negative or missing stock counts as 0.
 */
import { expect, test } from 'vitest'
import { limitToStock, withLineQuantities } from './colorSizes'

test.each([
  [6, 10, 6],
  [6, 5, 5],
  [-3, 2, 0],
  [-3, 0, 0],
])('with a usable stock of %d, a quantity of %d becomes %d', (useNumber, quantity, number) =>
  expect(limitToStock(useNumber, quantity)).toBe(number),
)

test('a size without a stock in the reply has none', () => {
  // Parsed from JSON because the type of a size requires the `useNumber` that is missing here.
  const colors = JSON.parse('[{ "colorId": "red", "sizeList": [{ "sizeId": "S" }] }]')
  const [{ useNumber }] = withLineQuantities(colors, [])[0].sizeList
  expect(limitToStock(useNumber, 3)).toBe(0)
})

test('each colour and size starts with the quantity that the line already has', () => {
  const size = (sizeId: string, id?: string) => ({ sizeId, sizeName: sizeId, useNumber: 9, number: 0, id })
  const row = (sizeId: string, number: number, id = '') => ({ goodsId: 'g1', colorId: 'red', sizeId, number, id })
  const colors = [{ colorId: 'red', colorName: '红', sizeList: [size('S', 'c0'), size('M', 'c2'), size('L')] }]
  // S comes twice and takes the later row. The row of M has an empty id, so c2 stays. XXL matches
  // no size and is dropped.
  const [{ sizeList }] = withLineQuantities(colors, [row('S', 1), row('S', 10, 'c1'), row('M', 2), row('XXL', 5)])
  expect(sizeList.map(({ id, number }) => [id, number])).toEqual([
    ['c1', 10],
    ['c2', 2],
    [undefined, 0],
  ])
})
