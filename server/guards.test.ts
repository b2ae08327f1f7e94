/*
 * Sends requests and calls bill functions for members hired with chosen rights or warehouses, and
 * checks who is refused and with what message. The list of requests that change records is built
 * from the routes when the module loads. The list for bills is built inside the first test,
 * because it stores a bill of each kind and so needs the business that is created before each
 * test. The later tests cover saving, back-dating, warehouses, the end of access and hidden costs.
 */
import { billKinds } from '@rules/bill/kinds'
import { blankTradeBill } from '@rules/bill/blank'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { hiddenFigure } from '@rules/exact'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { members } from './access/books'
import { allPermissions } from '@rules/menus'
import { startSession } from './access/users'
import { createApp, routes } from './app'
import { changeStatus } from './bills/bill/commands'
import { families } from './bills/families'
import { saveBill } from './bills/bill/saving'
import { bills, type StoredBill } from './bills/bill/store'
import { dayLength } from './core/time'
import { bill, createBusiness, line } from './testing'

/**
 * Tests of permissions. The permission that each request should require is derived here from its path, independently of
 * the routes, so that a route with the wrong one is found.
 */

/** The menus whose permissions apply to the requests under each path. The first match counts. */
const menuOfPath: Record<string, string> = {
  '/dept/': '员工信息',
  '/post/': '员工信息',
  '/role/': '权限设置',
  '/sysConfig/systemConfig/': '系统配置',
  '/hmxExpress/': '物流信息',
  '/hmxOrderExtendField/': '单据扩展属性',
  '/hmxPriorityConfig/': '价格优先级设置',
  '/hmxprinttemplate/hmxPrintTemplate/edit': '打印设置',
  '/hmxGoods/hmxGoods/': '商品信息',
  '/hmxGoodsType/': '商品信息',
  '/hmxGoods/attribute': '颜色尺码',
  '/hmxGoods/colorSize/': '颜色尺码',
  '/hmxGoodsWarning/': '库存上下限设置',
  '/hmxCustomerMaterialCode/': '客户物料编码',
  '/hmxCompany': '往来单位',
  '/hmxProductionTemplate': '生产模板',
  '/hmxStorehouse/': '仓库信息',
  '/hmxStorehouseType/': '仓库信息',
  '/hmxSaleStorehouseOrder/': '销售出库',
  '/hmxBuyOrder/': '采购入库',
  '/hmxBank/': '账户信息',
  '/hmxbanktype/': '账户信息',
  '/openAccount/enterOpeningInventory': '期初库存',
  '/openAccount/editOpeningInventory': '期初库存',
  '/openAccount/enterOpeningCollectionAndPay': '期初应收应付',
  '/openAccount/enterOpeningBankBalance': '期初账户余额',
  '/openAccount/': '期初开账/反开账',
}

type RequestWithPermission = [menu: string, code: string, request: string, data: object]

/**
 * Takes only the first method of each route. A changing request whose path matches no menu gets an
 * empty menu name, so the member in the first test loses no right and the request is normally
 * reported there. A new group of routes therefore needs an entry in `menuOfPath`.
 */
const recordRequests = routes.flatMap(({ methods: [method], path, route }): RequestWithPermission[] => {
  // Without its `app` prefix, `appAdd` becomes `Add`, which the case-insensitive patterns below
  // recognise, so its code is `enter`.
  const action = path.split('/').at(-1)!.replace(/^app/, '')
  // The lookahead leaves out actions that begin with `setSuggest`, while other `set` actions count
  // as changes.
  const changes = /^(add|edit|del|enter|update|batch|move|sort|set(?!Suggest)|save|enable|open|reverse|reopen)/i.test(
    action,
  )
  if (!Array.isArray(route.right) || !changes) return []
  // Paths overlap, so specific entries must stand before general ones:
  // `/openAccount/enterOpeningInventory` also starts with `/openAccount/`, which would otherwise
  // win.
  const menu = Object.entries(menuOfPath).find(([start]) => path.startsWith(start))?.[1] ?? ''
  const code = /^del/.test(action) ? 'delete' : /^(add|enter)/i.test(action) ? 'enter' : 'edit'
  // Some menus have no other permission for changes than `edit`.
  return [[menu, allPermissions[menu]?.includes(code) ? code : 'edit', `${method} ${path}`, {}]]
})

