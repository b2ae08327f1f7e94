import { currentBook, isOn, roles, type Role } from '../access/books'
import type { Call } from '../core/api'
import { collection } from '../core/collection'
import type { Master } from './masters'

/** Warehouses with their types, the default one among them, and who may work in which. */

export const warehouseTypes = collection<Master>('warehouse_type', ['hmxAccountBookId'])

export const warehouses = collection<Master>(
  'warehouse',
  [
    'hmxAccountBookId,disableStatus',
    'hmxAccountBookId,storehouseName',
    'hmxAccountBookId,storehouseCode',
    'storehouseTypeId',
  ],
  ['storehouseName', 'storehouseCode', 'storehousePinyinCode'],
)

export const inUse = '1'

/** The chosen one while it is in use, else the oldest that is. */
export function defaultWarehouse() {
  const chosen = warehouses.get(currentBook().defaultStorehouseId)
  return chosen?.disableStatus === inUse ? chosen : warehouses.first({ disableStatus: inUse })
}

/** The warehouses to which the user is kept; none named means everywhere. */
export function workplaceOf({ member }: Call): Pick<Role, 'storehouseIds'> {
  const role = roles.get(member.userRoleId)
  const keptApart = isOn('enable_storehouse_permission_area') && role?.roleCode !== 'admin'
  return keptApart ? { storehouseIds: role?.storehouseIds } : {}
}

/** Those in use in which the user may work. */
export function warehousesOpenTo(call: Call): Set<string> {
  const { storehouseIds } = workplaceOf(call)
  const used = warehouses.ids({ match: { disableStatus: inUse } })
  return new Set(used.filter((id) => !storehouseIds || storehouseIds.includes(id)))
}
