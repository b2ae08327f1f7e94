import { billKinds } from '@rules/bill/kinds'
import { commandCodes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { changeBookState } from './access/books'
import { hashPassword, users } from './access/users'
import { openDatabase, sql } from './core/database'
import { bill, createBusiness, line, receiptRequest } from './testing'

const categories = '/hmxGoodsType/hmxGoodsType'
const receipt = 2

let shop: ReturnType<typeof createBusiness>
beforeEach(() => void (shop = createBusiness()))

const addCategory = (id: string) => shop.send(`POST ${categories}/add`, { goodsTypeName: '五金' }, id)
const categoryList = (id?: string) => shop.send(`GET ${categories}/typeList`, {}, id).then(({ result }) => result)

test('a request that is sent again is carried out once, and gets the same reply', async () => {
  const [first, second] = await Promise.all([addCategory('one'), addCategory('one')])
  expect(first).toMatchObject({ success: true })
  expect([second, await addCategory('one')]).toEqual([first, first])
  expect(await categoryList()).toHaveLength(1)
  await addCategory('two')
  expect(await categoryList()).toHaveLength(2)
})

test('a server that was killed before the reply recognises the request after its start', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'stockbook-'))
  onTestFinished(() => {
    openDatabase()
    rmSync(folder, { recursive: true })
  })
  shop = createBusiness({ folder })
  const first = await addCategory('one')
  openDatabase(folder)
  expect(await addCategory('one')).toEqual(first)
  expect(await categoryList()).toHaveLength(1)
})

test('once its record is deleted, the same request creates a new one', async () => {
  const { result } = await addCategory('one')
  await shop.ask(`DELETE ${categories}/delete`, { id: result })
  expect(await addCategory('one')).toMatchObject({ success: true })
  expect(await categoryList()).toHaveLength(1)
})

test('a new bill that was voided meanwhile is not called saved', async () => {
  const lines = [line(shop.addGoods('钉子'), 1, 3)]
  const request = receiptRequest(shop.addPartner('厂家'), lines)
  Object.assign(request.buyOrderPage, { draft: 'mine' })
  const save = () => shop.send(`POST ${billKinds[receipt].path}/add`, request, 'one')
  const first = await save()
  expect(first).toMatchObject({ success: true })
  expect(await save()).toEqual(first)
  shop.command(first.result.buyOrderPage.id, commandCodes.cancel)
  expect(await save()).toMatchObject({ success: false, message: expect.stringContaining('作废') })
})

test('an audit that was taken back meanwhile is carried out again', async () => {
  const { id } = shop.save(receipt, bill(shop.addPartner('厂家'), [line(shop.addGoods('钉子'), 1, 3, { side: 'in' })]))
  const request = `GET ${billKinds[receipt].path}/changeStatus`
  const audit = () => shop.send(request, { id, code: billStatus.audited }, 'one')
  const status = () => sql('SELECT status FROM bill WHERE id = ?').get(id)
  const first = await audit()
  expect(first).toMatchObject({ success: true })
  expect(await audit()).toEqual(first)
  shop.command(id, commandCodes.unaudit)
  expect(status()).toMatchObject({ status: billStatus.saved })
  expect(await audit()).toMatchObject({ success: true })
  expect(status()).toMatchObject({ status: billStatus.audited })
})

test('an edit that also added a unit or a line counts no longer after somebody else has changed the record', async () => {
  changeBookState({ opened: false })
  const [rice, millet] = ['大米', '小米'].map((name) => shop.addGoods(name, { goodsWarnings: [] }))
  const opening = (goodsId: string, number: number) => ({ goodsId, unitId: '1', number, costPrice: 2 })
  const openingBill = { hmxStorehouseId: '1', hmxInitialInventoryInfoList: [opening(rice, 10)] }
  const { id } = await shop.ask('POST /openAccount/enterOpeningInventory', openingBill)
  const goodsPath = '/hmxGoods/hmxGoods'
  const edits = [
    {
      read: () => shop.ask(`GET ${goodsPath}/queryById`, { id: rice }),
      request: `PUT ${goodsPath}/appEdit`,
      added: {
        goodsManyNorms: [
          { id: '1', unit: '1个', scale: 1 },
          { unit: '麻袋', scale: 50 },
        ],
      },
    },
    {
      read: () => shop.ask('GET /hmxInitialInventory/hmxInitialInventory/queryById', { id }),
      request: 'POST /openAccount/editOpeningInventory',
      added: { hmxInitialInventoryInfoList: [opening(rice, 10), opening(millet, 7)] },
    },
  ]
  for (const { read, request, added } of edits) {
    const mine = { ...(await read()), ...added, draft: 'mine' }
    const save = () => shop.send(request, mine, request)
    const first = await save()
    expect(first).toMatchObject({ success: true })
    expect(await save()).toEqual(first)
    const { infoList: hmxInitialInventoryInfoList, ...theirs } = await read()
    await shop.ask(request, { ...theirs, hmxInitialInventoryInfoList, remark: '乙', draft: 'theirs' })
    expect(await save()).toMatchObject({ success: false, message: '已被他人修改，请重新打开后再修改' })
  }
})

