/*
 * Pins down how quantities become basic units, and which fields of a line change when another bill
 * takes over its open quantity. One table checks the bare conversion; the other lays overrides
 * over a sample line. Both compare exactly, so a stray decimal or an extra defined field fails a
 * case.
 */
import { expect, test } from 'vitest'
import { openPart, toBasicUnits } from './lineQuantities'
import type { BillLine } from './types'

/**
 * One scale is a number and the other a text, so both forms have to work.
 */
const units = [
  { id: 'piece', unit: '件', scale: 1 },
  { id: 'box', unit: '箱', scale: '12' },
]
/**
 * Prices are per box of 12, so per piece they become 100 / 12 = 8.333333333333, 7.5 and 8.475.
 */
const ordered = (more: object) =>
  ({
    number: 2,
    unit_id: 'box',
    unitScale: 12,
    goodsManyNorms: units,
    salePrice: 100,
    discountUnitPrice: 90,
    taxUnitPrice: 101.7,
    specialFunctionType: '',
    attributeOrderInfoRequest: [],
    ...more,
  }) as unknown as BillLine

// 1.583333 × 12 is 18.999996, but 19 is expected, since 19 / 12 rounds to 1.583333. With only two
// decimals, 1.58 stays at 18.96.
test.each([
  [1.583333, 12, 19],
  [19 / 12, 12, 19],
  [0.002, 500, 1],
  [0.666, 2.5, 1.665],
  [1.58, 12, 18.96],
  [28.516, 45.72, 1303.75152],
  [38.900069991, 0.9144, 35.570224],
  [3, 12, 36],
])('%s in a unit of %s basic units are %s basic units', (number, unitScale, pieces) =>
  expect(toBasicUnits(number, unitScale)).toBe(pieces),
)

const [small, large] = [5, 5].map((number, place) => ({ goodsId: 'g', colorId: '1', sizeId: `${place}`, number }))
/**
 * Called without arguments, it leaves `openNumber` undefined in both cells, which stands for
 * unknown open quantities, unlike 0.
 */
const shirts = (...open: (number | undefined)[]) => ({
  number: 10,
  unitScale: 1,
  specialFunctionType: '1',
  attributeOrderInfoRequest: [small, large].map((cell, place) => ({ ...cell, openNumber: open[place] })),
})

// In the converted case, 0.416667 and 1 box become 5 and 12 pieces, which add up to the 17 of the
// line.
test.each<[string, object, number, object]>([
  ['a quantity with two decimals keeps its unit', {}, 1.5, { number: 1.5 }],
  [
    'a quantity with more decimals is converted to the basic unit, with its prices',
    {},
    1.583333,
    {
      number: 19,
      unit_id: 'piece',
      unit: '件',
      unitScale: 1,
      norms: '',
      goodsCode: '',
      salePrice: 8.333333333333,
      discountUnitPrice: 7.5,
      taxUnitPrice: 8.475,
    },
  ],
  ['without a basic unit, the quantity keeps its decimals', { goodsManyNorms: [] }, 1.583333, { number: 1.583333 }],
  [
    'only the open colours and sizes are taken over',
    shirts(0, 5),
    5,
    { number: 5, attributeOrderInfoRequest: [large] },
  ],
  [
    'colours and sizes are converted to the basic unit together with their line',
    { ...shirts(0.416667, 1), number: 10, unitScale: 12 },
    1.416667,
    {
      unit_id: 'piece',
      unit: '件',
      unitScale: 1,
      norms: '',
      goodsCode: '',
      salePrice: 8.333333333333,
      discountUnitPrice: 7.5,
      taxUnitPrice: 8.475,
      number: 17,
      attributeOrderInfoRequest: [
        { ...small, number: 5 },
        { ...large, number: 12 },
      ],
    },
  ],
  [
    'without open quantities of its colours and sizes, the line comes empty',
    shirts(),
    5,
    { number: 0, attributeOrderInfoRequest: [] },
  ],
  ['a completed line comes empty', shirts(0, 0), 0, { number: 0, attributeOrderInfoRequest: [] }],
  ['a line that is open as a whole stays unchanged', shirts(), 10, { number: 10 }],
])('taking over the open quantity of a line: %s', (_case, line, open, brought) =>
  expect(openPart(ordered(line), open)).toEqual(brought),
)
