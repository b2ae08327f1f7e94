/*
 * Tests the goods requests from end to end, together with the page's own functions for copying
 * goods, deriving prices and preparing batch changes. Each test sends requests through `ask`, or
 * through the `ask` of a hired member with fewer rights, and reads the goods back to see what was
 * stored. Several tests read a list, let another request change the goods, and then send figures
 * from the old list, because this is where changes by two users could overwrite each other.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  adjust,
  adjustable,
  changedFields,
  figuresBehind,
  firstAdjustments,
  modes,
  type AdjustedGoods,
  type Adjustment,
} from '@/features/goods/batchPrices'
import { changedTexts, commonTexts, extensionsOf, textsToWrite } from '@/features/goods/extension'
import { goodsLayout } from '@/common/columns/goods'
import { billTypes } from '@rules/bill/numbers'
import { copyGoods, goodsToSend, readGoods } from '@rules/goods/record'
import type { GoodsUnit } from '@rules/goods/types'
import { derivePrices, newAuxiliaryUnit } from '@rules/goods/units'
import { goodsState } from '@rules/states'
import { changeBookState, costData } from '../access/books'
import { bill, createBusiness, line } from '../testing'
import { goods, markUsed, units, type StoredGoods } from './goods'

type Business = ReturnType<typeof createBusiness>
let business: Business
let ask: Business['ask']
let hire: Business['hire']
// Each test starts with its own business, so names and barcodes can be used again. `gloves` relies
// on the two places having the ids 1 and 2, in this order.
beforeEach(() => void ({ ask, hire } = business = createBusiness({ places: ['主仓', '门店'] })))

const path = '/hmxGoods/hmxGoods'
const add = (given: object): Promise<string> => ask(`POST ${path}/appAdd`, given)
const save = (given: object) => ask(`PUT ${path}/appEdit`, given)
const read = async (id: string) => readGoods(await ask(`GET ${path}/queryById`, { id }))

const unit = (name: string, scale: number, more = {}) => ({ unit: name, scale, ...more })
/**
 * A goods with two units, a warning level and opening stock. It is a function so that each test
 * gets fresh objects. The 999 pieces in the opening stock are wrong on purpose, since 3 packs of
 * 12 are 36.
 */
const gloves = () => {
  const [main, shop] = ['1', '2']
  return {
    goodsName: '劳保手套',
    defaultUnit: '包',
    multiPriceStatus: true,
    extendField2: '加厚',
    goodsManyNorms: [
      unit('双', 1, { unitType: '基本单位', barCode: '2000000000015', specs: '均码', retailPrice: 2.35 }),
      unit('包', 12, { unitType: '辅助单位', barCode: '2000000000022', retailPrice: 28.2, discountRatioOne: 95 }),
    ],
    goodsWarnings: [
      { hmxStorehouseId: '', hmxStorehouseName: '总仓库预警', miniStock: 60, highStock: 600 },
      { hmxStorehouseId: main, hmxStorehouseName: '主仓', miniStock: 60, highStock: 600 },
    ],
    initialInventoryInfos: [
      { storehouseId: main, number: '' },
      { storehouseId: shop, number: 3, unit: '包', scale: 12, zsNumber: 999, costPrice: 20, stockPrice: 60 },
    ],
  }
}

