import { blankTradeBill } from '@rules/bill/blank'
import type { TradeBill, BillLine } from '@rules/bill/types'
import type { Call } from './core/api'
import { books, createBook, members, parameters } from './access/books'
import { openDatabase, transaction } from './core/database'
import { changeStatus, saveBill } from './bills/commands'
import { goods } from './records/goods'
import { moneyAccounts } from './records/moneyAccounts.routes'
import { partners } from './records/partners.routes'
import { warehouses } from './records/warehouses.routes'
import { users } from './access/users'

/** A small business in an empty database, for tests of what the server keeps. Its warehouses and accounts are 1 and 2. */
export function createBusiness({ places = ['一仓', '二仓'] } = {}) {
  openDatabase()
  const user = users.add({ phone: '13900000000', realname: '测试', password: '' })
  const { id } = createBook('测试商行', user)
  const book = books.change(id, { opened: true, enableDate: '2026-01-01' })
  const member = members.first({ userId: user.id })!
  const call = { data: {}, body: undefined, token: '', user, book, member } satisfies Call

  for (const storehouseName of places) {
    warehouses.add({ hmxAccountBookId: id, storehouseName, disableStatus: '1' })
    moneyAccounts.add({ hmxAccountBookId: id, bankName: `${storehouseName}现金`, status: '0' })
  }

  const addGoods = (goodsName: string, more = {}) =>
    goods.add({
      hmxAccountBookId: id,
      goodsName,
      goodsNatureId: '1',
      disabledStatus: '1',
      goodsManyNorms: [1, 3, 12].map((scale) => ({ id: String(scale), unit: `${scale}个`, scale })),
      ...more,
    }).id
  const addPartner = (companyName: string, more = {}) =>
    partners.add({ hmxAccountBookId: id, companyName, status: '0', ...more }).id

  function setParameter(code: string, value: string) {
    parameters.change(parameters.first({ hmxAccountBookId: id, code })!.id, { value })
  }

  return {
    id,
    call,
    addGoods,
    addPartner,
    setParameter,
    save: (...given: Parameters<typeof saveBill> extends [unknown, ...infer Rest] ? Rest : never) =>
      transaction(() => saveBill(call, ...given)),
    command: (...given: Parameters<typeof changeStatus> extends [unknown, ...infer Rest] ? Rest : never) =>
      transaction(() => changeStatus(call, ...given)),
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
