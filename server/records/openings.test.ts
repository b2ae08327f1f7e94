/*
 * Checks opening data from entry through posting to removal, by sending requests to a business
 * that `beforeEach` builds anew for each test. Stock, debts and account balances are entered while
 * the account book is closed; opening the book posts them to the ledgers, and taking the opening
 * back clears those entries but keeps what was entered. The tests share ids through module
 * variables, which have no value until `beforeEach` has run. Assertions read both replies and
 * ledgers, so a wrong posting shows even where the pages look right.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { beforeEach, expect, test } from 'vitest'
import { changeBookState, isOn } from '../access/books'
import { sql } from '../core/database'
import { carriers } from './carriers'
import { goods } from './goods'
import { cellStock } from '../ledger/cells'
import { fromUnits } from '../ledger/units'
import { balance } from '../ledger/entries'
import { serialsIn } from '../ledger/serials'
import { stockOf } from '../ledger/stock'
import { moneyAccounts } from './moneyAccounts'
import { warehouses } from './warehouses'
import { bill, createBusiness, line } from '../testing'
import { attributes } from './attributes'

let business: ReturnType<typeof createBusiness>
let main: string
let shop: string
let cash: string
let buyer: string
let nail: string
let drill: string
let glove: string
/**
 * These serve as `attributeType` and `attributeValue` of the attributes added below, and as the
 * colour and size ids in stock lines.
 */
const [red, large] = ['1', '2']

beforeEach(() => {
  business = createBusiness({ places: [] })
  const { addGoods, addPartner } = business
  // The book has to be closed here, because `saveBill` and `enterFigures` refuse every change once
  // `book.opened` is set.
  changeBookState({ opened: false, openingWay: 1 })
  const open = (storehouseName: string) => warehouses.add({ storehouseName, disableStatus: '1' }).id
  ;[main, shop] = [open('主仓'), open('门店')]
  cash = moneyAccounts.add({ bankName: '现金', status: '0' }).id
  for (const attributeType of [red, large])
    attributes.add({ attributeType, attributeGroupId: '', attributeValue: attributeType, sort: 0 })
  buyer = addPartner('客户')
  // A box holds 12 pieces, so 2 boxes are posted as 24. The three goods differ in
  // `specialFunctionType`: nails take a plain number, drills need a serial number for each piece,
  // and gloves need their number split by colour and size.
  const units = { goodsManyNorms: [unit('个', 1), unit('盒', 12)], goodsWarnings: [] }
  ;[nail, drill, glove] = ['', '2', '1'].map((specialFunctionType, index) =>
    addGoods(['钉子', '电钻', '手套'][index], {
      ...units,
      specialFunctionType,
      specialFunctionColorId: red,
      specialFunctionSizeId: large,
    }),
  )
})
/**
 * The name doubles as the id, so a line can send '盒' as its `unitId` and be matched with the entry
 * in `goodsManyNorms`.
 */
const unit = (name: string, scale: number) => ({ id: name, unit: name, scale, unitType: '基本单位' })

/**
 * `send` yields the whole reply, so a test can read `code` and `message` of a refusal.
 * `business.ask` yields just the result and rejects when the request is refused.
 */
const send = (method: string, path: string, body?: object) => business.send(`${method} /${path}`, body)
const get = (path: string) => send('GET', path)

/**
 * `consent` is appended to the query as it stands, so it has to begin with '&'.
 */
const openBooks = (consent = '') => get(`openAccount/openAccount?openAccountType=1&enableDate=2026-01-01${consent}`)
const takeBack = () => get('openAccount/reverseAccountOpening')
/**
 * Creates a new bill on each call. A second call for the same warehouse is refused while the first
 * bill exists; changes go through `editOpeningInventory` with the id of the bill.
 */
const enterStock = (hmxStorehouseId: string, ...lines: object[]) =>
  send('POST', 'openAccount/enterOpeningInventory', { hmxStorehouseId, hmxInitialInventoryInfoList: lines })
/**
 * Takes the number from the count of serial numbers, so the two agree unless a test overrides
 * `number` to make them differ.
 */
const numbered = (...numbers: string[]) => ({
  goodsId: drill,
  number: numbers.length,
  costPrice: 150,
  serialNumberList: numbers.map((hmxSerialNumber1) => ({ hmxSerialNumber1 })),
})
/**
 * Sends no `shownFigures`, so `refuseChangedSince` has no earlier figures to compare with the
 * stored ones.
 */