const codes = commandCodes
/**
 * One action can stand in several rows, and is then tested once for each right, with the code that
 * calls for it. `changeStatus` needs `verify` with the audit code but `cancel` with the cancel
 * code. Case matters: `audit$` does not match `preAudit`, which has its own row.
 */
const billRequests: [right: string, action: RegExp, code?: number][] = [
  ['view', /ById$|ByPage$|preOrNextOrder$/],
  ['edit', /PostScript$/],
  ['verify', /audit$|verify$|changeStatus$/, codes.audit],
  ['cancel', /cancel$|changeStatus$/, codes.cancel],
  ['de-approval', /reverse$|changeStatus$/, codes.unaudit],
  ['red-flush', /reverse$|redRush$|changeStatus$/, codes.reverse],
  ['complete', /stopOrder$/, codes.complete],
  ['stop', /stopOrder$/, codes.terminate],
  ['pre-verify', /preAudit$/],
  ['profitloss', /buildPlusOrMinus$/],
  ['final-confirm', /audit$/],
]

/** Stores an empty bill of a kind. Returns the requests about it, with the permission that each should require. */
function requestsOfBill(kind: number, actions: string[]): RequestWithPermission[] {
  const { menu, path } = billKinds[kind]
  // The kind doubles as the id, so each kind has one bill of its own.
  const id = String(kind)
  const listFields = { total: 0, summary: '', lines: [] }
  bills.put(
    { ...blankTradeBill(), ...listFields, kind, id, due: 0, owed: 0, finished: '', closingStatus: '0' },
    listFields,
    [],
  )
  // A right that the menu does not offer is skipped, since withholding it would change nothing.
  return billRequests
    .filter(([right]) => allPermissions[menu].includes(right))
    .flatMap(([right, asked, code]) => {
      // The id and the code are sent under several names because the actions read different
      // fields. `operationFlag` is 1 only for unaudit, which separates the two rows that match
      // `reverse`: `de-approval` sends 1 and `red-flush` sends 0.
      const data = { id, orderId: id, type: kind, code, status: code, operationFlag: Number(code === codes.unaudit) }
      const matching = actions.filter((action) => asked.test(action))
      // An action key holds a method and a name, so the bill's path goes in at the first space.
      return matching.map((action): RequestWithPermission => [menu, right, action.replace(' ', ` ${path}/`), data])
    })
}

let shop: ReturnType<typeof createBusiness>
beforeEach(() => void (shop = createBusiness()))

test('a member with all permissions except the required one is refused', async () => {
  const ofBills = families.flatMap(({ kinds, actions }) =>
    kinds.flatMap((kind) => requestsOfBill(kind, Object.keys(actions(kind)))),
  )
  // Failures are collected so that one run lists every request with a wrong permission.
  const notRefused = []
  for (const [menu, right, request, data] of [...recordRequests, ...ofBills]) {
    const otherPermissions = allPermissions[menu]?.filter((other) => other !== right)
    // Record requests carry empty data, so the permission must be checked before the data; a
    // complaint about a missing field would be reported as a failure.
    const { message } = await shop.hire({ ...allPermissions, [menu]: otherPermissions }).send(request, data)
    // 操作不正确 is the reply to a command that a request does not support.
    if (!['没有权限！', '操作不正确'].includes(message))
      notRefused.push(`${request} without ${menu} ${right}: ${message}`)
  }
  expect(notRefused).toEqual([])
})

const receipt = billTypes.receipt

