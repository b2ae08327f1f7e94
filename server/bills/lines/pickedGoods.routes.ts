import { costData, seesCosts } from '../../access/books'
import { anyMember, needs, text, type Call, type Routes } from '../../core/api'
import { field } from '../../core/input'
import { stockedCells, usableCellsOf } from '../../ledger/cells'
import { fromUnits } from '../../ledger/units'
import { stockOf, usableStock } from '../../ledger/stock'
import { attributesOf, attributeTexts } from '../../records/attributes'
import { goods, stockSeenBy, units } from '../../records/goods'
import { isOwnWarehouse, visibleWarehouses, warehouseName, warehouses } from '../../records/warehouses'

/** The stock, cost, colours and sizes of a goods, for the page that chooses goods and for the lines of a bill. */

const path = '/hmxGoods/hmxGoods'
const goodsField = field.found('商品', goods)
const warehouseField = field.id('仓库', warehouses)

/**
 * The stock in a warehouse. The lines of bills take `number` as the usable one, without what others have reserved:
 * `orderId` is the bill that asks, if it is saved.
 */
function stockInWarehouse(call: Call) {
  const { data, member } = call
  const [goodsId, storehouse] = [goodsField(data.goodsId).id, warehouseField(data.storehouseId)]
  const stock = stockSeenBy(member, goodsId, storehouse)
  const ofBill = data.orderId && storehouse && isOwnWarehouse(call)(storehouse)
  const useNumber = ofBill ? fromUnits(usableStock(text(data.orderId))(goodsId, storehouse)) : stock.useNumber
  return { number: useNumber, useNumber, currentNumber: stock.number }
}

/** The cost of a goods in each warehouse that the request names. */
function costsByWarehouse(call: Call) {
  const { id } = goodsField(call.data.goodsId)
  const visible = field.list('仓库', warehouseField)(call.data.storehouseIds).filter(isOwnWarehouse(call))
  return Object.fromEntries(visible.map((storehouse) => [storehouse, stockOf(id, storehouse).costPrice]))
}

/**
 * All combinations of colour and size with their usable stock, in one warehouse or in all that the user may see.
 * A deleted colour or size is still offered while it has stock, and to a line that already uses it.
 */
function colorsAndSizes({ data, member }: Call) {
  const storehouse = warehouseField(data.storeId)
  const storehouses = visibleWarehouses({ member }, storehouse) ?? ['']
  const record = goodsField(data.id)
  const { specialFunctionColorStr, specialFunctionSizeStr } = attributeTexts(record)
  const usedByLine = field.list('颜色尺码', field.text('颜色尺码'))(data.attributeIds)
  const stocked = storehouses.flatMap((id) => stockedCells(record.id, id))
  const usable = new Map<string, number>()
  for (const { color, size, number } of storehouses.flatMap((id) => usableCellsOf(record.id, id, text(data.orderId))))
    usable.set(`${color}/${size}`, (usable.get(`${color}/${size}`) ?? 0) + number)
  const needed = new Set([...usedByLine, ...stocked.flatMap(({ color, size }) => [color, size])])
  const [colors, sizes] = [record.specialFunctionColorId, record.specialFunctionSizeId].map((ids) =>
    attributesOf(ids, needed),
  )
  return {
    goodsImg: record.goodsImg,
    goodsName: record.goodsName,
    specialFunctionColorStr,
    specialFunctionSizeStr,
    storeName: warehouseName(storehouse),
    goodsUnitName: units.get(record.baseUnit)?.unitName,
    attributeList: colors.map((color) => ({
      colorId: color.id,
      colorName: color.attributeValue,
      sizeList: sizes.map((size) => ({
        sizeId: size.id,
        sizeName: size.attributeValue,
        useNumber: fromUnits(usable.get(`${color.id}/${size.id}`) ?? 0),
      })),
    })),
  }
}

export default {
  'GET /hmxStorehouseGoods/hmxStorehouseGoods/getNumberByGoodsIdAndStorehouseId': anyMember(stockInWarehouse),
  [`GET ${path}/getPriceById`]: needs(costData, 'view', costsByWarehouse),
  [`GET ${path}/queryAttributeGoodsById`]: anyMember(colorsAndSizes),
  // The phone asks with the code "pcadb" whether the user may see costs.
  'GET /sys/permission/checkUserOtherPerms': anyMember(
    ({ data, member }) => data.code === 'pcadb' && seesCosts(member),
  ),
} satisfies Routes
