import { needs, Refusal, Said, type Call } from '../core/api'
import { isAwaited, type StoredBill } from '../bills/store'
import { books, isOn, roles, type Role } from '../access/books'
import { collection, type Stored } from '../core/collection'
import { wasUsed } from '../ledger/stock'
import { holdsOpeningStock } from './openingStock'
import {
  alsoAs,
  categoryRoutes,
  inBook,
  masterRoutes,
  moveRoute,
  type CategoryKind,
  type Master,
  type MasterKind,
} from './masters'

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

const inUse = '1'

/** The chosen one while it is in use, else the oldest that is. */
export function defaultWarehouse(hmxAccountBookId: string) {
  const chosen = warehouses.get(books.get(hmxAccountBookId)?.defaultStorehouseId)
  return chosen?.disableStatus === inUse ? chosen : warehouses.first({ hmxAccountBookId, disableStatus: inUse })
}

const isDefault = ({ id, hmxAccountBookId }: Master & Stored) =>
  defaultWarehouse(hmxAccountBookId)?.id === id ? '1' : '0'

export const warehousesOf = ({ hmxStorehouseId, hmxOutStorehouseId, lines }: StoredBill) => [
  hmxStorehouseId,
  hmxOutStorehouseId,
  ...lines.map((line) => line.hmxStorehouseId),
]

const kind: MasterKind = {
  title: '仓库',
  menu: '仓库信息',
  path: '/hmxStorehouse/hmxStorehouse',
  records: warehouses,
  name: 'storehouseName',
  unique: [
    { field: 'storehouseName', label: '仓库名称', unless: 'allow_company_express_storehouse_name_repeat' },
    { field: 'storehouseCode', label: '仓库编码', unless: 'allow_company_express_storehouse_number_repeat' },
  ],
  filters: [],
  category: { field: 'storehouseTypeId', records: warehouseTypes, parent: 'pid' },
  state: { field: 'disableStatus', on: inUse, off: '2' },
  texts: { storehouseTypeId: (id) => warehouseTypes.get(id)?.storehouseTypeName as string },
  figures: (warehouse) => ({ isDefault: isDefault(warehouse) }),
  usedIn: ({ id, hmxAccountBookId }) =>
    wasUsed(id) || holdsOpeningStock(id) || isAwaited(id, hmxAccountBookId, warehousesOf)
      ? '已有出入库记录'
      : undefined,
}

const types: CategoryKind = {
  menu: '仓库信息',
  path: '/hmxStorehouseType/hmxStorehouseType',
  records: warehouseTypes,
  parent: 'pid',
  name: 'storehouseTypeName',
  holds: { records: warehouses, field: 'storehouseTypeId' },
}

/** The warehouses to which the user is kept; none named means everywhere. */
export function workplaceOf({ book, member }: Call): Pick<Role, 'storehouseIds'> {
  const role = roles.get(member.userRoleId)
  const keptApart = isOn(book.id, 'enable_storehouse_permission_area') && role?.roleCode !== 'admin'
  return keptApart ? { storehouseIds: role?.storehouseIds } : {}
}

/** Those in use in which the user may work. */
export function warehousesOpenTo(call: Call): Set<string> {
  const { storehouseIds } = workplaceOf(call)
  const used = warehouses.ids({ match: { hmxAccountBookId: call.book.id, disableStatus: inUse } })
  return new Set(used.filter((id) => !storehouseIds || storehouseIds.includes(id)))
}

/** Every warehouse, with whether the user may work in it. */
function withAccess(call: Call) {
  const open = warehousesOpenTo(call)
  return warehouses.find({ hmxAccountBookId: call.book.id }).map((warehouse) => ({
    ...warehouse,
    isDefault: isDefault(warehouse),
    status: open.has(warehouse.id),
  }))
}

const setDefault = needs(kind.menu, 'edit', (call) => {
  const { id, disableStatus } = inBook(warehouses, call, call.data.id)
  if (disableStatus !== inUse) throw new Refusal('停用的仓库不能设为默认仓库')
  books.change(call.book.id, { defaultStorehouseId: id })
  return new Said('设置成功')
})

const { path } = kind

export default {
  ...alsoAs(masterRoutes(kind), {
    [`GET ${path}/listByPole`]: `GET ${path}/list`,
    [`POST ${path}/updateStorehouseStatus`]: `ANY ${path}/setState`,
  }),
  [`GET ${path}/queryListByPole`]: withAccess,
  [`GET ${path}/getAccountBookDefaultStorehouse`]: ({ book }: Call) => defaultWarehouse(book.id),
  [`GET ${path}/setDefault`]: setDefault,
  [`POST ${path}/batchEditStorehouseType`]: moveRoute(kind, 'storehouseIds', 'storehouseTypeId'),
  ...alsoAs(categoryRoutes(types), { [`GET ${types.path}/typeList`]: `GET ${types.path}/list` }),
}