test('a goods is read as it was saved, can be changed, and can be copied as a new one', async () => {
  changeBookState({ opened: false })
  const given = gloves()
  const id = await add(given)
  const stored = await read(id)
  // The number of pieces is computed from the packs, 3 × 12 = 36, and the 999 that was sent is not
  // kept. The barcode, specification and price of the basic unit also appear on the goods itself.
  expect(stored).toMatchObject({
    ...given,
    baseUnit_dictText: '双',
    barCode: '2000000000015',
    specs: '均码',
    retailPrice: 2.35,
    initialInventoryInfos: [{ storehouseId_dictText: '主仓' }, { storehouseId_dictText: '门店', zsNumber: 36 }],
  })

  const [pair, pack] = stored.goodsManyNorms
  const dearer = { ...stored, goodsManyNorms: [pair, { ...pack, retailPrice: 27 }] }
  await save({ ...dearer, draft: 'a' })
  expect(await read(stored.id)).toEqual({ ...dearer, revision: 1 })
  // `stored` was read before the price changed, so saving it would bring back 28.2 in place of 27.
  await expect(save(stored)).rejects.toThrow('已被他人修改')
  // A change is accepted again if its reply was lost.
  await save({ ...dearer, draft: 'a' })

  const copy = copyGoods(stored)
  await expect(add(copy)).rejects.toThrow('商品名称“劳保手套”已存在')
  // The barcodes are emptied because the original still has them, and the copy would be refused
  // for that even under a new name.
  const codes = copy.goodsManyNorms.map((row) => ({ ...row, barCode: '' }))
  const copied = await read(await add({ ...copy, goodsName: '劳保手套（厚）', goodsManyNorms: codes }))
  // The copy gets its own unit rows, so that a later change to one goods cannot reach the other.
  // The unit names behind them are shared, which is why the list below has two entries and not
  // four.
  expect(copied.goodsManyNorms[0].id).not.toBe(pair.id)
  expect(copied.baseUnit).toBe(stored.baseUnit)
  expect(units.find().map(({ unitName }) => unitName)).toEqual(['双', '包'])
})

test('what the user removes from a goods is gone', async () => {
  const goodsTexts = { goodsNumber: 'A1', productionAddress: '宁波', goodsRemark: '加厚' }
  const unitTexts = { barCode: '2000000000015', specs: '均码' }
  const id = await add({ goodsName: '手套', ...goodsTexts, goodsManyNorms: [unit('双', 1, unitTexts)] })
  // Keeps the keys and empties the values: { specs: '均码' } becomes { specs: '' }. An empty text
  // must clear the stored one, and not be taken for a field that was not sent.
  const without = (texts: object) => Object.fromEntries(Object.keys(texts).map((key) => [key, '']))
  const stored = await read(id)
  const [base] = stored.goodsManyNorms
  await save({ ...stored, ...without(goodsTexts), goodsManyNorms: [{ ...base, ...without(unitTexts) }] })
  const emptied = { ...without(goodsTexts), ...without(unitTexts) }
  expect(await read(id)).toMatchObject({ ...emptied, goodsManyNorms: [without(unitTexts)] })
})

test('a barcode belongs to one goods, whichever of its units has it', async () => {
  const id = await add(gloves())
  const found = (barCode: string) => ask(`GET ${path}/queryByBarCode`, { barCode })
  expect(await found('2000000000022')).toMatchObject({ id })
  // This is the barcode of the pack without its last digit. Part of a code must not match, and the
  // reply is then a text.
  expect(await found('200000000002')).toBeTypeOf('string')
  await ask(`POST ${path}/updateGoodsStatus`, { id, disabledStatus: 2 })
  const scanned = (billType: number) => ask(`GET ${path}/queryByBarCode`, { barCode: '2000000000022', billType })
  // The same stopped goods is refused for a delivery but found for a sales return, since goods
  // sold earlier can still come back.
  await expect(scanned(billTypes.delivery)).rejects.toThrow('“劳保手套”已停用')
  expect(await scanned(billTypes.salesReturn)).toMatchObject({ id })
  const other = { goodsName: '电笔', goodsManyNorms: [unit('支', 1, { barCode: '2000000000022' })] }
  // The gloves are still stopped here, and their barcode remains taken.
  await expect(add(other)).rejects.toThrow('条形码“2000000000022”已存在')
})

test('a goods in use cannot be deleted or counted in another way', async () => {
  const id = await add({ goodsName: '电钻', specialFunctionType: '2', goodsManyNorms: [unit('台', 1)] })
  markUsed([id])
  const [basic] = (await read(id)).goodsManyNorms
  await expect(ask(`DELETE ${path}/delete`, { id })).rejects.toThrow('“电钻”已在单据中使用，不能删除')
  await expect(save({ id, specialFunctionType: '' })).rejects.toThrow('不能更改序列号')
  // The basic unit is what all quantities are counted in, so its name is fixed once bills use the
  // goods.
  await expect(save({ id, goodsManyNorms: [{ ...basic, unit: '吨' }] })).rejects.toThrow('基本单位')
  // The page cannot reset the mark of use: '0' is sent, yet '1' is read back. A copy has not been
  // used itself and so starts without the mark.
  await save({ id, goodsRemark: '保修一年', doOrder: '0' })
  expect(await read(id)).toMatchObject({ goodsRemark: '保修一年', doOrder: '1' })
  expect((await read(await add({ ...copyGoods(await read(id)), goodsName: '电钻二代' }))).doOrder).toBeUndefined()
})

