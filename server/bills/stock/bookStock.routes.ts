import { billKinds } from '@rules/bill/kinds'
import { needs, type Call, type Routes } from '../../core/api'
import { field } from '../../core/input'
import { fromUnits } from '../../ledger/units'
import { quantitiesInWarehouse } from '../../ledger/stock'
import { usableWarehouse } from '../../records/warehouses'
import { count } from './counts'

/** The book quantities of a warehouse, for a stock count. */
function bookQuantities(call: Call) {
  const storehouseId = field.required(usableWarehouse(call), '请选择仓库')(call.data.storehouseId)
  const rows = quantitiesInWarehouse(storehouseId)
  return Object.fromEntries(rows.map(({ goods, number }) => [goods, { opNumber: fromUnits(number) }]))
}

export default {
  'GET /hmxStorehouseGoods/hmxStorehouseGoods/getByMap': needs(billKinds[count].menu, 'view', bookQuantities),
} satisfies Routes
