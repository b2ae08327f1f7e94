/*
 * Answers requests about stock as it stands now, with figures summed from booked quantities and
 * values. One summary serves both the rows and the totals by goods or category. Its scope first
 * drops disabled goods and warehouses on request, then its sum filter looks at the resulting
 * quantity, and its figures add opening stock and a valuation at the preset price. The two
 * distribution requests share one helper that splits the stock of a single goods by warehouse.
 * Cost fields are listed by name beside each report, so a renamed field must be renamed there too.
 */
import { goodsState, inUse, warehouseState } from '@rules/states'
import { accAddMoreParam, accMul, round } from '@rules/exact'
import { priceOfUnit } from '@rules/goods/units'
import { pageOf, type Call, type Routes } from '../core/api'
import { field, read } from '../core/input'
import { basicUnitPrices, goods, type StoredGoods } from '../records/goods'
import { openingLines } from '../records/openingStock'
import { warehouses } from '../records/warehouses'
import { intersect, type ReportQuery } from './query'
import { aboutGoods, aboutWarehouse } from './groupings'
import { queryRoute, summary, withoutCosts, type ReportContext } from './report'
import { select, type Sums } from './selection'
import { stock } from './sources'
import { byStockedGoods, inAllUnits, stockSums, currentStock, stockedGoods } from './stock'
import { amount, average, quantity } from './formats'

/** Reports on the present stock. */

const basis = { menu: '库存查询' as const, source: stock }

const choice = (label: string) => field.oneOf(label, ['0', '1'], '')
const switches = {
  showDelGoodsFlag: choice('显示停用商品'),
  showDelWarehouseFlag: choice('显示停用仓库'),
  /** "0" leaves out goods without stock, "1" lists only those. */
  showZeroNumberFlag: choice('过滤记录'),
}

/** Leaves out disabled goods and warehouses, unless the user wants to see them. */
function withoutDisabled({ data }: Call, query: ReportQuery) {
  const { showDelGoodsFlag, showDelWarehouseFlag } = read(switches, data)
  // Only "0" narrows the result. With "1" or no choice the list stays undefined, which stands for
  // no restriction, unlike an empty list.
  const enabled = {
    goods: showDelGoodsFlag === '0' ? stockedGoods(inUse(goodsState)) : undefined,
    warehouses: showDelWarehouseFlag === '0' ? warehouses.ids({ match: inUse(warehouseState) }) : undefined,
  }
  return {
    filters: {
      goods: intersect(query.goods, enabled.goods),
      storehouse: intersect(query.storehouse, enabled.warehouses),
    },
  }
}

/** The fields that a row has only for a single goods, not for a category. */
function goodsOnlyFields(id: string, opNumber: number) {
  // The id must belong to an existing goods, since the cast hides a missing record and the next
  // lines read its first unit at once.
  const record = goods.get(id) as StoredGoods
  return {
    id,
    goodsImg: record.goodsImg,
    retailPrice: record.goodsManyNorms[0].retailPrice,
    referencePrice: priceOfUnit(record.goodsManyNorms, record.goodsManyNorms[0], 'presetPriceOne'),
    auxiliaryUnitNum: inAllUnits(record, opNumber),
  }
}

/** The opening stock of these goods, and the value of their present stock at the first preset price. */
function openingAndValuation(ids: string[], stockPrice: number, query: ReportQuery) {
  // Undefined if neither filter is set; the condition on the warehouse is then left out of the
  // search.
  const storehouses = intersect(query.storehouse, query.workplace)
  const opening = openingLines.find({ goodsId: ids, ...(storehouses && { hmxStorehouseId: storehouses }) })
  const prices = basicUnitPrices(ids, 'presetPriceOne')
  // Rounds per goods before adding, so two goods worth 0.125 each count as 0.13 + 0.13 = 0.26 and
  // not 0.25.
  const valuation = accAddMoreParam(
    [...currentStock(query, ids)].map(([id, { number }]) => round(accMul(quantity(number), prices.get(id)), 2)),
  )
  // The difference is positive if the preset price values the stock above its booked cost: 250
  // against 200 gives 50.
  return {
    valuation,
    difference: round(valuation - stockPrice, 2),
    initStockNum: accAddMoreParam(opening.map(({ number, scale }) => accMul(number, scale))),
    initStockPrice: accAddMoreParam(opening.map((line) => line.stockPrice)),
  }
}

const stockFigures = ({ number, value }: Sums<'number' | 'value'>) => ({
  opNumber: quantity(number),
  costPrice: average(value, number),
  stockPrice: amount(value),
})

const stockByGoods = summary({
  ...basis,
  scope: { search: ['goods'] },
  scopeOf: withoutDisabled,
  by: byStockedGoods,
  includeEmpty: true,
  sums: stockSums,
  sumFilter({ data }) {
    const flag = read(switches, data).showZeroNumberFlag
    // With "0" a row stays if its number is not 0, so negative stock is still listed. With "1" it
    // stays if the number is 0, which relies on includeEmpty above to supply goods without stock.
    return flag ? { sum: 'number', test: (number) => (number === 0) === (flag === '1') } : undefined
  },
  figures: (sums, { id, members, query }) => ({
    ...stockFigures(sums),
    ...(id && goodsOnlyFields(id, quantity(sums.number))),
    ...(members && openingAndValuation(members, amount(sums.value), query)),
  }),
  costs: ['costPrice', 'stockPrice', 'difference', 'initStockPrice'],
})

/** The stock of a goods in each warehouse. */
const stockByWarehouse = (id: string, { call, query }: ReportContext) =>
  [...select(stock, { ...query, goods: [id] }).groups('storehouse', stockSums)].map(([storehouse, sums]) => {
    // The clients' field names differ here from those of the summary, and the names passed to
    // withoutCosts must match the row's spelling exactly.
    const { opNumber, costPrice: cosrPrice, stockPrice: storePrice } = stockFigures(sums)
    const row = { ...aboutWarehouse(storehouse), opNumber, storehouseNumber: opNumber, cosrPrice, storePrice }
    return withoutCosts(call, row, ['cosrPrice', 'storePrice'])
  })

const distributionList = queryRoute(basis, (_, context) => {
  // Pages the goods before their stock is read, because each goods on the page costs a selection
  // of its own.
  const { records, ...counts } = pageOf(context.query.goods ?? stockedGoods(), context.call.data)
  return {
    ...counts,
    records: records.map((id) => ({ id, ...aboutGoods(id), storehouseVoList: stockByWarehouse(id, context) })),
  }
})

const distributionOfGoods = queryRoute(basis, (_, context) =>
  stockByWarehouse(field.found('商品', goods)(context.call.data.goodsId).id, context),
)

const path = '/hmxStorehouseGoods/hmxStorehouseGoods'

export default {
  [`GET ${path}/storehouseGoods2`]: stockByGoods.rows,
  [`GET ${path}/storehouseGoods2Total`]: stockByGoods.totals,
  [`GET ${path}/storehouseGoodsByStorehouse2`]: distributionList,
  [`GET ${path}/queryStorehouseGoodsDistributeByGoodsId`]: distributionOfGoods,
} satisfies Routes as Routes
