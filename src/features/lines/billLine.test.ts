/*
 * Checks how a goods line keeps its prices, amounts, unit, quantity and counted time consistent
 * when one of them changes. Fixtures are plain objects from `line`, and the functions under test,
 * apart from those that return a copy or a set of prices, change them in place, so the order of
 * calls within a test matters. Amounts are compared as exact numbers, which makes the tables
 * sensitive to where a price is rounded.
 */
import { unitFields, pricesInUnit } from '@rules/bill/lineQuantities'
import type { BillLine } from '@rules/bill/types'
import type { GoodsUnit } from '@rules/goods/types'
import { expect, test } from 'vitest'
import {
  addToLine,
  changeLine,
  changePrice,
  copyLine,
  defaultPricesInUnit,
  enterPieces,
  reduceToStock,
  setPieces,
} from './billLine'
import { readLine } from './wire'

/**
 * The cast hides absent fields from the type checker. There is no `allPrice` here, for instance,
 * so a test that compares amounts must first let `changeLine` or `changePrice` compute them.
 */
const line = (more: Partial<BillLine> = {}) =>
  ({
    id: 'x',
    side: 'out',
    goodsId: '1',
    goodsNatureId: '1',
    number: 3,
    unitScale: 1,
    useNumber: 100,
    salePrice: 100,
    discountRate: 90,
    taxRate: 13,
    specialFunctionType: '',
    attributeOrderInfoRequest: [],
    serialNumberList: [],
    ...more,
  }) as unknown as BillLine

test('prices follow from unit price, discount and tax, and a typed price changes the unit price', () => {
  const sold = line()
  // Empty changes still recompute: 100 at 90% is 90, with 13% tax 101.7, and three of them carry
  // 35.1 tax and cost 305.1.
  changeLine(sold, {})
  expect(sold).toMatchObject({ discountUnitPrice: 90, taxUnitPrice: 101.7, taxPrice: 35.1, allPrice: 305.1 })
  // A gift loses only its amount. `assignToLine` sets `allPrice` to 0 after the computed values
  // are assigned, and leaves the tax alone.
  changeLine(sold, { isGive: true })
  expect(sold).toMatchObject({ allPrice: 0, taxPrice: 35.1 })

  const typed = line({ discountRate: 100 })
  // Works backwards: 113 with 13% tax is 100 before tax, and without a discount that is also the
  // unit price.
  changePrice(typed, 'taxUnitPrice', '113')
  expect(typed).toMatchObject({ salePrice: 100, discountUnitPrice: 100, allPrice: 339 })
})

/** A box that holds `scale` pieces, and a piece. */
function unitsOf(scale: number, retailPrice = 0): [GoodsUnit, GoodsUnit] {
  const piece = { id: 'p', unit: '个', scale: 1, retailPrice: retailPrice / scale, unitType: '基本单位' } as GoodsUnit
  return [{ ...piece, id: 'b', unit: '盒', scale, retailPrice, unitType: '辅助单位' }, piece]
}

// In the last row the discounted price is 87.49125. Rounded to 87.49 before tax it gives 98.86,
// while the unrounded price would give 98.87.
test.each([
  ['a box of 12', 12, { salePrice: 120 }, 120],
  ['a box of 12 that does not divide', 12, { salePrice: 100 }, 100],
  ['a cheap box of 500', 500, { salePrice: 17.5 }, 17.5],
  ['pieces of a few cents', 24, { salePrice: 0.72 }, 0.72],
  ['a discount', 500, { salePrice: 17.5, discountRate: 90 }, 15.75],
  ['a tax', 12, { salePrice: 100, taxRate: 13 }, 113],
  ['a discount and a tax', 7, { salePrice: 99.99, discountRate: 87.5, taxRate: 13 }, 98.86],
])(
  'changing from a box to its pieces keeps the amount, and changing back restores the prices: %s',
  (_case, scale, fields, amount) => {
    const [box, piece] = unitsOf(scale)
    const sold = line({
      discountRate: 100,
      taxRate: 0,
      number: 1,
      ...unitFields(box),
      goodsManyNorms: [piece, box],
      ...fields,
    })
    changeLine(sold, {})
    // A shallow copy is enough to compare with later, but it must come after the first
    // `changeLine`, which fills in the computed prices.
    const before = { ...sold }
    expect(sold.allPrice).toBe(amount)

    // Unit and quantity change in two steps, so for a moment the line holds one piece. The second
    // call changes no price, discount or tax, so the converted unit prices are kept. For 100 a
    // box, pieces at a rounded 8.33 would add up to 99.96.
    changeLine(sold, { ...unitFields(piece), ...pricesInUnit(sold, piece) })
    changeLine(sold, { number: scale })
    expect(sold.allPrice).toBe(amount)
    // `pricesInUnit` reads the line before `changeLine` alters it, so it still converts from the
    // piece to the box.
    changeLine(sold, { ...unitFields(box), ...pricesInUnit(sold, box), number: 1 })
    expect(sold).toEqual(before)
  },
)

