/*
 * Checks how a goods record is validated, read from a reply, prepared for saving and filled in
 * from barcode data. Most cases start from `bulb`, a valid goods, and change just the fields under
 * test. Its unit list holds the shared object `base` itself, and `fillFromBarcode` writes into
 * that object. The barcode test therefore has to stay behind the test that expects the price 2.35
 * from `base`.
 */
import { expect, test } from 'vitest'
import { blankGoods, goodsFault, readGoods, fillFromBarcode, goodsToSend } from './record'
import { newOpeningStock, newStockWarning, warningTotals } from './stock'
import type { EditedGoods, Goods } from './types'
import { newAuxiliaryUnit } from './units'

/**
 * The blank unit has no name, which validation rejects, so one is set here.
 */
const base = { ...blankGoods().goodsManyNorms[0], unit: '个', retailPrice: '2.35', discountRatioOne: '90' }
/**
 * `more` is spread last and replaces whole lists: a case that passes `goodsManyNorms` has to
 * include the basic unit itself.
 */
const bulb = (more: Partial<EditedGoods> = {}): EditedGoods => ({
  ...blankGoods(),
  goodsName: '球泡',
  goodsManyNorms: [base],
  ...more,
})
const box = { ...newAuxiliaryUnit(base), unit: '盒' }

test('a new auxiliary unit has the prices of the basic one', () => {
  expect(newAuxiliaryUnit(base)).toMatchObject({
    retailPrice: 2.35,
    presetBidPrice: 0,
    discountRatioOne: '90',
    discountRatioTwo: '100',
  })
})

test('the limits for all warehouses together are the sum of the limits without their decimals', () => {
  const limits = ['5.8', '3', ''].map((miniStock) => ({ ...newStockWarning(), miniStock }))
  expect(warningTotals(limits)).toEqual({ miniStock: 8, highStock: 0 })
})

// Only the first failing check is reported, so each case must pass all the checks before its own.
// The first row of warnings and of opening stock is exempt from the warehouse checks, hence the
// two rows in those cases.
test.each<[string | undefined, Partial<EditedGoods>]>([
  [undefined, {}],
  ['商品名称不能为空', { goodsName: ' ' }],
  ['基本单位不能为空', { goodsManyNorms: blankGoods().goodsManyNorms }],
  ['开启颜色尺码后不支持多单位', { specialFunctionType: '1', goodsManyNorms: [base, box] }],
  ['开启序列号后不支持多单位', { specialFunctionType: '2', multiPriceStatus: true }],
  ['颜色尺码开启后请先选择颜色和尺码属性', { specialFunctionType: '1', specialFunctionColorId: '3' }],
  [
    undefined,
    { specialFunctionType: '1', specialFunctionColorId: '3', specialFunctionSizeId: '4', multiPriceStatus: true },
  ],
  ['辅助单位的单位和换算比例不能为空！', { goodsManyNorms: [base, { ...box, unit: '' }] }],
  ['辅助单位的单位和换算比例不能为空！', { goodsManyNorms: [base, { ...box, scale: '' }] }],
  ['辅助单位的换算比例不能为0！', { goodsManyNorms: [base, { ...box, scale: '0' }] }],
  ['分仓库预警的仓库名称不能为空！', { goodsWarnings: [newStockWarning(), newStockWarning()] }],
  ['分仓库期初的仓库名称不能为空！', { initialInventoryInfos: [newOpeningStock(), newOpeningStock()] }],
  [
    '分仓库期初的单位必须选择！',
    { initialInventoryInfos: [newOpeningStock(), { ...newOpeningStock(), storehouseId: '2' }] },
  ],
])('validating a goods returns %s', (fault, changes) => expect(goodsFault(bulb(changes))).toBe(fault))

test('a stored goods is sent with the id of its basic unit, a new one with the name', () => {
  const units = [{ id: '7', unitName: '个' }]
  // 箱 is not among the units of this goods, so the default falls back to the basic unit.
  expect(goodsToSend(bulb({ id: '1', defaultUnit: '箱' }), units)).toMatchObject({ baseUnit: '7', defaultUnit: '个' })
  expect(goodsToSend(bulb(), units).baseUnit).toBe('个')
})

test('the switches of a goods are read from text', () => {
  // The text "false" would be truthy if it were used as a boolean.
  const sent = { ...bulb(), stockWarningStatus: 'false', multiPriceStatus: 'true' } as Goods
  expect(readGoods(sent)).toMatchObject({ stockWarningStatus: false, multiPriceStatus: true })
})

test('the data for a barcode fills in a goods, and empties the fields that it lacks', () => {
  const goods = bulb()
  // Everything but digits and dots is removed from the price: "￥12.50元" becomes 12.5.
  fillFromBarcode(goods, { barcode: '69', name: '胶带', type: '50mm', price: '￥12.50元' })
  expect(goods).toMatchObject({
    goodsName: '胶带',
    productionAddress: '',
    goodsManyNorms: [{ barCode: '69', specs: '50mm', retailPrice: 12.5 }],
  })
  // The second call gets the same goods, to show that no value of the first barcode remains.
  fillFromBarcode(goods, { barcode: '70' })
  expect(goods).toMatchObject({ goodsName: '', goodsManyNorms: [{ barCode: '70', specs: '', retailPrice: undefined }] })
})
