/*
 * Checks what happens when a phone sends a request again with the same id. `send` takes the id as
 * its last argument, so a test repeats a request by passing the same id, and makes a new one by
 * passing another. Whether the work was done twice shows in the lists that are read afterwards.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { hashPassword, users } from './access/users'
import { openDatabase, sharedSql } from './core/database'
import { createBusiness } from './testing'

const categories = '/hmxGoodsType/hmxGoodsType'

let shop: ReturnType<typeof createBusiness>
beforeEach(() => void (shop = createBusiness()))

const addCategory = (id: string) => shop.send(`POST ${categories}/add`, { goodsTypeName: '五金' }, id)
const categoryList = (id?: string) => shop.send(`GET ${categories}/typeList`, {}, id).then(({ result }) => result)

test('a request that is sent again is carried out once, and gets the same reply', async () => {
  // Both are sent before either has ended, so the second has to wait for the first. The third,
  // below, comes when the reply is already stored.
  const [first, second] = await Promise.all([addCategory('one'), addCategory('one')])
  expect(first).toMatchObject({ success: true })
  expect([second, await addCategory('one')]).toEqual([first, first])
  expect(await categoryList()).toHaveLength(1)
  // The same content under another id is a new request and adds a second category.
  await addCategory('two')
  expect(await categoryList()).toHaveLength(2)
})

test('a server that was killed before the reply recognises the request after its start', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'stockbook-'))
  // Opens another database first, so that the one in the folder is no longer in use when the
  // folder is removed.
  onTestFinished(() => {
    openDatabase()
    rmSync(folder, { recursive: true })
  })
  shop = createBusiness({ folder })
  const first = await addCategory('one')
  // Opening the same folder again acts as the restart. The reply must now come from the stored
  // table.
  openDatabase(folder)
  expect(await addCategory('one')).toEqual(first)
  expect(await categoryList()).toHaveLength(1)
})

test('what was only read, or refused, is answered anew', async () => {
  expect(await categoryList('one')).toEqual([])
  await addCategory('two')
  // The id is the one of the empty reading above. A stored reply would still show no category.
  expect(await categoryList('one')).toHaveLength(1)

  // Partner '1' does not exist at first, so the deletion is refused. Once it has been added, the
  // same request with the same id must succeed.
  const remove = () => shop.send('DELETE /hmxCompany/hmxCompany/delete', { id: '1' }, 'three')
  expect(await remove()).toMatchObject({ success: false })
  shop.addPartner('客户')
  expect(await remove()).toMatchObject({ success: true })
})

test('a new password ends the session, and the repeated request still learns that it was stored', async () => {
  // The old password has to match a stored hash, so a known one is set first.
  users.change(shop.call.user.id, { password: await hashPassword('before') })
  const passwords = { oldPassword: 'before', password: 'afterwards' }
  const change = () => shop.send('POST /accountbookinfo/hmxAccountBook/changePwd', passwords, 'one')
  const [first, second] = await Promise.all([change(), change()])
  expect(first).toMatchObject({ success: true })
  // The session has ended by the time the repetitions are handled, yet they must get the stored
  // success and not a 401.
  expect([second, await change()]).toEqual([first, first])
  // A new id with the same session has no stored reply, so it meets the ended session.
  expect(await shop.send(`GET ${categories}/typeList`, {}, 'two')).toMatchObject({ success: false, code: 401 })
})

test('extension fields whose names are corrected after a lost reply are not added a second time', async () => {
  const fields = '/hmxOrderExtendField/hmxOrderExtendField'
  const saveFields = (...names: string[]) =>
    shop.ask(`POST ${fields}/add`, { orderType: '1', extendFields: names.map((fieldName) => ({ fieldName })) })
  await saveFields('车牌', '司机')
  await saveFields('车牌号', '司机')
  // `toMatchObject` also compares the lengths of arrays, so a leftover 车牌 would fail here as a
  // third field.
  expect(await shop.ask(`GET ${fields}/list`)).toMatchObject([{ fieldName: '车牌号' }, { fieldName: '司机' }])
})

test('a reply with a session token is not stored', async () => {
  const { id, phone: username } = shop.call.user
  users.change(id, { password: await hashPassword('secret1') })
  const signIn = () => shop.send('POST /sys/login', { username, password: 'secret1' }, 'one')
  const [first, second] = [await signIn(), await signIn()]
  // A stored reply would have given the first token again.
  expect(second.result.token).not.toBe(first.result.token)
  expect(sharedSql('SELECT count(*) AS count FROM reply').get()).toMatchObject({ count: 0 })
})
