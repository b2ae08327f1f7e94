/*
 * Checks with worked figures how a line keeps its amounts consistent while its price, unit or
 * quantity changes, and how its unit is read from the wire. Most cases build a line, let
 * `changeLine` fill in the derived prices, apply one change and compare. The functions write into
 * the line they are given, so the order of the calls within a case matters.
 */
import { inUnit, pricesInUnit } from '@rules/bill/pieces'
import type { BillLine } from '@rules/bill/types'
import type { GoodsUnit } from '@rules/goods/types'
import { expect, test } from 'vitest'
import { changeLine, changePrice, countPieces, keepToStock, pickedPricesInUnit, usualPrices } from './lines'
import { readLine } from './wire'

/**
 * The derived prices and `goodsManyNorms` are left out: a case that needs the former calls
 * `changeLine` with no changes first, and one that looks up units passes the latter.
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

// 100 less 10% is 90, and 13% tax makes it 101.7, so three cost 305.1. A gift sets only `allPrice`
// to 0 and leaves the tax at 35.1. Typing 113 with tax works backwards to a `salePrice` of 100.
test('a line follows its terms, and a typed price leads back to them', () => {
  const sold = line()
  changeLine(sold, {})
  expect(sold).toMatchObject({ discountUnitPrice: 90, taxUnitPrice: 101.7, taxPrice: 35.1, allPrice: 305.1 })
  changeLine(sold, { isGive: true })
  expect(sold).toMatchObject({ allPrice: 0, taxPrice: 35.1 })

  const typed = line({ discountRate: 100 })
  changePrice(typed, 'taxUnitPrice', '113')
  expect(typed).toMatchObject({ salePrice: 100, discountUnitPrice: 100, allPrice: 339 })
})

/** A box of so many pieces, and one piece. */
function unitsOf(scale: number, retailPrice = 0): [GoodsUnit, GoodsUnit] {
  // The price of a piece is not rounded: a box of 500 at 17.5 gives 0.035.
  const piece = { id: 'p', unit: '个', scale: 1, retailPrice: retailPrice / scale, unitType: '基本单位' } as GoodsUnit
  return [{ ...piece, id: 'b', unit: '盒', scale, retailPrice, unitType: '辅助单位' }, piece]
}

// The last row shows that rounding happens on the way: 99.99 × 0.875 × 1.13 is 98.8651, which
// would be 98.87 if it were rounded only at the end.
test.each([
  ['a box of 12', 12, { salePrice: 120 }, 120],
  ['a box of 12 that does not divide', 12, { salePrice: 100 }, 100],
  ['a cheap box of 500', 500, { salePrice: 17.5 }, 17.5],
  ['pieces of a few cents', 24, { salePrice: 0.72 }, 0.72],
  ['a discount', 500, { salePrice: 17.5, discountRate: 90 }, 15.75],
  ['a tax', 12, { salePrice: 100, taxRate: 13 }, 113],
  ['a discount and a tax', 7, { salePrice: 99.99, discountRate: 87.5, taxRate: 13 }, 98.86],
])('as many pieces cost as much as their box, and the price comes back with it: %s', (_case, scale, given, amount) => {
  const [box, piece] = unitsOf(scale)
  const sold = line({
    discountRate: 100,
    taxRate: 0,
    number: 1,
    ...inUnit(box),
    goodsManyNorms: [piece, box],
    ...given,
  })
  changeLine(sold, {})
  // A copy, because `changeLine` writes into `sold` itself.
  const before = { ...sold }
  expect(sold.allPrice).toBe(amount)

  // `pricesInUnit` must see the line while it is still in the old unit, so the new unit and its
  // prices go into one change.
  changeLine(sold, { ...inUnit(piece), ...pricesInUnit(sold, piece) })
  changeLine(sold, { number: scale })
  expect(sold.allPrice).toBe(amount)
  changeLine(sold, { ...inUnit(box), ...pricesInUnit(sold, box), number: 1 })
  expect(sold).toEqual(before)
})

// A piece of the box is 9.99 / 12 = 0.8325; cut to 0.83, 24 of them would cost 19.92 instead of
// 19.98. Likewise 0.035 less 20% is 0.028, and 500 of those cost 14, where 0.03 would make 15.
test('a typed price stays in another unit, and so does a discount that is typed there', () => {
  const [box, piece] = unitsOf(12)
  const sold = line({ number: 2, ...inUnit(box), discountRate: 90, taxRate: 13 })
  changePrice(sold, 'taxUnitPrice', '9.99')
  changeLine(sold, { ...inUnit(piece), ...pricesInUnit(sold, piece), number: 24 })
  expect(sold.allPrice).toBe(19.98)

  const cheap = line({ number: 500, ...inUnit(piece), salePrice: 0.035, taxRate: 0 })
  changePrice(cheap, 'discountRate', '80')
  expect(cheap).toMatchObject({ allPrice: 14 })
})

