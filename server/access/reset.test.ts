/*
 * Checks that a reset empties an account book, that a restore brings it back, and what happens
 * when either fails, is repeated or comes too late. Each test gets a new business in its own
 * temporary folder, with one audited receipt, through the shared `folder` and `shop`. Requests go
 * through `shop`, while records are compared directly in the database.
 */
import { invoicePath, invoiceSides, invoiceTypes, invoiceWay } from '@rules/bill/invoice'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import Database from 'libsql'
import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { beforeEach, expect, test, vi } from 'vitest'
import { bills } from '../bills/bill/store'
import { openDatabase, sql } from '../core/database'
import { storePicture } from '../core/files'
import { goods } from '../records/goods'
import { moneyAccounts } from '../records/moneyAccounts'
import { otherTypes } from '../records/otherTypes'
import { partners } from '../records/partners'
import { warehouses } from '../records/warehouses'
import { bill, createBusiness, line } from '../testing'
import { changeBookState, currentBook } from './books'
import { departments } from './departments'
import { hashPassword, users } from './users'

const path = '/sysConfig/systemReset'
const staffPath = '/dept/hmxAccountBookDept'
const password = 'secret1'
let folder: string
let shop: ReturnType<typeof createBusiness>

/**
 * Each call adds a new product, a new supplier and a receipt of 5 nails at 2. The audit books the
 * stock, so there are movements for a reset to remove.
 */
function buy() {
  const [{ id: hmxStorehouseId }] = warehouses.find()
  const lines = [line(shop.addGoods('钉子'), 5, 2, { side: 'in', hmxStorehouseId })]
  const receipt = bill(shop.addPartner('厂家'), lines, { hmxStorehouseId })
  shop.command(shop.save(billTypes.receipt, receipt, {}).id, commandCodes.audit, {})
}

// Backups are files, so the business needs a real folder. Vitest runs the returned function after
// the test; it opens a database without that folder before it deletes the folder.
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'stockbook-'))
  shop = createBusiness({ folder })
  users.change(shop.call.user.id, { password: await hashPassword(password) })
  buy()
  return () => {
    openDatabase()
    rmSync(folder, { recursive: true })
  }
})

/** All rows of the account book, except those of the operation log. */
function contents() {
  // Reset and restore write log entries themselves, and `sqlite_sequence` holds SQLite's counters
  // for new ids, which do not go back with a restore. Both would differ although every record is
  // the same.
  const tables = sql(
    "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT IN ('operation', 'sqlite_sequence')",
  )
  return (tables.all() as { name: string }[]).map(({ name }) => [name, sql(`SELECT * FROM "${name}"`).all()])
}

const reset = () => shop.ask(`POST ${path}/setSystemReset`, { password })
const resetTime = () => shop.ask(`GET ${path}/checkIfCanSystemRestored`)
const restore = () => shop.ask(`GET ${path}/systemRestored`)

test('the owner can reset the account book with his password, and a restore brings back every row', async () => {
  const before = contents()
  // The deputy has the permission but is not the leader of the book, and the route demands both.
  const deputy = shop.hire({ 系统重置: ['view'] })
  await expect(deputy.ask(`POST ${path}/setSystemReset`, { password })).rejects.toThrow('没有权限')
  await expect(shop.ask(`POST ${path}/setSystemReset`, { password: 'guess' })).rejects.toThrow('密码不正确')
  await expect(restore()).rejects.toThrow('没有重置过')

  await reset()
  expect(currentBook().opened).toBeUndefined()
  expect(await shop.ask('GET /hmxCompany/hmxCompany/listNoPage')).toEqual([])
  expect(sql('SELECT * FROM movement').all()).toEqual([])
  shop.addPartner('后来的')
  await restore()
  expect(contents()).toEqual(before)
})

test('after two resets in a row, a restore brings back the bills, and a third book keeps its own copy', async () => {
  const before = contents()
  await reset()
  // The user is told from when the copy is that he will get.
  const firstReset = await resetTime()
  // The book has no bills now, so its content counts as 1 at most. The first copy counts as 2 and
  // is kept. The product added below does not change that.
  await reset()
  shop.addGoods('后来的')
  // Gives the third copy a later time, so that it cannot pass for the first one in the comparison
  // below.
  await setTimeout(1000)
  await reset()
  expect(await resetTime()).toBe(firstReset)
  await restore()
  expect(contents()).toEqual(before)

  const { length } = bills.find({})
  // Old and new copy now both contain bills. Only a copy that holds more is preferred to the new
  // one, so the new one wins and the added receipt comes back.
  buy()
  await reset()
  await restore()
  expect(bills.find({})).toHaveLength(length + 1)
})