test('a typed price keeps its amount in another unit, and a discount can be typed there', () => {
  const [box, piece] = unitsOf(12)
  const sold = line({ number: 2, ...unitFields(box), discountRate: 90, taxRate: 13 })
  changePrice(sold, 'taxUnitPrice', '9.99')
  // Two boxes at 9.99 make 19.98. A piece costs 0.8325, and rounding that to 0.83 would turn 24
  // pieces into 19.92.
  changeLine(sold, { ...unitFields(piece), ...pricesInUnit(sold, piece), number: 24 })
  expect(sold.allPrice).toBe(19.98)

  // 80% of 0.035 is 0.028, so 500 pieces cost 14. Rounded to 0.03 each, they would cost 15.
  const cheap = line({ number: 500, ...unitFields(piece), salePrice: 0.035, taxRate: 0 })
  changePrice(cheap, 'discountRate', '80')
  expect(cheap).toMatchObject({ allPrice: 14 })
})

test.each([
  ['salePrice', '12000', 12000, true],
  ['salePrice', '0', 0, true],
  // An emptied field names no price, unlike a 0 for waste.
  ['salePrice', '', 0, false],
  ['taxUnitPrice', '90', 90, true],
  ['discountRate', '50', 12000, false],
] as const)('%s typed as "%s": the price is %s, and counts as typed: %s', (field, typed, salePrice, isPriceTyped) => {
  // Starts with `isPriceTyped` false, so a true can only come from `changePrice`. Without discount
  // and tax, a typed `taxUnitPrice` equals the `salePrice`.
  const proposed = line({ salePrice: 12000, discountRate: 100, taxRate: 0, isPriceTyped: false })
  changePrice(proposed, field, typed)
  expect(proposed).toMatchObject({ salePrice, isPriceTyped })
})

test('nobody has typed the price of a copied line on its new bill', () => {
  expect(copyLine(line({ isPriceTyped: true }), false)).toMatchObject({ salePrice: 100, isPriceTyped: false })
})

test('in another unit, a called-in line converts its price, and others take the price of the unit', () => {
  const [box, piece] = unitsOf(500, 17.5)
  // The price of 0.05 differs on purpose from the retail price of a piece, 17.5 / 500 = 0.035.
  // Converted to a box it gives 25, so the two ways to find a price cannot be confused.
  const uncalled = line({
    ...unitFields(piece),
    goodsManyNorms: [piece, box],
    salePrice: 0.05,
    discountRate: 100,
    taxRate: 0,
  })
  changeLine(uncalled, {})
  expect(defaultPricesInUnit(uncalled, box)).toEqual({ isPriceTyped: false, salePrice: 17.5 })
  expect(defaultPricesInUnit({ ...uncalled, callDocumentId: 'o1' }, box)).toMatchObject({ salePrice: 25 })
})

// 6 of 12 pieces are 0.5 boxes, but 5 of 12 are 0.4166… and 1501 of 500 are 3.002, so those two
// lines switch to pieces. The price follows: 120 / 500 = 0.24, times 1501 is 360.24.
test.each([
  ['half a box', 12, 6, { unit: '盒', number: 0.5, allPrice: 60 }],
  ['a part that needs more than two decimals', 12, 5, { unit: '个', number: 5, allPrice: 50 }],
  ['many boxes and a piece', 500, 1501, { unit: '个', number: 1501, allPrice: 360.24 }],
])('a quantity in basic units changes the unit if two decimals are not enough: %s', (_case, scale, pieces, counted) => {
  const [box, piece] = unitsOf(scale)
  const sold = line({ ...unitFields(box), goodsManyNorms: [piece, box], salePrice: 120, discountRate: 100, taxRate: 0 })
  changeLine(sold, {})
  setPieces(sold, pieces)
  expect(sold).toMatchObject(counted)
})

