import { createBook } from '../access/books'
import { accountTypes, moneyAccounts } from './moneyAccounts'
import { warehouses } from './warehouses'
import type { User } from '../access/users'
import { withinBook } from '../core/database'

/** An account book that its holder can work in at once: with a warehouse, and with a place for money. */
export function createUsableBook(companyName: string, holder: User & { id: string }) {
  const book = createBook(companyName, holder)
  const hmxAccountBookId = book.id
  withinBook(book.id, () => {
    warehouses.add({
      hmxAccountBookId,
      storehouseName: '默认仓库',
      storehouseCode: 'CK01',
      disableStatus: '1',
      createBy: holder.phone,
    })
    const [cash] = ['现金', '银行账户', '网络收款'].map((typeName) =>
      accountTypes.add({ hmxAccountBookId, typeName, pid: '0' }),
    )
    moneyAccounts.add({
      hmxAccountBookId,
      bankName: '现金',
      bankType: cash.id,
      moneyType: '1',
      status: '0',
      defaultFlag: 1,
    })
  })
  return book
}
