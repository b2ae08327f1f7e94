import { goodsState, inUse, warehouseState } from '@rules/states'
import { accAddMoreParam, accMul, round } from '@rules/exact'
import { pageOf, type Call, type Routes } from '../core/api'
import { field, read } from '../core/input'
import { goods, type StoredGoods } from '../records/goods'
import { openingLines } from '../records/openingStock'
import { warehouses } from '../records/warehouses'
import { intersect, type ReportQuery } from './query'
import { aboutGoods, aboutWarehouse } from './groupings'
import { queryRoute, summary, withoutCosts, type Context } from './report'
import { select, type Sums } from './selection'
import { stock } from './sources'
import { byStockedGoods, inAllUnits, stockSums, currentStock, stockedGoods } from './stock'
import { amount, average, quantity } from './formats'

/** Reports on the current stock. */

const basis = { menu: '库存查询' as const, over: stock }

const shown = (label: string) => field.oneOf(label, ['0', '1'], '')
const switches = {
  showDelGoodsFlag: shown('显示停用商品'),
  showDelWarehouseFlag: shown('显示停用仓库'),
  /** "0" leaves out goods without stock, "1" lists only those. */
  showZeroNumberFlag: shown('过滤记录'),
}

function withoutStopped({ data }: Call, asked: ReportQuery) {
  const { showDelGoodsFlag, showDelWarehouseFlag } = read(switches, data)
  const used = {
    goods: showDelGoodsFlag === '0' ? stockedGoods(inUse(goodsState)) : undefined,
    warehouses: showDelWarehouseFlag === '0' ? warehouses.ids({ match: inUse(warehouseState) }) : undefined,
  }
  return {
    asks: { goods: intersect(asked.goods, used.goods), storehouse: intersect(asked.storehouse, used.warehouses) },
  }
}

const recordOf = (id: string) => goods.get(id) as StoredGoods
const referencePriceOf = (id: string) => Number(recordOf(id).goodsManyNorms[0].presetPriceOne) || 0

/** The fields that a row has only for a single goods, not for a category. */
function ofGoods(id: string, opNumber: number) {
  const record = recordOf(id)
  return {
    id,
    goodsImg: record.goodsImg,
    retailPrice: record.goodsManyNorms[0].retailPrice,
    referencePrice: referencePriceOf(id),
    auxiliaryUnitNum: inAllUnits(record, opNumber),
  }
}

/** The opening stock of these goods, and the value of their current stock at the first preset price. */
function valued(ids: string[], stockPrice: number, asked: ReportQuery) {
  const places = intersect(asked.storehouse, asked.workplace)
  const opening = openingLines.find({ goodsId: ids, ...(places && { hmxStorehouseId: places }) })
  const valuation = accAddMoreParam(
    [...currentStock(asked, ids)].map(([id, { number }]) => round(accMul(quantity(number), referencePriceOf(id)), 2)),
  )
  return {
    valuation,
    difference: round(valuation - stockPrice, 2),
    initStockNum: accAddMoreParam(opening.map(({ number, scale }) => accMul(number, scale))),
    initStockPrice: accAddMoreParam(opening.map((line) => line.stockPrice)),
  }
}

const worth = ({ number, value }: Sums<'number' | 'value'>) => ({
  opNumber: quantity(number),
  costPrice: average(value, number),
  stockPrice: amount(value),
})

const query = summary({
  ...basis,
  scope: { search: ['goods'] },
  scopeOf: withoutStopped,
  by: byStockedGoods,
  withIdle: true,
  sums: stockSums,
  keeps({ data }) {
    const flag = read(switches, data).showZeroNumberFlag
    return flag ? { sum: 'number', test: (number) => (number === 0) === (flag === '1') } : undefined
  },
  figures: (sums, { id, members, asked }) => ({
    ...worth(sums),
    ...(id && ofGoods(id, quantity(sums.number))),
    ...(members && valued(members, amount(sums.value), asked)),
  }),
  costs: ['costPrice', 'stockPrice', 'difference', 'initStockPrice'],
})

const inWarehouses = (id: string, { call, asked }: Context) =>
  [...select(stock, { ...asked, goods: [id] }).groups('storehouse', stockSums)].map(([storehouse, sums]) => {
    const { opNumber, costPrice: cosrPrice, stockPrice: storePrice } = worth(sums)
    const row = { ...aboutWarehouse(storehouse), opNumber, storehouseNumber: opNumber, cosrPrice, storePrice }
    return withoutCosts(call, row, ['cosrPrice', 'storePrice'])
  })

const distribution = queryRoute(basis, (_, context) => {
  const { records, ...counts } = pageOf(context.asked.goods ?? stockedGoods(), context.call.data)
  return {
    ...counts,
    records: records.map((id) => ({ id, ...aboutGoods(id), storehouseVoList: inWarehouses(id, context) })),
  }
})

const ofOneGoods = queryRoute(basis, (_, context) =>
  inWarehouses(field.found('商品', goods)(context.call.data.goodsId).id, context),
)

const path = '/hmxStorehouseGoods/hmxStorehouseGoods'

export default {
  [`GET ${path}/storehouseGoods2`]: query.rows,
  [`GET ${path}/storehouseGoods2Total`]: query.totals,
  [`GET ${path}/storehouseGoodsByStorehouse2`]: distribution,
  [`GET ${path}/queryStorehouseGoodsDistributeByGoodsId`]: ofOneGoods,
} satisfies Routes as Routes
