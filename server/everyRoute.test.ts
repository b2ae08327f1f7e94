/*
 * Takes the list of routes from the app itself and checks rules that must hold for each of them,
 * so a new route is tested without being named here. Some tests send requests through a phone and
 * compare the message of the refusal. Others call the route directly through `failureOf`, with
 * proxies that have a value for whatever field the route reads, and look for errors that are no
 * regular refusal. The last ones send raw bodies to the app to test its limits.
 */
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { beforeAll, expect, test, vi } from 'vitest'
import { createBook } from './access/books'
import { allPermissions } from '@rules/menus'
import { operations } from './access/operations'
import { startSession } from './access/users'
import { inRequestTransaction } from './access/requestTransaction'
import { createApp, routes } from './app'
import { Refusal, type Call, type Route } from './core/api'
import { sql } from './core/database'
import { bill, createBusiness, line, phoneOf, receiptRequest, signUp } from './testing'

/** Tests that apply to every request of the server, including future ones. */

const requests = routes.map(({ methods: [method], path, route }) => ({
  request: `${method} ${path.replaceAll(/:\w+/g, '1')}`,
  route,
}))
const requestsFor = (...access: Route['access'][]) => requests.filter(({ route }) => access.includes(route.access))

/** Requests that would end the session of the test, or delete its account book. */
const endsSession = ({ request }: { request: string }) => /\/(logout|exitAccountBook)$/.test(request)

let shop: ReturnType<typeof createBusiness>
// The tests share this one business, so a request that ended its session or deleted its book would
// break the following ones. `endsSession` keeps such requests out of the direct calls.
beforeAll(() => {
  shop = createBusiness()
  const lines = [line(shop.addGoods('钉子', { goodsWarnings: [] }), 5, 2, { side: 'in' })]
  shop.command(shop.save(2, bill(shop.addPartner('厂家'), lines), {}).id, 5, {})
})

test('every permission that a request requires can be granted to a role', () => {
  const needed = requests.flatMap(({ route }) => (Array.isArray(route.right) ? [route.right] : []))
  expect(needed.filter(([menu, code]) => !allPermissions[menu]?.includes(code))).toEqual([])
})

/**
 * Lists each request whose reply has another message than the expected one, so a route that
 * answers is listed as well as one that refuses for another reason.
 */
async function requestsWithOtherReply(tested: typeof requests, phone: ReturnType<typeof phoneOf>, message: string) {
  const replies = await Promise.all(tested.map(({ request }) => phone.send(request, { id: '1' })))
  return tested.filter((_, index) => replies[index].message !== message).map(({ request }) => request)
}

test('no two routes have the same method and path', () => {
  const names = routes.flatMap(({ methods, path }) => methods.map((method) => `${method} ${path}`))
  expect(names.filter((name, index) => names.indexOf(name) !== index)).toEqual([])
})

test('without a session, only open requests are answered', async () => {
  expect(
    await requestsWithOtherReply(
      requestsFor('user', 'member', 'book'),
      phoneOf(undefined, shop.id),
      'Token失效，请重新登录',
    ),
  ).toEqual([])
})

test('a user of another account book is refused every request for this one', async () => {
  const stranger = signUp()
  // The stranger has a session and a book of their own, so the refusal can only come from the
  // missing membership in this one.
  createBook('别家', stranger)
  expect(
    await requestsWithOtherReply(
      requestsFor('member', 'book'),
      phoneOf(stranger, shop.id),
      '您不在该账套中，请重新选择账套',
    ),
  ).toEqual([])
})

/** Calls a route directly, with data that no page would send. Returns the error, unless it is a regular refusal. */
async function failureOf({ answer }: Route, sender: Partial<Call>, data: object): Promise<unknown> {
  // The data is passed both as the record and as the only entry of a list, for routes that read
  // either. The caller is given here, so no session is looked up.
  const call = { ...shop.call, ...sender, data, body: [data] } as Call
  try {
    await inRequestTransaction(call, () => answer(call))
  } catch (error) {
    if (!(error instanceof Refusal)) return error
  }
}

/** An object that has a value for every field name, so that the tests need no list of fields. */
const objectWithAnyField = (value: (name: string) => unknown): object =>
  new Proxy(
    {},
    { get: (_, name) => (typeof name === 'string' && name !== 'toJSON' ? value(name) : undefined), has: () => true },
  )

test('a member without a role is refused every request with a permission, and all others change nothing', async () => {
  const memberWithoutRole = shop.hire()
  expect(
    await requestsWithOtherReply(
      requests.filter(({ route }) => route.right),
      memberWithoutRole,
      '没有权限！',
    ),
  ).toEqual([])

  // SQLite counts the rows changed since the connection was opened. Logged operations are
  // subtracted, so a request that only logs one leaves the result as it was: 120 − 20 and 121 − 21
  // are both 100.
  const countWrites = () =>
    (sql('SELECT total_changes() AS rows').get() as { rows: number }).rows - operations.ids({}).length
  const changingRequests = []
  for (const tested of requestsFor('book').filter((tested) => !tested.route.right && !endsSession(tested))) {
    const before = countWrites()
    await failureOf(
      tested.route,
      memberWithoutRole,
      objectWithAnyField(() => '1'),
    )
    if (countWrites() !== before) changingRequests.push(tested.request)
  }
  expect(changingRequests).toEqual([])
})

/** An object with valid ids, so that the validation of the other fields is reached, too. */
const withValidIds = (value: unknown) => objectWithAnyField((name) => (/(^i|I)d$/.test(name) ? '1' : value))
const objectsWith = (values: unknown[]) =>
  values.flatMap((value) => [objectWithAnyField(() => value), withValidIds(value)])
