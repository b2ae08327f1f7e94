import { billKinds } from '@rules/bill/kinds'
import { beforeAll, expect, test } from 'vitest'
import { createBook } from './access/books'
import { allPermissions } from '@rules/menus'
import { operations } from './access/operations'
import { startSession } from './access/users'
import { workFor } from './access/work'
import { createApp, routes } from './app'
import { Refusal, type Call, type Route } from './core/api'
import { sql } from './core/database'
import { bill, createBusiness, line, phoneOf, receiptRequest, signUp } from './testing'

/** What holds for every request that the server answers, whoever has added it. */

const requests = routes.map(({ methods: [method], path, route }) => ({
  request: `${method} ${path.replaceAll(/:\w+/g, '1')}`,
  route,
}))
const those = (...access: Route['access'][]) => requests.filter(({ route }) => access.includes(route.access))

/** They would end the test's session, or its book. */
const isLeaving = ({ request }: { request: string }) => /\/(logout|exitAccountBook)$/.test(request)

let shop: ReturnType<typeof createBusiness>
beforeAll(() => {
  shop = createBusiness()
  const lines = [line(shop.addGoods('钉子', { goodsWarnings: [] }), 5, 2, { side: 'in' })]
  shop.command(shop.save(2, bill(shop.addPartner('厂家'), lines), {}).id, 5, {})
})

test('every right that a request needs can be given to a role', () => {
  const needed = requests.flatMap(({ route }) => (Array.isArray(route.right) ? [route.right] : []))
  expect(needed.filter(([menu, code]) => !allPermissions[menu]?.includes(code))).toEqual([])
})

async function answeredOtherwise(asked: typeof requests, phone: ReturnType<typeof phoneOf>, message: string) {
  const replies = await Promise.all(asked.map(({ request }) => phone.send(request, { id: '1' })))
  return asked.filter((_, index) => replies[index].message !== message).map(({ request }) => request)
}

test('no request is named twice', () => {
  const names = routes.flatMap(({ methods, path }) => methods.map((method) => `${method} ${path}`))
  expect(names.filter((name, index) => names.indexOf(name) !== index)).toEqual([])
})

test('without a session nothing is answered but what is open to all', async () => {
  expect(
    await answeredOtherwise(those('user', 'member', 'book'), phoneOf(undefined, shop.id), 'Token失效，请重新登录'),
  ).toEqual([])
})

test('the holder of another book is let into none of this one', async () => {
  const stranger = signUp()
  createBook('别家', stranger)
  expect(
    await answeredOtherwise(those('member', 'book'), phoneOf(stranger, shop.id), '您不在该账套中，请重新选择账套'),
  ).toEqual([])
})

/** Lets a route answer what no phone could send; answers how it failed, unless it has answered or refused. */
async function failureOf({ answer }: Route, sender: Partial<Call>, data: object): Promise<unknown> {
  const call = { ...shop.call, ...sender, data, body: [data] } as Call
  try {
    await workFor(call, () => answer(call))
  } catch (error) {
    if (!(error instanceof Refusal)) return error
  }
}

/** A record that has any field that is asked for, so that nobody has to keep a list of them. */
const filled = (value: (name: string) => unknown): object =>
  new Proxy(
    {},
    { get: (_, name) => (typeof name === 'string' && name !== 'toJSON' ? value(name) : undefined), has: () => true },
  )

test('a member without a role is refused every right, and changes nothing of the book', async () => {
  const idle = shop.hire()
  expect(
    await answeredOtherwise(
      requests.filter(({ route }) => route.right),
      idle,
      '没有权限！',
    ),
  ).toEqual([])

  const written = () =>
    (sql('SELECT total_changes() AS rows').get() as { rows: number }).rows - operations.ids({}).length
  const changing = []
  for (const asked of those('book').filter((asked) => !asked.route.right && !isLeaving(asked))) {
    const before = written()
    await failureOf(
      asked.route,
      idle,
      filled(() => '1'),
    )
    if (written() !== before) changing.push(asked.request)
  }
  expect(changing).toEqual([])
})

/** Ids are right more often than not, so that the fields behind them are reached. */
const besideIds = (value: unknown) => filled((name) => (/(^i|I)d$/.test(name) ? '1' : value))
const recordsOf = (values: unknown[]) => values.flatMap((value) => [filled(() => value), besideIds(value)])
const wrongQueries = recordsOf([undefined, 'x', '1', '-1e30'])
const flat = recordsOf([null, true, 'x', '1', -1e30, [null], { toString: 1 }])
const wrongBodies = [...flat, ...flat.flatMap((record) => [besideIds(record), besideIds([record])])]

test('no field of a wrong type makes the server fail', async () => {
  const failing: Record<string, string> = {}
  for (const { request, route } of requests.filter((asked) => !isLeaving(asked))) {
    for (const data of request.startsWith('GET') ? wrongQueries : wrongBodies) {
      const failure = await failureOf(route, {}, data)
      if (failure) failing[request] = String((failure as Error).stack).slice(0, 400)
    }
  }
  expect(failing).toEqual({})
}, 60_000)

test.each<[string, string, string, string]>([
  ['too large', '/sys/login', `"${'x'.repeat(20_000)}"`, '提交的内容过大，一次不能超过16KB'],
  ['no JSON', '/sys/login', '{', '请求内容无法识别'],
  ['no record', '/sys/login', 'null', '手机号或密码输入错误'],
  ['unread without a session', '/hmxGoods/hmxGoods/appAdd', '{', 'Token失效，请重新登录'],
])('a body that is %s', async (_, path, body, message) => {
  const reply = await createApp('').request(`/api${path}`, { method: 'POST', body })
  expect(await reply.json()).toMatchObject({ success: false, message })
  expect(Object.fromEntries(reply.headers)).toMatchObject({
    'cache-control': 'no-store',
    'x-content-type-options': 'nosniff',
  })
})

test('a body is read no further than one request may keep the others waiting', async () => {
  const send = async (path: string, body: string, type = '') => {
    const headers = {
      'X-Access-Token': startSession(shop.call.user.id),
      'AccountBook-Id': shop.id,
      'Content-Type': type,
    }
    return (await (await createApp('').request(`/api${path}`, { method: 'POST', headers, body })).json()).message
  }
  const [partners, files] = ['/hmxCompany/hmxCompany/add', '/sys/common/uploadFiles']
  const picture = '--b\r\nContent-Disposition: form-data; name="f"; filename="f"\r\n\r\nGIF8\r\n'
  const multipart = 'multipart/form-data; boundary=b'
  expect(await send(partners, `[${'0,'.repeat(300_000)}0]`)).toMatch('一次不能超过300000项')
  expect(await send(partners, 'a=1&'.repeat(20_000), 'application/x-www-form-urlencoded')).toMatch('不能超过64KB')
  expect(await send(partners, ' '.repeat(9e6))).toMatch('不能超过8MB')
  const serials = line('1', 2000, 1, { serialNumberList: Array(2000).fill({ hmxSerialNumber1: '1' }) })
  const receipt = JSON.stringify(receiptRequest('1', Array(11).fill(serials)))
  expect(await send(billKinds[2].path + '/add', receipt)).toMatch('序列号不能超过20000项')
  for (const type of [multipart, multipart.replace('boundary', 'Boundary')])
    expect(await send(files, `${picture.repeat(21)}--b--\r\n`, type)).toBe('一次最多上传20个文件')
  expect(await send(files, `${picture.repeat(20)}--b--\r\n`, multipart)).toBe('操作成功')
})
