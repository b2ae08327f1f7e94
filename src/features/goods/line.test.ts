/*
 * Checks how the figures of a bill line follow from each other: from a sale price with discount
 * and tax, from a price typed by the user, after a change of quantity or unit, and from a tracked
 * price. The results depend on the decimals in the session settings, which are set again before
 * each test. The later tests share one goods that is counted in pieces and in boxes of 12.
 */
import { typedQuantity } from '@/common/utils/numbers'
import { setSysConfig } from '@/common/utils/session'
import { beforeEach, expect, test } from 'vitest'
import { changeUnit, countLine, enterPrice, newLine, priceLine, takeTracked } from './pickedLine'
import type { Goods, GoodsUnit } from '@rules/goods/types'

const keepPlaces = (places: string) =>
  setSysConfig([
    { code: 'unit_price', value: places },
    { code: 'price', value: places },
    { code: 'num', value: places },
    { code: 'separator', value: '1' },
  ])
// Needed because a test below changes the decimals, and the settings would carry over to the tests
// after it.
beforeEach(() => keepPlaces('0.00'))

/**
 * Both rates are percentages. By default there is no discount, which is a rate of 100, and no tax.
 */
const terms = (salePrice: number, discountRate = 100, taxRate = 0) => ({ salePrice, discountRate, taxRate })

// In the first case, 10 at 90 % is 9, and 13 % tax makes it 10.17. Two pieces cost 20.34, of which
// 2.34 is tax.
test.each([
  [terms(10, 90, 13), 2, { discountUnitPrice: 9, taxUnitPrice: 10.17, taxPrice: 2.34, allPrice: 20.34 }],
  [terms(100, 90, 13), 3, { discountUnitPrice: 90, taxUnitPrice: 101.7, taxPrice: 35.1, allPrice: 305.1 }],
  // Halves are rounded up. With binary fractions, a cent would be lost.
  [terms(1.15, 90), 3, { discountUnitPrice: 1.04, allPrice: 3.12 }],
  [terms(2.01, 50), '0.5', { discountUnitPrice: 1.01, allPrice: 0.51 }],
  [terms(12345.67), 1000, { allPrice: 12345670 }],
])('%o for %s pieces', (priceTerms, quantity, prices) => {
  expect(priceLine(priceTerms, quantity)).toMatchObject(prices)
})

test('prices follow the decimals of the account book', () => {
  keepPlaces('0')
  expect(priceLine(terms(9.6, 90), 3)).toMatchObject({ discountUnitPrice: 9, allPrice: 27 })
  // The sign is dropped and the half is rounded up.
  expect(typedQuantity('-2.5')).toBe(3)
  keepPlaces('0.0000')
  // Even with four decimals in the settings, this price gets two: half of 2.47 is 1.235, which
  // becomes 1.24.
  expect(priceLine(terms(2.47, 50), 1)).toMatchObject({ discountUnitPrice: 1.24 })
})

