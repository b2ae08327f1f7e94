import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { BillLine } from '@rules/bill/types'
import { beforeEach, expect, test } from 'vitest'
import { cellStock } from '../ledger/cells'
import { balance } from '../ledger/entries'
import { fromUnits } from '../ledger/figures'
import { bookedMoves } from '../ledger/postings'
import { serialsIn } from '../ledger/serials'
import { stockOf } from '../ledger/stock'
import { bill, createBusiness, line } from '../testing'
import { otherIn, otherOut, type OtherMove } from './families/otherMoves'
import { bills } from './store'

const counts = '/hmxCheckOrder/hmxCheckOrder'
const differences = '/hmxProfitLossOrder/hmxProfitLossOrder'
const transfers = '/hmxAllotOrder/hmxAllotOrder'
const adjustments = '/hmxAdjustOrder/hmxAdjustOrder'
const renamings = '/serialNumberAdjust/hmxSerialNumberAdjustOrder'
const types = '/hmxotherordertype/hmxOtherOrderType'

let shop: ReturnType<typeof createBusiness>
let [nails, partner] = ['', '']

function receive(goodsId: string, number: number, price: number, more: Partial<BillLine> = {}) {
  const { id } = shop.save(billTypes.receipt, bill(partner, [line(goodsId, number, price, { side: 'in', ...more })]))
  shop.command(id, commandCodes.audit)
  return id
}

beforeEach(() => {
  shop = createBusiness()
  nails = shop.addGoods('钉子')
  partner = shop.addPartner('甲')
  receive(nails, 72, 2)
})

const sent = (goodsId: string, number: number, more = {}) => ({ goodsId, number, unitId: '1', costPrice: 9, ...more })
const numbered = (...numbers: string[]) => numbers.map((hmxSerialNumber1) => ({ hmxSerialNumber1 }))
const present = (goodsId: string, place = '1') => serialsIn(goodsId, place).map((serial) => serial.hmxSerialNumber1)
const lossOf = (...lines: object[]) => ({
  billOrderType: '10',
  hmxStorehouseId: '1',
  hmxHmxProfitLossOrderInfoList: lines,
})
const transferOf = (commitType: string, ...hmxAllotOrderInfoList: object[]) => ({
  hmxCStorehouseId: '1',
  hmxRStorehouseId: '2',
  commitType,
  hmxAllotOrderInfoList,
})

async function audited(path: string, body: object) {
  const { id } = await shop.ask(`POST ${path}/add`, body)
  return shop.ask(`GET ${path}/audit`, { id })
}

