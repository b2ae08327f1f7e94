import { beforeEach, expect, test } from 'vitest'
import { copyGoods, readGoods } from '@rules/goods/record'
import type { Goods } from '@rules/goods/types'
import type { Call, Route } from '../core/api'
import { changeBookState } from '../access/books'
import { changeGoods, goods, markUsed, units, type KeptGoods } from './goods'
import routes from './goods.routes'
import { warehouses } from './warehouses'
import { createBusiness } from '../testing'

let call: Call
let book: string
beforeEach(() => {
  const business = createBusiness({ places: [] })
  ;({ call, id: book } = business)
})

const answer = (name: keyof typeof routes, data: object) => {
  const route = routes[name] as Route | Route['answer']
  return (typeof route === 'function' ? route : route.answer)({ ...call, data: data as Call['data'] })
}
const add = (given: object) => (answer('POST /hmxGoods/hmxGoods/appAdd', given) as { result: string }).result
const read = (id: string) => readGoods(answer('GET /hmxGoods/hmxGoods/queryById', { id }) as Goods)

const unit = (name: string, scale: number, more = {}) => ({ unit: name, scale, ...more })
const gloves = () => {
  const [main, shop] = ['主仓', '门店'].map(
    (storehouseName) => warehouses.add({ hmxAccountBookId: book, storehouseName, disableStatus: '1' }).id,
  )
  return {
    goodsName: '劳保手套',
    defaultUnit: '包',
    multiPriceStatus: true,
    extendField2: '加厚',
    goodsManyNorms: [
      unit('双', 1, { unitType: '基本单位', barCode: '2000000000015', specs: '均码', retailPrice: '2.35' }),
      unit('包', 12, { unitType: '辅助单位', barCode: '2000000000022', retailPrice: 28.2, discountRatioOne: '95' }),
    ],
    goodsWarnings: [
      { hmxStorehouseId: '', hmxStorehouseName: '总仓库预警', miniStock: 60, highStock: 600 },
      { hmxStorehouseId: main, hmxStorehouseName: '主仓', miniStock: '60', highStock: '600' },
    ],
    initialInventoryInfos: [
      { storehouseId: main, number: '' },
      { storehouseId: shop, number: 3, unit: '包', scale: 12, zsNumber: 999, costPrice: 20, stockPrice: 60 },
    ],
  }
}

test('a goods comes back as it was written, is changed, and copied as a new one', () => {
  changeBookState({ opened: false })
  const given = gloves()
  const stored = read(add(given))
  expect(stored).toMatchObject({
    ...given,
    baseUnit_dictText: '双',
    barCode: '2000000000015',
    specs: '均码',
    retailPrice: '2.35',
    initialInventoryInfos: [{ storehouseId_dictText: '主仓' }, { storehouseId_dictText: '门店', zsNumber: 36 }],
  })

  const [pair, pack] = stored.goodsManyNorms
  const dearer = { ...stored, goodsManyNorms: [pair, { ...pack, retailPrice: 27 }] }
  const save = (given: object) => changeGoods(goods.get(stored.id) as KeptGoods, { ...given })
  save({ ...dearer, draft: 'a' })
  expect(read(stored.id)).toEqual({ ...dearer, revision: 1 })
  expect(() => save(stored)).toThrow('已被他人修改')
  // The page that has missed the answer to its own change may send it again.
  expect(() => save({ ...dearer, draft: 'a' })).not.toThrow()

  const copy = copyGoods(stored)
  expect(() => add(copy)).toThrow('商品名称“劳保手套”已存在')
  const codes = copy.goodsManyNorms.map((row) => ({ ...row, barCode: '' }))
  const copied = read(add({ ...copy, goodsName: '劳保手套（厚）', goodsManyNorms: codes }))
  expect(copied.goodsManyNorms[0].id).not.toBe(pair.id)
  expect(copied.baseUnit).toBe(stored.baseUnit)
  expect(units.find({ hmxAccountBookId: book }).map(({ unitName }) => unitName)).toEqual(['双', '包'])
})

test('a barcode belongs to one goods, whichever of its units bears it', () => {
  const id = add(gloves())
  const found = (barCode: string) => answer('GET /hmxGoods/hmxGoods/queryByBarCode', { barCode })
  expect(found('2000000000022')).toMatchObject({ id })
  expect(found('200000000002')).toBeTypeOf('string')
  const other = { goodsName: '电笔', goodsManyNorms: [unit('支', 1, { barCode: '2000000000022' })] }
  expect(() => add(other)).toThrow('条形码“2000000000022”已存在')
})

test('a goods that a bill has used stays as it is counted', () => {
  const id = add({ goodsName: '电钻', specialFunctionType: '2', goodsManyNorms: [unit('台', 1)] })
  markUsed([id])
  const stored = goods.get(id) as KeptGoods
  expect(() => answer('ANY /hmxGoods/hmxGoods/delete', { id })).toThrow('“电钻”已在单据中使用，不能删除')
  expect(() => changeGoods(stored, { specialFunctionType: '' })).toThrow('不能更改序列号')
  changeGoods(stored, { goodsRemark: '保修一年', doOrder: '0' })
  expect(read(id)).toMatchObject({ goodsRemark: '保修一年', doOrder: '1' })
  expect(read(add({ ...copyGoods(read(id)), goodsName: '电钻二代' })).doOrder).toBeUndefined()
})

test('prices of several goods change in one step, or of none', () => {
  const ids = ['锤子', '扳手'].map((goodsName) =>
    add({ goodsName, goodsManyNorms: [unit('把', 1, { retailPrice: 30, presetBidPrice: 18 })] }),
  )
  const change = (prices: number[]) =>
    answer('POST /hmxGoods/hmxGoods/updatePriceInfoById', {
      goodsManyNorms: prices.map((retailPrice, index) => ({ goodsId: ids[index], retailPrice })),
    })
  change([32, 33])
  expect(ids.map((id) => read(id).goodsManyNorms[0])).toMatchObject([
    { retailPrice: 32, presetBidPrice: 18 },
    { retailPrice: 33 },
  ])
  expect(() => change([-1, 30])).toThrow('不能小于0')
})
