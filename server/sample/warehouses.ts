/*
 * Creates the warehouse types and then the warehouses, which refer to their type by id.
 */
import { inUse, warehouseState } from '@rules/states'
import { warehouses, warehouseTypes } from '../records/warehouses'

/** The first one is the default warehouse. */
const sampleRecords: [name: string, code: string, type: string, remark: string][] = [
  ['文三路主仓', 'CK01', '自有仓库', '日常进出货'],
  ['城北分仓', 'CK02', '自有仓库', '水暖管件和大件'],
  ['门店货架', 'CK03', '门店', ''],
  ['滨江工地周转仓', 'CK04', '租用仓库', '随工程使用，月底盘点'],
]

export function sampleWarehouses(createBy: string): void {
  const ids = new Map<string, string>()
  // These names must match the third column of `sampleRecords`; otherwise `ids.get` yields
  // undefined as the type id.
  for (const storehouseTypeName of ['自有仓库', '门店', '租用仓库'])
    ids.set(storehouseTypeName, warehouseTypes.add({ pid: '0', storehouseTypeName }).id)
  // `dealMaker` takes the first warehouse it finds as the main one for most deals.
  for (const [storehouseName, storehouseCode, type, remark] of sampleRecords)
    warehouses.add({
      createBy,
      storehouseName,
      storehouseCode,
      storehouseTypeId: ids.get(type),
      remark,
      ...inUse(warehouseState),
    })
}