test('a book with nothing but money bills keeps its own copy, too', async () => {
  await reset()
  changeBookState({ opened: true, enableDate: '2026-01-01' })
  const { id: costNameId } = await shop.ask('POST /costOrder/hmxGeneralCostName/add', {
    costName: '房租',
    costNameType: '1',
  })
  const [{ id: bankId }] = moneyAccounts.find()
  const expense = { orderType: '27', bankId, hmxGeneralCostOrderInfoList: [{ costNameId, price: 10 }] }
  await shop.ask('POST /costOrder/hmxGeneralCostOrder/add', expense)
  await reset()
  await restore()
  // The first copy contains a receipt. An expense alone shows that the second copy was restored,
  // since money bills count as bills, too.
  expect(bills.find({}).map(({ kind }) => kind)).toEqual([billTypes.expense])
})

// A stale page still sends old ids. If a new record got one of them, the page would change the
// wrong record, so ids must keep rising through reset and restore.
test('a page that was left open during a reset or a restore reaches no new record', async () => {
  const idsOf = (found: { id: string }[]) => found.map(({ id }) => Number(id))
  const records = () => [bills.find({}), bills.find({}).flatMap(({ lines }) => lines), goods.find(), partners.find()]
  const before = records().map(idsOf)
  await reset()
  changeBookState({ opened: true, enableDate: '2026-01-01' })
  buy()
  const afterReset = records().map(idsOf)
  await reset()
  // This partner is in no backup. Its id must stay used up although the restore removes the
  // record.
  shop.addPartner('误输入')
  const [mistaken] = idsOf(partners.find())
  await restore()
  buy()
  const afterRestore = records().map((found) => idsOf(found).at(-1)!)
  afterReset.forEach((ids, index) => {
    expect(ids[0]).toBeGreaterThan(before[index].at(-1)!)
    expect(afterRestore[index]).toBeGreaterThan(ids.at(-1)!)
  })
  // The last of the four lists is that of the partners.
  expect(afterRestore.at(-1)).toBeGreaterThan(mistaken)
})

test('employees and departments that a restore would need cannot be deleted after a reset', async () => {
  const [seller, newcomer] = [shop.hire(), shop.hire()]
  const [department, unused] = ['工程部', '后勤部'].map((deptName) => departments.add({ deptName, parentId: '0' }).id)
  const sold = bill(shop.addPartner('客户'), [line(shop.addGoods('螺丝'), 1, 2, { side: 'in' })])
  const type = otherTypes.add({ description: '赠送', type: 1 }).id
  // The bill names this employee and this department. The newcomer and the other department appear
  // in no bill, so they can be deleted.
  const fields = { sysUserId: seller.user.id, departmentId: department, typeId: type }
  shop.save(billTypes.otherIn, { ...sold, ...fields } as never)
  const dismiss = ({ user }: typeof seller) => shop.ask(`POST ${staffPath}/delAccountBookUser`, { id: user.id })
  const dissolve = (id: string) => shop.ask(`POST ${staffPath}/delete`, { id })

  await reset()
  await expect(dismiss(seller)).rejects.toThrow('“员工”已在重置前的单据中使用，不能删除，可以停用')
  await expect(dissolve(department)).rejects.toThrow('不允许删除')
  await Promise.all([dismiss(newcomer), dissolve(unused)])
  // Now the old bills cannot come back.
  await enterBill()
  await Promise.all([dismiss(seller), dissolve(department)])
})

test('a reset that fails leaves the account book unchanged', async () => {
  const before = contents()
  // A reset creates a first warehouse after it has emptied the book. The trigger makes it fail
  // there, so the transaction has deletions to roll back.
  sql("CREATE TRIGGER failure BEFORE INSERT ON warehouse BEGIN SELECT raise(ABORT, 'disk full'); END").run()
  vi.spyOn(console, 'error').mockReturnValueOnce()
  await expect(reset()).rejects.toThrow()
  expect(contents()).toEqual(before)
})

