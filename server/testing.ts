import { blankTradeBill } from '@rules/bill/blank'
import type { BillLine, Consent, TradeBill } from '@rules/bill/types'
import { addMember, changeBookState, createBook, members, roles, setParameter } from './access/books'
import type { Permissions } from '@rules/menus'
import { startSession, users, type User } from './access/users'
import { createApp, routes } from './app'
import { changeStatus } from './bills/bill/commands'
import type { Entered } from './bills/bill/family'
import { saveBill } from './bills/bill/saving'
import type { AnyBill } from './bills/bill/store'
import { Refusal, type Call } from './core/api'
import type { Stored } from './core/collection'
import { enterBook, openDatabase, transaction } from './core/database'
import { goods } from './records/goods'
import { moneyAccounts } from './records/moneyAccounts'
import { partners } from './records/partners'
import { warehouses } from './records/warehouses'

const app = createApp('')

/** The beginnings of the names of requests that change something. All others only read. */
const changes =
  `add edit del batch update change stop set app audit preAudit cancel reverse verify redRush invoiceCancel build
  openAccount reverseAccountOpening reopen clear upload enable sort move enter save reconciliation print qwenvl`.split(
    /\s+/,
  )

/** The requests that read an account book, written as in "GET /hmxGoods/hmxGoods/list". */
export const readRequests = routes
  .filter(
    ({ route, path }) => route.access === 'book' && !changes.some((name) => path.split('/').at(-1)!.startsWith(name)),
  )
  .map(({ methods: [method], path }) => `${method} ${path}`)

// eslint-disable-next-line @typescript-eslint/no-explicit-any -- A test says itself what it expects of a reply.
type Result = any

interface Reply {
  success: boolean
  code: number
  message: string
  result: Result
}

/** A client with a session of the user, or without a session. Requests are written as in "GET /sys/logout". */
export function phoneOf(user?: Stored, bookId = '', remoteAddress = '') {
  const headers = { 'X-Access-Token': user ? startSession(user.id) : '', 'AccountBook-Id': bookId }

  /** `id` marks a request that is sent again, as by a phone that has got no reply. */
  async function fetch(request: string, data: object = {}, id?: string): Promise<Response> {
    const [method, path] = request.split(' ')
    const definedEntries = Object.entries(data).filter(([, value]) => value !== undefined)
    const query = method === 'GET' && definedEntries.length ? `?${new URLSearchParams(definedEntries)}` : ''
    const body = method === 'GET' ? undefined : JSON.stringify(data)
    const ownHeaders = id ? { ...headers, 'X-Request-Id': id } : headers
    const connection = { incoming: { socket: { remoteAddress } } }
    return app.request(`/api${path}${query}`, { method, headers: ownHeaders, body }, connection)
  }

  /** Sends a request, and returns the whole reply, even if it is a refusal. */
  const send = async (request: string, data?: object, id?: string): Promise<Reply> =>
    (await fetch(request, data, id)).json()

  /** Sends a request, and returns only the result. Throws an error if the request is refused. */
  async function ask(request: string, data?: object): Promise<Result> {
    const { success, code, message, result } = await send(request, data)
    if (!success) throw new Refusal(message, code)
    return result
  }

  /** Uploads a picture as the application does, without naming an account book. Returns the path of the picture. */
  async function upload(content: string): Promise<string> {
    const body = new FormData()
    body.append('file', new File([content], 'picture'))
    const sent = { method: 'POST', headers: { 'X-Access-Token': headers['X-Access-Token'] }, body }
    return ((await (await app.request('/api/sys/common/upload', sent)).json()) as Reply).message
  }

  return { fetch, send, ask, upload }
}

export const signUp = (more: Partial<User> = {}) =>
  users.add({ phone: String(13900000000 + users.find().length), realname: '测试', password: '', ...more })

/**
 * Creates an account book in an empty database, and selects it for the test. `ask` and `send` have the session of its
 * owner. The ids of its two warehouses and of its two money accounts are 1 and 2.
 */
