import { beforeAll, expect, test, vi } from 'vitest'
import { createBook } from './access/books'
import { operations } from './access/operations'
import { createApp, routes } from './app'
import type { Call, Route } from './core/api'
import { sql } from './core/database'
import { bill, createBusiness, line, phoneOf, signUp } from './testing'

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

async function answeredOtherwise(asked: typeof requests, phone: ReturnType<typeof phoneOf>, message: string) {
  const replies = await Promise.all(asked.map(({ request }) => phone.send(request, { id: '1' })))
  return asked.filter((_, index) => replies[index].message !== message).map(({ request }) => request)
}

test('no request is named twice', () => {
  const names = routes.flatMap(({ methods, path }) => methods.map((method) => `${method} ${path}`))
  expect(names.filter((name, index) => names.indexOf(name) !== index)).toEqual([])
})

test('without a session nothing is answered but what is open to all', async () => {
  expect(await answeredOtherwise(those('user', 'book'), phoneOf(undefined, shop.id), 'Token失效，请重新登录')).toEqual(
    [],
  )
})

test('the holder of another book is let into none of this one', async () => {
  const stranger = signUp()
  createBook('别家', stranger)
  expect(await answeredOtherwise(those('book'), phoneOf(stranger, shop.id), '您不在该账套中，请重新选择账套')).toEqual(
    [],
  )
})

/**
 * Sends a request whose every field holds the same value. The answer is shown a record that has any field it asks for,
 * so that nobody has to keep a list of them.
 */
async function sendFilled(
  { send }: Pick<typeof shop, 'send'>,
  { request, route }: (typeof requests)[0],
  data: object,
  body = data,
) {
  const { answer } = route
  route.answer = (call) => answer(Object.assign(call, { data: data as Call['data'], body }))
  return send(request).finally(() => (route.answer = answer))
}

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
    await sendFilled(
      idle,
      asked,
      filled(() => '1'),
    )
    if (written() !== before) changing.push(asked.request)
  }
  expect(changing).toEqual([])
})

/** Ids are right more often than not, so that the fields behind them are reached. */
const besideIds = (value: unknown) => filled((name) => (/(^i|I)d$/.test(name) ? '1' : value))
const wrongValues = [null, true, -1e30, 'x', '1', [], [null], { toString: 1 }]
const wrongRecords = [...wrongValues.map((value) => filled(() => value)), ...wrongValues.map(besideIds)]

test('no field of a wrong type makes the server fail', async () => {
  const errors = vi.spyOn(console, 'error').mockReturnValue()
  const failing = new Map<string, string>()
  const nested = wrongRecords.flatMap((record) => [besideIds(record), besideIds([record])])
  for (const asked of requests.filter((asked) => !isLeaving(asked) && !asked.request.includes('randomImage'))) {
    const sentWhole = asked.request.startsWith('GET') ? wrongRecords : [...wrongRecords, ...nested]
    for (const data of sentWhole) {
      await sendFilled(shop, asked, data, [data])
      if (errors.mock.calls.length) failing.set(asked.request, String(errors.mock.lastCall![0].stack).slice(0, 300))
      errors.mockClear()
    }
  }
  expect(Object.fromEntries(failing)).toEqual({})
}, 60_000)

test.each<[string, string, string, string]>([
  ['too large', '/sys/login', `"${'x'.repeat(20_000)}"`, '请求内容过大'],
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