// The rights replace those of the named menu only. The changes are a function because the last
// case must first audit the bill that the test has saved.
test.each([
  ['a new bill', { 采购入库: ['view', 'edit'] }, '没有权限！', () => ({ id: '' })],
  ['a change', { 采购入库: ['view', 'enter'] }, '没有权限！', () => ({})],
  ['a back-dated bill', { 补录单据: [] }, '没有补录单据的权限！', () => ({ id: '', isSupplement: true })],
  [
    'a change of an audited bill',
    {},
    '当前单据状态不能修改',
    ({ id }: StoredBill) => ({ id: shop.command(id, codes.audit).id }),
  ],
])('a member is refused %s', (_, rights, message, changes) => {
  const lines = [line(shop.addGoods('钉子'), 1, 2, { side: 'in' })]
  // Back-dating is off in the stored bill, so only the third case turns it on.
  const stored = shop.save(receipt, bill(shop.addPartner('厂家'), lines, { isSupplement: false }))
  const { member } = shop.hire({ ...allPermissions, ...rights })
  const save = (more: object) => saveBill({ ...shop.call, member }, receipt, { ...stored, ...more })
  expect(() => save(changes(stored))).toThrow(message)
})

test('who may not back-date can edit a back-dated bill, but not move it to another day', () => {
  const lines = [line(shop.addGoods('钉子'), 1, 2, { side: 'in' })]
  const stored = shop.save(receipt, bill(shop.addPartner('厂家'), lines))
  const { member } = shop.hire({ ...allPermissions, 补录单据: [] })
  const save = (more: object) => saveBill({ ...shop.call, member }, receipt, { ...stored, ...more })
  expect(() => save({ date: '2026-04-30' })).toThrow('没有补录单据的权限！')
  expect(save({ remark: '已核对' })).toMatchObject({ date: '2026-05-01', remark: '已核对' })
})

test('a member restricted to one warehouse cannot run commands on a bill that includes another', () => {
  shop.setParameter('enable_storehouse_permission_area', '1')
  const goods = shop.addGoods('钉子')
  const lines = ['1', '2'].map((hmxStorehouseId) => line(goods, 1, 2, { side: 'in', hmxStorehouseId }))
  const { id } = shop.save(receipt, bill(shop.addPartner('厂家'), lines))
  const { member } = shop.hire(allPermissions, { storehouseIds: ['1'] })
  // Returns a function, so that the command runs inside `expect` and its error can be caught.
  const runCommand = (code: number) => () => changeStatus({ ...shop.call, member }, id, code)
  expect(runCommand(codes.cancel)).toThrow('没有使用仓库“二仓”的权限')
  // The unrestricted shop audits the bill, because unaudit needs an audited one.
  shop.command(id, codes.audit)
  expect(runCommand(codes.unaudit)).toThrow('没有使用仓库“二仓”的权限')
})

test('a session expires, and a member who has left or is disabled loses access at once', async () => {
  const request = 'GET /hmxGoods/hmxGoods/list'
  // Each ending gets a newly hired member, and the first request proves that access worked before
  // the change.
  for (const ending of [{ isResign: 1 }, { isAllowLogin: 0 }]) {
    const { send, member } = shop.hire(allPermissions)
    expect((await send(request)).success).toBe(true)
    members.change(member.id, ending)
    expect((await send(request)).message).toMatch('您不在该账套中')
  }

  // Only `Date` is faked, so real timers still run while the request is awaited.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 31 * dayLength })
  expect((await shop.send(request)).message).toBe('Token失效，请重新登录')
})
// Restores the clock even when an expectation fails, so later tests do not run 31 days ahead.
afterEach(() => void vi.useRealTimers())

// The second case shows that the header's value decides, not its mere presence.
test.each([
  ['1', hiddenFigure],
  ['0', 0],
])('a page that sends Costs-Hidden: %s gets the cost %s', async (hidden, costPrice) => {
  const shop = createBusiness()
  const id = shop.addGoods('面霜', { goodsWarnings: [] })
  // The headers are built by hand because this request goes straight to the app instead of through
  // a member's `send`.
  const headers = {
    'X-Access-Token': startSession(shop.call.user.id),
    'AccountBook-Id': shop.id,
    'Costs-Hidden': hidden,
  }
  const reply = await createApp('').request(`/api/hmxGoods/hmxGoods/queryById?id=${id}`, { headers })
  expect(await reply.json()).toMatchObject({ result: { costPrice } })
})
