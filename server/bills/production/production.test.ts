/*
 * Runs production from plan to finished goods by sending requests to a fresh business and checking
 * stock, booked values and the production balance. In most tests a plan is audited, its lines are
 * called into pickings, returns and receipts by their ids, and the value of the products is
 * compared with that of the materials. The order matters: a bill is audited before another calls
 * it in, and materials are picked before they can come back. The later tests cover disassemblies,
 * templates, price proposals and the lists from which bills are called in.
 */
import * as sources from '@/features/production/sourceKinds'
import { repeatedIn } from '@/features/bill/callIn'
import { orderToPlan } from '@/features/production/sources'
import { sourcesOf } from '@/features/trade/sources'
import { definition as purchaseOrder } from '@/pages/purchaseBills/purchaseOrder/purchaseOrder'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { TradeBill } from '@rules/bill/types'
import { beforeEach, expect, test } from 'vitest'
import { sql } from '../../core/database'
import { today } from '../../core/time'
import { balance } from '../../ledger/entries'
import { fromUnits, toUnits } from '../../ledger/units'
import { bookedMoves, postOpening } from '../../ledger/postings'
import { findLedgerFaults } from '../../ledger/consistency'
import { stockOf } from '../../ledger/stock'
import { bill, createBusiness, line as billLine } from '../../testing'

/**
 * The names are matched to the entities by position, so both lists must be kept in the same order.
 * Each path repeats its entity, as in '/hmxProductReceive/hmxProductReceive'.
 */
const [plans, pickings, returns, receipts, disassemblies, templates] = [
  'hmxProductionPlan',
  'hmxClaimMaterialOrder',
  'hmxReturnedMaterialOrder',
  'hmxProductReceive',
  'hmxDisAssemblyOrder',
  'hmxProductionTemplate',
].map((entity) => `/${entity}/${entity}`)

let shop: ReturnType<typeof createBusiness>
let wood: string, screws: string, table: string

beforeEach(() => {
  // Books and goods are made anew for each test, so that stock and costs of one test cannot change
  // the averages of the next.
  shop = createBusiness()
  ;[wood, screws, table] = ['木板', '螺丝', '桌子'].map((name) => shop.addGoods(name))
  const openingStock = (goods: string, cost: number) => ({
    line: '',
    goods,
    storehouse: '1',
    number: toUnits(100),
    value: toUnits(100 * cost),
  })
  // Most expected numbers come from these costs: a board is 20 and a screw 0.5, so a table of 1
  // board and 4 screws costs 22. The table itself gets no opening, hence it has no cost of its own
  // until a test brings some in.
  postOpening('2026-01-01', { moves: [openingStock(wood, 20), openingStock(screws, 0.5)] })
})

/**
 * The three prices are equal unless `more` replaces them, so a plain line has neither discount nor
 * tax. As `more` is spread last, it can also change the unit.
 */
const line = (goodsId: string, number: number, salePrice: number, more = {}) => ({
  goodsId,
  number,
  unit: '1个',
  salePrice,
  discountUnitPrice: salePrice,
  taxUnitPrice: salePrice,
  ...more,
})
/**
 * The id is that of a line, not of its bill. In these tests 37 goes with the lines of a plan and
 * 38 with those of a picking.
 */
const calling = ({ id }: { id: string }, callDocumentType: number) => ({ callDocumentId: id, callDocumentType })
const command = (path: string, id: string, code: number, consent = {}) =>
  shop.ask(`GET ${path}/changeStatus`, { id, code, ...consent })
/**
 * Pickings raise this balance by the cost of their materials, while returns and receipts lower it.
 * At 0, all that was picked is either in products or back in stock.
 */
const inProduction = () => fromUnits(balance('production', ''))

/**
 * Returns the reply to the save, not to the audit, so its ids can be used but its state and prices
 * are those from before the audit. `key` is needed for bills whose reply wraps the head in a page.
 */
async function audited(path: string, body: object, key?: string, consent = {}) {
  const saved = await shop.ask(`POST ${path}/add`, body)
  const head = key ? saved[key] : saved
  await command(path, head.id, commandCodes.audit, consent)
  return head
}

async function auditedPlan() {
  // 4 boxes of 3 are 12 tables at 100 each, which is why many tests receive 12 single tables and
  // treat a price of 100 as the plan's own. The finishedCount of 4 in the request must be ignored:
  // the plan starts with nothing finished.
  const hmxProductionPlanInfoList = [line(table, 4, 300, { unit: '3个', finishedCount: 4 })]
  const head = { hmxCompanyId: shop.addPartner('甲'), hmxStorehouseId: '2', hmxProductionPlanInfoList }
  return audited(plans, { productionPlanPage: head }, 'productionPlanOrderPage')
}

/**
 * Materials leave warehouse 1, where the opening stock is, and products arrive in warehouse 2.
 */
const picked = (...lines: object[]) => ({ hmxOutStorehouseId: '1', hmxClaimMaterialOrderInfoList: lines })
const received = (...lines: object[]) => ({
  productReceivePage: { hmxStorehouseId: '2', hmxProductReceiveInfoList: lines },
})

test('a plan that is picked and received in parts shows its progress in the unit of its line', async () => {
  const { id, hmxProductionPlanInfoList } = await auditedPlan()
  const ofPlan = calling(hmxProductionPlanInfoList[0], 37)
  async function progress() {
    const { productionPlanOrderPage: plan } = await shop.ask(`GET ${plans}/getOrderById`, { id })
    const [{ orderedCount, unorderCount, finishedCount, unfinishCount }] = plan.hmxProductionPlanInfoList
    return [plan.performState, orderedCount, unorderCount, finishedCount, unfinishCount]
  }
  // The values are the state of the plan, then picked and not yet picked, then finished and open,
  // counted in boxes of 3.
  expect(await progress()).toEqual([0, 0, 4, 0, 4])

  await audited(pickings, picked(line(table, 9, 100, { claimMaterialType: 1, ...ofPlan }), line(wood, 30, 99)))
  await audited(receipts, received(line(table, 3, 50, ofPlan)), 'productReceiveOrderPage')
  // 9 tables named on the picking are 3 boxes, and 3 tables received are 1 box.
  expect(await progress()).toEqual([0, 3, 1, 1, 3])
  // The 30 boards have left, but the table line of the same picking moved nothing: warehouse 1
  // still has 0 tables.
  expect([stockOf(wood, '1').number, stockOf(table, '1').number, stockOf(table, '2').number]).toEqual([70, 0, 3])
  // The receipt typed 50 a table where the plan has 100, so 150 of the 600 picked goes into the 3
  // tables and 450 stays in production.
  expect(inProduction()).toBe(30 * 20 - 3 * 50)
  // Other bills have called in the plan, so it can no longer be un-audited.
  await expect(command(plans, id, commandCodes.unaudit)).rejects.toThrow('调用')

  // 3 and 9 tables make 12, which closes the plan with 4 boxes finished. Reversing this receipt
  // has to open it again with the same numbers as before.
  const rest = await audited(receipts, received(line(table, 9, 50, ofPlan)), 'productReceiveOrderPage')
  expect(await progress()).toEqual([1, 3, 1, 4, 0])
  await command(receipts, rest.id, commandCodes.reverse)
  expect(await progress()).toEqual([0, 3, 1, 1, 3])
  expect(findLedgerFaults()).toEqual([])
})

