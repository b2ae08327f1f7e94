import type { TradeBill } from '@rules/bill/types'
import { round } from '@rules/exact'
import { list, needs, text, type Call, type Routes } from '../core/api'
import { attributesOf, attributeTexts } from '../records/attributes'
import { bills } from './store'
import { costData, seesCosts } from '../access/books'
import { goods, units } from '../records/goods'
import { usableCells } from '../ledger/cells'
import { fromUnits } from '../ledger/figures'
import { stockOf } from '../ledger/stock'
import { lastBill } from '../ledger/turnover'
import { inBook } from '../records/masters'
import { warehouses } from '../records/warehouses'

/** What a bill asks about a goods while it is picked: stock, cost, tracked prices, colours and sizes. */

const path = '/hmxGoods/hmxGoods'

/** For a bill, the stock is what can be used. */
function numberIn(call: Call) {
  const { useNumber } = stockOf(inBook(goods, call, call.data.goodsId).id, text(call.data.storehouseId))
  return { number: useNumber, useNumber }
}

function costsIn(call: Call) {
  const { id } = inBook(goods, call, call.data.goodsId)
  const named = list(call.data.storehouseIds).map((storehouse) => inBook(warehouses, call, storehouse).id)
  return Object.fromEntries(named.map((storehouse) => [storehouse, stockOf(id, storehouse).costPrice]))
}

/** Every colour in every size, with what lies of it in the warehouse. */
function colorsAndSizes(call: Call) {
  const storehouse = text(call.data.storeId)
  const usable = usableCells(text(call.data.orderId))
  const found = inBook(goods, call, call.data.id)
  const { specialFunctionColorStr, specialFunctionSizeStr } = attributeTexts(found)
  const sizes = attributesOf(found.specialFunctionSizeId)
  return {
    goodsImg: found.goodsImg,
    goodsName: found.goodsName,
    specialFunctionColorStr,
    specialFunctionSizeStr,
    storeName: storehouse ? inBook(warehouses, call, storehouse).storehouseName : '',
    goodsUnitName: units.get(found.baseUnit)?.unitName,
    attributeList: attributesOf(found.specialFunctionColorId).map((color) => ({
      colorId: color.id,
      colorName: color.attributeValue,
      sizeList: sizes.map((size) => ({
        sizeId: size.id,
        sizeName: size.attributeValue,
        useNumber: fromUnits(usable(found.id, storehouse, color.id, size.id)),
      })),
    })),
  }
}

/** What the partner paid, or was paid, for the goods last. A unit that is not the basic one keeps its own price. */
function lastTerms(call: Call, kinds: number[]) {
  const { hmxGoodsId, hmxCompanyId } = call.data
  const bill = bills.get<TradeBill>(lastBill(text(hmxGoodsId), text(hmxCompanyId), kinds))
  const line = bill?.lines.find(({ goodsId, isGive }) => goodsId === text(hmxGoodsId) && !isGive)
  if (!line) return [null, null]
  const { salePrice, unitScale, unit, discountRate } = line
  const own = unitScale === 1 ? {} : { unitAuxiliary: unit, valAuxiliary: salePrice }
  return [{ val: round(salePrice / unitScale, 8), ...own }, { val: discountRate }]
}

/** Under the numbers of the settings: prices of sales and purchases, their discounts, and finished goods. */
function tracked(call: Call) {
  const [salesPrice, salesDiscount] = lastTerms(call, [6])
  const [purchasePrice, purchaseDiscount] = seesCosts(call.member) ? lastTerms(call, [2]) : [null, null]
  return { 1: salesPrice, 2: purchasePrice, 3: salesDiscount, 4: purchaseDiscount, 5: null }
}

export default {
  'GET /hmxStorehouseGoods/hmxStorehouseGoods/getNumberByGoodsIdAndStorehouseId': numberIn,
  [`GET ${path}/getPriceById`]: needs(costData, 'view', costsIn),
  [`GET ${path}/queryAttributeGoodsById`]: colorsAndSizes,
  'GET /sys/permission/checkUserOtherPerms': ({ data, member }) => data.code === 'pcadb' && seesCosts(member),
  'POST /hmxPriorityConfig/hmxPriorityConfig/getAppPriorityConfValById': tracked,
} satisfies Routes