test('only a line that calls another bill keeps its price, unless its bill says otherwise', () => {
  const [box, piece] = unitsOf(500, 17.5)
  const own = line({ ...inUnit(piece), goodsManyNorms: [piece, box], salePrice: 0.05, discountRate: 100, taxRate: 0 })
  changeLine(own, {})
  expect(usualPrices(own, box)).toEqual({ salePrice: 17.5 })
  // The called line keeps its own 0.05 a piece, so a box of 500 costs 25 and not the listed 17.5.
  expect(usualPrices({ ...own, callDocumentId: 'o1' }, box)).toMatchObject({ salePrice: 25 })
  // The listed 0.035 rounds to 0.04, not to 0.05, so this price does not count as a cut one and is
  // converted as it stands.
  expect(pickedPricesInUnit(own, box)).toMatchObject({ salePrice: 25 })
  // The goods costs 0.035, of which the picker has made 0.04.
  expect(pickedPricesInUnit({ ...own, salePrice: 0.04 }, box)).toEqual({ salePrice: 17.5 })
})

// 6 of 12 is exactly 0.5 box, but 5 / 12 and 1501 / 500 = 3.002 need more than two decimals. Those
// lines go over to pieces, at 120 / 12 = 10 and 120 / 500 = 0.24 each.
test.each([
  ['half a box', 12, 6, { unit: '盒', number: 0.5, allPrice: 60 }],
  ['a part that two decimals cannot say', 12, 5, { unit: '个', number: 5, allPrice: 50 }],
  ['many boxes and a piece', 500, 1501, { unit: '个', number: 1501, allPrice: 360.24 }],
])('%s is counted in whole pieces', (_case, scale, pieces, counted) => {
  const [box, piece] = unitsOf(scale)
  const taken = line({ ...inUnit(box), goodsManyNorms: [piece, box], salePrice: 120, discountRate: 100, taxRate: 0 })
  changeLine(taken, {})
  countPieces(taken, pieces)
  expect(taken).toMatchObject(counted)
})

// `useNumber` counts basic units: 3 boxes of six want 18. With 15 left that becomes 2.5 boxes, but
// 16 / 6 has no two-decimal form, so the line turns to 16 pieces. A negative stock leaves 0, and a
// service is not limited at all.
test.each([
  ['more than there is', { number: 5, useNumber: 3 }, { number: 3 }],
  ['in boxes of six', { number: 3, unitScale: 6, useNumber: 15 }, { number: 2.5 }],
  ['a part of a box', { number: 3, unitScale: 6, useNumber: 16 }, { number: 16, unit: '个' }],
  ['nothing left', { number: 1, useNumber: -2 }, { number: 0 }],
  ['a service', { number: 5, useNumber: 0, goodsNatureId: '2' }, { number: 5 }],
])('the stock allows: %s', (_case, given, left) => {
  const wanted = line({ goodsManyNorms: unitsOf(6).reverse(), ...given })
  keepToStock(wanted)
  expect(wanted).toMatchObject(left)
})

test('pieces that are left of a box cost what a piece does', () => {
  const [box, piece] = unitsOf(6, 90)
  const terms = { salePrice: 90, discountRate: 100, taxRate: 0 }
  const wanted = line({ ...inUnit(box), goodsManyNorms: [piece, box], ...terms, useNumber: 16 })
  changeLine(wanted, {})
  // The 3 boxes want 18 pieces and 16 are left, so the unit changes and `usualPrices` supplies the
  // price of a piece: 90 / 6 = 15, and 16 × 15 = 240.
  keepToStock(wanted, usualPrices)
  expect(wanted).toMatchObject({ number: 16, salePrice: 15, taxUnitPrice: 15, allPrice: 240 })
})

test('a line keeps its unit, whatever that is called by now', () => {
  const goodsManyNorms = [
    { id: '1', unit: '个', scale: 1 },
    { id: '2', unit: '大箱', scale: 12 },
  ]
  const told = { goodsId: '5', number: 2, salePrice: 30, unit: '箱', unitScale: 12, goodsManyNorms }
  // The `unit_id` outweighs the stored name 箱, which no unit of the goods bears now. Without an
  // id, as in the next case, a line with the present name still gets its `unit_id`.
  expect(readLine({ ...told, unit_id: '2' }, 'out')).toMatchObject({ unit: '大箱', unit_id: '2', unitScale: 12 })
  expect(readLine({ ...told, unit: '大箱' }, 'out')).toMatchObject({ unit: '大箱', unit_id: '2' })
})