const template = '/hmxProductionTemplate/hmxProductionTemplate'
/**
 * Each entry uses the pack once in another kind of record. The first element is also the word that
 * the refusals must contain, so the test can build the expected message from it.
 */
const uses: [where: string, use: (goodsId: string, unitId: string) => Promise<unknown> | void][] = [
  [
    '单据',
    (goodsId, unit_id) =>
      void business.save(billTypes.receipt, bill('1', [line(goodsId, 2, 30, { side: 'in', unit_id, unit: '包' })])),
  ],
  [
    '生产模板',
    (goodsId) => {
      const hmxProductionMaterialList = [{ goodsId, goodsUnit: '包', count: 1, price: 30 }]
      return ask(`POST ${template}/add`, { templateName: '礼盒', goodsId, hmxProductionMaterialList })
    },
  ],
  [
    '期初库存',
    (goodsId, unitId) => {
      const hmxInitialInventoryInfoList = [{ goodsId, unitId, number: 2 }]
      return ask('POST /openAccount/enterOpeningInventory', { hmxStorehouseId: '1', hmxInitialInventoryInfoList })
    },
  ],
]
test.for(uses)('a unit that is used in %s keeps its size, but can be renamed', async ([where, use]) => {
  business.addPartner('厂家')
  if (where === '期初库存') changeBookState({ opened: false })
  const goodsManyNorms = [unit('双', 1), unit('包', 12), unit('箱', 144)]
  const id = await add({ goodsName: '劳保手套', goodsManyNorms })
  const [pair, pack, box] = (await read(id)).goodsManyNorms
  await use(id, pack.id)

  const change = (...rows: object[]) => save({ id, goodsManyNorms: rows })
  // The record counts in packs of 12. With a size of 10 the same entry would mean fewer pieces.
  await expect(change(pair, { ...pack, scale: 10 }, box)).rejects.toThrow(`单位“包”已在${where}中使用，不能更改`)
  await expect(change(pair, box)).rejects.toThrow(`单位“包”已在${where}中使用，不能删除`)
  // The unused box could be renamed, but not to the name of another unit of the same goods.
  await expect(change(pair, pack, { ...box, unit: '双' })).rejects.toThrow('单位“双”不能重复')
  // The pack is sent without its id but with the same name and size, and is accepted as the unit
  // in use. The box is not used anywhere, so it can go from 144 to 120.
  await change(pair, unit('包', 12), { ...box, scale: 120 })
  // The pack keeps its id and size and changes just its name. The box is left out and thereby
  // removed, which is allowed because nothing uses it.
  await change(pair, { ...pack, unit: '小包' })

  const { records } = await ask(`GET ${template}/list`)
  // The template was entered with 包, so the new name shows that it follows the unit and does not
  // keep the text.
  if (where === '生产模板') expect(records[0].hmxProductionMaterialList[0]).toMatchObject({ goodsUnit: '小包' })
})

test('members who may not see costs neither read nor change purchase prices', async () => {
  const id = await add({ goodsName: '钢锯', goodsManyNorms: [unit('把', 1, { retailPrice: 30, presetBidPrice: 18 })] })
  // This member can edit goods but lacks the right to see costs.
  const clerk = hire({ 商品信息: ['view', 'edit', 'enter'] })
  const shown = await clerk.ask(`GET ${path}/queryById`, { id })
  expect(shown).toMatchObject({ presetBidPrice: '******', goodsManyNorms: [{ presetBidPrice: '******' }] })
  // The page sends back what it was shown, including the asterisks. They must neither be stored
  // nor refused as something that is not a number.
  await clerk.ask(`PUT ${path}/appEdit`, shown)
  await clerk.ask(`POST ${path}/updatePriceInfoById`, {
    goodsManyNorms: [{ goodsId: id, retailPrice: 32, presetBidPrice: 0 }],
  })
  // The retail price from the batch request is stored, while the 0 for the purchase price is
  // ignored and 18 stays.
  expect(await read(id)).toMatchObject({ retailPrice: 32, presetBidPrice: 18 })

  const copy = { ...goodsToSend(copyGoods(readGoods(shown)), []), goodsName: '木锯', goodsNumber: '' }
  // The copy is made from a goods with hidden costs, yet it gets the real 18 of the original and
  // not an empty price.
  expect(await read(await clerk.ask(`POST ${path}/appAdd`, copy))).toMatchObject({ presetBidPrice: 18 })
})