const enterDebts = (figures: object) =>
  send('POST', 'openAccount/enterOpeningCollectionAndPay', [{ id: buyer, ...figures }])

async function enterAll() {
  const colored = { colorId: red, sizeId: large, number: 3 }
  // For the nails, the amount of 10 deliberately disagrees with 2 × 3.33 = 6.66, which shows which
  // of the two figures determines the posted cost.
  await enterStock(
    main,
    { goodsId: nail, unitId: '盒', number: 2, costPrice: 3.33, stockPrice: 10 },
    numbered('S1', 'S2'),
    { goodsId: glove, number: 3, costPrice: 4, attributeOrderInfoRequest: [colored] },
  )
  // The amount is text with a thousands separator and has to arrive in the ledger as 1200.5.
  await enterDebts({ beginReceivable: '1,200.50', beginPayable: 80, companyName: '不变' })
  await send('POST', 'openAccount/enterOpeningBankBalance', [{ id: cash, initialBalance: '500.2500' }])
}

/** The figures of all ledgers: stock with its cost, debts, money, colours and sizes, and serial numbers. */
const figures = () => ({
  stock: [nail, drill, glove].map((id) => [stockOf(id, main).number, stockOf(id, main).costPrice]),
  balances: (['receivable', 'payable'] as const)
    .map((ledger) => fromUnits(balance(ledger, buyer)))
    .concat(fromUnits(balance('account', cash))),
  cells: fromUnits(cellStock(glove, main, red, large)),
  serials: serialsIn(drill, main).map(({ hmxSerialNumber1 }) => hmxSerialNumber1),
})

test('opening an account book posts its opening data, and closing it again removes them', async () => {
  await enterAll()
  await enterStock(shop, { goodsId: nail, number: 5, costPrice: 0 })
  // Entering alone posts nothing: the balances stay 0 until the book is opened.
  expect(figures().balances).toEqual([0, 0, 0])

  // The nails in the shop have no cost.
  expect(await openBooks('&canAsk=1')).toMatchObject({ code: 734, message: '钉子的期初库存将按成本0入账。' })
  // `compulsory=1` confirms the question that the previous request got as code 734.
  await openBooks('&canAsk=1&compulsory=1')
  // The nails cost 10 / 24 each: the amount of the line, 10, is spread over 2 × 12 pieces. The
  // unit price of 3.33 would have given 3.33 / 12 = 0.2775.
  const opened = {
    stock: [
      [24, 10 / 24],
      [2, 150],
      [3, 4],
    ],
    balances: [1200.5, 80, 500.25],
    cells: 3,
    serials: ['S1', 'S2'],
  }
  expect(figures()).toEqual(opened)

  // A missing cost that is entered later belongs to the opening stock.
  const free = { hmxGoodsId: nail, hmxStorehouseId: shop, cosrPrice: 7 }
  await send('POST', 'hmxStorehouseGoods/hmxStorehouseGoods/setTheCostPriceOfTheProduct', [free])
  expect(stockOf(nail, shop).costPrice).toBe(7)
  expect((await takeBack()).code).toBe(200)
  expect(figures()).toMatchObject({ balances: [0, 0, 0], cells: 0, serials: [] })
  // `figures` reads stock in the main warehouse only. This query covers all warehouses, so it
  // would also find the 5 × 7 = 35 that the later cost added in the shop.
  expect(sql('SELECT goods FROM stock WHERE number <> 0 OR value <> 0').all()).toEqual([])

  // Only the payable is sent. The receivable of 1200.5 has to survive both the closing and this
  // partial entry.
  await enterDebts({ beginPayable: 90 })
  await openBooks()
  expect(figures()).toEqual({ ...opened, balances: [1200.5, 90, 500.25] })
})

