import { expect, test } from 'vitest'
import type { Call, Route } from '../core/api'
import { addMember, books, createBook } from './books'
import { openDatabase } from '../core/database'
import routes from './accountBooks.routes'
import { moneyAccounts } from '../records/moneyAccounts.routes'
import { defaultWarehouse } from '../records/warehouses.routes'
import { users } from './users'

const edit = routes['PUT /accountbookinfo/hmxAccountBook/edit']

test('only the holder changes an account book, and not what its opening has fixed', () => {
  openDatabase()
  const [holder, clerk, stranger] = ['1', '2', '3'].map((phone) => users.add({ phone, realname: phone, password: '' }))
  const book = createBook('青禾', holder)
  createBook('南店', holder)
  addMember(book.id, clerk, {})
  const save = (user: typeof holder, changes: Call['data']) =>
    edit.answer({ user, data: { ...book, ...changes } } as unknown as Call)

  expect(() => save(clerk, { fax: '1' })).toThrow('账套持有人才能修改')
  expect(() => save(stranger, { fax: '1' })).toThrow('您不在该账套中')
  expect(() => save(holder, { companyName: '南店' })).toThrow('公司名称已存在')
  save(holder, { fax: '1', avatar: '', enableDate: '2000-01-01', opened: true })
  expect(books.get(book.id)).toEqual({ ...book, fax: '1', avatar: '' })
})

test('a new account book has a warehouse and a place for money, so that its first bill can be written', () => {
  openDatabase()
  const user = users.add({ phone: '1', realname: '1', password: '' })
  const add = routes['POST /accountbookinfo/hmxAccountBook/add'] as Route
  const { id } = add.answer({ user, data: { companyName: '青禾' } } as unknown as Call) as { id: string }
  expect(defaultWarehouse(id)?.storehouseName).toBe('默认仓库')
  expect(moneyAccounts.first({ hmxAccountBookId: id, defaultFlag: 1 })?.bankName).toBe('现金')
})