/** Reads an order as the picker of the production plan does, and as a purchase order does, and calls it in. */
const ways = {
  [billTypes.plan]: async ({ id }: { id: string }) => {
    const period = { createTime_begin: '2026-01-01', createTime_end: today() }
    const orders = await shop.ask('GET /hmxSaleOrder/hmxSaleOrder/list', period)
    const order = orders.find((one: { id: string }) => one.id === id)
    // Marks all lines as ticked, as if a user had chosen the whole order in the picker.
    const lines = order.hmxSaleOrderInfoList.map((one: object) => ({ ...one, selected: true }))
    return orderToPlan.bring({ ...order, hmxSaleOrderInfoList: lines }, {} as TradeBill)
  },
  [billTypes.purchaseOrder]: async ({ id }: { id: string }) => {
    // Path and read action are taken from the definition of the page itself, so the test follows
    // the same route as the purchase order does.
    const source = sourcesOf(purchaseOrder).find(({ kind }) => kind.type === billTypes.salesOrder)!
    const reply = await shop.ask(`GET ${source.kind.path}/${source.read}`, { id })
    return source.bring(reply, {} as TradeBill)
  },
}

test.each([
  ['production plan', billTypes.plan],
  ['purchase order', billTypes.purchaseOrder],
] as const)('an order called into a %s names goods that another one has already', async (_name, kind) => {
  const customer = shop.addPartner('甲')
  const ordered = [table, wood].map((goods) => billLine(goods, 4, 30, { side: 'none' }))
  const order = shop.save(billTypes.salesOrder, bill(customer, ordered))
  shop.command(order.id, commandCodes.audit)
  // An empty order number and no lines stand for a new bill, so what is found can only come from
  // bills saved before.
  const question = async () => repeatedIn({ orderNumber: '', lines: [] }, kind, (await ways[kind](order)).lines)
  expect(await question()).toBe('')

  const source = { callDocumentId: order.lines[0].id, callDocumentType: String(billTypes.salesOrder) }
  // Only the table is called in, with the order line as its source and an empty id for a new line.
  // That is why the message below names the table but not the boards, though both are on the
  // order.
  const planned = shop.save(kind, bill(customer, [{ ...order.lines[0], ...source, id: '' }]))
  shop.command(planned.id, commandCodes.audit)
  expect(await question()).toBe(`桌子已在${planned.orderNumber}中，会重复。`)
  // A terminated bill no longer counts, so the order can be called in again without a question.
  shop.command(planned.id, commandCodes.terminate)
  expect(await question()).toBe('')
})

test('the product lines of a picking cannot be returned, since only its materials have left the stock', async () => {
  const products = [table, shop.addGoods('椅子')].map((goods) => line(goods, 2, 0, { claimMaterialType: 1 }))
  const picking = await audited(pickings, picked(...products, line(wood, 10, 0)))
  // All three lines are called in, the boards too. The refusal names just the table and the chair,
  // which shows that the line of the material is not what is refused.
  const returnedMaterialOrderInfoList = picking.hmxClaimMaterialOrderInfoList.map(
    (one: { id: string; goodsId: string }) => line(one.goodsId, 2, 0, calling(one, 38)),
  )
  const sent = shop.ask(`POST ${returns}/add`, { hmxStorehouseId: '1', returnedMaterialOrderInfoList })
  await expect(sent).rejects.toThrow('桌子、椅子是领料单要生产的成品')
})

test('materials are picked and returned at their cost, whatever price the request has', async () => {
  // The request has a price of 99 and a warehouse '2' on the line; both must give way, the price
  // to the average cost and the warehouse to that of the head.
  const picking = await audited(pickings, picked(line(wood, 10, 99, { hmxStorehouseId: '2' })))
  const returnedMaterialOrderInfoList = [line(wood, 4, 1, calling(picking.hmxClaimMaterialOrderInfoList[0], 38))]
  const back = await audited(returns, { hmxStorehouseId: '2', returnedMaterialOrderInfoList })

  // 10 boards at their cost of 20 make 200. The line was sent without a type and comes back as 2,
  // a material.
  expect(await shop.ask(`GET ${pickings}/queryById`, { id: picking.id })).toMatchObject({
    allPrice: 200,
    hmxClaimMaterialOrderInfoList: [{ claimMaterialType: 2, hmxStorehouseId: '1', salePrice: 20, allPrice: 200 }],
  })
  // 4 boards come back at 20, not at the 1 that was sent, which makes 80 and leaves 200 - 80 = 120
  // in production.
  expect(await shop.ask(`GET ${returns}/queryById`, { id: back.id })).toMatchObject({ allPrice: 80 })
  expect((await shop.ask(`GET ${pickings}/queryPageList`)).records).toMatchObject([{ billAccount: 200, allPrice: 200 }])
  expect(await shop.ask(`GET ${returns}/queryPageListTotal`)).toEqual({ totalCount: 1, billAccount: 80 })
  expect(inProduction()).toBe(120)
})

test('a user who may not see costs neither reads nor changes the price of finished goods', async () => {
  // The clerk may view and edit receipts but has no right to see costs, so replies have to hide
  // them and edits must not overwrite them.
  const { ask } = shop.hire({ 成品入库: ['view', 'edit'] })
  const { id } = (await shop.ask(`POST ${receipts}/add`, received(line(table, 2, 77)))).productReceiveOrderPage
  const { productReceiveOrderPage: seen } = await ask(`GET ${receipts}/getBuyOrderById`, { id })
  // Looks through the whole reply, whatever the field is called, for the price of 77 or the amount
  // of 2 * 77 = 154.
  expect(JSON.stringify(seen)).not.toMatch(/:(77|154)\b/)

  const hmxProductReceiveInfoList = [{ ...seen.hmxProductReceiveInfoList[0], number: 3, goodsPrice: 0 }]
  await ask(`PUT ${receipts}/edit`, { productReceivePage: { ...seen, hmxProductReceiveInfoList } })
  // The clerk changed the number to 3 and sent a price of 0. The stored price of 77 stays, so the
  // amount is 3 * 77 = 231.
  expect((await shop.ask(`GET ${receipts}/getBuyOrderById`, { id })).productReceiveOrderPage.orderAllPrice).toBe(231)
})

test.for([
  { receiver: 'a user who may not see costs', seesPrice: false },
  { receiver: 'the owner, who keeps the proposed price', seesPrice: true },
])('finished goods are valued by their materials, if received by $receiver', async ({ seesPrice }) => {
  const rights = { 成品入库: ['view', 'enter', 'verify'], 生产计划: ['view'] }
  const receiver = seesPrice ? shop : shop.hire(rights)
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  const made = async (unit: string, price: number) => {
    // The clerk sends 0. The owner sends the price that the plan proposes, 100 a piece or 300 a
    // box, which does not count as a typed cost; both must therefore end at the same value.
    const body = received(line(table, 2, seesPrice ? price : 0, { unit, ...ofPlan }))
    return (await receiver.ask(`POST ${receipts}/add`, body)).productReceiveOrderPage.id
  }
  const audit = (id: string) => receiver.ask(`GET ${receipts}/changeStatus`, { id, code: 5 })

  const unpriced = await made('1个', 100)
  // There is no template yet and no table has ever come in, so no cost can be found and the audit
  // is refused. The receipt stays saved for the end of this test.
  await expect(audit(unpriced)).rejects.toThrow('桌子的成本价为0')

  const paint = shop.addGoods('油漆')
  const hmxProductionMaterialList = [
    { goodsId: wood, count: 2, price: 1 },
    { goodsId: screws, goodsUnit: '3个', count: 4, price: 1 },
    { goodsId: paint, count: 1, price: 99 },
  ]
  await shop.ask(`POST ${templates}/add`, { templateName: '桌', goodsId: table, hmxProductionMaterialList })
  const id = await made('3个', 300)
  // No price of the template stands for a material that never came in.
  await expect(audit(id)).rejects.toThrow('桌子的成本价为0')
  // With the first paint in stock at 7, every material of the template has a cost, and the same
  // receipt can now be audited.
  postOpening('2026-01-02', {
    moves: [{ line: '', goods: paint, storehouse: '1', number: toUnits(1), value: toUnits(7) }],
  })
  await audit(id)
  // 40 for boards, 6 for screws and 7 for paint make 53 a table. The prices in the template, 1 and
  // 99, play no part.
  const cost = 2 * 20 + 12 * 0.5 + 7
  expect(stockOf(table, '2')).toMatchObject({ number: 6, costPrice: cost })
  // The line is in boxes of 3, so its price is 159, and 2 boxes make 318.
  expect((await shop.ask(`GET ${receipts}/getBuyOrderById`, { id })).productReceiveOrderPage).toMatchObject({
    orderAllPrice: 6 * cost,
    hmxProductReceiveInfoList: [{ salePrice: 3 * cost, allPrice: 6 * cost }],
  })

  await command(receipts, unpriced, commandCodes.audit)
  // The receipt that was refused at first now finds the cost too. Its 2 tables come in at 53, so
  // the average does not move.
  expect(stockOf(table, '2')).toMatchObject({ number: 8, costPrice: cost })
})