test('the page of a goods and the bill of the warehouse show the same opening stock', async () => {
  const { id } = (await enterStock(main, { goodsId: nail, number: 2, costPrice: 5, remark: '靠墙' })).result
  const read = async () => (await get(`hmxGoods/hmxGoods/queryById?id=${nail}`)).result
  const record = await read()
  const [first] = record.initialInventoryInfos as object[]
  expect(first).toMatchObject({ storehouseId: main, number: 2, costPrice: 5, stockPrice: 10 })

  // The first row changes number and unit and empties the amount, which is then derived again: 3
  // boxes × 5 = 15, and 3 × 12 = 36 pieces. The second row makes a bill for the shop, which had
  // none.
  const rows = [
    { ...first, number: '3', unit: '盒', stockPrice: '' },
    { storehouseId: shop, number: 1, unit: '个', costPrice: 6 },
  ]
  await business.ask('PUT /hmxGoods/hmxGoods/appEdit', { ...record, initialInventoryInfos: rows })
  const { infoList } = (await get(`hmxInitialInventory/hmxInitialInventory/queryById?id=${id}`)).result
  expect(infoList).toMatchObject([{ goodsName: '钉子', number: 3, zsNumber: 36, stockPrice: 15, remark: '靠墙' }])
  const list = (await get('hmxInitialInventory/hmxInitialInventory/getByPage')).result.records as object[]
  // The shop's bill was added last and is listed first.
  expect(list).toMatchObject([{ hmxStorehouseId_dictText: '门店' }, { hmxStorehouseId_dictText: '主仓' }])

  // A bill has to disappear with its last line, since `listBills` shows each bill with its first
  // line and relies on there being one.
  await send('PUT', 'hmxGoods/hmxGoods/appEdit', { ...(await read()), initialInventoryInfos: [] })
  expect((await get('hmxInitialInventory/hmxInitialInventory/getByPage')).result.records).toEqual([])
})

test('opening stock that was typed on the page of a goods is refused if the account book has been opened since', async () => {
  await enterStock(main, { goodsId: nail, number: 2, costPrice: 5 })
  const path = 'hmxGoods/hmxGoods'
  const { result: record } = await get(`${path}/queryById?id=${nail}`)
  await openBooks()
  const save = (changes: object) => send('PUT', `${path}/appEdit`, { ...record, ...changes })
  const typed = { initialInventoryInfos: [{ ...record.initialInventoryInfos[0], number: 3 }] }
  expect((await save(typed)).message).toContain('期初库存不能修改')
  // The unchanged stock rows are sent along here too, so only a difference from the stored stock
  // may cause the refusal.
  expect((await save({ goodsRemark: '靠墙' })).code).toBe(200)
})

test('members who may not see costs neither read nor change those of the opening stock', async () => {
  const { id } = (await enterStock(main, { goodsId: nail, number: 2, costPrice: 5 })).result
  const clerk = business.hire({ 期初库存: ['view', 'edit'] })
  const path = '/hmxInitialInventory/hmxInitialInventory'
  const { infoList } = await clerk.ask(`GET ${path}/queryById`, { id })
  const { records } = await clerk.ask(`GET ${path}/getByPage`)
  for (const [shown] of [infoList, records[0].infoList])
    expect(shown).toMatchObject({ costPrice: '******', stockPrice: '******' })

  // The clerk's page holds masked costs, so zeros are sent in their place. `saveBill` passes on
  // that he may not see costs; the stored price of 5 is kept and the amount follows the new
  // number, 3 × 5 = 15.
  const hmxInitialInventoryInfoList = [{ ...infoList[0], number: 3, costPrice: 0, stockPrice: 0 }]
  await clerk.ask('POST /openAccount/editOpeningInventory', { id, hmxInitialInventoryInfoList })
  expect((await business.ask(`GET ${path}/queryById`, { id })).infoList).toMatchObject([
    { costPrice: 5, stockPrice: 15 },
  ])
})

