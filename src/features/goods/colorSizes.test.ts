import { expect, test } from 'vitest'
import { withEarlier, within } from './colorSizes'

test.each([
  [6, 10, 6],
  [6, 5, 5],
  [-3, 2, 0],
  [-3, 0, 0],
])('of a stock of %d, %d wanted give %d', (useNumber, wanted, number) => expect(within(useNumber, wanted)).toBe(number))

test('a size whose stock the server does not tell has none', () => {
  const colors = JSON.parse('[{ "colorId": "red", "sizeList": [{ "sizeId": "S" }] }]')
  const [{ useNumber }] = withEarlier(colors, [])[0].sizeList
  expect(within(useNumber, 3)).toBe(0)
})

test('a colour and size opens with what the line had of it', () => {
  const size = (sizeId: string, id?: string) => ({ sizeId, sizeName: sizeId, useNumber: 9, number: 0, id })
  const row = (sizeId: string, number: number, id = '') => ({ goodsId: 'g1', colorId: 'red', sizeId, number, id })
  const colors = [{ colorId: 'red', colorName: '红', sizeList: [size('S', 'c0'), size('M', 'c2'), size('L')] }]
  const [{ sizeList }] = withEarlier(colors, [row('S', 1), row('S', 10, 'c1'), row('M', 2), row('XXL', 5)])
  expect(sizeList.map(({ id, number }) => [id, number])).toEqual([
    ['c1', 10],
    ['c2', 2],
    [undefined, 0],
  ])
})