/**
 * The value is that of the whole quantity, not of one piece: 2 clamps for 90 cost 45 each.
 */
const openingOf = (goods: string, storehouse: string, number: number, value: number) =>
  postOpening('2026-01-02', {
    moves: [{ line: '', goods, storehouse, number: toUnits(number), value: toUnits(value) }],
  })
const addTemplate = (goodsId: string, materials: Record<string, number>, more = {}) =>
  shop.ask(`POST ${templates}/add`, {
    templateName: '模板',
    goodsId,
    hmxProductionMaterialList: Object.entries(materials).map(([id, count]) => ({ goodsId: id, count, price: 99 })),
    ...more,
  })
/** Receives tables without a plan, and returns their value. */
async function valueOfTables(number: number, price: number, more = {}, consent = {}) {
  const { id } = await audited(receipts, received(line(table, number, price, more)), 'productReceiveOrderPage', consent)
  return (await shop.ask(`GET ${receipts}/getBuyOrderById`, { id })).productReceiveOrderPage.orderAllPrice
}

test('what is typed on a receipt is the cost, without the discount and the tax of the customer', async () => {
  const terms = { discountRate: 90, discountUnitPrice: 270, taxRate: 13, taxUnitPrice: 305.1 }
  const hmxProductionPlanInfoList = [line(table, 4, 300, terms)]
  const head = { hmxCompanyId: shop.addPartner('甲'), hmxStorehouseId: '2', hmxProductionPlanInfoList }
  const plan = await audited(plans, { productionPlanPage: head }, 'productionPlanOrderPage')
  const called = { ...terms, ...calling(plan.hmxProductionPlanInfoList[0], 37) }
  // The plan has 300 less 10% plus 13% tax. These terms are the customer's, so the typed 260
  // counts in full: 2 * 260 = 520, not 2 * 234.
  expect(await valueOfTables(2, 260, { ...called, discountUnitPrice: 234, taxUnitPrice: 264.42 })).toBe(520)
  const uncalled = { discountRate: 90, discountUnitPrice: 234, taxUnitPrice: 234 }
  // Without a plan the discount belongs to the receipt itself and lowers the cost: 2 * 234 = 468.
  expect(await valueOfTables(2, 260, uncalled)).toBe(468)
})

test('the delivery of tables, a service of their plan, takes none of their materials', async () => {
  // The nature '2' makes this a service, which isProduct in the pickings leaves out when shares
  // are noted.
  const delivery = shop.addGoods('送货安装', { goodsNatureId: '2' })
  const hmxProductionPlanInfoList = [line(table, 3, 300), line(delivery, 1, 50)]
  const head = { hmxCompanyId: shop.addPartner('甲'), hmxStorehouseId: '1', hmxProductionPlanInfoList }
  const plan = await audited(plans, { productionPlanPage: head }, 'productionPlanOrderPage')
  const products = (more = {}) =>
    [line(table, 3, 300), line(delivery, 1, 50)].map((one, index) => ({
      ...one,
      ...calling(plan.hmxProductionPlanInfoList[index], 37),
      ...more,
    }))
  await audited(pickings, picked(...products({ claimMaterialType: 1 }), line(wood, 6, 0)))
  await audited(receipts, received(...products()), 'productReceiveOrderPage')
  // The 6 boards are worth 120 and all go to the 3 tables, 40 each. A share for the delivery would
  // make the tables cheaper.
  expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([40, 0])
})

test('lines of one receipt share what was picked, and a typed cost comes first', async () => {
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  await audited(pickings, picked(line(table, 12, 100, { claimMaterialType: 1, ...ofPlan }), line(wood, 30, 0)))
  // Only the middle line has a typed cost, since 60 differs from the plan's price. 100 is what the
  // plan has for a single table, 300 for a box of 3.
  const lines = [line(table, 2, 100, ofPlan), line(table, 4, 60, ofPlan), line(table, 6, 100, ofPlan)]
  const { id } = await audited(receipts, received(...lines), 'productReceiveOrderPage')
  // Of 600, 240 are typed. The other 8 tables cost 45 each.
  expect(bookedMoves(id).map(({ value }) => fromUnits(value))).toEqual([90, 240, 270])
  expect(inProduction()).toBe(0)
})