test('a full disk is reported, and after any number of failures a restore succeeds once there is space', async () => {
  // Names of over 200 characters make the book large enough that restoring it needs more pages
  // than the emptied file has.
  for (let index = 0; index < 50; index++) shop.addGoods('钉子'.repeat(100) + index)
  const before = contents()
  await reset()
  // Returns the pages freed by the reset. Otherwise the restored rows could fill them without the
  // file having to grow.
  sql('VACUUM').run()
  vi.spyOn(console, 'error').mockReturnValue()
  const { exec } = Database.prototype
  const fullDisk = vi.spyOn(Database.prototype, 'exec').mockImplementation(function (this: Database.Database, text) {
    // SQLite does not lower this limit below the present size, so 1 means that the file cannot
    // grow at all.
    return exec.call(this, text.startsWith('ATTACH') ? `PRAGMA max_page_count = 1; ${text}` : text)
  })
  // Failed tries must not leave the copy attached. SQLite by default allows ten attached
  // databases, fewer than the tries here.
  for (let tries = 0; tries < 12; tries++) await expect(restore()).rejects.toThrow('磁盘已满')
  fullDisk.mockRestore()
  await restore()
  expect(contents()).toEqual(before)
})

test('if the server may not write to its data, a refusal says so', async () => {
  // SQLite then gives the same error as for a file without the right to write, which root always has.
  sql('PRAGMA query_only = 1').all()
  vi.spyOn(console, 'error').mockReturnValueOnce()
  await expect(reset()).rejects.toThrow('没有写入数据文件夹的权限')
})

/**
 * Asks for the default warehouse at the time of the call, since a reset creates new first records.
 */
async function enterBill() {
  const { id: hmxStorehouseId } = await shop.ask('GET /hmxStorehouse/hmxStorehouse/getAccountBookDefaultStorehouse')
  const lines = [line(shop.addGoods('钉子'), 5, 2, { side: 'in', hmxStorehouseId })]
  shop.save(billTypes.receipt, bill(shop.addPartner('厂家'), lines, { hmxStorehouseId }), {})
}
/**
 * Invoices have a table of their own, which the check for new bills must query as well.
 */
const enterInvoice = () =>
  shop.ask(`POST ${invoicePath}/add`, {
    type: invoiceSides.input,
    invoiceTime: '2026-05-01',
    invoiceNumber: 'FP1',
    invoiceType: invoiceTypes.ordinary,
    invoiceWay: invoiceWay.none,
    invoicePrice: 5,
    hmxCompanyId: shop.addPartner('厂家'),
  })

test.each([enterBill, enterInvoice])('a restore is refused if there are new bills or invoices: %o', async (enter) => {
  await reset()
  changeBookState({ opened: true, enableDate: '2026-01-01' })
  await enter()
  await expect(shop.ask(`GET ${path}/checkIfCanSystemRestored`)).rejects.toThrow('已有新开单据')
  await expect(restore()).rejects.toThrow('已有新开单据')
})

test('deleting an account book removes its files, and deleting an account removes the user', async () => {
  // With the picture and the copy from the reset, both folders have something to remove besides
  // the book itself.
  storePicture(Buffer.from('GIF89a'), shop.id)
  await reset()
  await shop.ask('POST /accountbookinfo/hmxAccountBook/exitAccountBook', { isAllowLogin: 0 })
  expect(['books', 'files'].flatMap((inside) => readdirSync(join(folder, inside)))).toEqual([])
  expect(users.find()).toEqual([])
})

// Repetitions carry the same last argument. The second round uses both again, and each must then
// be carried out anew, because the other operation came in between.
test('a reset or restore whose reply was lost is carried out once, and again only after the other one', async () => {
  const resetAgain = () => shop.send(`POST ${path}/setSystemReset`, { password }, 'reset')
  const restoreAgain = () => shop.send(`GET ${path}/systemRestored`, {}, 'restore')
  for (let round = 0; round < 2; round++) {
    expect(await resetAgain()).toMatchObject({ success: true })
    const added = shop.addPartner('后来的')
    expect(await resetAgain()).toMatchObject({ success: true })
    // A second reset would have removed this partner, so the repetition only got the reply.
    expect(partners.get(added)).toBeDefined()
    const restored = await restoreAgain()
    expect(restored).toMatchObject({ success: true, message: '恢复成功' })
    expect(await restoreAgain()).toEqual(restored)
    expect(bills.find({})).not.toEqual([])
  }
})