// A typed price after discount or with tax is worked back to the sale price: 9 at 90 % gives 10,
// and 113 with 13 % tax gives 100. From a discount rate of 0 nothing can be worked back, so the
// rate becomes 100. An empty rate also means 100, while a sale price that is not a number becomes
// 0.
test.each([
  [terms(20, 90), 'discountUnitPrice', '9', { salePrice: 10, discountUnitPrice: 9, taxUnitPrice: 9, allPrice: 18 }],
  [terms(20, 100, 13), 'taxUnitPrice', '113', { salePrice: 100, discountUnitPrice: 100, allPrice: 226 }],
  // 9.99 without tax, rounded and taxed again, is not 9.99. The typed price must stay nevertheless.
  [terms(20, 90, 13), 'taxUnitPrice', '9.99', { salePrice: 9.82, taxUnitPrice: 9.99, allPrice: 19.98 }],
  [terms(20, 0), 'discountUnitPrice', '9', { salePrice: 9, discountRate: 100, discountUnitPrice: 9 }],
  [terms(20), 'salePrice', '-1,234.565', { salePrice: 1234.57, allPrice: 2469.14 }],
  [terms(20, 100, 13), 'taxRate', '0', { taxUnitPrice: 20, taxPrice: 0, allPrice: 40 }],
  [terms(20), 'discountRate', '87.5', { discountUnitPrice: 17.5 }],
  [terms(20, 90), 'discountRate', '', { discountRate: 100, allPrice: 40 }],
  [terms(20), 'salePrice', 'abc', { salePrice: 0, allPrice: 0 }],
  // A price of a few cents is not rounded: a leaflet at 0.035 would cost 14 % more.
  [terms(20, 90, 13), 'salePrice', '0.035', { salePrice: 0.035, taxUnitPrice: 0.035595, allPrice: 0.07 }],
  [terms(20, 90), 'discountUnitPrice', '0.0315', { salePrice: 0.035, discountUnitPrice: 0.0315 }],
  [terms(20, 100, 13), 'taxUnitPrice', '0.004', { taxUnitPrice: 0.004, allPrice: 0.01 }],
  // Nor is one that follows from it: rounded, a screw at 0.03 would cost as much with tax or with a discount.
  [terms(0.03), 'taxRate', '13', { taxUnitPrice: 0.0339 }],
  [terms(0.03, 100, 13), 'discountRate', '90', { discountUnitPrice: 0.027, taxUnitPrice: 0.03051 }],
  [terms(0.4, 100, 13), 'taxUnitPrice', '0.03', { salePrice: 0.026548672566, taxUnitPrice: 0.03 }],
] as const)('%o with %s typed as %s, for 2 pieces', (priceTerms, field, value, prices) => {
  expect(enterPrice(priceTerms, 2, field, value)).toMatchObject(prices)
})

test('a typed price with tax stays when the quantity is changed afterwards', () => {
  // 100 without 13 % tax is rounded to 88.5, and taxing that again would give 100.005. The ten
  // pieces must therefore be counted from the typed price to cost exactly 1000.
  const line = { ...priceLine(terms(20, 100, 13), 1), ...enterPrice(terms(20, 100, 13), 1, 'taxUnitPrice', '100') }
  expect(countLine(line, 10)).toMatchObject({ salePrice: 88.5, taxUnitPrice: 100, allPrice: 1000 })
})

// The empty result leaves the line as it is when it is spread over it. For the sale price this
// differs: there, an unreadable text gives 0.
test('an empty discounted price or price with tax changes nothing', () => {
  expect(enterPrice(terms(20), 2, 'taxUnitPrice', '')).toEqual({})
  expect(enterPrice(terms(20), 2, 'discountUnitPrice', '0')).toEqual({})
})

const unit = (id: string, name: string, scale: number, retailPrice: number): GoodsUnit => ({
  id,
  unit: name,
  scale,
  retailPrice,
  specs: `${scale}`,
  barCode: `69${id}`,
  unitType: id === '1' ? '基本单位' : '辅助单位',
  isDefault: id === '1' ? '1' : '0',
})
/**
 * A box costs 110 and not 12 × 10 = 120, so its own price can be told from a converted one.
 */
const [piece, box] = [unit('1', '个', 1, 10), unit('2', '箱', 12, 110)]
/**
 * `defaultUnit` names the box although `isDefault` marks the piece, so the tests show that a new
 * line follows `defaultUnit`.
 */
const goods: Goods = {
  id: 'g1',
  goodsName: '六角螺栓',
  defaultUnit: '箱',
  retailPrice: 10,
  goodsManyNorms: [piece, box],
  goodsInventoryVos: [{ number: 24, useNumber: 12, costPrice: 8 }],
}
const lineFields = { selectNumber: 2, hmxStorehouseId: 'w1', specialColorSize: false }
const inBoxes = { unit: '箱', unit_id: '2', unitScale: 12, norms: '12', goodsCode: '692' }
const inPieces = { unit: '个', unit_id: '1', unitScale: 1, norms: '1', goodsCode: '691' }