test('members who are restricted to some warehouses neither read nor change the opening stock of others', async () => {
  const { id } = (await enterStock(main, { goodsId: nail, number: 2, costPrice: 5 })).result
  const stockIn = (storehouseId: string) => ({ storehouseId, number: 7, unit: '个' })
  // A warehouse without a bill that the member may not use. It must be absent from
  // `unUseStorehouse`, and entering stock there must fail for lack of permission, not because a
  // bill exists.
  const spare = warehouses.add({ storehouseName: '备用', disableStatus: '1' }).id
  business.setParameter('enable_storehouse_permission_area', '1')
  const rights = ['view', 'enter', 'edit']
  const { ask } = business.hire({ 期初库存: rights, 商品信息: rights }, { storehouseIds: [shop] })
  const [path, goodsPath] = ['/hmxInitialInventory/hmxInitialInventory', '/hmxGoods/hmxGoods']

  expect(await ask(`GET ${path}/getByPage`)).toMatchObject({ total: 0, records: [] })
  expect(await ask(`GET ${path}/unUseStorehouse`)).toMatchObject([{ id: shop }])
  const record = await ask(`GET ${goodsPath}/queryById`, { id: nail })
  expect(record.initialInventoryInfos).toMatchObject([{ number: '' }])

  const hmxInitialInventoryInfoList = [{ goodsId: nail, number: 9 }]
  // The first two requests reach the main warehouse through the id of its bill, the third names a
  // warehouse directly, and the last goes through the page of the goods.
  for (const [request, data] of [
    [`GET ${path}/queryById`, { id }],
    ['POST /openAccount/editOpeningInventory', { id, hmxInitialInventoryInfoList }],
    ['POST /openAccount/enterOpeningInventory', { hmxStorehouseId: spare, hmxInitialInventoryInfoList }],
    [`PUT ${goodsPath}/appEdit`, { ...record, initialInventoryInfos: [stockIn(main)] }],
  ] as const)
    await expect(ask(request, data)).rejects.toThrow('没有使用此仓库的权限')

  // Rows of the main warehouse are neither shown to the member nor sent by him. Their absence must
  // not delete them, unlike the empty list of an unrestricted user.
  await ask(`PUT ${goodsPath}/appEdit`, { ...record, initialInventoryInfos: [stockIn(shop)] })
  expect((await business.ask(`GET ${goodsPath}/queryById`, { id: nail })).initialInventoryInfos).toMatchObject([
    { storehouseId: main, number: 2 },
    stockIn(shop),
  ])
})

test('invalid opening data is refused', async () => {
  const { code, message } = await enterStock(main, numbered('S1', 'S1'))
  expect([code, JSON.parse(message)]).toEqual([721, [{ errorMessage: '商品[电钻]序列号1[S1]在期初库存中重复' }]])
  // The requests start as this array is built, before any reply is awaited. That works because
  // each is refused and none leaves a bill that would block the next.
  const refusals: [ReturnType<typeof send>, string][] = [
    [enterStock(main), '商品不能为空'],
    [enterStock(main, { goodsId: '9', goodsName: '托盘', number: 1 }), '商品“托盘”不存在或已删除'],
    [enterStock(main, { ...numbered('S1'), number: 2 }), '按序列号录入'],
    [enterStock(main, { goodsId: glove, number: 2 }), '按颜色尺码录入'],
    [enterStock(main, { goodsId: nail, number: 0 }), '数量不能为0'],
    [enterDebts({ beginReceivable: '一千' }), '“客户”的期初应收款不是数字'],
  ]
  for (const [reply, reason] of refusals) expect((await reply).message).toContain(reason)
  // Markers of 0 show that the refused requests stored nothing.
  expect((await get('openAccount/getEnterDataMarkers')).result).toMatchObject([
    { value: 0 },
    { value: 0 },
    { value: 0 },
  ])

  await enterStock(main, numbered('S1'))
  expect((await enterStock(main, numbered('S2'))).message).toBe('一个仓库只能有一个期初库存单')
  // A serial number has to be unique across warehouses: S1 is already in the main one.
  expect((await enterStock(shop, numbered('S1'))).code).toBe(721)
})

test('the opening data of an open account book is fixed, and only audited bills prevent closing it again', async () => {
  await enterAll()
  await openBooks()
  expect((await openBooks()).message).toBe('账套已经开账')
  expect((await enterStock(shop, { goodsId: nail, number: 1 })).message).toContain('不能修改')
  expect((await enterDebts({ beginPayable: 1 })).message).toContain('不能修改')
  // Repeats the stored figures, as a page does when it saves the whole record. Only a figure that
  // differs, such as 81 instead of 80, is refused.
  const partner = { id: buyer, companyName: '客户', beginReceivable: 1200.5, beginPayable: 80 }
  const save = (changes: object) => send('PUT', 'hmxCompany/hmxCompany/edit', { ...partner, ...changes })
  expect((await save({ beginPayable: 81 })).message).toContain('期初开单后不可修改')
  expect((await save({ address: '文三路' })).code).toBe(200)
  expect((await send('DELETE', 'hmxCompany/hmxCompany/delete', { id: buyer })).message).toContain('已有往来记录')
  // A partner added while the book is open has its opening figure counted at once.
  const { result: id } = await send('POST', 'hmxCompany/hmxCompany/add', { companyName: '新客户', beginReceivable: 30 })
  expect((await get(`hmxCompany/hmxCompany/queryById?id=${id}`)).result).toMatchObject({ totalReceivable: 30 })

  goods.change(nail, { goodsNatureId: '1' })
  const sale = business.save(
    billTypes.delivery,
    bill(buyer, [line(nail, 1, 5, { hmxStorehouseId: main, unit: '个' })], { hmxStorehouseId: main }),
    {},
  )
  business.command(sale.id, commandCodes.audit, {})
  expect((await takeBack()).message).toBe('当前账套存在已审批的单据，系统无法反开账。')
  // The sale still exists after this, but un-audited, and so no longer prevents closing the book.
  business.command(sale.id, commandCodes.unaudit, {})
  expect((await takeBack()).code).toBe(200)

  // With flag 1 the opening data stays, as the markers show; with -1 it is cleared.
  await get('openAccount/reopenAccount?dataExistFlag=1')
  expect((await get('openAccount/getEnterDataMarkers')).result).toMatchObject([
    { value: 1 },
    { value: 1 },
    { value: 1 },
  ])
  await get('openAccount/reopenAccount?dataExistFlag=-1')
  expect((await get('openAccount/getEnterDataMarkers')).result).toMatchObject([
    { value: 0 },
    { value: 0 },
    { value: 0 },
  ])
})

