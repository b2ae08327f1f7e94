import { needs, Refusal, Said, type Call } from '../core/api'
import { isNamed } from '../bills/store'
import { changeBookState } from '../access/books'
import { type Stored } from '../core/collection'
import { wasUsed } from '../ledger/stock'
import { holdsOpeningStock } from './openingStock'
import { alsoAs, categoryRoutes, inBook, masterRoutes, moveRoute, type CategoryKind, type MasterKind } from './masters'
import { defaultWarehouse, inUse, warehouses, warehousesOpenTo, warehouseTypes } from './warehouses'

const isDefault = ({ id }: Stored) => (defaultWarehouse()?.id === id ? '1' : '0')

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
  usedIn: ({ id }) => (wasUsed(id) || holdsOpeningStock(id) || isNamed('warehouse', id) ? '已有出入库记录' : undefined),
}

const types: CategoryKind = {
  menu: '仓库信息',
  path: '/hmxStorehouseType/hmxStorehouseType',
  records: warehouseTypes,
  parent: 'pid',
  name: 'storehouseTypeName',
  holds: { records: warehouses, field: 'storehouseTypeId' },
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
  changeBookState({ defaultStorehouseId: id })
  return new Said('设置成功')
})

const { path } = kind

export default {
  ...alsoAs(masterRoutes(kind), {
    [`GET ${path}/listByPole`]: `GET ${path}/list`,
    [`POST ${path}/updateStorehouseStatus`]: `ANY ${path}/setState`,
  }),
  [`GET ${path}/queryListByPole`]: withAccess,
  [`GET ${path}/getAccountBookDefaultStorehouse`]: defaultWarehouse,
  [`GET ${path}/setDefault`]: setDefault,
  [`POST ${path}/batchEditStorehouseType`]: moveRoute(kind, 'storehouseIds', 'storehouseTypeId'),
  ...alsoAs(categoryRoutes(types), { [`GET ${types.path}/typeList`]: `GET ${types.path}/list` }),
}
