/*
 * Tests how account books are edited, created, left and deleted, by sending requests as different
 * users and then reading the stored state or the files on disk. Company data and memberships are
 * in a shared database, while the opening state and the records are in one database per book.
 * Several tests depend on this split: a book whose own file is broken can still be listed by name
 * and left.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openDatabase, sql, withinBook } from '../core/database'
import { findPicture } from '../core/files'
import { createBusiness, phoneOf, signUp } from '../testing'
import { addMember, createBook, currentBook } from './books'
import { users } from './users'

const path = '/accountbookinfo/hmxAccountBook'

test('only the owner can change an account book, except for the fields that its opening has set', async () => {
  const shop = createBusiness()
  const { book, user } = shop.call
  // Only takes the name, so that renaming the first book to it is refused below.
  createBook('南店', user)
  const save = ({ ask }: ReturnType<typeof phoneOf>, changes: object) =>
    ask(`PUT ${path}/edit`, { ...book, ...changes })

  await expect(save(shop.hire(), { fax: '1' })).rejects.toThrow('账套持有人才能修改')
  await expect(save(phoneOf(signUp()), { fax: '1' })).rejects.toThrow('您不在该账套中')
  await expect(save(shop, { companyName: '南店' })).rejects.toThrow('公司名称已存在')
  // The request also sends an opening date and state, but edit reads only the company fields, so
  // both keep their old values. Revision 1 shows that the three refused requests changed nothing.
  await save(shop, { fax: '1', avatar: '', enableDate: '2000-01-01', opened: false })
  expect(currentBook()).toEqual({ ...book, fax: '1', avatar: '', revision: 1, draft: '' })
})

test('a new account book has a warehouse and a money account, tracks prices but no discounts, and has no records of other books', async () => {
  const shop = createBusiness()
  const { id } = await shop.ask(`POST ${path}/add`, { companyName: '青禾' })
  const { ask } = phoneOf(shop.call.user, id)
  // toMatchObject also compares the length of a list, so a second warehouse, such as one from
  // another book, would fail here.
  expect(await ask('GET /hmxStorehouse/hmxStorehouse/listNoPage')).toMatchObject([{ storehouseName: '默认仓库' }])
  expect(await ask('GET /hmxBank/hmxBank/listNoPage')).toMatchObject([{ bankName: '现金', defaultFlag: 1 }])
  const { sysConfigList } = await ask('GET /sysConfig/systemConfig/queryByHmxAccountBookId')
  for (const tracking of [
    { code: 'enable_price_tracking', value: '1' },
    { code: 'enable_discount_tracking', value: '0' },
  ])
    expect(sysConfigList).toContainEqual(expect.objectContaining(tracking))
})

test('an unreadable account book is listed with the reason, does not affect the others, and can be deleted', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'stockbook-'))
  onTestFinished(() => {
    openDatabase()
    rmSync(folder, { recursive: true })
  })
  // Each failed attempt to read a book is logged as an error, which is expected here.
  vi.spyOn(console, 'error').mockReturnValue()
  const { call, id } = createBusiness({ folder })
  const bad = ['坏了', '丢了', '新的'].map((name) => createBook(name, call.user).id)
  const [damaged, missing] = bad.map((id) => join(folder, 'books', id, 'book.db'))
  const clerk = signUp()
  // The clerk and the version must be written while the files can still be opened, so the damage
  // follows afterwards.
  withinBook(bad[0], () => addMember(clerk))
  withinBook(bad[2], () => sql('PRAGMA user_version = 99').run())
  openDatabase(folder)
  writeFileSync(damaged, 'x'.repeat(8192))
  rmSync(missing)

  // The user last worked in the damaged book. His membership is still valid, but the fault keeps
  // it from being offered as the book in use.
  const { ask } = phoneOf(users.change(call.user.id, { accountBookId: bad[0] }))
  const list = () => ask(`GET ${path}/getAccountBookByUserId/0`)
  expect(await list()).toMatchObject([
    { id, companyName: '测试商行', enableDate: '2026-01-01' },
    { companyName: '坏了', fault: expect.stringContaining('已损坏') },
    { companyName: '丢了', fault: expect.stringContaining('不存在') },
    { companyName: '新的', fault: expect.stringContaining('更新的版本') },
  ])
  const use = (accountBookId: string) =>
    ask('POST /accountbookusing/hmxAccountBookUserUsing/updateByUserId', { accountBookId })
  await expect(use(bad[0])).rejects.toThrow('已损坏')
  expect(await ask('GET /accountbookusing/hmxAccountBookUserUsing/getByUserId/0')).toEqual({ accountBookId: '' })
  await use(id)

  // The clerk leaves before the owner, whose exit deletes the book with all its memberships.
  await phoneOf(clerk).ask(`POST ${path}/exitAccountBook`, { hmxAccountBookId: bad[0] })
  for (const hmxAccountBookId of bad) await ask(`POST ${path}/exitAccountBook`, { hmxAccountBookId })
  expect(await list()).toHaveLength(1)
  expect(readdirSync(join(folder, 'books'))).toEqual([id])
})

test('deleting an account book deletes its pictures, but not the copy that another book uses', async () => {
  const shop = createBusiness()
  const { user } = shop.call
  const other = createBook('南店', user)
  // Two sign-ins of one user, each of which works in its own book.
  const [here, there] = [phoneOf(user), phoneOf(user)]
  const use = 'POST /accountbookusing/hmxAccountBookUserUsing/updateByUserId'
  await here.ask(use, { accountBookId: shop.id })
  await there.ask(use, { accountBookId: other.id })

  const [goodsPicture, logo] = [await here.upload('GIF89a'), await there.upload('GIF89a')]
  // Sent from the other book, but the id in the data selects the first one, so the logo is copied
  // there. Of the three pictures below, only the original logo goes with its deleted book.
  await there.ask(`PUT ${path}/edit`, { ...shop.call.book, avatar: logo })
  await there.ask(`POST ${path}/exitAccountBook`, { hmxAccountBookId: other.id })

  const exist = [goodsPicture, currentBook().avatar!, logo].map((address) => Boolean(findPicture(address)))
  expect(exist).toEqual([true, true, false])
})