export function createBusiness({ places = ['一仓', '二仓'], folder = '' } = {}) {
  openDatabase(folder || undefined)
  const user = signUp()
  const { id } = createBook('测试商行', user)
  enterBook(id)
  const book = changeBookState({ opened: true, enableDate: '2026-01-01' })
  const member = members.first({ userId: user.id })!
  const call = { data: {}, body: undefined, token: '', user, book, member } satisfies Call

  /** Adds an employee with a role of these permissions, or without a role. Returns a client with his session, too. */
  function hire(permissions?: Permissions, more: { storehouseIds?: string[] } = {}) {
    const user = signUp({ realname: '员工' })
    const role = permissions && roles.add({ roleName: '职员', roleCode: '', permissions, ...more })
    return { user, member: addMember(user, { userRoleId: role?.id ?? '' }), ...phoneOf(user, id) }
  }

  for (const storehouseName of places) {
    warehouses.add({ storehouseName, disableStatus: '1' })
    moneyAccounts.add({ bankName: `${storehouseName}现金`, status: '0' })
  }

  const addGoods = (goodsName: string, more = {}) =>
    goods.add({
      goodsName,
      goodsNatureId: '1',
      disabledStatus: '1',
      goodsManyNorms: [1, 3, 12].map((scale) => ({ id: String(scale), unit: `${scale}个`, scale })),
      ...more,
    }).id
  const addPartner = (companyName: string, more = {}) => partners.add({ companyName, status: '0', ...more }).id

  return {
    id,
    call,
    ...phoneOf(user, id),
    hire,
    addGoods,
    addPartner,
    setParameter,
    save: <B extends AnyBill = TradeBill>(kind: number, sent: Entered<NoInfer<B>>, consent?: Consent) =>
      transaction(() => saveBill<B>(call, kind, sent, consent)),
    /**
     * Runs a command on a bill, by its code: 5 audit, 10 void, 15 un-audit, 20 red-reverse, 1 complete, 2 terminate.
     */
    command: (billId: string, code: number, consent?: Consent) =>
      transaction(() => changeStatus(call, billId, code, consent)),
  }
}

export const line = (goodsId: string, number: number, price: number, more: Partial<BillLine> = {}): BillLine => ({
  id: '',
  side: 'out',
  goodsId,
  goodsName: goodsId,
  goodsNumber: '',
  goodsCode: '',
  goodsNatureId: '1',
  norms: '',
  number,
  unit: '',
  unit_id: String(more.unitScale ?? 1),
  unitScale: 1,
  goodsManyNorms: [],
  hmxStorehouseId: '1',
  useNumber: 0,
  salePrice: price,
  discountRate: 100,
  discountUnitPrice: price,
  taxRate: 0,
  taxUnitPrice: price,
  taxPrice: 0,
  allPrice: 0,
  isGive: false,
  remark: '',
  specialFunctionType: '',
  attributeOrderInfoRequest: [],
  serialNumberList: [],
  formulaId: '',
  formulaName: '',
  callDocumentId: '',
  callDocumentType: '',
  ...more,
})

export const bill = (hmxCompanyId: string, lines: BillLine[], more: Partial<TradeBill> = {}): TradeBill => ({
  ...blankTradeBill(),
  date: '2026-05-01',
  isSupplement: true,
  hmxCompanyId,
  hmxStorehouseId: '1',
  lines,
  ...more,
})

const requestLines = (lines: BillLine[]) => lines.map((one) => ({ ...one, goodsPrice: one.salePrice }))

/** The minimal request to save a receipt, or a delivery, of today. */
export const receiptRequest = (hmxCompanyId: string, lines: BillLine[]) => ({
  buyOrderPage: { buyType: '2', hmxCompanyId, hmxStorehouseId: '1', hmxBuyOrderInfoList: requestLines(lines) },
})
export const deliveryRequest = (hmxCompanyId: string, lines: BillLine[]) => ({
  saleStorehouseOrderPage: {
    orderType: '6',
    hmxCompanyId,
    hmxOutStorehouseId: '1',
    hmxSaleStorehouseOrderInfoList: requestLines(lines),
  },
})