// Whole boxes are kept, so 67 / 12 = 5.58 becomes 5, while a basic unit keeps two decimals, so
// 3.256 becomes 3.25. Negative stock counts as 0. A single colour and size takes over the reduced
// quantity.
test.each([
  ['more than the stock', { number: 5, useNumber: 3 }, { number: 3 }],
  ['a part of a metre', { number: 5, useNumber: 3.256 }, { number: 3.25 }],
  ['boxes of twelve', { number: 12, unitScale: 12, useNumber: 67 }, { number: 5, unitScale: 12 }],
  ['less than a box', { number: 1, unitScale: 12, useNumber: 7 }, { number: 0, unitScale: 12 }],
  ['no stock', { number: 1, useNumber: -2 }, { number: 0 }],
  [
    'one colour and size',
    { number: 5, useNumber: 3, attributeOrderInfoRequest: [{ goodsId: '1', colorId: '2', sizeId: '3', number: 5 }] },
    { number: 3, attributeOrderInfoRequest: [{ colorId: '2', number: 3 }] },
  ],
  ['a service', { number: 5, useNumber: 0, goodsNatureId: '2' }, { number: 5 }],
])('a quantity is reduced to the usable stock, except for services: %s', (_case, fields, left) => {
  const sold = line({ goodsManyNorms: unitsOf(6).reverse(), ...fields })
  reduceToStock(sold)
  expect(sold).toMatchObject(left)
})

test('a line finds its unit by id, even if the unit has been renamed', () => {
  const goodsManyNorms = [
    { id: '1', unit: '个', scale: 1 },
    { id: '2', unit: '大箱', scale: 12 },
  ]
  const reply = { goodsId: '5', number: 2, salePrice: 30, unit: '箱', unitScale: 12, goodsManyNorms }
  // The id wins over the outdated name in the reply, and the line takes the current name. Without
  // an id, as in the second case, the current name leads to the unit and its id.
  expect(readLine({ ...reply, unit_id: '2' }, 'out')).toMatchObject({ unit: '大箱', unit_id: '2', unitScale: 12 })
  expect(readLine({ ...reply, unit: '大箱' }, 'out')).toMatchObject({ unit: '大箱', unit_id: '2' })
})

/**
 * The position of a number becomes its colour, so `cells(4, 6)` and `cells(3, 6)` describe the
 * same two colours with one quantity changed.
 */
const cells = (...numbers: (number | string)[]) => ({
  attributeOrderInfoRequest: numbers.map((number, index) => ({
    goodsId: '1',
    colorId: `${index}`,
    sizeId: '1',
    number,
  })),
})
const serials = (...numbers: string[]) => ({
  serialNumberList: numbers.map((hmxSerialNumber1) => ({ hmxSerialNumber1 })),
})

// The time stays at 09:00 if everything counted before is still there. '4.00' and 4 are the same
// quantity, because `piecesOf` compares numbers, and it skips cells with 0. A line with nothing
// counted also passes as added to, but its `number` of 0 makes `addToLine` take the new time. A
// unit is not a quantity field, so correcting it leaves the time alone.
test.each([
  ['one more is scanned', addToLine, { number: 4 }, { number: 5 }, '09:00'],
  ['the first is scanned', addToLine, { number: 0 }, { number: 1 }, '10:00'],
  ['a quantity is typed', changeLine, { number: 4 }, { number: 5 }, '10:00'],
  ['the unit is corrected', changeLine, { number: 4 }, { unitScale: 12 }, '09:00'],
  ['another colour is counted', enterPieces, cells('4.00', 0), cells(4, 6), '09:00'],
  ['a colour is counted again', enterPieces, cells(4, 6), cells(3, 6), '10:00'],
  ['the first colour is counted', enterPieces, { number: 0, ...cells(0) }, cells(4), '10:00'],
  ['another serial number is found', enterPieces, serials('A'), serials('B', 'A'), '09:00'],
  ['a serial number is gone', enterPieces, serials('A', 'B'), serials('B', 'C'), '10:00'],
])('what is only added to a counted quantity leaves its time: %s', (_case, change, former, changes, countedTime) => {
  const counted = line({ countedTime: '09:00', ...former })
  // 10:00 stands for the moment when the new count began. Without it, the functions would fall
  // back to the current time.
  change(counted, changes, '10:00')
  expect(counted).toMatchObject({ ...changes, countedTime })
})