test('only a book that is opened without opening data sells goods before it knows their stock', async () => {
  // No opening data is entered in either case, so it is `openAccountType` that decides about
  // negative stock.
  await openBooks()
  expect(isOn('allow_negative_inventory')).toBe(false)
  await takeBack()
  await get('openAccount/openAccount?openAccountType=2&enableDate=2026-01-01')
  expect(isOn('allow_negative_inventory')).toBe(true)
})

test('bills that were un-audited to correct the opening data can be audited on their days again', async () => {
  const open = (enableDate: string) => get(`openAccount/openAccount?openAccountType=1&enableDate=${enableDate}`)
  await open('2026-01-01')
  const [early, late] = ['2026-01-05', '2026-01-08'].map((date) => {
    const sold = bill(buyer, [line(nail, 1, 5, { side: 'in', unit: '个', hmxStorehouseId: main })], {
      hmxStorehouseId: main,
      date,
    })
    const { id } = business.save(billTypes.receipt, sold)
    business.command(id, commandCodes.audit)
    business.command(id, commandCodes.unaudit)
    return id
  })
  await takeBack()
  // The earliest bill that is not cancelled sets the limit. Cancelling the one of the 5th moves it
  // to the 8th, and that day itself is still allowed.
  expect((await open('2026-01-06')).message).toContain('启用时间不能晚于2026-01-05')
  business.command(early, commandCodes.cancel)
  expect((await open('2026-01-09')).message).toContain('启用时间不能晚于2026-01-08')
  expect((await open('2026-01-08')).code).toBe(200)
  expect(business.command(late, commandCodes.audit).date).toBe('2026-01-08')
})

test('the opening balances of carriers and accounts are posted, even if these are added later', async () => {
  const addCarrier = async (expressName: string) =>
    (await send('POST', 'hmxExpress/hmxExpress/add', { expressName, startCollectPrice: 70, startPayPrice: 20 })).result
  const early = await addCarrier('快运')
  await openBooks()
  const late = await addCarrier('专线')
  for (const id of [early, late])
    expect([balance('carrierReceivable', id), balance('carrierPayable', id)].map(fromUnits)).toEqual([70, 20])

  const { result: id } = await send('POST', 'hmxBank/hmxBank/add', { bankName: '新账户', initialBalance: 300 })
  const enter = (initialBalance: number) =>
    send('POST', 'openAccount/enterOpeningBankBalance', [{ id, initialBalance }])
  const edit = (changes: object) => send('PUT', 'hmxBank/hmxBank/edit', { id, bankName: '备用金', ...changes })
  expect((await edit({ initialBalance: 300 })).success).toBe(true)
  expect((await edit({})).success).toBe(true)
  expect((await edit({ initialBalance: 400 })).message).toContain('不可修改')
  expect((await enter(400)).message).toContain('不能修改')
  // Capital is the counterpart of all opening balances: each of the two carriers adds 70 − 20 =
  // 50, and the account adds 300, which makes 400. The refused 400 for the account has left no
  // trace.
  expect([balance('account', id), balance('capital', 'opening')].map(fromUnits)).toEqual([300, 400])

  await takeBack()
  await get('openAccount/reopenAccount?dataExistFlag=-1')
  // Clearing the opening data sets the figures to 0 but keeps the carriers themselves.
  expect(carriers.find()).toMatchObject([{ startCollectPrice: 0, startPayPrice: 0 }, { startPayPrice: 0 }])
})