async function preAudited(...hmxCheckOrderInfoList: object[]) {
  const { id } = await shop.ask(`POST ${counts}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList })
  return shop.ask(`GET ${counts}/preAudit`, { id })
}

test('a loss is booked and read back at the cost of its warehouse, and stays the same bill when it is taken back', async () => {
  const { id, orderNumber, allPrice, infoList } = await audited(differences, lossOf(sent(nails, 2, { unitId: '3' })))
  expect([allPrice, infoList[0].costPrice, fromUnits(balance('expense', 'loss'))]).toEqual([12, 6, 12])
  const back = await shop.ask(`GET ${differences}/reverse`, { id, operationFlag: 1 })
  expect(back).toMatchObject({ id, orderNumber, billOrderStatus: '0' })
  expect(stockOf(nails, '1')).toMatchObject({ number: 72, useNumber: 66 })
})

test('an edit that tells only what has changed is applied once', async () => {
  const body = { ...lossOf(sent(nails, 1), sent(nails, 2), sent(nails, 3)), billOrderType: '11', draft: 'd' }
  const { id, revision, infoList } = await shop.ask(`POST ${differences}/add`, body)
  const edit = {
    ...body,
    id,
    revision,
    hmxHmxProfitLossOrderInfoList: undefined,
    deleteList: [infoList[0]],
    updateList: [{ ...infoList[2], number: 30 }],
    insertList: [sent(nails, 4)],
  }
  const edited = await shop.ask(`PUT ${differences}/edit`, edit)
  expect(edited.infoList.map(({ number }: BillLine) => number)).toEqual([2, 30, 4])
  await expect(shop.ask(`PUT ${differences}/edit`, edit)).rejects.toThrow('单据已被修改')
})

test('after a count the stock is what was counted: in any unit, by colour and size, and by serial number', async () => {
  const shirt = shop.addGoods('衬衫', {
    specialFunctionType: '1',
    specialFunctionColorId: '1,2',
    specialFunctionSizeId: '3',
  })
  const drill = shop.addGoods('电钻', { specialFunctionType: '2' })
  const cell = (colorId: string, number: number) => ({ goodsId: shirt, colorId, sizeId: '3', number })
  receive(shirt, 5, 10, { attributeOrderInfoRequest: [cell('1', 5)] })
  receive(drill, 2, 100, { serialNumberList: numbered('A', 'B') })

  const { id, billOrderStatus, orderInfoList } = await preAudited(
    sent(nails, 5, { unitId: '12', costPrice: 24 }),
    sent(nails, 6),
    sent(shirt, 6, { attributeOrderInfoRequest: [cell('1', 4), cell('2', 2)] }),
    sent(drill, 2, { serialNumberList: numbered('B', 'C') }),
  )
  expect(billOrderStatus).toBe('1')
  expect(orderInfoList).toMatchObject([
    { preNumber: 72, plusOrMinusNumber: -0.5, plusOrMinusPrice: -12 },
    { preNumber: 72, plusOrMinusNumber: 0 },
    { preNumber: 5, plusOrMinusNumber: 1 },
    { preNumber: 2, plusOrMinusNumber: 0 },
  ])

  const { plusOrMinusList } = await shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })
  expect(plusOrMinusList).toMatchObject([{ billOrderType: '10' }, { billOrderType: '11' }])
  await expect(shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })).rejects.toThrow('不能生成损溢单')
  expect(stockOf(nails, '1').number).toBe(72)

  await shop.ask(`GET ${counts}/audit`, { id })
  expect([nails, shirt].map((goodsId) => stockOf(goodsId, '1').number)).toEqual([66, 6])
  expect(['1', '2'].map((color) => fromUnits(cellStock(shirt, '1', color, '3')))).toEqual([4, 2])
  expect(present(drill)).toEqual(['B', 'C'])
})

test('a difference is worth what the goods costs when it is found, not when it was written down', async () => {
  const { orderInfoList } = await preAudited(sent(nails, 70, { costPrice: 0 }))
  expect(orderInfoList).toMatchObject([{ costPrice: 2, plusOrMinusNumber: -2, plusOrMinusPrice: -4 }])
})

test('numbers that were only mixed up are put right by the confirmation, unless they lie elsewhere', async () => {
  const drill = shop.addGoods('电钻', { specialFunctionType: '2' })
  receive(drill, 1, 100, { serialNumberList: numbered('A') })
  receive(drill, 1, 100, { serialNumberList: numbered('X'), hmxStorehouseId: '2' })
  await expect(preAudited(sent(drill, 1, { serialNumberList: numbered('X') }))).rejects.toMatchObject({ code: 721 })
  const { id } = await preAudited(sent(drill, 1, { serialNumberList: numbered('B') }))
  await shop.ask(`GET ${counts}/audit`, { id })
  expect(present(drill)).toEqual(['B'])
})

test('numbers that are changed after the pre-audit hold up none of the other differences', async () => {
  const drill = shop.addGoods('电钻', { specialFunctionType: '2' })
  receive(drill, 3, 100, { serialNumberList: numbered('A', 'B', 'C') })
  const { id } = await preAudited(sent(nails, 70), sent(drill, 2, { serialNumberList: numbered('A2', 'C') }))
  // A was misread in the books, and B is missing whatever it is called.
  const hmxSerialNumberAdjustOrderInfoList = ['A', 'B'].map((name, index) => ({
    goodsId: drill,
    serialNumberId: serialsIn(drill, '1')[index].id,
    afterSerialNumberOne: `${name}2`,
  }))
  const adjustment = { hmxStorehouseId: '1', hmxSerialNumberAdjustOrderInfoList }
  const { orderPage } = await shop.ask(`POST ${renamings}/add`, adjustment)
  await shop.ask(`GET ${renamings}/changeStatus`, { id: orderPage.id, code: 5 })
  await shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })
  await shop.ask(`GET ${counts}/audit`, { id })
  expect([present(drill), stockOf(drill, '1').number, stockOf(nails, '1').number]).toEqual([['A2', 'C'], 2, 70])
})

test('a pre-audited count is taken back with the opening', async () => {
  const { id } = await preAudited(sent(nails, 70))
  await shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })
  bills.find({ kinds: [2] }).forEach((one) => shop.command(one.id, commandCodes.reverse))
  await shop.ask('GET /openAccount/reverseAccountOpening')
  expect(bills.find({}).map(({ kind, status }) => [kind, status])).toEqual([
    [2, 20],
    [9, 0],
    [10, 10],
  ])
})

test.for([
  { commitType: '1', before: 3, after: 2 },
  { commitType: '2', before: 5, after: 5 },
])('a corrected cost follows a transfer only at the same price: %o', async ({ commitType, before, after }) => {
  const wrong = receive(nails, 72, 4)
  await audited(transfers, transferOf(commitType, sent(nails, 10, { allotPrice: 5 })))
  expect(stockOf(nails, '2')).toMatchObject({ number: 10, costPrice: before })
  shop.command(wrong, commandCodes.reverse)
  expect(stockOf(nails, '2')).toMatchObject({ number: 10, costPrice: after })
})

test.for([
  ['their value', '1', 2],
  ['the price that was typed', '2', 5],
] as const)('goods arrive in another warehouse with %s, not with what lies there', async ([, commitType, price]) => {
  receive(nails, 10, 8, { hmxStorehouseId: '2' })
  await audited(transfers, transferOf(commitType, sent(nails, 10, { allotPrice: 5 })))
  expect(stockOf(nails, '2').costPrice).toBe((8 + price) / 2)
})

test('a cost adjustment revalues what lies there when it is audited', async () => {
  const body = (hmxStorehouseId: string) => ({
    hmxStorehouseId,
    hmxAdjustOrderInfoList: [sent(nails, 0, { unitId: '12', newPrice: 36 })],
  })
  await expect(shop.ask(`POST ${adjustments}/add`, body('2'))).rejects.toThrow('没有库存')
  const { id, infoList } = await shop.ask(`POST ${adjustments}/add`, body('1'))
  expect(infoList).toMatchObject([{ updateNumber: 6, oldPrice: 24, trimPrice: 72 }])
  receive(nails, 28, 2)
  expect(await shop.ask(`GET ${adjustments}/audit`, { id })).toMatchObject({ allPrice: 100 })
  expect(stockOf(nails, '1').costPrice).toBe(3)
})

test('a serial number is changed, but not into one that is there', async () => {
  const drill = shop.addGoods('电钻', { specialFunctionType: '2' })
  receive(drill, 2, 100, { serialNumberList: numbered('A', 'B') })
  const renaming = (afterSerialNumberOne: string) => ({
    hmxStorehouseId: '1',
    hmxSerialNumberAdjustOrderInfoList: [
      { goodsId: drill, serialNumberId: serialsIn(drill, '1')[0].id, afterSerialNumberOne },
    ],
  })
  expect(await shop.send(`POST ${renamings}/add`, renaming('B'))).toMatchObject({ code: 721 })
  const { id } = (await shop.ask(`POST ${renamings}/add`, renaming('C'))).orderPage
  await shop.ask(`GET ${renamings}/changeStatus`, { id, code: 5 })
  expect([present(drill), stockOf(drill, '1').number]).toEqual([['B', 'C'], 2])
  await shop.ask(`GET ${renamings}/changeStatus`, { id, code: 15 })
  expect(present(drill)).toEqual(['A', 'B'])
})

test('other goods come in at their price without the tax, owe nothing, and keep their type from being deleted', async () => {
  const [reason, outbound] = await Promise.all(
    [1, 2].map((type) => shop.ask(`POST ${types}/add`, { description: '样品', type })),
  )
  const taxed = line(nails, 10, 3, { hmxStorehouseId: '2', taxRate: 10, taxUnitPrice: 3.3 })
  const head = { buyType: 25, hmxCompanyId: partner, hmxStorehouseId: '2', hmxBuyOrderInfoList: [taxed] }
  const add = (hmxInType: string) =>
    shop.ask('POST /hmxBuyOrder/hmxBuyOrder/add', { buyOrderPage: { ...head, hmxInType } })
  await expect(add(outbound.id)).rejects.toThrow('入库类型不正确')

  const { buyOrderPage } = await add(reason.id)
  expect(buyOrderPage).toMatchObject({
    allPrice: 33,
    hmxInType_dictText: '样品',
    hmxBuyOrderInfoList: [{ taxPrice: 0.3 }],
  })
  shop.command(buyOrderPage.id, commandCodes.audit)
  expect([stockOf(nails, '2').costPrice, fromUnits(balance('payable', partner))]).toEqual([3, 144])
  await expect(shop.ask(`GET ${types}/delete`, { id: reason.id })).rejects.toThrow('不能删除')
})

test('goods that were lent out at a selling price come back at their cost, unless somebody has typed another', () => {
  const move = (kind: number, goodsLine: BillLine) => {
    const head = { hmxCompanyId: partner, hmxStorehouseId: '1', typeId: '', departmentId: '', discountRate: 100 }
    const saved = shop.save<OtherMove>(kind, { ...head, lines: [goodsLine] }, { compulsory: true })
    return { id: saved.id, line: saved.lines[0], audited: shop.command(saved.id, commandCodes.audit) }
  }
  const lent = move(otherOut, line(nails, 4, 9, { unitScale: 3 }))
  const calling = { side: 'in', callDocumentId: lent.line.id, callDocumentType: String(otherOut) } as const
  const values = (id: string) => bookedMoves(id).map(({ value }) => fromUnits(value))

  const back = move(otherIn, line(nails, 6, 3, calling))
  expect([values(lent.id), values(back.id)]).toEqual([[-24], [12]])
  expect(() => shop.command(lent.id, commandCodes.unaudit)).toThrow(back.audited.orderNumber)
  expect(values(move(otherIn, line(nails, 6, 2.5, calling)).id)).toEqual([15])
})

test('who may not see costs reads none and sets none', async () => {
  const rights = ['view', 'enter', 'pre-verify']
  const clerk = shop.hire({ 报损单: rights, 调拨单: rights, 盘点单: rights, 成本调整单: rights })
  const adjustment = { hmxStorehouseId: '1', hmxAdjustOrderInfoList: [sent(nails, 0, { newPrice: 5 })] }
  await expect(clerk.ask(`POST ${adjustments}/add`, adjustment)).rejects.toThrow('没有查看成本价的权限')

  const moved = await clerk.ask(`POST ${transfers}/add`, transferOf('2', sent(nails, 1, { allotPrice: 77 })))
  expect((await shop.ask(`GET ${transfers}/getById`, { id: moved.id })).allPrice).toBe(2)

  const replies = [
    moved,
    await clerk.ask(`POST ${differences}/add`, lossOf(sent(nails, 1))),
    await clerk.ask(`GET ${counts}/queryById`, { id: (await preAudited(sent(nails, 1))).id }),
    await clerk.ask(`GET ${adjustments}/queryById`, { id: (await shop.ask(`POST ${adjustments}/add`, adjustment)).id }),
  ]
  expect(JSON.stringify(replies).match(/"(\w*[pP]rice|total|due)":[^"]/g)).toBeNull()
})

test('he brings in no other goods at a price of nothing, unless they are a gift', async () => {
  const { ask } = shop.hire({ 其他入库单: ['view', 'enter', 'verify'] })
  const reason = await shop.ask(`POST ${types}/add`, { description: '样品', type: 1 })
  const glue = shop.addGoods('胶水')
  async function bringIn(isGive: boolean) {
    const head = { buyType: 25, hmxCompanyId: partner, hmxStorehouseId: '1', hmxInType: reason.id }
    const buyOrderPage = { ...head, hmxBuyOrderInfoList: [line(nails, 1, 0), line(glue, 1, 0, { isGive })] }
    const { id } = (await ask('POST /hmxBuyOrder/hmxBuyOrder/add', { buyOrderPage })).buyOrderPage
    await ask('GET /hmxBuyOrder/hmxBuyOrder/changeStatus', { id, code: 5 })
  }
  await expect(bringIn(false)).rejects.toThrow(/^胶水还没有成本价/)
  await bringIn(true)
  expect([stockOf(glue, '1').number, stockOf(nails, '1').costPrice]).toEqual([1, 2])
})

test('who is kept to one warehouse opens only bills that touch it, and steps through those that his lists show', async () => {
  shop.setParameter('enable_storehouse_permission_area', '1')
  const { id } = await shop.ask(`POST ${transfers}/add`, transferOf('1', sent(nails, 1)))
  const keptTo = (...storehouseIds: string[]) => shop.hire({ 调拨单: ['view'] }, { storehouseIds })
  const [both, one, elsewhere] = [keptTo('1', '2'), keptTo('2'), keptTo('3')]
  const steps = async ({ ask }: typeof one) => (await ask(`GET ${transfers}/list`, { orderFlag: 1 })).records
  expect(await Promise.all([both, one, elsewhere].map(steps))).toMatchObject([[{ id }], [], []])
  expect(await one.ask(`GET ${transfers}/getById`, { id })).toMatchObject({ id })
  await expect(elsewhere.ask(`GET ${transfers}/getById`, { id })).rejects.toThrow('权限')
})

test('who is kept to one warehouse neither sends goods to another nor learns what lies there', async () => {
  shop.setParameter('enable_storehouse_permission_area', '1')
  const clerk = shop.hire({ 调拨单: ['view', 'enter'], 盘点单: ['view'] }, { storehouseIds: ['1'] })
  await expect(clerk.ask(`POST ${transfers}/add`, transferOf('1', sent(nails, 1)))).rejects.toThrow('权限')
  const book = (storehouseId: string) =>
    clerk.ask('GET /hmxStorehouseGoods/hmxStorehouseGoods/getByMap', { storehouseId })
  expect(await book('1')).toEqual({ [nails]: { opNumber: 72 } })
  await expect(book('2')).rejects.toThrow('权限')
})
