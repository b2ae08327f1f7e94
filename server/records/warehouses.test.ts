import { beforeEach, expect, test } from 'vitest'
import { createApp } from '../app'
import { addMember, createBook, parameters, roles } from '../access/books'
import { enterBook, openDatabase } from '../core/database'
import { postOpening } from '../ledger/postings'
import { startSession, users } from '../access/users'

interface Warehouse {
  id: string
  storehouseName: string
  isDefault: string
  status: boolean
}

const app = createApp('')
const path = '/hmxStorehouse/hmxStorehouse'
let book: string
let owner: string

async function send(userId: string, call: string, data?: object) {
  const [method, action] = call.split(' ')
  const headers = { 'X-Access-Token': startSession(userId), 'AccountBook-Id': book }
  const reply = await app.request(`/api${path}/${action}`, { method, headers, body: data && JSON.stringify(data) })
  return reply.json()
}

const add = async (storehouseName: string): Promise<string> =>
  (await send(owner, 'POST add', { storehouseName })).result
const listed = async (userId = owner): Promise<Warehouse[]> => (await send(userId, 'GET queryListByPole')).result
const names = (warehouses: Warehouse[]) => warehouses.map(({ storehouseName }) => storehouseName).join()

beforeEach(() => {
  openDatabase()
  const holder = users.add({ phone: '13800000000', realname: '林', password: '' })
  owner = holder.id
  book = createBook('青禾', holder).id
  enterBook(book)
})

test('one warehouse in use is always the default one', async () => {
  const [main, branch] = [await add('主仓'), await add('分仓')]
  const usual = async () => names((await listed()).filter(({ isDefault }) => isDefault === '1'))
  const setState = (disabledStatus: number) =>
    send(owner, 'POST updateStorehouseStatus', { id: branch, disabledStatus })
  expect(await usual()).toBe('主仓')

  const before = (await send(owner, `GET queryById?id=${main}`)).result
  await send(owner, `GET setDefault?id=${branch}`)
  await send(owner, 'PUT edit', before)
  expect(await usual()).toBe('分仓')

  await setState(2)
  expect(await usual()).toBe('主仓')
  expect(await send(owner, `GET setDefault?id=${branch}`)).toMatchObject({
    success: false,
    message: expect.stringContaining('停用的仓库'),
  })
  await setState(1)
  expect(await usual()).toBe('分仓')

  await send(owner, 'DELETE delete', { id: branch })
  expect(await usual()).toBe('主仓')
})

test('a warehouse that has held goods is not removed', async () => {
  const [main, unused] = [await add('主仓'), await add('分仓')]
  postOpening('2026-01-01', { moves: [{ line: '', goods: '1', storehouse: main, number: 1, value: 0 }] })
  const { success, message } = await send(owner, 'DELETE deleteBatch', { ids: `${unused},${main}` })
  expect([success, message, names(await listed())]).toEqual([false, '“主仓”已有出入库记录，不能删除', '主仓,分仓'])
})

test('a role may work in the warehouses that it names, while the book keeps them apart', async () => {
  const [main, , old] = [await add('主仓'), await add('分仓'), await add('旧仓')]
  await send(owner, 'POST updateStorehouseStatus', { id: old, disabledStatus: 2 })
  const sales = { hmxAccountBookId: book, roleName: '业务员', roleCode: 'sales', permissions: {} }
  const join = (phone: string, storehouseIds?: string[]) => {
    const user = users.add({ phone, realname: phone, password: '' })
    addMember(user, { userRoleId: roles.add({ ...sales, storehouseIds }).id })
    return user.id
  }
  const [narrowed, free] = [join('1', [main, old]), join('2')]
  const open = async (userId: string) => names((await listed(userId)).filter(({ status }) => status))

  expect(await open(narrowed)).toBe('主仓,分仓')
  const keepApart = parameters.first({ code: 'enable_storehouse_permission_area' })!
  parameters.change(keepApart.id, { value: '1' })
  expect([await open(narrowed), await open(free), await open(owner)]).toEqual(['主仓', '主仓,分仓', '主仓,分仓'])
})
