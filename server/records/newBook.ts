import { accountState, inUse, warehouseState } from '@rules/states'
import { accountTypes, moneyAccounts } from './moneyAccounts'
import { warehouses } from './warehouses'

/** Creates the warehouse and the money account that the first bill of a new account book needs. */
export function createFirstRecords(createBy: string): void {
  warehouses.add({ storehouseName: '默认仓库', storehouseCode: 'CK01', ...inUse(warehouseState), createBy })
  const [cash] = ['现金', '银行账户', '网络收款'].map((typeName) => accountTypes.add({ typeName, pid: '0' }))
  moneyAccounts.add({ bankName: '现金', bankType: cash.id, moneyType: '1', ...inUse(accountState), defaultFlag: 1 })
}