test('a new line has the default unit of the goods and its price, until another unit is chosen', () => {
  const line = newLine(goods, lineFields)
  // `number` counts in basic units: 2 boxes of 12 are 24, while the amount is 2 × 110.
  expect(line).toMatchObject({ ...inBoxes, id: 'g1', number: 24, salePrice: 110, allPrice: 220, discountRate: 100 })
  expect(changeUnit(line, piece)).toMatchObject({ ...inPieces, salePrice: 10, allPrice: 20 })
  // The goods has no unit 套, so the line falls back to the basic one.
  expect(newLine({ ...goods, defaultUnit: '套' }, lineFields)).toMatchObject({ ...inPieces, salePrice: 10 })
})

// Small prices are multiplied unrounded, as in 3000 × 0.035 = 105. A price of 1.235 is first
// rounded to 1.24, which gives 3720.
test.each([
  [0.035, 105],
  [0.004, 12],
  [0.25, 750],
  [1.235, 3720],
])('3000 pieces with a retail price of %s cost %s, whether it is proposed or typed', (retailPrice, amount) => {
  const leaflet = { ...goods, defaultUnit: piece.unit, goodsManyNorms: [{ ...piece, retailPrice }] }
  const line = newLine(leaflet, { selectNumber: 3000, hmxStorehouseId: '', specialColorSize: false })
  expect([line.allPrice, enterPrice(line, 3000, 'salePrice', retailPrice).allPrice]).toEqual([amount, amount])
})

// A price that is missing or 0 counts as none. A piece then costs 110 / 12, and a box 12 × 10 =
// 120.
test.each([
  [{ ...piece, retailPrice: undefined }, box, piece, 110 / 12, 110],
  [piece, { ...box, retailPrice: 0 }, box, 120, 240],
])(
  'a line in a unit without its own price converts that of the other unit, also if the unit was chosen later',
  (basic, other, { unit }, price, due) => {
    const line = newLine({ ...goods, goodsManyNorms: [basic, other], defaultUnit: unit }, lineFields)
    expect(line.salePrice).toBeCloseTo(price, 9)
    // The converted price must stay unrounded: 12 pieces at 9.17 would cost 110.04 instead of 110.
    expect({ ...line, ...countLine(line, unit === '个' ? 12 : 2) }.allPrice).toBe(due)
    // Reaches the same price the other way: the line starts in the other unit and is then changed
    // to the one without its own price.
    const [own, former] = unit === '个' ? [basic, other] : [other, basic]
    const inFormer = newLine({ ...goods, goodsManyNorms: [basic, other], defaultUnit: former.unit }, lineFields)
    expect(changeUnit(inFormer, own).salePrice).toBeCloseTo(price, 9)
  },
)

// `val` is the price of a basic unit and `valAuxiliary` that of the unit named with it. If the
// line keeps its box, the price is 12 × 9 = 108, also when the goods does not have the named unit.
test.each([
  [
    'the unit of the tracked price',
    { price: { val: 9, unitAuxiliary: '个', valAuxiliary: 9.5 } },
    false,
    inPieces,
    9.5,
  ],
  ['the unit that the user chose', { price: { val: 9, unitAuxiliary: '个', valAuxiliary: 9.5 } }, true, inBoxes, 108],
  ['its own unit', { price: { val: 9, unitAuxiliary: '桶', valAuxiliary: 50 } }, false, inBoxes, 108],
  ['its own unit and price', { discountRate: '95' }, false, { ...inBoxes, discountRate: 95 }, 110],
])('with a tracked price or discount, a line has %s', (_, tracked, unitChosen, counted, salePrice) => {
  const line = newLine(goods, lineFields)
  expect({ ...line, ...takeTracked(line, tracked, unitChosen) }).toMatchObject({ ...counted, salePrice })
})
