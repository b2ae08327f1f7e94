/*
 * Serves the management of warehouses. `masterRoutes` builds the usual routes from one description
 * object, and three routes of its own are added for the member's list and for the default
 * warehouse. Which warehouse is the default is kept as one id in the state of the account book,
 * not in the warehouses, so the mark is computed at each reading.
 */
import { isStopped, warehouseState } from '@rules/states'
import { changeBookState } from '../access/books'
import { anyMember, needs, Refusal, Success, type Call } from '../core/api'
import type { Stored } from '../core/collection'
import { wasUsed } from '../ledger/stock'
import { chosenRecords, masterRoutes, textFields, uniqueName, uniqueNumber, type MasterKind } from './masters'
import { holdsOpeningStock } from './openingStock'
import { isInUse } from './recordsInUse'
import {
  defaultWarehouse,
  isOwnWarehouse,
  warehouseFields,
  warehouses,
  warehousesOpenTo,
  warehouseTypes,
  type Warehouse,
} from './warehouses'

/**
 * Looks up the default once and returns a function for the single records, so that a list does not
 * search for it again at each row.
 */
function defaultMarks() {
  const defaultId = defaultWarehouse()?.id
  return ({ id }: Stored) => ({ isDefault: id === defaultId ? '1' : '0' })
}

const kind: MasterKind<Warehouse> = {
  title: '仓库',
  menu: '仓库信息',
  path: '/hmxStorehouse/hmxStorehouse',
  list: 'listByPole',
  records: warehouses,
  fields: warehouseFields,
  name: 'storehouseName',
  unique: [uniqueName('storehouseName', '仓库名称'), uniqueNumber('storehouseCode', '仓库编码')],
  category: {
    field: 'storehouseTypeId',
    path: '/hmxStorehouseType/hmxStorehouseType',
    list: 'typeList',
    records: warehouseTypes,
    name: 'storehouseTypeName',
    sort: 'indexCode',
    fields: textFields({ typeCode: '类别编码', pinyinCode: '拼音码', indexCode: '排序码' }),
    move: ['batchEditStorehouseType', 'storehouseIds', 'storehouseTypeId'],
  },
  state: warehouseState,
  stateRequest: ['POST', 'updateStorehouseStatus'],
  texts: { storehouseTypeId: (id) => warehouseTypes.get(id)?.storehouseTypeName },
  computedFields: defaultMarks,
  // Whoever created a warehouse may change it even if his role does not list it. For others the
  // role decides, and without a restriction `isOwnWarehouse` allows every id.
  guard({ id, storehouseName, createBy }, call) {
    if (createBy !== call.user.phone && !isOwnWarehouse(call)(id))
      throw new Refusal(`没有使用“${storehouseName}”的权限，不能更改或删除它`)
  },
  // The text becomes part of the refusal, as in “主仓”已有出入库记录，不能删除. Undefined means that nothing
  // speaks against the deletion.
  usedIn: (id) => (wasUsed(id) || holdsOpeningStock(id) || isInUse('warehouse', id) ? '已有出入库记录' : undefined),
}

/** All warehouses. `isOwn` says whether the user's role allows the warehouse, `status` whether it is also enabled. */
function listWithAccess(call: Call) {
  // A disabled warehouse that the role allows has `isOwn` true but `status` false.
  const usable = warehousesOpenTo(call)
  const [isOwn, markOf] = [isOwnWarehouse(call), defaultMarks()]
  return warehouses.find().map((warehouse) => ({
    ...warehouse,
    ...markOf(warehouse),
    status: usable.has(warehouse.id),
    isOwn: isOwn(warehouse.id),
  }))
}

/**
 * Stores only the id. A disabled warehouse is refused because `defaultWarehouse` would pass over
 * it and return another one.
 */
function setDefault(call: Call) {
  const [warehouse] = chosenRecords(call, kind, call.data.id)
  if (isStopped(warehouseState, warehouse)) throw new Refusal('停用的仓库不能设为默认仓库')
  changeBookState({ defaultStorehouseId: warehouse.id })
  return new Success('设置成功')
}

const { path } = kind

export default {
  ...masterRoutes(kind),
  [`GET ${path}/queryListByPole`]: anyMember(listWithAccess),
  [`GET ${path}/getAccountBookDefaultStorehouse`]: anyMember(defaultWarehouse),
  [`GET ${path}/setDefault`]: needs(kind.menu, 'edit', setDefault),
}
