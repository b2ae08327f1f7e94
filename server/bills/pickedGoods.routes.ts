import { costData, seesCosts } from '../access/books'
import { anyMember, needs, text, type Call, type Routes } from '../core/api'
import { field } from '../core/input'
import { usableCells } from '../ledger/cells'
import { fromUnits } from '../ledger/figures'
import { stockOf } from '../ledger/stock'
import { attributesOf, attributeTexts } from '../records/attributes'
import { goods, stockSeenBy, units } from '../records/goods'
import { warehouseName, warehouses } from '../records/warehouses'

/** What a bill asks about a goods while it is picked: stock, cost, colours and sizes. */

const path = '/hmxGoods/hmxGoods'
const picked = field.found('商品', goods)
const place = field.id('仓库', warehouses)

/** For a bill, the stock is what can be used. */
function numberIn({ data, member }: Call) {
  const { useNumber } = stockSeenBy(member, picked(data.goodsId).id, place(data.storehouseId))
  return { number: useNumber, useNumber }
}

function costsIn({ data }: Call) {
  const { id } = picked(data.goodsId)
  const named = field.list('仓库', place)(data.storehouseIds)
  return Object.fromEntries(named.map((storehouse) => [storehouse, stockOf(id, storehouse).costPrice]))
}

/** Every colour in every size, with what lies of it in the warehouse. */
function colorsAndSizes({ data }: Call) {
  const storehouse = place(data.storeId)
  const usable = usableCells(text(data.orderId))
  const found = picked(data.id)
  const { specialFunctionColorStr, specialFunctionSizeStr } = attributeTexts(found)
  const sizes = attributesOf(found.specialFunctionSizeId)
  return {
    goodsImg: found.goodsImg,
    goodsName: found.goodsName,
    specialFunctionColorStr,
    specialFunctionSizeStr,
    storeName: warehouseName(storehouse),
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

export default {
  'GET /hmxStorehouseGoods/hmxStorehouseGoods/getNumberByGoodsIdAndStorehouseId': anyMember(numberIn),
  [`GET ${path}/getPriceById`]: needs(costData, 'view', costsIn),
  [`GET ${path}/queryAttributeGoodsById`]: anyMember(colorsAndSizes),
  'GET /sys/permission/checkUserOtherPerms': anyMember(
    ({ data, member }) => data.code === 'pcadb' && seesCosts(member),
  ),
} satisfies Routes
