import { costData, seesCosts } from '../access/books'
import { anyMember, needs, text, type Call, type Routes } from '../core/api'
import { field } from '../core/input'
import { stockedAttributes, usableCells } from '../ledger/cells'
import { fromUnits, sumUnits } from '../ledger/figures'
import { stockOf } from '../ledger/stock'
import { attributesOf, attributeTexts } from '../records/attributes'
import { goods, stockSeenBy, units } from '../records/goods'
import { isOwnWarehouse, warehouseName, warehouses, workplaceOf } from '../records/warehouses'

/** What a bill asks about a goods while it is picked: stock, cost, colours and sizes. */

const path = '/hmxGoods/hmxGoods'
const picked = field.found('商品', goods)
const place = field.id('仓库', warehouses)

/** For a bill, the stock is what can be used. */
function numberIn({ data, member }: Call) {
  const { useNumber } = stockSeenBy(member, picked(data.goodsId).id, place(data.storehouseId))
  return { number: useNumber, useNumber }
}

/** Pages name every warehouse that is in use. */
function costsIn(call: Call) {
  const { id } = picked(call.data.goodsId)
  const named = field.list('仓库', place)(call.data.storehouseIds).filter(isOwnWarehouse(call))
  return Object.fromEntries(named.map((storehouse) => [storehouse, stockOf(id, storehouse).costPrice]))
}

/**
 * Every colour in every size, with what lies of it in the warehouse, or in all that are open to the user.
 * A deleted one is offered as long as some of it lies there, and to a line that has it already.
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
  'GET /sys/permission/checkUserOtherPerms': anyMember(
    ({ data, member }) => data.code === 'pcadb' && seesCosts(member),
  ),
} satisfies Routes
