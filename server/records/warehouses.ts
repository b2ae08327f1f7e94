import { inUse, isStopped, warehouseState } from '@rules/states'
import { currentBook, isOn, roles, type Member, type Role } from '../access/books'
import { Refusal, text, type Call } from '../core/api'
import { collection } from '../core/collection'
import { field } from '../core/input'
import { extensionTexts, textFields, type RecordWith, type Master } from './masters'

/** Warehouses, their categories, the default warehouse, and which warehouses a member may use. */

export const warehouseTypes = collection<Master & { storehouseTypeName: string }>('warehouse_type')

export const warehouseFields = {
  ...textFields({
    storehouseName: '仓库名称',
    storehousePinyinCode: '拼音码',
    storehouseCode: '仓库编码',
    remark: '备注',
  }),
  ...extensionTexts('storehouseExtendField'),
  storehouseTypeId: field.id('仓库类别', warehouseTypes),
}

export type Warehouse = RecordWith<typeof warehouseFields, 'storehouseName'>

export const warehouses = collection<Warehouse>(
  'warehouse',
  ['disableStatus', 'storehouseName', 'storehouseCode', 'storehouseTypeId'],
  ['storehouseName', 'storehouseCode', 'storehousePinyinCode'],
)

/** The warehouse that was set as the default one or, if it is disabled, the oldest enabled one. */
export function defaultWarehouse() {
  const chosen = warehouses.get(currentBook().defaultStorehouseId)
  return isStopped(warehouseState, chosen) ? warehouses.first(inUse(warehouseState)) : chosen
}

/**
 * The warehouses to which a member's role restricts him. Without a list he may use all, with an empty one none. A list of
 * all that there are is no restriction until another one is added.
 */
export function warehouseRestriction({ member }: { member: Member }): Pick<Role, 'storehouseIds'> {
  const role = roles.get(member.userRoleId)
  if (!isOn('enable_storehouse_permission_area') || role?.roleCode === 'admin') return {}
  const storehouseIds = role ? role.storehouseIds : []
  return warehouses.ids({}).every((id) => storehouseIds?.includes(id)) ? {} : { storehouseIds }
}

/** Returns a function that tells whether the user's role allows a warehouse. It may be disabled. */
export function isOwnWarehouse(call: { member: Member }) {
  const { storehouseIds } = warehouseRestriction(call)
  return (id: string) => !storehouseIds || storehouseIds.includes(id)
}

/**
 * The warehouses of which a member may see the stock and the costs: the named one or, without a name, all of his. Missing
 * if there is no restriction.
 */
export function visibleWarehouses(call: { member: Member }, named = ''): string[] | undefined {
  return named ? [named].filter(isOwnWarehouse(call)) : warehouseRestriction(call).storehouseIds
}

/** The ids of the enabled warehouses that the user may use. */
export function warehousesOpenTo(call: Call): Set<string> {
  return new Set(warehouses.ids({ match: inUse(warehouseState) }).filter(isOwnWarehouse(call)))
}

export function refuseForeignWarehouse(call: { member: Member }, id: string): void {
  if (!isOwnWarehouse(call)(id)) throw new Refusal('没有使用此仓库的权限')
}

/** Reads the id of a warehouse from a request, and refuses one that the user may not use. Empty means all. */
export const usableWarehouse = (call: Call) => (sent: unknown) => {
  const id = field.id('仓库', warehouses)(sent)
  if (id && !warehousesOpenTo(call).has(id)) throw new Refusal(`仓库“${warehouseName(id)}”已停用，或没有使用它的权限`)
  return id
}

/** The name of a warehouse; the empty id stands for all warehouses. */
export const placeName = (id: string) => warehouses.get(id)?.storehouseName ?? '全部仓库'

export const warehouseName = (id: unknown) => text(warehouses.get(id)?.storehouseName)