test('what was only read, or refused, is answered anew', async () => {
  expect(await categoryList('one')).toEqual([])
  await addCategory('two')
  expect(await categoryList('one')).toHaveLength(1)

  const remove = () => shop.send('DELETE /hmxCompany/hmxCompany/delete', { id: '1' }, 'three')
  expect(await remove()).toMatchObject({ success: false })
  shop.addPartner('客户')
  expect(await remove()).toMatchObject({ success: true })
})

test('a new password ends the session, and the repeated request still learns that it was stored', async () => {
  users.change(shop.call.user.id, { password: await hashPassword('before') })
  const passwords = { oldPassword: 'before', password: 'afterwards' }
  const change = () => shop.send('POST /accountbookinfo/hmxAccountBook/changePwd', passwords, 'one')
  const [first, second] = await Promise.all([change(), change()])
  expect(first).toMatchObject({ success: true })
  expect([second, await change()]).toEqual([first, first])
  expect(await shop.send(`GET ${categories}/typeList`, {}, 'two')).toMatchObject({ success: false, code: 401 })
})

test('a form that was changed after the first reply was lost still makes one record', async () => {
  const templates = '/hmxProductionTemplate/hmxProductionTemplate'
  const [chair, wood] = ['椅子', '木板'].map((name) => shop.addGoods(name))
  const saveTemplate = (templateName: string) => {
    const hmxProductionMaterialList = [{ goodsId: wood, goodsUnitId: '1', count: 2 }]
    const template = { templateName, goodsId: chair, goodsUnitId: '1', hmxProductionMaterialList, draft: 'one' }
    return shop.ask(`POST ${templates}/add`, template)
  }
  expect(await saveTemplate('椅子')).toBe(await saveTemplate('椅子（高）'))
  expect((await shop.ask(`GET ${templates}/list`)).records).toMatchObject([{ templateName: '椅子（高）' }])

  const fields = '/hmxOrderExtendField/hmxOrderExtendField'
  const saveFields = (...names: string[]) =>
    shop.ask(`POST ${fields}/add`, { orderType: '1', extendFields: names.map((fieldName) => ({ fieldName })) })
  await saveFields('车牌', '司机')
  await saveFields('车牌号', '司机')
  expect(await shop.ask(`GET ${fields}/list`)).toMatchObject([{ fieldName: '车牌号' }, { fieldName: '司机' }])
})

test('a record whose reply was lost is neither stored twice nor overwritten after somebody else has changed it', async () => {
  changeBookState({ opened: false })
  const wood = shop.addGoods('木板', { goodsWarnings: [] })
  const units = { goodsNatureId: '1', goodsManyNorms: [{ unit: '个', scale: 1 }] }
  const material = { goodsId: wood, goodsUnitId: '1', count: 2 }
  const template = { goodsId: wood, goodsUnitId: '1', hmxProductionMaterialList: [material] }
  const opening = { hmxStorehouseId: '1', hmxInitialInventoryInfoList: [{ goodsId: wood, unitId: '1', number: 10 }] }
  const openings = '/hmxInitialInventory/hmxInitialInventory'
  const [add, edit] = ['POST /openAccount/enterOpeningInventory', 'POST /openAccount/editOpeningInventory']
  const records: [path: string, name: string, given: object, add?: string, edit?: string, list?: string][] = [
    ['/hmxCompany/hmxCompany', 'companyName', {}],
    ['/hmxGoods/hmxGoods', 'goodsName', units, 'POST /hmxGoods/hmxGoods/appAdd', 'PUT /hmxGoods/hmxGoods/appEdit'],
    ['/hmxProductionTemplate/hmxProductionTemplate', 'templateName', template],
    [openings, 'remark', opening, add, edit, 'getByPage'],
  ]
  for (const [path, name, given, add = `POST ${path}/add`, edit = `PUT ${path}/edit`, list = 'list'] of records) {
    const save = (typed: string) => shop.send(add, { ...given, [name]: typed, draft: 'mine' })
    const stored = async () => (await shop.ask(`GET ${path}/${list}`)).records
    expect(await save('老街')).toMatchObject({ success: true })
    expect(await save('老街二')).toMatchObject({ success: true })
    const before = await stored()
    await shop.ask(edit, { ...given, ...before[0], [name]: '新街', draft: 'theirs' })
    expect(await save('老街三')).toMatchObject({ success: false, message: expect.stringContaining('已被他人修改') })
    expect(await stored()).toMatchObject([{ [name]: '新街' }, ...before.slice(1)])
  }
})
