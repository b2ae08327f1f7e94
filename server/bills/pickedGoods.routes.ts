import { costData, seesCosts } from '../access/books'
import { anyMember, needs, text, type Call, type Routes } from '../core/api'
import { field } from '../core/input'
import { stockedAttributes, usableCells } from '../ledger/cells'
import { fromUnits, sumUnits } from '../ledger/figures'
import { stockOf } from '../ledger/stock'
import { attributesOf, attributeTexts } from '../records/attributes'
import { goods, stockSeenBy, units } from '../records/goods'
import { isOwnWarehouse, warehouseName, warehouses, workplaceOf } from '../records/warehouses'

/** Stock, cost, colours and sizes of a goods, for the goods picker and the lines of a bill. */

const path = '/hmxGoods/hmxGoods'
const picked = field.found('商品', goods)
const place = field.id('仓库', warehouses)

/** The usable stock; reserved goods do not count. */
function numberIn({ data, member }: Call) {
  const { useNumber } = stockSeenBy(member, picked(data.goodsId).id, place(data.storehouseId))
  return { number: useNumber, useNumber }
}

/** The cost of a goods in each warehouse that the request names. */
function costsIn(call: Call) {
  const { id } = picked(call.data.goodsId)
  const named = field.list('仓库', place)(call.data.storehouseIds).filter(isOwnWarehouse(call))
  return Object.fromEntries(named.map((storehouse) => [storehouse, stockOf(id, storehouse).costPrice]))
}

/**
 * All combinations of colour and size with their usable stock, in one warehouse or in all that the user may see.
 * A deleted colour or size is still offered while it has stock, and to a line that already uses it.
 */
function colorsAndSizes({ data, member }: Call) {
  const storehouse = place(data.storeId)
  const own = workplaceOf({ member }).storehouseIds
  const places = own?.filter((id) => !storehouse || id === storehouse) ?? [storehouse]
  const usable = usableCells(text(data.orderId))
  const found = picked(data.id)
  const { specialFunctionColorStr, specialFunctionSizeStr } = attributeTexts(found)
  const held = field.list('颜色尺码', field.text('颜色尺码'))(data.attributeIds)
  const needed = new Set([...held, ...places.flatMap((one) => stockedAttributes(found.id, one))])
  const sizes = attributesOf(found.specialFunctionSizeId, needed)
  return {
    goodsImg: found.goodsImg,
    goodsName: found.goodsName,
    specialFunctionColorStr,
    specialFunctionSizeStr,
    storeName: warehouseName(storehouse),
    goodsUnitName: units.get(found.baseUnit)?.unitName,
    attributeList: attributesOf(found.specialFunctionColorId, needed).map((color) => ({
      colorId: color.id,
      colorName: color.attributeValue,
      sizeList: sizes.map((size) => ({
        sizeId: size.id,
        sizeName: size.attributeValue,
        useNumber: fromUnits(sumUnits(places, (one) => usable(found.id, one, color.id, size.id))),
      })),
    })),
  }
}

export default {
  'GET /hmxStorehouseGoods/hmxStorehouseGoods/getNumberByGoodsIdAndStorehouseId': anyMember(numberIn),
  [`GET ${path}/getPriceById`]: needs(costData, 'view', costsIn),
  [`GET ${path}/queryAttributeGoodsById`]: anyMember(colorsAndSizes),
  // The phone asks with the code "pcadb" whether the user may see costs.
  'GET /sys/permission/checkUserOtherPerms': anyMember(
    ({ data, member }) => data.code === 'pcadb' && seesCosts(member),
  ),
} satisfies Routes
