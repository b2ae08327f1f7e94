import { accountTypes, moneyAccounts } from './moneyAccounts'
import { inUse, warehouses } from './warehouses'

/** Gives an empty account book what its first bill needs: a warehouse, and a place for money. */
export function furnishBook(createBy: string): void {
  warehouses.add({ storehouseName: '默认仓库', storehouseCode: 'CK01', disableStatus: inUse, createBy })
  const [cash] = ['现金', '银行账户', '网络收款'].map((typeName) => accountTypes.add({ typeName, pid: '0' }))
  moneyAccounts.add({ bankName: '现金', bankType: cash.id, moneyType: '1', status: '0', defaultFlag: 1 })
}