const resize = (row: GoodsUnit, base: GoodsUnit, scale: number) => derivePrices(Object.assign(row, { scale }), base)
/**
 * `push` returns the new length, so the index is that of the row just added. The basic unit is the
 * first row, from which the prices of the new one are derived.
 */
const addBox = (rows: GoodsUnit[], scale: number) =>
  resize(rows[rows.push({ ...newAuxiliaryUnit(rows[0]), unit: '大箱' }) - 1], rows[0], scale)

// Each case gives its title, whether the goods is copied, the change on the page, and the purchase
// price expected for each unit. Giving the box a new size derives its price again, 24 × 7 = 168,
// while a box that keeps its size keeps its own 80. A further unit of 36 gets 36 × 7 = 252.
test.each<[string, boolean, (rows: GoodsUnit[]) => void, [string, number][]]>([
  [
    'a larger box',
    false,
    ([base, box]) => resize(box, base, 24),
    [
      ['个', 7],
      ['箱', 168],
    ],
  ],
  [
    'a larger box in a copy',
    true,
    ([base, box]) => resize(box, base, 24),
    [
      ['个', 7],
      ['箱', 168],
    ],
  ],
  [
    'another basic unit in a copy',
    true,
    ([base]) => void (base.unit = '只'),
    [
      ['只', 7],
      ['箱', 80],
    ],
  ],
  [
    'a piece that replaces the box as the basic unit of a copy',
    true,
    (rows) => {
      // The piece becomes a hundredth of the former basic unit, so its price is 0.07 and the box
      // of 12 now holds 1200. The box costs 80 as before, since its content is the same, and the
      // former basic unit returns as a unit of 100 at 7.
      const [piece, pallet] = rows
      Object.assign(piece, { unit: '粒', presetBidPrice: 0.07 })
      Object.assign(pallet, { scale: 1200 })
      rows.push({ ...newAuxiliaryUnit(piece), unit: '个', scale: 100, presetBidPrice: 7 })
    },
    [
      ['粒', 0.07],
      ['箱', 80],
      ['个', 7],
    ],
  ],
  [
    'a further unit',
    false,
    (rows) => addBox(rows, 36),
    [
      ['个', 7],
      ['箱', 80],
      ['大箱', 252],
    ],
  ],
])('%s has the same purchase prices, whether or not the user may see them', async (_, isCopy, change, expected) => {
  const rights = { 商品信息: ['view', 'edit', 'enter'] }
  // The same change is made by a member who sees costs and by one who does not. The second works
  // with hidden prices, so the server has to reach the same results by itself.
  for (const phone of [hire({ ...rights, [costData]: ['view'] }), hire(rights)]) {
    const goodsManyNorms = [
      unit('个', 1, { retailPrice: 9, presetBidPrice: 7 }),
      unit('箱', 12, { presetBidPrice: 80 }),
    ]
    // The member's id is part of the name, because the second round would otherwise be refused for
    // a name that exists.
    const id = await add({ goodsName: `圆钉${phone.user.id}`, goodsManyNorms })
    const read = readGoods(await phone.ask(`GET ${path}/queryById`, { id }))
    const edited = isCopy ? { ...copyGoods(read), goodsName: `方钉${phone.user.id}`, goodsNumber: '' } : read
    change(edited.goodsManyNorms)
    await phone.ask(isCopy ? `POST ${path}/appAdd` : `PUT ${path}/appEdit`, goodsToSend(edited, []))
    const stored = goods.first({ goodsName: edited.goodsName }) as StoredGoods
    // Read from the collection and not through a request, so that the prices are compared
    // unmasked. `Number` makes the comparison independent of whether a price is stored as a text
    // or a number.
    expect(stored.goodsManyNorms.map((row) => [row.unit, Number(row.presetBidPrice)])).toEqual(expected)
  }
})

