/*
 * Checks with small literal inputs how nested colour and size lists become flat rows, how rows or
 * serial numbers become text, and how a unit, factor or picture is picked from the data of a
 * goods. The fixtures `red` and `goodsManyNorms` are shared between tests. The functions build new
 * values and leave them unchanged, so these tests do not depend on their order.
 */
import { expect, test } from 'vitest'
import {
  describePieces,
  getAttributeOrderInfoRequest,
  getBasicUnitId,
  getGoodsImage,
  getUnitId,
  getUnitScale,
  getUnitScaleById,
  getUpdateSpecialColorSize,
} from './goodsLine'

/**
 * S is kept for its quantity and M only for its id; L has neither and is dropped.
 */
const red = {
  colorId: 'red',
  sizeList: [
    { sizeId: 'S', number: '2', useNumber: 1, id: 'c1' },
    { sizeId: 'M', number: 0, id: 'c2' },
    { sizeId: 'L', number: 0 },
  ],
}

test('colours and sizes with a quantity or an id get a row; the rows of a copy have no ids', () => {
  const goods = [{ id: 'g1', attributeList: [red, { colorId: 'blue' }] }, { id: 'g2' }]
  // `toEqual` ignores undefined properties, so the names and the open quantity need not be listed.
  const rows = [
    { goodsId: 'g1', colorId: 'red', sizeId: 'S', number: '2', useNumber: 1, id: 'c1' },
    { goodsId: 'g1', colorId: 'red', sizeId: 'M', number: 0, useNumber: undefined, id: 'c2' },
  ]
  expect(getAttributeOrderInfoRequest(goods)).toEqual(rows)
  expect(getAttributeOrderInfoRequest(goods, true)).toEqual(rows.map((row) => ({ ...row, id: '' })))
  expect(getAttributeOrderInfoRequest(null)).toEqual([])
})

const cell = (sizeName: string, number: number | string) => ({ sizeId: sizeName, sizeName, number })

test('if a colour and size occurs twice, the first one counts', () => {
  const again = { colorId: 'red', sizeList: [{ sizeId: 'S', number: 9 }] }
  // The later 9 for red S is skipped. Unlike the rows of a loaded bill, these carry no
  // `useNumber`.
  expect(getUpdateSpecialColorSize({ goodsId: 'g1', list: [red, again] })).toEqual([
    { goodsId: 'g1', colorId: 'red', sizeId: 'S', number: '2', id: 'c1' },
    { goodsId: 'g1', colorId: 'red', sizeId: 'M', number: 0, id: 'c2' },
  ])
})

test.each([
  [
    {
      attributeOrderInfoRequest: getUpdateSpecialColorSize({
        goodsId: '1',
        list: [
          { colorId: '1', colorName: '米白', sizeList: [cell('M', 0), cell('L', 2), cell('XL', 4)] },
          { colorId: '2', colorName: '黑', sizeList: [cell('M', '1.00')] },
        ],
      }),
    },
    '米白：L×2、XL×4 黑：M×1',
  ],
  [{ serialNumberList: [{ hmxSerialNumber1: 'A1', hmxSerialNumber2: 'A2' }, { hmxSerialNumber1: 'B1' }] }, 'A1/A2 B1'],
  [{ attributeOrderInfoRequest: [], serialNumberList: [{}] }, ''],
])('the pieces of %j', (line, text) => expect(describePieces(line)).toBe(text))

/**
 * Two units share a name, so only the factor tells them apart. It is compared as a number: 24
 * finds "24.00".
 */
const goodsManyNorms = [
  { id: 'u1', unit: '个', scale: '1' },
  { id: 'u2', unit: '箱', scale: '12' },
  { id: 'u3', unit: '箱', scale: '24.00' },
]

// The default unit counts only if the unit or its factor is missing: 箱 with 6 gives an empty id,
// although 个 is the default.
test.each([
  [{ unit: '箱', unitScale: 24 }, 'u3'],
  [{ unit: '箱', scale: 12 }, 'u2'],
  [{ unit: '箱', unitScale: 6, defaultUnit: '个' }, ''],
  [{ unit: '箱', defaultUnit: '个' }, 'u1'],
  [{}, ''],
])('the unit id of a line with %o is "%s"', (line, id) => {
  expect(getUnitId({ ...line, goodsManyNorms })).toBe(id)
})

test('the conversion factor is that of the unit or, without a unit, 1', () => {
  expect(getUnitScaleById(goodsManyNorms, 'u2')).toBe('12')
  // An id that is not in the list gives undefined, not 1, so the caller can tell it from a line
  // without a unit.
  expect(getUnitScaleById(goodsManyNorms, 'gone')).toBeUndefined()
  expect([getUnitScaleById(goodsManyNorms, ''), getUnitScaleById([], 'u2')]).toEqual(['1', '1'])
})

test.each([
  ['a.JPG,b.png', 'a.JPG'],
  ['a.pdf', '/static/images/default_goods.png'],
  [null, '/static/images/default_goods.png'],
])('the picture of %s is %s', (pictures, shown) => {
  expect(getGoodsImage(pictures)).toBe(shown)
})

test('a single unit is the basic one; among several it is marked', () => {
  const piece = { id: '1', unit: '个', scale: 1, unitType: '基本单位' }
  const box = { id: '2', unit: '箱', scale: 12 }
  // A single unit is taken without a look at its `unitType`, which `box` lacks.
  expect([[], [box], [box, piece]].map(getBasicUnitId)).toEqual(['', '2', '1'])
  expect(getUnitScale([piece, box], '箱')).toBe(12)
  expect(getUnitScale([piece, box], '')).toBe('')
})