const wrongQueries = objectsWith([undefined, 'x', '1', '-1e30'])
/**
 * An object like `{ toString: 1 }` cannot become a text: String() throws a TypeError for it.
 */
const flatBodies = objectsWith([null, true, 'x', '1', -1e30, [null], { toString: 1 }])
/**
 * Seven values make 14 flat bodies. Each of them is also put into every field except the ids, once
 * as a record and once in a list, which makes 14 + 14 × 2 = 42.
 */
const wrongBodies = [...flatBodies, ...flatBodies.flatMap((record) => [withValidIds(record), withValidIds([record])])]

test('a field of a wrong type never causes a server error', async () => {
  const failures: Record<string, string> = {}
  for (const { request, route } of requests.filter((tested) => !endsSession(tested))) {
    for (const data of request.startsWith('GET') ? wrongQueries : wrongBodies) {
      const failure = await failureOf(route, {}, data)
      if (failure) failures[request] = String((failure as Error).stack).slice(0, 400)
    }
  }
  expect(failures).toEqual({})
}, 60_000)

test('one field of a wrong type among valid ones never causes a server error', async () => {
  const names = new Set<string>()
  /** A record with valid ids that holds itself wherever a record or a list of records is read. */
  const recordWithWrong = (wrong?: string): object => {
    // Nested records are this same record, so the names read at any depth end up in one set. The
    // wrong name is compared first, so that an id can be wrong, too.
    const record = objectWithAnyField((name) => {
      names.add(name)
      if (name === wrong) return { toString: 1 }
      if (/(^i|I)d$/.test(name)) return '1'
      return /List$/.test(name) ? [record] : /Page$/.test(name) ? record : undefined
    })
    return record
  }
  const failures: Record<string, string> = {}
  for (const { request, route } of requests.filter((tested) => !endsSession(tested) && !/^GET/.test(tested.request))) {
    names.clear()
    await failureOf(route, {}, recordWithWrong())
    // Loops over a copy, because the calls in the loop add names to the set, and those would be
    // visited as well.
    for (const name of [...names]) {
      const failure = await failureOf(route, {}, recordWithWrong(name))
      if (failure) failures[`${request}: ${name}`] = String((failure as Error).stack).slice(0, 400)
    }
  }
  expect(failures).toEqual({})
}, 60_000)

test('no request gets half a character, at which a later query would end the server', async () => {
  const changed = requests.filter(({ request }) => !request.startsWith('GET'))
  const replies = changed.map(({ request, route }) => {
    // The route returns what reached it, so the reply shows the texts as they are after parsing.
    vi.spyOn(route, 'answer').mockImplementation(({ data }) => data.texts)
    return shop.send(request, { texts: ['灯\ud83d', { remark: '\ude00😀' }] })
  })
  const received = (await Promise.all(replies)).map(({ result }) => result)
  // Comes before the check, so that the routes answer normally again even if it fails.
  vi.restoreAllMocks()
  // Each lone half has become U+FFFD, while the whole emoji after one of them stays.
  expect(received).toEqual(changed.map(() => ['灯\ufffd', { remark: '\ufffd😀' }]))
})

// 20,000 letters and two quotes exceed 16 KB, which is 16,384 bytes. The last body is no JSON
// either, but its reply is about the session, so that must be checked first.
test.each<[string, string, string, string]>([
  ['too large', '/sys/login', `"${'x'.repeat(20_000)}"`, '提交的内容过大，一次不能超过16KB'],
  ['not JSON', '/sys/login', '{', '请求内容无法识别'],
  ['not an object', '/sys/login', 'null', '手机号或密码输入错误'],
  ['sent without a session', '/hmxGoods/hmxGoods/appAdd', '{', 'Token失效，请重新登录'],
])('a body that is %s is refused', async (_, path, body, message) => {
  const reply = await createApp('').request(`/api${path}`, { method: 'POST', body })
  expect(await reply.json()).toMatchObject({ success: false, message })
  expect(Object.fromEntries(reply.headers)).toMatchObject({
    'cache-control': 'no-store',
    'x-content-type-options': 'nosniff',
  })
})

test('bodies with too many values, files or bytes are refused', async () => {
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
  // A million times `0,` and a last 0 are 1,000,001 values, one too many. They take only about 2
  // MB, so it is not the limit of 16 MB that refuses them.
  expect(await send(partners, `[${'0,'.repeat(1_000_000)}0]`)).toMatch('一次不能超过1000000项')
  expect(await send(partners, 'a=1&'.repeat(20_000), 'application/x-www-form-urlencoded')).toMatch('不能超过64KB')
  expect(await send(partners, ' '.repeat(17e6))).toMatch('不能超过16MB')
  // Each line has 2000 serial numbers, which alone would pass. Eleven lines have 22,000, so the
  // limit must count the whole bill.
  const serials = line('1', 2000, 1, { serialNumberList: Array(2000).fill({ hmxSerialNumber1: '1' }) })
  const receipt = JSON.stringify(receiptRequest('1', Array(11).fill(serials)))
  expect(await send(billKinds[billTypes.receipt].path + '/add', receipt)).toMatch('序列号不能超过20000项')
  // The name of the parameter may be written with a capital, and another one that ends alike may
  // precede it. The files must be counted all the same.
  for (const type of [multipart, multipart.replace('boundary', 'Boundary'), multipart.replace(';', '; xboundary=z;')])
    expect(await send(files, `${picture.repeat(21)}--b--\r\n`, type)).toBe('一次最多上传20个文件')
  expect(await send(files, `${picture.repeat(20)}--b--\r\n`, multipart)).toBe('操作成功')
})