test('a scan finds a part number that is a year in the names of many other goods', async () => {
  const part = await add({ goodsName: '火花塞', goodsManyNorms: [unit('只', 1, { barCode: '2012' })] })
  // The loop includes both ends, so 101 names contain the code. A scan that searched the names and
  // took one page of results could miss the spark plug.
  for (let count = 0; count <= 100; count++) business.addGoods(`刹车片 2012 款 ${count}`)
  expect(await ask(`GET ${path}/queryByBarCode`, { barCode: '2012' })).toMatchObject({ id: part })
})

test('a scan finds the goods in use if a stopped one has the same barcode', async () => {
  // Without this parameter the second goods would be refused for its barcode.
  business.setParameter('allow_goods_bar_code_repeat', '1')
  const goodsManyNorms = [unit('把', 1, { barCode: '6900000000017' })]
  const ids = [await add({ goodsName: '旧款', goodsManyNorms }), await add({ goodsName: '新款', goodsManyNorms })]
  // The second round swaps the roles, so the result cannot depend on which goods was added first.
  for (const [stopped, inUse] of [ids, [...ids].reverse()]) {
    goods.change(stopped, { disabledStatus: goodsState.off })
    goods.change(inUse, { disabledStatus: goodsState.on })
    const scan = { barCode: '6900000000017', billType: billTypes.delivery }
    expect(await ask(`GET ${path}/queryByBarCode`, scan)).toMatchObject({ id: inUse })
  }
})

test('the prices of several goods change all together or not at all', async () => {
  const goodsManyNorms = [unit('把', 1, { retailPrice: 30, presetBidPrice: 18 })]
  const ids = [await add({ goodsName: '锤子', goodsManyNorms }), await add({ goodsName: '扳手', goodsManyNorms })]
  const change = (prices: number[]) =>
    ask(`POST ${path}/updatePriceInfoById`, {
      goodsManyNorms: prices.map((retailPrice, index) => ({ goodsId: ids[index], retailPrice })),
    })
  await change([32, 33])
  // The first price, 30, is allowed and the second is not. That 32 is read afterwards shows that
  // the first goods was not changed either.
  await expect(change([30, -1])).rejects.toThrow('不能小于0')
  expect(await Promise.all(ids.map(read))).toMatchObject([{ retailPrice: 32, presetBidPrice: 18 }, { retailPrice: 33 }])
})

test('a batch change of prices keeps those that somebody else has changed since the list was read', async () => {
  const id = await add({ goodsName: '卷尺', goodsManyNorms: [unit('把', 1, { retailPrice: 30, presetBidPrice: 18 })] })
  const listed = adjustable(await read(id), modes.price)
  // Another user changes the purchase price from 18 to 21 after the list was read.
  await ask(`POST ${path}/updatePriceInfoById`, { goodsManyNorms: [{ goodsId: id, presetBidPrice: 21 }] })

  const figures = adjust(listed, [{ field: 'retailPrice', base: 'current', operator: '×', value: 1.1 }])
  const unchanged = adjust(listed, firstAdjustments(modes.price).slice(1))
  const sent = { ...figures, ...unchanged }
  // `typedFigures` names the fields that differ from the list, here the retail price with 30 × 1.1
  // = 33. The other figures are as old as the list and must not replace the 21.
  const goodsManyNorms = [{ goodsId: id, ...sent, typedFigures: changedFields(listed, sent) }]
  await ask(`POST ${path}/updatePriceInfoById`, { goodsManyNorms })
  expect(await read(id)).toMatchObject({ retailPrice: 33, presetBidPrice: 21 })
})