test('tables whose materials have all come back cost what was picked for them without the plan', async () => {
  await addTemplate(table, { [wood]: 1, [screws]: 8 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  const materials = [line(wood, 12, 0), line(screws, 96, 0)]
  const first = await audited(pickings, picked(line(table, 12, 0, { claimMaterialType: 1, ...ofPlan }), ...materials))
  // The first line is the product, which cannot be returned; the rest are the materials in the
  // order in which they were sent.
  const [, ...taken] = first.hmxClaimMaterialOrderInfoList
  const returnedMaterialOrderInfoList = taken.map((one: { id: string }, index: number) => ({
    ...materials[index],
    ...calling(one, 38),
  }))
  await audited(returns, { hmxStorehouseId: '1', returnedMaterialOrderInfoList })
  expect(inProduction()).toBe(0)
  // This picking names neither table nor plan, so nothing but the template connects its boards and
  // screws with the receipts below.
  await audited(pickings, picked(...materials))
  for (const number of [5, 7])
    await audited(receipts, received(line(table, number, 0, ofPlan)), 'productReceiveOrderPage')
  // 12 boards and 96 screws are 240 + 48 = 288, or 24 for each of 12 tables. Materials that have
  // come back must not count as taken for them.
  expect(stockOf(table, '2').costPrice).toBe(24)
  expect(inProduction()).toBe(0)
})

/** Picks materials for so many tables, each of which costs 22, and returns their lines. The picking may name others. */
async function pickForTables(number: number, ofPlan: object, named = number) {
  const product = line(table, named, 0, { claimMaterialType: 1, ...ofPlan })
  const sent = picked(product, line(wood, number, 0), line(screws, 4 * number, 0))
  // Drops the product line, so index 0 is the boards and index 1 the screws, the order that
  // giveBack relies on.
  return (await audited(pickings, sent)).hmxClaimMaterialOrderInfoList.slice(1) as { id: string; goodsId: string }[]
}
const giveBack = (taken: { id: string; goodsId: string }[], numbers: number[], consent = {}) => {
  const returnedMaterialOrderInfoList = taken.flatMap((one, index) =>
    numbers[index] ? line(one.goodsId, numbers[index], 0, calling(one, 38)) : [],
  )
  return audited(returns, { hmxStorehouseId: '1', returnedMaterialOrderInfoList }, undefined, consent)
}

test.for([
  // Too much was picked.
  { picks: 15, back: [3, 12], cost: 22 },
  // Only some of the screws are left.
  { picks: 12, back: [0, 24], cost: 21 },
  // A little of everything is left.
  { picks: 12, back: [0.6, 2.4], cost: 20.9 },
])('tables cost the materials that have not come back: %o', async ({ picks, back, cost }) => {
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  // The rows leave 12 boards and 48 screws for 264, 12 boards and 24 screws for 252, and 11.4
  // boards and 45.6 screws for 250.8. Divided by 12 tables that is 22, 21 and 20.9.
  await giveBack(await pickForTables(picks, ofPlan), back)
  for (const number of [5, 7])
    await audited(receipts, received(line(table, number, 0, ofPlan)), 'productReceiveOrderPage')
  // Parts of a board or a screw come back in the last row, so the average is compared with a
  // tolerance, while the balance must be exactly 0.
  expect(stockOf(table, '2').costPrice).toBeCloseTo(cost, 6)
  expect(inProduction()).toBe(0)
})

test.each([
  [9, 10],
  [18, 20],
  [19, 20],
])(
  'tables cost the same if materials for %i of %i are picked first, also if chairs of their plan need the same screws',
  async (first, total) => {
    const chair = shop.addGoods('椅子')
    // A table costs 20 + 0.5 = 20.5 and a chair 2 * 0.5 = 1. Both need screws, so a screw in
    // production cannot be assigned by its kind alone.
    await addTemplate(table, { [wood]: 1, [screws]: 1 })
    await addTemplate(chair, { [screws]: 2 })
    const hmxProductionPlanInfoList = [line(table, total, 0), line(chair, 5, 0)]
    const head = { hmxCompanyId: shop.addPartner('甲'), hmxStorehouseId: '2', hmxProductionPlanInfoList }
    const plan = await audited(plans, { productionPlanPage: head }, 'productionPlanOrderPage')
    const [ofTables, ofChairs] = plan.hmxProductionPlanInfoList.map((one: { id: string }) => calling(one, 37))
    const [tables, chairs] = [(number: number) => line(table, number, 0, ofTables), line(chair, 5, 0, ofChairs)]
    const product = { claimMaterialType: 1 }
    const pick = (number: number, ...more: object[]) =>
      audited(pickings, picked({ ...tables(number), ...product }, ...more, line(wood, number, 0)))
    const receive = async (made: object) => {
      const { id } = await audited(receipts, received(made), 'productReceiveOrderPage')
      return fromUnits(bookedMoves(id)[0].value)
    }
    // Takes screws for all 5 chairs at once, 10 of them, next to one for each table of the first
    // part.
    await pick(first, { ...chairs, ...product }, line(screws, first + 10, 0))
    // One table fewer than was picked for is received, so its materials wait with those of the
    // chairs. With 9 of 10, 8 tables take 164 of 189.5 and leave 25.5.
    expect(await receive(tables(first - 1))).toBe(20.5 * (first - 1))
    await pick(total - first, line(screws, total - first, 0))
    // The waiting table comes in with the rest: with 9 of 10, 2 tables take 41, and the 5 left
    // over are exactly the chairs.
    expect(await receive(tables(total - first + 1))).toBe(20.5 * (total - first + 1))
    expect([await receive(chairs), inProduction()]).toEqual([5, 0])
  },
)

/** Plans products, and returns their lines as pickings and receipts call them in. */
async function linesOfPlan(...products: ReturnType<typeof line>[]) {
  const head = { hmxCompanyId: shop.addPartner('甲'), hmxStorehouseId: '2', hmxProductionPlanInfoList: products }
  const plan = await audited(plans, { productionPlanPage: head }, 'productionPlanOrderPage')
  // Each product becomes a function: without an argument it gives the planned quantity, with one a
  // part of it, always linked to the same plan line.
  return products.map((product, index) => (number = product.number) => ({
    ...product,
    ...calling(plan.hmxProductionPlanInfoList[index], 37),
    number,
  }))
}
/**
 * Marks lines as products of a picking. Without the type they would be read as materials and taken
 * from stock.
 */
const named = (...products: object[]) => products.map((product) => ({ ...product, claimMaterialType: 1 }))

test('tables for which a little less wood was picked cost the same, also if each picking names the delivery of their plan', async () => {
  await addTemplate(table, { [wood]: 1 })
  const delivery = shop.addGoods('送货安装', { goodsNatureId: '2' })
  const [tables, service] = await linesOfPlan(line(table, 4, 0), line(delivery, 1, 0))
  // Both pickings name the whole delivery, though it is planned once, and both take 1.8 boards for
  // 2 tables instead of 2.
  for (const number of [2, 2]) await audited(pickings, picked(...named(tables(number), service()), line(wood, 1.8, 0)))
  for (const number of [1, 2, 1]) {
    await audited(receipts, received(tables(number)), 'productReceiveOrderPage')
    // 3.6 boards are 72, or 18 for each of 4 tables. Checking after each receipt matters, because
    // a first table valued at the template's 20 would be evened out by the last one.
    expect(stockOf(table, '2').costPrice).toBe(18)
  }
  expect(inProduction()).toBe(0)
})

test.each(['the template is changed', 'others are picked by a new template', 'others were picked by an old template'])(
  'tables cost the materials that were picked for them, also if %s before they are received',
  async (change) => {
    const [smaller, larger] = [2, 3].map((count) => ({
      templateName: `${count}块木板`,
      goodsId: table,
      hmxProductionMaterialList: [{ goodsId: wood, count }],
    }))
    const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
    // Each picking names 12 tables; `more` adds either the plan or a template. The one for the
    // plan is the one whose boards the receipts should take.
    const pick = (wooden: number, more = {}) => {
      const bill = picked(line(table, 12, 0, { claimMaterialType: 1, ...more }), line(wood, wooden, 0))
      return audited(pickings, bill, undefined)
    }
    // Has to run before the smaller template is added, so that the larger one is the older of the
    // two.
    if (change === 'others were picked by an old template')
      await pick(36, { templateId: await shop.ask(`POST ${templates}/add`, larger) })
    const id = await shop.ask(`POST ${templates}/add`, smaller)
    await pick(24, ofPlan)
    if (change === 'the template is changed') await shop.ask(`PUT ${templates}/edit`, { id, ...larger })
    if (change === 'others are picked by a new template') {
      await shop.ask(`POST ${templates}/add`, larger)
      await pick(36)
    }
    for (const number of [10, 2])
      await audited(receipts, received(line(table, number, 0, ofPlan)), 'productReceiveOrderPage')
    // 24 boards for 480 make 40 a table in all three cases. The 36 boards picked without the plan
    // are for other tables, and 60 a table would mean that the larger template had been used.
    expect(stockOf(table, '2')).toMatchObject({ number: 12, costPrice: 40 })
  },
)

test.each([
  { pickings: [[6, 48, 6]] },
  {
    pickings: [
      [6, 48, 0],
      [0, 0, 6],
    ],
  },
  {
    pickings: [
      [0, 48, 0],
      [0, 0, 12],
    ],
  },
])('tables cost the same if other boards take the place of their wood: %o', async ({ pickings: amounts }) => {
  const boards = shop.addGoods('旧木板')
  // An old board costs 240 / 12 = 20, as much as a new one, so a swap changes the material but not
  // the right result.
  openingOf(boards, '1', 12, 240)
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  for (const numbers of amounts) {
    // The amounts stand for wood, screws and old boards; a material with 0 gets no line on that
    // picking.
    const materials = [wood, screws, boards].flatMap((id, index) => (numbers[index] ? line(id, numbers[index], 0) : []))
    await audited(pickings, picked(line(table, 12, 0, { claimMaterialType: 1, ...ofPlan }), ...materials))
  }
  for (const number of [3, 9]) {
    await audited(receipts, received(line(table, number, 0, ofPlan)), 'productReceiveOrderPage')
    // Each row takes 12 boards of either kind and 48 screws in total, 240 + 24 = 264, thus 22 a
    // table. The template knows nothing of the old boards, yet they must not be left over or fall
    // on the last tables alone.
    expect(stockOf(table, '2').costPrice).toBe(22)
  }
  expect(inProduction()).toBe(0)
})

test('tables take all that was picked for them, also if these are nearly all of the plan', async () => {
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  for (const number of [11, 1]) {
    await pickForTables(number, ofPlan)
    await audited(receipts, received(line(table, number, 0, ofPlan)), 'productReceiveOrderPage')
    // 11 tables take 242 and the last one 22. The balance is checked after both receipts, as
    // nothing may be held back for the one table that is still open.
    expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([22, 0])
  }
})

test('materials that come back after most of the tables came in lower the cost of the last ones', async () => {
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  const taken = await pickForTables(12, ofPlan)
  const receive = (number: number) =>
    audited(receipts, received(line(table, number, 0, ofPlan)), 'productReceiveOrderPage')
  await receive(8)
  // The tables were glued.
  await giveBack(taken, [0, 48])
  const { id } = await receive(4)
  // 240 for 12 tables is 20 each, which makes 80 for the last four. At the 22 of the template it
  // would be 88.
  expect([fromUnits(bookedMoves(id)[0].value), inProduction()]).toEqual([4 * 20, 0])
})

test('spare materials that come back before the last tables are received lower the cost of these', async () => {
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  // Materials for 15 tables are picked, 330 in all, while the picking names just the 12 of the
  // plan.
  const taken = await pickForTables(15, ofPlan, 12)
  await audited(receipts, received(line(table, 6, 0, ofPlan)), 'productReceiveOrderPage')
  await giveBack(taken, [3, 12])
  for (const number of [2, 2, 2])
    await audited(receipts, received(line(table, number, 0, ofPlan)), 'productReceiveOrderPage')
  // 3 boards and 12 screws for 66 come back after the first 6 tables, which leaves 264, or 22 for
  // each of 12. The spare part must not stay in the cost of the tables.
  expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([22, 0])
})

test('more tables than planned that are made of the same whole boxes cost no more than these', async () => {
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  await pickForTables(20, ofPlan, 12)
  await audited(receipts, received(line(table, 4, 0, ofPlan)), 'productReceiveOrderPage')
  await audited(receipts, received(line(table, 16, 0, ofPlan)), 'productReceiveOrderPage')
  // 20 tables are made where 12 were planned and named, but materials for 20 were picked: 440 / 20
  // = 22. Spreading them over 12 tables would make the first 4 too dear.
  expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([22, 0])
})

test('spare materials that do not come back are a part of the last products', async () => {
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  await pickForTables(24, ofPlan, 12)
  const { id } = (await shop.ask(`POST ${receipts}/add`, received(line(table, 12, 0, ofPlan)))).productReceiveOrderPage
  await shop.ask(`GET ${receipts}/changeStatus`, { id, code: commandCodes.audit, compulsory: 1 })
  // 24 boards and 96 screws are 480 + 48 = 528. Nothing comes back, so the 12 tables bear it all
  // at 44 each, twice what the template says.
  expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([44, 0])
})

test('tables keep their cost if their receipts are un-audited together after the last one has taken the spare materials', async () => {
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  await pickForTables(24, ofPlan, 12)
  const ids: string[] = []
  for (const number of [4, 3, 5]) {
    const saved = await shop.ask(`POST ${receipts}/add`, received(line(table, number, 0, ofPlan)))
    const { id } = saved.productReceiveOrderPage
    await shop.ask(`GET ${receipts}/changeStatus`, { id, code: commandCodes.audit, compulsory: 1 })
    ids.push(id)
  }
  const values = () => ids.map((id) => fromUnits(bookedMoves(id)[0].value))
  // At 44 a table the receipts of 4, 3 and 5 are worth 176, 132 and 220, together the 528 that was
  // picked.
  expect(values()).toEqual([176, 132, 220])
  const corrected = ids.slice(0, 2)
  // The commands are the outer loop, so both receipts are un-audited before the first is audited
  // again. Meanwhile the third one stays audited, and the two must get back what they had.
  for (const code of [commandCodes.unaudit, commandCodes.audit])
    for (const id of corrected) await command(receipts, id, code)
  expect(values()).toEqual([176, 132, 220])
})

test('tables cost what was used of the boxes that were picked for them, also if that is less than their template says', async () => {
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  // 8.6 boards and 34.4 screws are the materials of 8.6 tables, so 11.4 sets remain for 12 tables.
  await giveBack(await pickForTables(20, ofPlan, 12), [8.6, 34.4])
  for (const number of [8, 4])
    await audited(receipts, received(line(table, number, 0, ofPlan)), 'productReceiveOrderPage')
  // 11.4 * 22 = 250.8, or 20.9 a table. The template would say 22, but what was really used
  // counts.
  expect(stockOf(table, '2').costPrice).toBeCloseTo((11.4 * 22) / 12, 6)
  expect(inProduction()).toBe(0)
})

test.each([
  { back: 2, costs: [22, 44, 2] },
  { back: 1, costs: [24.2, 48.4, 2.2] },
])('products cost their materials and the tools that were lost, if $back of 2 come back', async ({ back, costs }) => {
  const [clamp, cloth, chair, cushion] = ['夹具', '布料', '椅子', '坐垫'].map((name) => shop.addGoods(name))
  // A clamp costs 45 and a cloth 2. No template has the clamp: it is a tool that is picked with
  // the materials and should come back.
  openingOf(clamp, '1', 2, 90)
  openingOf(cloth, '1', 5, 10)
  // Tables and chairs have all their materials in common, cushions none.
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  await addTemplate(chair, { [wood]: 2, [screws]: 8 })
  await addTemplate(cushion, { [cloth]: 1 })
  const hmxProductionPlanInfoList = [line(table, 10, 300), line(chair, 5, 300), line(cushion, 5, 30)]
  const head = { hmxCompanyId: shop.addPartner('甲'), hmxStorehouseId: '2', hmxProductionPlanInfoList }
  const plan = await audited(plans, { productionPlanPage: head }, 'productionPlanOrderPage')
  const products = hmxProductionPlanInfoList.map((one, index) => ({
    ...one,
    ...calling(plan.hmxProductionPlanInfoList[index], 37),
  }))
  // 10 tables and 5 chairs need 20 boards and 80 screws, and 5 cushions need 5 cloths. With both
  // clamps returned that is 220 + 220 + 10 = 450.
  const materials = [line(wood, 20, 0), line(screws, 80, 0), line(cloth, 5, 0), line(clamp, 2, 0)]
  const sent = picked(...products.map((one) => ({ ...one, claimMaterialType: 1 })), ...materials)
  const taken = (await audited(pickings, sent, undefined)).hmxClaimMaterialOrderInfoList
  // The product lines come first in the reply and are cut off; the zeros keep boards, screws and
  // cloth, and the last number is for the clamps.
  await giveBack(taken.slice(products.length), [0, 0, 0, back])
  await audited(receipts, received(...products), 'productReceiveOrderPage')
  // One lost clamp adds 45 to the 450, a tenth. It falls on all products by their value, so 22, 44
  // and 2 become 24.2, 48.4 and 2.2.
  expect([...[table, chair, cushion].map((one) => stockOf(one, '2').costPrice), inProduction()]).toEqual([...costs, 0])
})

test.for([
  { name: 'have no template', needed: 0, typed: 0, isOld: false, costs: [50, 50, 50] },
  { name: 'have a template, and some a typed cost', needed: 2, typed: 70, isOld: false, costs: [70, 40, 40] },
  { name: 'were partly received by an older version', needed: 2, typed: 0, isOld: true, costs: [40, 40, 40] },
])('the last tables of a plan without pickings cost as much as the others, if they $name', async (one) => {
  // Gives the table a known cost of 50, which is used where it has no template. With a template of
  // 2 boards the cost is 40, since materials come before the table's own last cost.
  openingOf(table, '2', 1, 50)
  if (one.needed) await addTemplate(table, { [wood]: one.needed })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  const costs = []
  for (const [index, number] of [6, 4, 2].entries()) {
    // Only the first receipt can have a typed cost; the later ones are sent with 0 and must not
    // follow the 70 that was typed once.
    const made = line(table, number, index ? 0 : one.typed, ofPlan)
    const { id } = await audited(receipts, received(made), 'productReceiveOrderPage')
    // Removes `taken` from the first stored receipt, so that it looks like one saved without this
    // key. The later receipts still have to come out at 40.
    if (one.isOld && !index) sql("UPDATE bill_lines SET doc = json_remove(doc, '$[0].taken') WHERE id = ?").run(id)
    costs.push(fromUnits(bookedMoves(id)[0].value) / number)
  }
  expect(costs).toEqual(one.costs)
})

test.each([
  { picked: 'sheds', received: 'sheds' },
  { picked: 'sheds', received: 'kennels' },
  { picked: 'kennels', received: 'sheds' },
  { picked: 'kennels', received: 'kennels' },
])('sheds of cypress leave the boards to the kennels of their plan: %o first', async (first) => {
  const [shed, kennel, wall, board, paint, cypress] = ['工具房', '狗屋', '墙板', '企口板', '油漆', '柏木板'].map(
    (name) => shop.addGoods(name),
  )
  const prices = Object.entries({ [wall]: 150, [board]: 10, [paint]: 42, [cypress]: 13 })
  for (const [material, price] of prices) openingOf(material, '1', 1000, 1000 * price)
  // The template of the shed asks for the same boards as that of the kennel, but the sheds are
  // picked with cypress instead.
  await addTemplate(shed, { [wall]: 6, [board]: 20 })
  await addTemplate(kennel, { [board]: 15, [paint]: 2 })
  const [sheds, kennels] = await linesOfPlan(line(shed, 3, 0), line(kennel, 10, 0))
  const pickSheds = () => audited(pickings, picked(...named(sheds()), line(wall, 18, 0), line(cypress, 60, 0)))
  const pickKennels = () => audited(pickings, picked(...named(kennels()), line(board, 150, 0), line(paint, 20, 0)))
  const receive = (made: object) => audited(receipts, received(made), 'productReceiveOrderPage')

  // Picking and receiving are each done in both orders, four cases in all, and the costs may not
  // depend on them.
  const [pickFirst, pickNext] = first.picked === 'sheds' ? [pickSheds, pickKennels] : [pickKennels, pickSheds]
  await pickFirst()
  await pickNext()
  for (const made of first.received === 'sheds' ? [sheds, kennels] : [kennels, sheds]) await receive(made())
  // A shed is 6 * 150 for walls and 20 * 13 for cypress, 1160. A kennel is 15 * 10 for boards and
  // 2 * 42 for paint, 234. Sheds that took boards as their template says would leave the cypress
  // to the kennels.
  expect([shed, kennel].map((goods) => stockOf(goods, '2').costPrice)).toEqual([1160, 234])
})

test('the products of a picking name their plans, since two customers can have ordered the same', async () => {
  // Both plans have the same table and partners of the same name, so the order number is what
  // tells the product lines apart.
  const ordered = [await auditedPlan(), await auditedPlan()]
  const products = ordered.map((plan) =>
    line(table, 2, 0, { claimMaterialType: 1, ...calling(plan.hmxProductionPlanInfoList[0], 37) }),
  )
  const { hmxClaimMaterialOrderInfoList: lines } = await shop.ask(
    `POST ${pickings}/add`,
    picked(...products, line(wood, 4, 0)),
  )
  // The boards were not called in from any bill, so their line has no such text.
  expect(lines.map((one: { callDocumentId_dictText?: string }) => one.callDocumentId_dictText)).toEqual([
    ...ordered.map(({ orderNumber }) => orderNumber),
    undefined,
  ])
})

test('the rest of a roll is of the day when it was fetched, also for the other plan that was picked for with it', async () => {
  const bench = shop.addGoods('长凳')
  await addTemplate(table, { [wood]: 4 })
  await addTemplate(bench, { [wood]: 1 })
  const [[tables], [benches]] = [await linesOfPlan(line(table, 10, 0)), await linesOfPlan(line(bench, 20, 0))]
  const pick = (made: object[], boards: number) => audited(pickings, picked(...named(...made), line(wood, boards, 0)))
  const receive = (made: object[]) => audited(receipts, received(...made), 'productReceiveOrderPage')
  // 8 tables of 4 boards and 2 benches of 1 need exactly 34, so the first day leaves nothing over.
  await pick([tables(8), benches(2)], 34)
  await receive([tables(8), benches(2)])
  // 2 tables and 18 benches need 8 + 18 = 26 boards. 50 are fetched and 24 come back, for the two
  // plans together.
  const { hmxClaimMaterialOrderInfoList: taken } = await pick([tables(2), benches(18)], 50)
  // Both products are named on the picking, so two lines are cut off before the boards.
  await giveBack(taken.slice(2), [24])
  await receive([tables(2), benches(18)])
  // The 26 boards are 520: 160 for the tables and 360 for the benches. Tables stay at 80 and
  // benches at 20 only if the rest of the second day touches neither plan unevenly.
  expect([stockOf(table, '2').costPrice, stockOf(bench, '2').costPrice, inProduction()]).toEqual([80, 20, 0])
})

test.each([false, true])(
  'products that are audited again after their picking was corrected all cost the same, template: %s',
  async (hasTemplate) => {
    if (hasTemplate) await addTemplate(table, { [wood]: 1 })
    const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
    const product = line(table, 12, 0, { claimMaterialType: 1, ...ofPlan })
    const picking = await audited(pickings, picked(product, line(wood, 96, 0)))
    const made = []
    for (const number of [4, 2, 6])
      made.push(await audited(receipts, received(line(table, number, 0, ofPlan)), 'productReceiveOrderPage'))
    // The picking is opened again while all three receipts are still audited, so for a time they
    // rest on materials that are not booked.
    await command(pickings, picking.id, commandCodes.unaudit)
    const stored = await shop.ask(`GET ${pickings}/queryById`, { id: picking.id })
    const [tables, boards] = stored.hmxClaimMaterialOrderInfoList
    // 96 boards were a mistake for 12. The line of the tables is kept as it was stored.
    const hmxClaimMaterialOrderInfoList = [tables, { ...boards, number: 12 }]
    await shop.ask(`PUT ${pickings}/edit`, { ...stored, hmxClaimMaterialOrderInfoList })
    await command(pickings, picking.id, commandCodes.audit)

    // The receipts are opened, saved and audited one after the other, so the first is valued while
    // the others still have their old amounts.
    for (const { id } of made) {
      await command(receipts, id, commandCodes.unaudit)
      const { productReceiveOrderPage } = await shop.ask(`GET ${receipts}/getBuyOrderById`, { id })
      await shop.ask(`PUT ${receipts}/edit`, { productReceivePage: { ...productReceiveOrderPage, remark: '重审' } })
      await command(receipts, id, commandCodes.audit)
    }
    // 12 boards are 240, or 20 a table, for receipts of 4, 2 and 6. A trace of the wrong 96 boards
    // would show as different prices.
    expect(made.map(({ id }) => fromUnits(bookedMoves(id)[0].value))).toEqual([80, 40, 120])
    expect(inProduction()).toBe(0)
  },
)

test('a later template changes no product until its receipt is saved again', async () => {
  const id = await addTemplate(table, { [wood]: 1 })
  const receipt = await audited(receipts, received(line(table, 2, 0)), 'productReceiveOrderPage')
  const values: number[] = []
  // `between` runs while the receipt is un-audited, which is when it is edited below.
  const repeat = async (between?: () => Promise<unknown>) => {
    await command(receipts, receipt.id, commandCodes.unaudit)
    await between?.()
    await command(receipts, receipt.id, commandCodes.audit)
    values.push(fromUnits(bookedMoves(receipt.id)[0].value))
  }
  await shop.ask(`PUT ${templates}/edit`, {
    id,
    templateName: '模板',
    goodsId: table,
    hmxProductionMaterialList: [{ goodsId: wood, count: 5 }],
  })
  // The usual cost was noted at the first audit and withUsualCosts keeps it, so the new template
  // changes nothing: 2 tables of 1 board remain 40.
  await repeat()
  await repeat(async () => {
    const { productReceiveOrderPage } = await shop.ask(`GET ${receipts}/getBuyOrderById`, { id: receipt.id })
    await shop.ask(`PUT ${receipts}/edit`, { productReceivePage: productReceiveOrderPage })
  })
  // After the receipt is saved again, the template with 5 boards counts: 2 * 5 * 20 = 200.
  expect(values).toEqual([40, 200])
})

test('a disassembly takes goods out at their cost, and brings others in at the typed price', async () => {
  const disassembly = (planks: number) => ({
    hmxCStorehouseId: '1',
    hmxRStorehouseId: '2',
    hmxDisAssemblyOrderInfoList: [
      { goodsId: table, unit: '1个', number: 2, salePrice: 110, commitGoodsType: '2' },
      { goodsId: wood, unit: '1个', number: planks, salePrice: 1, commitGoodsType: '1' },
    ],
  })
  // `send` gives the raw reply, so the code can be checked, where `ask` would reject. 101 boards
  // are one more than there are in stock.
  expect(await shop.send(`POST ${disassemblies}/add`, disassembly(101))).toMatchObject({ code: 48, message: '木板' })
  const { id } = await shop.ask(`POST ${disassemblies}/add`, disassembly(10))
  const bill = await shop.ask(`GET ${disassemblies}/audit`, { id })
  expect(bill).toMatchObject({ billOrderStatus: '5', InAllPrice: 220, OutAllPrice: 200 })
  // The tables are typed at 220 and the boards cost 10 * 20 = 200. The difference of 20 goes to
  // the adjustment account, so the books still balance.
  expect([stockOf(table, '2').number, fromUnits(balance('capital', 'adjustment'))]).toEqual([2, 20])

  await shop.ask(`GET ${disassemblies}/reverse`, { id, operationFlag: 0 })
  expect([stockOf(table, '2').number, stockOf(wood, '1').number]).toEqual([0, 100])
})

test('parts from a template share the value by its prices, whether or not the user sees them', async () => {
  const [top, leg] = ['桌面', '桌腿'].map((name) => shop.addGoods(name))
  const prices = { [top]: 60, [leg]: 5 }
  const hmxProductionMaterialList = Object.entries(prices).map(([goodsId, price]) => ({ goodsId, price, count: 4 }))
  await shop.ask(`POST ${templates}/add`, { templateName: '桌', goodsId: wood, hmxProductionMaterialList })
  const { id: templateId } = (await shop.ask(`GET ${templates}/list`)).records[0]
  const valuesFor = async ({ ask }: Pick<typeof shop, 'ask'>, seesPrice: boolean) => {
    const part = (goodsId: string) =>
      line(goodsId, 4, seesPrice ? prices[goodsId] : ('******' as never), { commitGoodsType: '2', templateId })
    // 13 boards cost 260, exactly the 4 * 60 + 4 * 5 of the parts, so the template prices can be
    // read off the booked values.
    const hmxDisAssemblyOrderInfoList = [part(top), part(leg), line(wood, 13, 0, { commitGoodsType: '1' })]
    const sides = { hmxCStorehouseId: '1', hmxRStorehouseId: '2', hmxDisAssemblyOrderInfoList }
    const { id } = await ask(`POST ${disassemblies}/add`, sides)
    await ask(`GET ${disassemblies}/audit`, { id })
    return bookedMoves(id).map(({ value }) => fromUnits(value))
  }
  // This clerk gets prices masked and sends the mask back in place of a number, so the shares have
  // to come from the template.
  const clerk = shop.hire({ 拆装单: ['view', 'enter', 'verify'] })
  expect(await valuesFor(clerk, false)).toEqual([240, 20, -260])
  expect(await valuesFor(shop, true)).toEqual([240, 20, -260])
})

test('waste that was typed at 0 once takes no part of a later rise in cost', async () => {
  const [blank, scrap] = ['蜡坯', '碎蜡'].map((name) => shop.addGoods(name, { presetBidPrice: 2 }))
  const clerk = shop.hire({ 拆装单: ['view', 'enter', 'verify'] })
  const cut = async ({ ask }: Pick<typeof shop, 'ask'>, planks: number, isPriceTyped: boolean) => {
    const part = (goodsId: string, number: number, more = {}) =>
      line(goodsId, number, stockOf(goodsId, '1').costPrice, { commitGoodsType: '2', isPriceTyped: false, ...more })
    const out = line(wood, planks, 0, { commitGoodsType: '1' })
    const hmxDisAssemblyOrderInfoList = [part(blank, 10), part(scrap, 2, { isPriceTyped }), out]
    const sides = { hmxCStorehouseId: '1', hmxRStorehouseId: '1', hmxDisAssemblyOrderInfoList }
    const { id } = await ask(`POST ${disassemblies}/add`, sides)
    await ask(`GET ${disassemblies}/audit`, { id })
    return bookedMoves(id).map(({ value }) => fromUnits(value))
  }
  // 5 boards are 100, and with the waste at 0 the blanks take it all.
  expect(await cut(shop, 5, true)).toEqual([100, 0, -100])
  // No price is typed from here on, yet the waste stays at 0 and the blanks bear the rise to 120,
  // also for a clerk who does not see costs.
  expect(await cut(shop, 6, false)).toEqual([120, 0, -120])
  expect(await cut(clerk, 7, false)).toEqual([140, 0, -140])
  // Waste that is melted again leaves as the old goods of a disassembly.
  const melted = [line(scrap, 2, 0, { commitGoodsType: '1' }), line(blank, 1, 0, { commitGoodsType: '2' })]
  const sides = { hmxCStorehouseId: '1', hmxRStorehouseId: '1', hmxDisAssemblyOrderInfoList: melted }
  const { id } = await shop.ask(`POST ${disassemblies}/add`, sides)
  // The waste leaves at a cost of 0, which has to be allowed. Its 0 must still hold in the cut
  // that follows.
  await shop.ask(`GET ${disassemblies}/audit`, { id, allowZeroCost: true })
  expect(await cut(shop, 8, false)).toEqual([160, 0, -160])
})

test('finished goods are priced by their last receipt, and open plans lower the suggested quantity', async () => {
  const hmxGoodsTypeId = await shop.ask('POST /hmxGoodsType/hmxGoodsType/add', { goodsTypeName: '家具' })
  // Replaces the shared variable, so auditedPlan plans this desk and not the table of beforeEach.
  table = shop.addGoods('书桌', { hmxGoodsTypeId })
  await shop.ask('POST /hmxGoodsWarning/hmxGoodsWarning/saveOrUpdate', [
    { hmxGoodsId: table, miniStock: 20, highStock: 30 },
  ])
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  await audited(receipts, received(line(table, 5, 50, ofPlan)), 'productReceiveOrderPage')

  const prices = { hmxGoodsId: table, unit: '3个' }
  // The last receipt had 50 a piece, so a box of 3 is proposed at 150.
  expect((await shop.ask('POST /hmxPriorityConfig/hmxPriorityConfig/getAppPriorityConfValById', prices))[5].val).toBe(
    150,
  )
  await shop.ask('POST /smartReplenishment/analyse', { goodType: hmxGoodsTypeId, isConsiderPendingOrder: true })
  // 5 are in stock and 12 - 5 = 7 are still open on the plan, so 20 - 5 - 7 = 8 are missing to the
  // minimum. Without the open plan it would be 15.
  expect((await shop.ask('GET /smartReplenishment/getAnalyseResult', {})).records).toMatchObject([
    { opNumber: 5, productionOrder: 7, suggestPlanProductionNumber: 8, suggestPurchaseNumber: 0 },
  ])
})

test('plans to be called in are listed with their lines, and can be searched by partner', async () => {
  const { orderNumber } = await auditedPlan()
  const found = (more: object) =>
    shop.ask(`GET ${plans}/list`, { createTime_begin: today(), createTime_end: today(), ...more })
  // The field for the order number also finds the partner's name. The state 5 is that of an
  // audited bill, and the open count is in boxes.
  expect(await found({ orderNumber: '甲', orderState: 5, performState: 0 })).toMatchObject([
    { orderNumber, hmxCompanyId_dictText: '甲', hmxProductionPlanInfoList: [{ goodsName: '桌子', unfinishCount: 4 }] },
  ])
  expect([await found({ orderState: 0 }), await found({ orderNumber: '乙' })]).toEqual([[], []])
})

test('bills to be called in are listed with their own date, also if they were entered late', async () => {
  const late = '2026-05-02'
  const ordered = bill(shop.addPartner('甲'), [billLine(table, 1, 9)], { date: late })
  for (const kind of [billTypes.salesOrder, billTypes.plan]) shop.save(kind, ordered)
  await shop.ask(`POST ${pickings}/add`, { ...picked(line(wood, 1, 0)), outTime: late, isReplacementOrder: '0' })
  // Each source names its own date field, as a picking keeps its date in outTime. Taking path and
  // field from the client's definitions makes the test fail if the two sides disagree.
  for (const { kind, date } of [sources.salesOrders, sources.plans, sources.pickings])
    expect(await shop.ask(`GET ${kind.path}/list`, { createTime_begin: late })).toMatchObject([{ [date]: late }])
})

test('templates are found by material, and a picking gets the newest active one for its product', async () => {
  const add = (templateName: string, goodsId: string) =>
    shop.ask(`POST ${templates}/add`, {
      templateName,
      goodsId: table,
      price: 8,
      hmxProductionMaterialList: [{ goodsId, count: 4, price: 2 }],
    })
  // The ids are in the order of adding, so the stopped template is the newest of the three.
  const [, screwed, stopped] = [await add('粘的', wood), await add('拧的', screws), await add('旧的', wood)]
  await shop.ask(`POST ${templates}/updateBatchStatus`, { ids: [stopped], status: '2' })

  const listed = async (filter: object) => (await shop.ask(`GET ${templates}/list`, filter)).records
  // The search goes by the name of a material, and a stopped template is still listed, newest
  // first, unless a status is given.
  expect(await listed({ name: '木板' })).toMatchObject([{ templateName: '旧的', status: 2 }, { templateName: '粘的' }])
  expect(await listed({ name: '木板', status: 1 })).toHaveLength(1)
  // The stopped template is newer but skipped, so the one with screws is chosen. The boards are
  // asked for as well but have no template, and so add no entry. 4 screws at 2 make 8.
  expect(
    await shop.ask(`GET ${pickings}/queryTemplateByGoodsId`, { goodsIds: `${wood},${table}`, hmxStorehouseId: '1' }),
  ).toMatchObject([
    { id: screwed, hmxProductionMaterialList: [{ goodsName: '螺丝', count: 4, allPrice: 8, availableStock: 100 }] },
  ])
  // Goods that a template uses cannot be deleted.
  await expect(shop.ask('DELETE /hmxGoods/hmxGoods/delete', { id: table })).rejects.toThrow('生产模板')

  const clerk = shop.hire({ 生产模板: ['view', 'edit'] })
  const seen = await clerk.ask(`GET ${templates}/queryById`, { id: screwed })
  expect(seen).toMatchObject({ price: '******', hmxProductionMaterialList: [{ price: '******', allPrice: '******' }] })
  await clerk.ask(`PUT ${templates}/edit`, { ...seen, hmxProductionMaterialList: [{ goodsId: screws, count: 5 }] })
  // The clerk saw masked prices and sent none, so the stored 2 is kept for the new count: 5 * 2 =
  // 10.
  expect((await shop.ask(`GET ${templates}/queryById`, { id: screwed })).hmxProductionMaterialList[0].allPrice).toBe(10)
})

test('materials come with their units to bills but not to the list of templates, and too many are refused', async () => {
  // 50 units with long texts on each of 500 lines give 25,000 entries for one template, which is
  // enough to come near the limit on the size of a reply.
  const goodsManyNorms = Array.from({ length: 50 }, (_, id) => ({
    id,
    unit: `箱${id}`,
    scale: id + 1,
    specs: '长'.repeat(130),
  }))
  const part = shop.addGoods('零件', { goodsManyNorms })
  const add = (goodsId: string) =>
    shop.ask(`POST ${templates}/add`, {
      templateName: '大',
      goodsId,
      hmxProductionMaterialList: Array(500).fill({ goodsId: part, count: 1 }),
    })
  const id = await add(table)
  const forBills = [
    () => shop.ask(`GET ${templates}/list`, { type: 2, status: 1 }).then(({ records }) => records),
    () => shop.ask(`GET ${pickings}/queryTemplateByGoodsId`, { goodsIds: `${table},${wood}`, hmxStorehouseId: '1' }),
  ]
  for (const read of forBills) {
    const [{ hmxProductionMaterialList: materials }] = await read()
    expect(materials).toHaveLength(500)
    expect(materials[0].goodsManyNorms).toHaveLength(50)
  }
  await add(wood)
  // A second template of the same size takes both replies past the limit. They are refused as a
  // whole, not cut short.
  for (const read of forBills) await expect(read()).rejects.toThrow('不能超过10MB')

  // The same type with an empty status is the request of the list page, which has to work with
  // both templates and so leaves the materials out.
  const { records } = await shop.ask(`GET ${templates}/list`, { type: 2, status: '', categoryName: '' })
  expect(records).toMatchObject([{ goodsName: '木板' }, { goodsName: '桌子' }])
  expect(records[0]).not.toHaveProperty('hmxProductionMaterialList')
  const { hmxProductionMaterialList: materials } = await shop.ask(`GET ${templates}/queryById`, { id })
  // A single template still comes with all its units, here under the name manyNormsList.
  expect(materials[499].manyNormsList).toHaveLength(50)
})
