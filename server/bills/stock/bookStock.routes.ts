/*
 * Gives a stock count the quantities that the books hold for one warehouse, keyed by goods.
 * Details are gathered first, from the colour and size cells and from the serial numbers, and then
 * attached to the total of each goods. Access needs the view right on the menu of the count bill.
 */
import { billKinds } from '@rules/bill/kinds'
import { needs, type Call, type Routes } from '../../core/api'
import { field } from '../../core/input'
import { cellsInWarehouse } from '../../ledger/cells'
import { serialsInWarehouse } from '../../ledger/serials'
import { fromUnits } from '../../ledger/units'
import { quantitiesInWarehouse } from '../../ledger/stock'
import { usableWarehouse } from '../../records/warehouses'
import { count } from './counts'

/** The book quantities of a warehouse, for a stock count; `details` by colour and size or by serial numbers. */
function bookQuantities(call: Call) {
  const storehouseId = field.required(usableWarehouse(call), '请选择仓库')(call.data.storehouseId)
  const details: Record<string, Record<string, number>> = {}
  // Sets the number instead of adding to it, so each detail key has to be unique within its goods.
  const add = (goods: string, detail: string, number: number) => ((details[goods] ??= {})[detail] = number)
  for (const { goods, color, size, number } of cellsInWarehouse(storehouseId))
    add(goods, `${color}/${size}`, fromUnits(number))
  // Each serial number stands for one piece; a line break separates its two parts in the key.
  for (const { goods, first, second } of serialsInWarehouse(storehouseId)) add(goods, `${first}\n${second}`, 1)
  // These rows decide which goods appear. Goods without cells or serial numbers get undefined
  // details.
  const rows = quantitiesInWarehouse(storehouseId)
  return Object.fromEntries(
    rows.map(({ goods, number }) => [goods, { opNumber: fromUnits(number), details: details[goods] }]),
  )
}

export default {
  'GET /hmxStorehouseGoods/hmxStorehouseGoods/getByMap': needs(billKinds[count].menu, 'view', bookQuantities),
} satisfies Routes