test('who changes a price that somebody else has changed since, or by such a price, is told and changes nothing', async () => {
  const id = await add({
    goodsName: '水平尺',
    goodsManyNorms: [unit('把', 1, { retailPrice: 30.125, presetBidPrice: 18 })],
  })
  // Does what the page does for one changed rule: it computes the figures from the given list,
  // names those that changed, and adds the figures they were computed from. A list read earlier
  // can be passed in to play the user whose page is outdated.
  const change = (listed: AdjustedGoods, field: Adjustment['field'], base: Adjustment['base'], value: number) => {
    const rules = firstAdjustments(modes.price).map((rule) =>
      rule.field === field ? { ...rule, base, operator: '×' as const, value } : rule,
    )
    const figures = adjust(listed, rules)
    const typedFigures = changedFields(listed, figures)
    const shownFigures = figuresBehind(listed, rules, typedFigures)
    return ask(`POST ${path}/updatePriceInfoById`, {
      goodsManyNorms: [{ goodsId: id, ...figures, typedFigures, shownFigures }],
    })
  }
  const list = async () => adjustable(await read(id), modes.price)
  const listed = await list()
  await change(listed, 'retailPrice', 'current', 2)
  // The list still shows 30.125, but the line above has made it 60.25, so the user would raise a
  // price he has not seen.
  await expect(change(listed, 'retailPrice', 'current', 1.1)).rejects.toThrow('“水平尺”的价格或折扣已被他人修改')
  // The price to be changed is untouched, but it would be computed from the former retail price,
  // so this is refused too.
  await expect(change(listed, 'presetPriceOne', 'retailPrice', 0.9)).rejects.toThrow('已被他人修改')
  // The same old list is accepted here, because the purchase price behind the result is still 18,
  // and 18 × 1.5 = 27.
  await change(listed, 'presetPriceTwo', 'presetBidPrice', 1.5)
  expect(await read(id)).toMatchObject({ retailPrice: 60.25, presetPriceTwo: 27 })

  // With a list read again the change that was refused goes through: 60.25 × 0.8 = 48.2.
  await change(await list(), 'presetPriceOne', 'retailPrice', 0.8)
  expect(await read(id)).toMatchObject({ retailPrice: 60.25, presetPriceOne: 48.2, presetPriceTwo: 27 })
})

test('a batch change of extension fields keeps texts that somebody else has written since the list was read', async () => {
  const goodsManyNorms = [unit('盒', 1)]
  const ids = [
    await add({ goodsName: '圆钉', goodsManyNorms, extendField1: '红' }),
    await add({ goodsName: '方钉', goodsManyNorms }),
  ]
  const listed = await Promise.all(ids.map(read))
  // Another user replaces 红 by 黑 after the list was read.
  await ask(`POST ${path}/batchUpdateExtendField`, { extendFields: [{ id: ids[0], extendField1: '黑' }] })

  const texts = commonTexts(extensionsOf(goodsLayout()), listed)
  const written = textsToWrite(
    texts.map((entry) => (entry.field === 'extendField2' ? { ...entry, text: '大' } : entry)),
  )
  // The same texts are sent for both goods, but the names of the changed ones are worked out for
  // each. 红 is what the list shows for the first goods, so it does not count as changed and 黑
  // stays; the second had no text, so it gets 红.
  const extendFields = listed.map((one) => ({ id: one.id, ...written, typedTexts: changedTexts(one, written) }))
  await ask(`POST ${path}/batchUpdateExtendField`, { extendFields })
  expect(await Promise.all(ids.map(read))).toMatchObject([
    { extendField1: '黑', extendField2: '大' },
    { extendField1: '红', extendField2: '大' },
  ])
})

// The given fields replace those of `gloves`, so each case has one fault in a goods that is
// otherwise accepted. In the third case the number is converted with the pack of 12: 9e8 packs
// would be 1.08e10 pieces.
test.each<[object, string]>([
  [{ initialInventoryInfos: [{ storehouseId: '9', number: '1,000' }] }, '期初仓库不存在或已删除'],
  [{ initialInventoryInfos: [{ number: 9e12 }] }, '期初数量不能大于'],
  [{ initialInventoryInfos: [{ number: 9e8, unit: '包' }] }, '期初数量或金额过大'],
  [{ hmxGoodsTypeId: '9' }, '商品类别不存在或已删除'],
  [{ goodsNumber: { a: 1 } }, '商品编码不正确'],
  [{ goodsManyNorms: [unit('个', 1, { retailPrice: '很贵' })] }, '零售价不是数字'],
])('a goods with %j is refused', async (fields, refusal) => {
  changeBookState({ opened: false })
  await expect(add({ ...gloves(), ...fields })).rejects.toThrow(refusal)
  // An empty list shows that the goods was not saved before its opening stock or prices were
  // refused.
  expect(await ask(`GET ${path}/listYouHua`)).toMatchObject({ total: 0 })
})
