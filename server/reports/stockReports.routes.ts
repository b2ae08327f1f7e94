import { round } from '@rules/exact'
import { needs, text, type Call, type Routes } from '../core/api'
import { categoryName, goods } from '../records/goods'
import { fromUnits } from '../ledger/figures'
import { inBook } from '../records/masters'
import { isSet } from './filter'
import { pageOf, rowsOfPage, withoutCosts } from './rows'
import { countsAs, goodsIn, lyingByGoods, lyingByWarehouse, stockCosts, stockRow, stoppedWarehouses } from './stock'
import { warehouses } from '../records/warehouses'

/** What lies in the warehouses now. */

const path = '/hmxStorehouseGoods/hmxStorehouseGoods'

/** The goods of the stock query with what lies of them; rows of a whole category where the user asks for those. */
function lyingGoods(call: Call) {
  const { keywords, goodsTypeId, storehouseId, showDelGoodsFlag, showDelWarehouseFlag, showZeroNumberFlag } = call.data
  const without = text(showDelWarehouseFlag) === '0' ? stoppedWarehouses(call) : []
  const lying = lyingByGoods(text(storehouseId), without)
  const counts = countsAs(showZeroNumberFlag)
  return goodsIn(call, goodsTypeId, keywords, text(showDelGoodsFlag) === '0' ? '1' : undefined)
    .map((id) => ({ id, lying: lying.get(id) ?? { number: 0, value: 0 } }))
    .filter((row) => counts(row.lying.number))
}

function byCategory(rows: ReturnType<typeof lyingGoods>) {
  const sums = new Map<string, { number: number; value: number }>()
  for (const { id, lying } of rows) {
    const category = text(goods.get(id)?.hmxGoodsTypeId)
    const sum = sums.get(category) ?? { number: 0, value: 0 }
    sums.set(category, { number: sum.number + lying.number, value: sum.value + lying.value })
  }
  const largestFirst = [...sums].sort(([, one], [, other]) => other.value - one.value)
  return largestFirst.map(([id, { number, value }]) => ({
    id: `category-${id}`,
    goodsName: categoryName(id),
    opNumber: fromUnits(number),
    costPrice: number ? round(value / number, 4) : 0,
    stockPrice: round(fromUnits(value), 2),
    initStockPrice: 0,
    difference: 0,
  }))
}

function stock(call: Call) {
  const rows = lyingGoods(call)
  if (isSet(call.data.groupByGoodsTypeFlag)) {
    const { records, ...counts } = pageOf(call.data, byCategory(rows))
    return { ...counts, records: withoutCosts(call, records, [...stockCosts]) }
  }
  const { records, ...counts } = pageOf(call.data, rows)
  const shown = records.map(({ id, lying }) => stockRow(id, lying))
  return { ...counts, records: withoutCosts(call, shown, [...stockCosts]) }
}

function stockTotal(call: Call) {
  const rows = lyingGoods(call)
  const totalCount = isSet(call.data.groupByGoodsTypeFlag) ? byCategory(rows).length : rows.length
  const value = rows.reduce((sum, { lying }) => sum + (lying.number ? lying.value : 0), 0)
  const total = { totalCount, stockPrice: round(fromUnits(value), 2) }
  return withoutCosts(call, [total], ['stockPrice'])[0]
}

function byWarehouse(call: Call, goodsId: string) {
  const lying = lyingByWarehouse(goodsId)
  const rows = warehouses.find({ hmxAccountBookId: call.book.id }).flatMap(({ id, storehouseName }) => {
    const here = lying.get(id)
    if (!here) return []
    const { number, value } = here
    const storePrice = number ? round(fromUnits(value), 2) : 0
    const cosrPrice = number ? round(value / number, 4) : 0
    return { storehouseName, opNumber: fromUnits(number), storehouseNumber: fromUnits(number), storePrice, cosrPrice }
  })
  return withoutCosts(call, rows, ['storePrice', 'cosrPrice'])
}

const query = '库存查询'

export default {
  [`GET ${path}/storehouseGoods2`]: needs(query, 'view', stock),
  [`GET ${path}/storehouseGoods2Total`]: needs(query, 'view', stockTotal),
  [`GET ${path}/storehouseGoodsByStorehouse2`]: needs(query, 'view', (call) => {
    const ids = text(call.data.goodsId) ? [inBook(goods, call, call.data.goodsId).id] : goodsIn(call, '', '')
    return rowsOfPage(call.data, ids, (id) => ({ id, storehouseVoList: byWarehouse(call, id) }))
  }),
  [`GET ${path}/queryStorehouseGoodsDistributeByGoodsId`]: needs(query, 'view', (call) =>
    byWarehouse(call, inBook(goods, call, call.data.goodsId).id),
  ),
} satisfies Routes as Routes
