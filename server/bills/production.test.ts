/*
 * Exercises the bills that turn materials into products, and checks what the finished goods cost.
 * Pickings and receipts call in the lines of a plan, and returns those of a picking. Materials
 * enter the production account at their stock cost, and products leave it at the value of their
 * receipt, so a balance of 0 means that the products bear what was used for them. Every test
 * starts from a new business with 100 boards at 20 and 100 screws at 0.5 in warehouse 1. A bill is
 * saved first and audited in a second step; an audit that has a doubt rejects, and can be repeated
 * with flags of consent.
 */
import * as sources from '@/features/production/sourceKinds'
import { repeatedIn } from '@/features/bill/callIn'
import { orderToPlan } from '@/features/production/sources'
import { sourcesOf } from '@/features/trade/sources'
import { definition as purchaseOrder } from '@/pages/purchaseBills/purchaseOrder/purchaseOrder'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { TradeBill } from '@rules/bill/types'
import { beforeEach, expect, test } from 'vitest'
import { sql } from '../core/database'
import { today } from '../core/time'
import { balance } from '../ledger/entries'
import { fromUnits, toUnits } from '../ledger/units'
import { bookedMoves, postOpening } from '../ledger/postings'
import { findLedgerFaults } from '../ledger/consistency'
import { stockOf } from '../ledger/stock'
import { seededRandom } from '../sample/seededRandom'
import { bill, createBusiness, line as billLine } from '../testing'
import { bills } from './store'

/**
 * The order of the names must match that of the constants, since each path is taken by its
 * position. A path repeats the name of its entity, as in /hmxProductReceive/hmxProductReceive.
 */
const [plans, pickings, returns, receipts, disassemblies, templates] = [
  'hmxProductionPlan',
  'hmxClaimMaterialOrder',
  'hmxReturnedMaterialOrder',
  'hmxProductReceive',
  'hmxDisAssemblyOrder',
  'hmxProductionTemplate',
].map((entity) => `/${entity}/${entity}`)

/**
 * Replaced before each test, so that no stock, template or former cost is carried into the next
 * one. The helpers read these variables when they are called, so a test can assign another product
 * to table and still use auditedPlan.
 */
let shop: ReturnType<typeof createBusiness>
let wood: string, screws: string, table: string

beforeEach(() => {
  shop = createBusiness()
  ;[wood, screws, table] = ['木板', '螺丝', '桌子'].map((name) => shop.addGoods(name))
  // Quantities and values are posted in ledger units, and the value is that of the whole lot: 100
  // screws at 0.5 come in as 50. Tables get no stock here, so they have no cost until a test gives
  // them one.
  const openingStock = (goods: string, cost: number) => ({
    line: '',
    goods,
    storehouse: '1',
    number: toUnits(100),
    value: toUnits(100 * cost),
  })
  postOpening('2026-01-01', { moves: [openingStock(wood, 20), openingStock(screws, 0.5)] })
})

/**
 * One price stands for the sale price, the discounted and the taxed one, so a line has no discount
 * or tax unless a test gives them. The further fields come last and replace the defaults: with a
 * unit of '3个', a number of 4 stands for 12 pieces and the price for three of them.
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
 * Links a new line to the one it is made from. Lines of a plan are called in with type 37 and
 * those of a picking with 38. The id has to be that of the saved line, not that of its bill.
 */
const calling = ({ id }: { id: string }, callDocumentType: number) => ({ callDocumentId: id, callDocumentType })
/**
 * The flags of consent travel as further parameters of the same request. Without them a doubtful
 * audit rejects, and the bill stays saved but not audited, so it can be tried again by its id.
 */
const command = (path: string, id: string, code: number, consent = {}) =>
  shop.ask(`GET ${path}/changeStatus`, { id, code, ...consent })
/**
 * What was picked, less what came back and what the products were valued at. Above 0, materials
 * were booked that no product bears yet; below 0, products came in whose materials are still to be
 * picked.
 */
const inProduction = () => fromUnits(balance('production', ''))

/**
 * Plans and receipts wrap their reply, so the key names the part that holds the bill; pickings and
 * returns answer with the bill itself. The result is the reply of the save, from before the audit.
 * If the audit rejects, the saved bill remains, and some tests find it again through a list and
 * audit it with consent.
 */
async function audited(path: string, body: object, key?: string, consent = {}) {
  const saved = await shop.ask(`POST ${path}/add`, body)
  const head = key ? saved[key] : saved
  await command(path, head.id, commandCodes.audit, consent)
  return head
}

/**
 * Four units of three pieces make 12 tables, at 300 a unit or 100 apiece. That figure matters
 * below: a receipt that brings 100 for a table of this plan has merely taken it over, and its cost
 * is computed, while another price counts as typed.
 */
async function auditedPlan() {
  // The request claims that 4 units are finished. This is not taken over: the first test reads 0
  // finished and 4 open units.
  const hmxProductionPlanInfoList = [line(table, 4, 300, { unit: '3个', finishedCount: 4 })]
  const head = { hmxCompanyId: shop.addPartner('甲'), hmxStorehouseId: '2', hmxProductionPlanInfoList }
  return audited(plans, { productionPlanPage: head }, 'productionPlanOrderPage')
}

/**
 * Materials leave warehouse 1 unless a test replaces the head. Lines with claimMaterialType 1 are
 * the products that the materials are for, and move no stock; a line without it is stored as type
 * 2, a material.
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
  expect(await progress()).toEqual([0, 0, 4, 0, 4])

  // Nine single tables are 3 of the 4 planned units, and the 3 received ones are 1 unit. The price
  // of 99 for the boards has no effect, since they leave the stock at their cost of 20.
  await audited(pickings, picked(line(table, 9, 100, { claimMaterialType: 1, ...ofPlan }), line(wood, 30, 99)))
  await audited(receipts, received(line(table, 3, 50, ofPlan)), 'productReceiveOrderPage')
  expect(await progress()).toEqual([0, 3, 1, 1, 3])
  expect([stockOf(wood, '1').number, stockOf(table, '1').number, stockOf(table, '2').number]).toEqual([70, 0, 3])
  // 30 boards brought 600 into the account, and 3 tables took 150 out at the typed 50, so 450 is
  // left.
  expect(inProduction()).toBe(30 * 20 - 3 * 50)
  await expect(command(plans, id, commandCodes.unaudit)).rejects.toThrow('调用')

  // The other 9 tables complete the 4 units, which sets the state to 1. Reversing this receipt
  // alone brings back all five former figures, so the state follows the receipts and does not stay
  // once it is reached.
  const rest = await audited(receipts, received(line(table, 9, 50, ofPlan)), 'productReceiveOrderPage')
  expect(await progress()).toEqual([1, 3, 1, 4, 0])
  await command(receipts, rest.id, commandCodes.reverse)
  expect(await progress()).toEqual([0, 3, 1, 1, 3])
  expect(findLedgerFaults()).toEqual([])
})

/** Reads an order as the picker of the production plan does, and as a purchase order does, and calls it in. */
const ways = {
  // The list takes a period rather than an id, so the order is sought in the reply, and its lines
  // are marked as selected before they are brought in. The period ends today and so includes an
  // order that the test has just saved.
  [billTypes.plan]: async ({ id }: { id: string }) => {
    const period = { createTime_begin: '2026-01-01', createTime_end: today() }
    const orders = await shop.ask('GET /hmxSaleOrder/hmxSaleOrder/list', period)
    const order = orders.find((one: { id: string }) => one.id === id)
    const lines = order.hmxSaleOrderInfoList.map((one: object) => ({ ...one, selected: true }))
    return orderToPlan.bring({ ...order, hmxSaleOrderInfoList: lines }, {} as TradeBill)
  },
  // The page of the purchase order declares what it can call in. The source is found there by the
  // type of the sales order, and its own path and read method are used, so this declaration is
  // tested with it. The exclamation mark holds as long as the page can call in sales orders.
  [billTypes.purchaseOrder]: async ({ id }: { id: string }) => {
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
  // Calls the order in anew each time, so that the answer reflects what was audited or terminated
  // in the meantime.
  const question = async () => repeatedIn({ orderNumber: '', lines: [] }, kind, (await ways[kind](order)).lines)
  expect(await question()).toBe('')

  const source = { callDocumentId: order.lines[0].id, callDocumentType: String(billTypes.salesOrder) }
  // Takes over the first line alone, the tables, so the answer names these and not the wood. The
  // copied id belongs to the line of the order and is cleared; the link to it is in
  // callDocumentId.
  const planned = shop.save(kind, bill(customer, [{ ...order.lines[0], ...source, id: '' }]))
  shop.command(planned.id, commandCodes.audit)
  expect(await question()).toBe(`桌子已在${planned.orderNumber}中，会重复。`)
  shop.command(planned.id, commandCodes.terminate)
  expect(await question()).toBe('')
})

test.each([
  ['production plan', billTypes.plan],
  ['purchase order', billTypes.purchaseOrder],
])('a %s asks at its audit if its goods are no longer ordered, also if it was corrected since', (_name, kind) => {
  const customer = shop.addPartner('甲')
  const ordered = [table, wood].map((goods) => billLine(goods, 4, 30, { side: 'none' }))
  const order = shop.save(billTypes.salesOrder, bill(customer, ordered))
  const source = { callDocumentId: order.lines[0].id, callDocumentType: String(billTypes.salesOrder) }
  const saved = shop.save(kind, bill(customer, [{ ...order.lines[0], ...source, id: '' }]))
  shop.save(billTypes.salesOrder, { ...order, lines: order.lines.slice(1) })
  // The order has just lost its line of tables. Saving the calling bill once more with another
  // remark does not count as having looked at that change: the audit still refuses, and names the
  // order.
  const corrected = shop.save(kind, { ...saved, remark: '加急' })
  expect(() => shop.command(saved.id, commandCodes.audit)).toThrow(`${order.orderNumber}在调用后有修改`)

  // Without callDocumentId the line no longer depends on the order, so the same goods in the same
  // number pass the audit.
  shop.save(kind, { ...corrected, lines: [billLine(table, 4, 30, { side: 'none' })] })
  shop.command(saved.id, commandCodes.audit)
})

test('the product lines of a picking cannot be returned, since only its materials have left the stock', async () => {
  const products = [table, shop.addGoods('椅子')].map((goods) => line(goods, 2, 0, { claimMaterialType: 1 }))
  const picking = await audited(pickings, picked(...products, line(wood, 10, 0)))
  // All lines of the picking are sent back, products and wood alike. The message names the table
  // and the chair, and the refusal comes when the return is saved, before any audit.
  const returnedMaterialOrderInfoList = picking.hmxClaimMaterialOrderInfoList.map(
    (one: { id: string; goodsId: string }) => line(one.goodsId, 2, 0, calling(one, 38)),
  )
  const sent = shop.ask(`POST ${returns}/add`, { hmxStorehouseId: '1', returnedMaterialOrderInfoList })
  await expect(sent).rejects.toThrow('桌子、椅子是领料单要生产的成品')
})

test('materials are picked and returned at their cost, whatever price the request has', async () => {
  // The line asks for warehouse 2 and a price of 99. What is stored is the warehouse of the head
  // and the stock cost: 10 boards at 20 are 200. The return asks for 1 apiece and is worth 4 × 20
  // = 80, which leaves 120 in production.
  const picking = await audited(pickings, picked(line(wood, 10, 99, { hmxStorehouseId: '2' })))
  const returnedMaterialOrderInfoList = [line(wood, 4, 1, calling(picking.hmxClaimMaterialOrderInfoList[0], 38))]
  const back = await audited(returns, { hmxStorehouseId: '2', returnedMaterialOrderInfoList })

  expect(await shop.ask(`GET ${pickings}/queryById`, { id: picking.id })).toMatchObject({
    allPrice: 200,
    hmxClaimMaterialOrderInfoList: [{ claimMaterialType: 2, hmxStorehouseId: '1', salePrice: 20, allPrice: 200 }],
  })
  expect(await shop.ask(`GET ${returns}/queryById`, { id: back.id })).toMatchObject({ allPrice: 80 })
  expect((await shop.ask(`GET ${pickings}/queryPageList`)).records).toMatchObject([{ billAccount: 200, allPrice: 200 }])
  expect(await shop.ask(`GET ${returns}/queryPageListTotal`)).toEqual({ totalCount: 1, billAccount: 80 })
  expect(inProduction()).toBe(120)
})

test('a user who may not see costs neither reads nor changes the price of finished goods', async () => {
  const { ask } = shop.hire({ 成品入库: ['view', 'edit'] })
  const { id } = (await shop.ask(`POST ${receipts}/add`, received(line(table, 2, 77)))).productReceiveOrderPage
  const { productReceiveOrderPage: seen } = await ask(`GET ${receipts}/getBuyOrderById`, { id })
  expect(JSON.stringify(seen)).not.toMatch(/:(77|154)\b/)

  // The clerk changes the number and sends a price of 0, since he was shown none. The stored 77 is
  // kept and multiplied by the new number: 3 × 77 = 231.
  const hmxProductReceiveInfoList = [{ ...seen.hmxProductReceiveInfoList[0], number: 3, goodsPrice: 0 }]
  await ask(`PUT ${receipts}/edit`, { productReceivePage: { ...seen, hmxProductReceiveInfoList } })
  expect((await shop.ask(`GET ${receipts}/getBuyOrderById`, { id })).productReceiveOrderPage.orderAllPrice).toBe(231)
})

test.for([
  { receiver: 'a user who may not see costs', seesPrice: false },
  { receiver: 'the owner, who keeps the proposed price', seesPrice: true },
])('finished goods are valued by their materials, if received by $receiver', async ({ seesPrice }) => {
  const receiver = seesPrice ? shop : shop.hire({ 成品入库: ['view', 'enter', 'verify'] })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  // The owner sends what the plan proposes, 100 for a piece and 300 for a unit of three; the
  // clerk, who sees no price, sends 0. Neither is a typed cost, so both have to end at the same
  // value.
  const made = async (unit: string, price: number) => {
    const body = received(line(table, 2, seesPrice ? price : 0, { unit, ...ofPlan }))
    return (await receiver.ask(`POST ${receipts}/add`, body)).productReceiveOrderPage.id
  }
  const audit = (id: string) => receiver.ask(`GET ${receipts}/changeStatus`, { id, code: 5 })

  // With no picking, template or earlier cost, nothing tells what a table is worth, and the audit
  // refuses. This receipt is kept and audited at the end, when the template gives it the same cost
  // as the others.
  const unpriced = await made('1个', 100)
  await expect(audit(unpriced)).rejects.toThrow('桌子的成本价为0')

  const paint = shop.addGoods('油漆')
  // The prices of 1 and 99 have no part in the cost, which comes from the stock. Four units of
  // three screws are 12 pieces.
  const hmxProductionMaterialList = [
    { goodsId: wood, count: 2, price: 1 },
    { goodsId: screws, goodsUnit: '3个', count: 4, price: 1 },
    { goodsId: paint, count: 1, price: 99 },
  ]
  await shop.ask(`POST ${templates}/add`, { templateName: '桌', goodsId: table, hmxProductionMaterialList })
  const id = await made('3个', 300)
  // No price of the template stands for a material that never came in.
  await expect(audit(id)).rejects.toThrow('桌子的成本价为0')
  postOpening('2026-01-02', {
    moves: [{ line: '', goods: paint, storehouse: '1', number: toUnits(1), value: toUnits(7) }],
  })
  await audit(id)
  // Two boards, 12 screws and the paint are 40 + 6 + 7 = 53. The receipt has two units of three,
  // so its total is 6 × 53 = 318 and its price per unit 3 × 53 = 159, while the stock counts 6
  // pieces.
  const cost = 2 * 20 + 12 * 0.5 + 7
  expect(stockOf(table, '2')).toMatchObject({ number: 6, costPrice: cost })
  expect((await shop.ask(`GET ${receipts}/getBuyOrderById`, { id })).productReceiveOrderPage).toMatchObject({
    orderAllPrice: 6 * cost,
    hmxProductReceiveInfoList: [{ salePrice: 3 * cost, allPrice: 6 * cost }],
  })

  await command(receipts, unpriced, commandCodes.audit)
  expect(stockOf(table, '2')).toMatchObject({ number: 8, costPrice: cost })
})

test('a cost that nobody has typed is computed again where a page takes it over from another receipt', async () => {
  const template = { templateName: '桌', goodsId: table, hmxProductionMaterialList: [{ goodsId: wood, count: 2 }] }
  await shop.ask(`POST ${templates}/add`, template)
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  const add = (price: number, more = {}) =>
    shop
      .ask(`POST ${receipts}/add`, received(line(table, 1, price, more)))
      .then((reply) => reply.productReceiveOrderPage)
  // Both flags are sent with these audits so that no question about an unusual cost stops them;
  // what is checked here is the value that comes out.
  const costAtAudit = async ({ id }: { id: string }) => {
    await command(receipts, id, commandCodes.audit, { compulsory: 1, recomputesCosts: 1 })
    return (await shop.ask(`GET ${receipts}/getBuyOrderById`, { id })).productReceiveOrderPage.orderAllPrice
  }

  // 100 is the price of a single table in the plan. The copy has the same 100 but no plan;
  // copiedId links it to the line of the original, which tells that nobody typed the figure. Both
  // are saved before either is audited.
  const original = await add(100, ofPlan)
  const copy = await add(100, { copiedId: original.hmxProductReceiveInfoList[0].id })
  expect(await costAtAudit(original)).toBe(40)
  // Takes the value of the lot before its number. The first purchase makes the average (2000 +
  // 4000) / 200 = 30, so two boards are 60; the second makes it (6000 + 10000) / 400 = 40, so they
  // are 80. No picking takes wood out in between.
  const buyWood = (value: number, number: number) =>
    postOpening('2026-01-02', {
      moves: [{ line: '', goods: wood, storehouse: '1', number: toUnits(number), value: toUnits(value) }],
    })
  buyWood(4000, 100)
  expect(await costAtAudit(copy)).toBe(60)
  buyWood(10_000, 200)
  // 60 is what the last receipt came to by computation, so it is computed anew. 55 matches no
  // known figure and stands as typed. Sent once more it still stands, because the last receipt had
  // it typed, not computed.
  expect(await costAtAudit(await add(60))).toBe(80)
  expect(await costAtAudit(await add(55))).toBe(55)
  expect(await costAtAudit(await add(55))).toBe(55)
})

/**
 * The value is that of the whole lot, not of a piece. In a warehouse that holds the goods already,
 * this moves their average cost; goods without stock get their first cost by it.
 */
const openingOf = (goods: string, storehouse: string, number: number, value: number) =>
  postOpening('2026-01-02', {
    moves: [{ line: '', goods, storehouse, number: toUnits(number), value: toUnits(value) }],
  })
/**
 * Materials are given as counts by goods id, so each can be named once; a test that needs one
 * twice replaces the list through the last argument. The price of 99 is far from the cost of a
 * board or a screw, so a cost that came from the template's prices would show.
 */
const addTemplate = (goodsId: string, materials: Record<string, number>, more = {}) =>
  shop.ask(`POST ${templates}/add`, {
    templateName: '模板',
    goodsId,
    hmxProductionMaterialList: Object.entries(materials).map(([id, count]) => ({ goodsId: id, count, price: 99 })),
    ...more,
  })
/** Receives tables without a plan, and returns their value. */
async function valueOfTables(number: number, price: number, more = {}, consent = {}) {
  // A price of 0 leaves the cost to be computed. The total is read anew after the audit, because
  // audited returns the reply from before it.
  const { id } = await audited(receipts, received(line(table, number, price, more)), 'productReceiveOrderPage', consent)
  return (await shop.ask(`GET ${receipts}/getBuyOrderById`, { id })).productReceiveOrderPage.orderAllPrice
}

test('what is typed on a receipt is the cost, without the discount and the tax of the customer', async () => {
  // The figures fit together: 90 % of 300 is 270, and 13 % tax on it gives 305.1. The receipt
  // below keeps these terms with a cost of 260, which makes 234 and 264.42.
  const terms = { discountRate: 90, discountUnitPrice: 270, taxRate: 13, taxUnitPrice: 305.1 }
  const hmxProductionPlanInfoList = [line(table, 4, 300, terms)]
  const head = { hmxCompanyId: shop.addPartner('甲'), hmxStorehouseId: '2', hmxProductionPlanInfoList }
  const plan = await audited(plans, { productionPlanPage: head }, 'productionPlanOrderPage')
  const called = { ...terms, ...calling(plan.hmxProductionPlanInfoList[0], 37) }
  expect(await valueOfTables(2, 260, { ...called, discountUnitPrice: 234, taxUnitPrice: 264.42 })).toBe(520)
  // The receipt of the plan had taken its discount over from the customer, so it counted 2 × 260 =
  // 520. This one has no plan, its discount is its own, and the cost is 2 × 234 = 468.
  const uncalled = { discountRate: 90, discountUnitPrice: 234, taxUnitPrice: 234 }
  expect(await valueOfTables(2, 260, uncalled, { compulsory: 1, recomputesCosts: 1 })).toBe(468)
})

test('the delivery of tables, a service of their plan, takes none of their materials', async () => {
  // goodsNatureId 2 makes it a service. It is a product line of the plan, the picking and the
  // receipt, but gets no share: six boards, 120, are 40 for each of three tables, where four equal
  // shares would be 30.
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
  expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([40, 0])
})

test('a template that was saved while spare parts were taken from a table tells no cost of tables', async () => {
  openingOf(table, '2', 1, 120)
  // Four screws that were taken from a table do not tell what a table is made of. By this template
  // it would cost 2; instead it gets the 120 of the one in stock, so two are worth 240.
  await addTemplate(table, { [screws]: 4 }, { templateName: '桌子拆装模板', isAssembled: false })
  expect(await valueOfTables(2, 0)).toBe(240)
  await addTemplate(table, { [wood]: 2 })
  // The ordinary template comes before one that was saved from a disassembly, even if the latter
  // is newer and tables were put together there: the cost is 40 for two boards, not 100 for five.
  // The 120 in stock is three times that, so the audit asks first.
  await addTemplate(table, { [wood]: 5 }, { templateName: '桌子拆装模板', isAssembled: true })
  await expect(valueOfTables(2, 0)).rejects.toThrow('桌子的成本为40.00，通常约120.00')
  expect(await valueOfTables(2, 0, {}, { compulsory: 1, recomputesCosts: 1 })).toBe(80)
})

test('a template that was saved while a table was put together tells the cost of tables, also edited or copied', async () => {
  openingOf(table, '2', 1, 120)
  // isAssembled tells that the table was the result of the work, so with no other template this
  // one counts: two boards and four screws are 42, and two tables 84.
  const assembled = { templateName: '桌子拆装模板', isAssembled: true }
  const id = await addTemplate(table, { [wood]: 2, [screws]: 4 }, assembled)
  expect(await valueOfTables(2, 0)).toBe(84)
  const seen = await shop.ask(`GET ${templates}/queryById`, { id })
  await shop.ask(`PUT ${templates}/edit`, { ...seen, hmxProductionMaterialList: [{ goodsId: wood, count: 3 }] })
  expect(await valueOfTables(2, 0, {}, { compulsory: 1, recomputesCosts: 1 })).toBe(120)
  // The copy gets no id of its own from the request, while copiedId points to the template it came
  // from. It is the newer one and decides: four boards are 80 a table, or 160 for two. Before it,
  // the edited list of three boards gave 120.
  const copy = { ...seen, id: '', copiedId: id, hmxProductionMaterialList: [{ goodsId: wood, count: 4 }] }
  await shop.ask(`POST ${templates}/add`, copy)
  expect(await valueOfTables(2, 0, {}, { compulsory: 1, recomputesCosts: 1 })).toBe(160)
})

test('lines of one receipt share what was picked, and a typed cost comes first', async () => {
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  await audited(pickings, picked(line(table, 12, 100, { claimMaterialType: 1, ...ofPlan }), line(wood, 30, 0)))
  // The plan proposes 100 apiece, so the first and the last line have no typed cost, while 60 is
  // one. The typed 4 × 60 comes off the 600 first, and the rest is shared by number.
  const lines = [line(table, 2, 100, ofPlan), line(table, 4, 60, ofPlan), line(table, 6, 100, ofPlan)]
  const { id } = await audited(receipts, received(...lines), 'productReceiveOrderPage')
  // Of 600, 240 are typed. The other 8 tables cost 45 each.
  expect(bookedMoves(id).map(({ value }) => fromUnits(value))).toEqual([90, 240, 270])
  expect(inProduction()).toBe(0)
})

// The plan is for 12 tables, yet 15 or 16 are received, each made of one board at 20. 15 boards
// for 15 tables empty the account; the 16th table takes 20 that nobody has booked. How pickings
// and receipts are split must not matter.
test.for([
  { picks: [12, 3], parts: [15], left: 0 },
  { picks: [12, 3], parts: [5, 10], left: 0 },
  { picks: [9, 6], parts: [5, 10], left: 0 },
  // For one piece, nothing was picked: its materials are still to be booked.
  { picks: [12, 3], parts: [5, 11], left: -20 },
])('more tables than planned cost what was picked for them: %o', async ({ picks, parts, left }) => {
  await addTemplate(table, { [wood]: 1 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  for (const number of picks)
    await audited(pickings, picked(line(table, number, 0, { claimMaterialType: 1, ...ofPlan }), line(wood, number, 0)))
  for (const number of parts)
    await audited(receipts, received(line(table, number, 0, ofPlan)), 'productReceiveOrderPage')
  expect(inProduction()).toBe(left)
  expect(stockOf(table, '2').costPrice).toBe(20)
})

// Numbers come in pairs, tables before chairs. A table takes four boards, 80, and a chair one, 20.
// In the first case 4 early tables put −320 into the account. Then 8 boards, 160, are picked for
// one table and four chairs, which take 20 + 60 + 80 = 160, so −320 remains.
test.for([
  // The materials of the first 4 tables are booked without the plan, or not at all.
  {
    planned: [5, 4],
    early: [[4, 0]],
    named: [1, 4],
    taken: 8,
    late: [
      [0, 1],
      [0, 3],
      [1, 0],
    ],
    costs: [80, 20],
    left: -320,
  },
  {
    planned: [5, 4],
    early: [[4, 0]],
    named: [1, 4],
    taken: 8,
    late: [
      [1, 0],
      [0, 4],
    ],
    costs: [80, 20],
    left: -320,
  },
  {
    planned: [5, 4],
    early: [[0, 3]],
    named: [5, 1],
    taken: 21,
    late: [
      [5, 0],
      [0, 1],
    ],
    costs: [80, 20],
    left: -60,
  },
  { planned: [9, 4], early: [[4, 0]], named: [3, 4], taken: 16, late: [[4, 4]], costs: [80, 20], left: -400 },
  // All are made of the wood that was picked for 8 tables and a chair.
  {
    planned: [10, 30],
    early: [],
    named: [8, 1],
    taken: 100,
    late: [
      [8, 28],
      [1, 2],
      [1, 0],
    ],
    costs: [114.286, 28.57133333333333],
    left: 0,
  },
])(
  'products cost their own materials, also if others of the plan came in without a picking: %o',
  async ({ planned, early, named, taken, late, costs, left }) => {
    // The last case has more wood than the templates say: 100 boards, 2000, for 10 tables and 30
    // chairs that need 40 + 30 = 70. They share it in that ratio, 1142.86 and 857.14, which gives
    // the odd costs apiece.
    const chair = shop.addGoods('椅子')
    await addTemplate(table, { [wood]: 4 })
    await addTemplate(chair, { [wood]: 1 })
    const hmxProductionPlanInfoList = [table, chair].map((goods, index) => line(goods, planned[index], 0))
    const head = { hmxCompanyId: shop.addPartner('甲'), hmxStorehouseId: '2', hmxProductionPlanInfoList }
    const plan = await audited(plans, { productionPlanPage: head }, 'productionPlanOrderPage')
    // A quantity of 0 gives no line, so a bill can be for one of the two products. The index ties
    // the goods to their line in the plan, so the order of table and chair has to be the same here
    // and where the plan is made.
    const linesOf = (numbers: number[], more = {}) =>
      [table, chair].flatMap((goods, index) =>
        numbers[index]
          ? line(goods, numbers[index], 0, { ...calling(plan.hmxProductionPlanInfoList[index], 37), ...more })
          : [],
      )
    async function receive(numbers: number[]) {
      const { id } = (await shop.ask(`POST ${receipts}/add`, received(...linesOf(numbers)))).productReceiveOrderPage
      await shop.ask(`GET ${receipts}/changeStatus`, {
        id,
        code: commandCodes.audit,
        compulsory: 1,
        recomputesCosts: 1,
      })
    }
    for (const numbers of early) await receive(numbers)
    await audited(pickings, picked(...linesOf(named, { claimMaterialType: 1 }), line(wood, taken, 0)))
    for (const numbers of late) await receive(numbers)
    expect([...[table, chair].map((goods) => stockOf(goods, '2').costPrice), inProduction()]).toEqual([...costs, left])
  },
)

test('tables whose materials have all come back cost what was picked for them without the plan', async () => {
  await addTemplate(table, { [wood]: 1, [screws]: 8 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  const materials = [line(wood, 12, 0), line(screws, 96, 0)]
  const first = await audited(pickings, picked(line(table, 12, 0, { claimMaterialType: 1, ...ofPlan }), ...materials))
  // The first line is the table, which cannot be returned; the two materials after it are kept in
  // the order in which they were picked.
  const [, ...taken] = first.hmxClaimMaterialOrderInfoList
  const returnedMaterialOrderInfoList = taken.map((one: { id: string }, index: number) => ({
    ...materials[index],
    ...calling(one, 38),
  }))
  await audited(returns, { hmxStorehouseId: '1', returnedMaterialOrderInfoList })
  expect(inProduction()).toBe(0)
  // All that the plan had is back in stock. The same 12 boards and 96 screws are taken again
  // without naming the plan or the tables: 240 + 48 = 288, or 24 for each of 12 tables. The
  // receipts that do name the plan bear exactly this, and the account is empty again.
  await audited(pickings, picked(...materials))
  for (const number of [5, 7])
    await audited(receipts, received(line(table, number, 0, ofPlan)), 'productReceiveOrderPage')
  expect(stockOf(table, '2').costPrice).toBe(24)
  expect(inProduction()).toBe(0)
})

/** Picks materials for so many tables, each of which costs 22, and returns their lines. The picking may name others. */
async function pickForTables(number: number, ofPlan: object, named = number) {
  const product = line(table, named, 0, { claimMaterialType: 1, ...ofPlan })
  const sent = picked(product, line(wood, number, 0), line(screws, 4 * number, 0))
  // Cuts off the product line, so that index 0 is the wood and index 1 the screws. The numbers
  // given to giveBack rely on that.
  return (await audited(pickings, sent)).hmxClaimMaterialOrderInfoList.slice(1) as { id: string; goodsId: string }[]
}
/**
 * The numbers follow the order of the lines that were taken. A missing or zero entry sends no
 * line, so [3] gives back boards alone. Each line calls in its picking line, which ties the return
 * to the products of that picking.
 */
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
  // There is no template, so the cost comes from the account. 15 sets at 22 are 330, less 66 that
  // come back: 264 for 12 tables. 12 sets less 24 screws are 252, or 21 apiece; less 0.6 boards
  // and 2.4 screws they are 250.8, or 20.9.
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  await giveBack(await pickForTables(picks, ofPlan), back)
  for (const number of [5, 7])
    await audited(receipts, received(line(table, number, 0, ofPlan)), 'productReceiveOrderPage')
  expect(stockOf(table, '2').costPrice).toBeCloseTo(cost, 6)
  expect(inProduction()).toBe(0)
})

test.each(['the tables of the day', 'all open tables, as the page proposes'])(
  'tables whose materials are picked daily cost the same each day, if the picking names %s',
  async (named) => {
    await addTemplate(table, { [wood]: 1, [screws]: 4 })
    const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
    // The numbers are the tables still open on that day. Materials for three are picked each time,
    // 66, even if the picking names 12. The three that are made have to take all of it, not three
    // twelfths.
    for (const open of [12, 9, 6, 3]) {
      await pickForTables(3, ofPlan, named === 'the tables of the day' ? 3 : open)
      await audited(receipts, received(line(table, 3, 0, ofPlan)), 'productReceiveOrderPage')
      expect([open, stockOf(table, '2').costPrice, inProduction()]).toEqual([open, 22, 0])
    }
  },
)

test.each([8, 10])(
  'ten tables keep their cost after two chairs were received as tables, if their picking names %i, and so do the chairs',
  async (named) => {
    const [chair, steel] = ['椅子', '钢管'].map((name) => shop.addGoods(name))
    openingOf(steel, '1', 100, 1000)
    await addTemplate(table, { [wood]: 1, [screws]: 4 })
    await addTemplate(chair, { [steel]: 1, [screws]: 4 })
    const hmxProductionPlanInfoList = [line(table, 10, 0), line(chair, 2, 0)]
    const head = { hmxCompanyId: shop.addPartner('甲'), hmxStorehouseId: '2', hmxProductionPlanInfoList }
    const plan = await audited(plans, { productionPlanPage: head }, 'productionPlanOrderPage')
    const [ofTables, ofChairs] = plan.hmxProductionPlanInfoList.map((one: { id: string }) => calling(one, 37))
    // Both products are named in each picking, so the material alone tells for whom it is: a chair
    // takes a steel tube at 10 and a table a board, each with four screws.
    const pick = (tables: number, material: string, number: number) => {
      const products = [line(table, tables, 0, ofTables), line(chair, 2, 0, ofChairs)]
      const open = products.map((one) => ({ ...one, claimMaterialType: 1 }))
      return audited(pickings, picked(...open, line(material, number, 0), line(screws, 4 * number, 0)))
    }
    const receive = (product: object) => audited(receipts, received(product), 'productReceiveOrderPage')
    const valueOf = ({ id }: { id: string }) => fromUnits(bookedMoves(id)[0].value)

    await pick(10, steel, 2)
    // Two chairs are booked on the table line of the plan by mistake, while only steel and its
    // screws are in the account.
    const wrong = await receive(line(table, 2, 0, ofTables))
    await pick(named, wood, 10)
    // The ten tables take their 10 boards and 40 screws, 220, whatever the earlier receipt had
    // taken. Once that is reversed, 2 tubes and 8 screws, 24, are there for the chairs, and
    // nothing is left.
    expect(valueOf(await receive(line(table, 10, 0, ofTables)))).toBe(10 * 22)
    await command(receipts, wrong.id, commandCodes.reverse)
    expect([valueOf(await receive(line(chair, 2, 0, ofChairs))), inProduction()]).toEqual([2 * 12, 0])
  },
)

test.each([0, 2])(
  'tables cost the materials of their day while wood becomes dearer, also with %i chairs a day that need the same screws',
  async (chairs) => {
    const chair = shop.addGoods('椅子')
    await addTemplate(table, { [wood]: 1, [screws]: 4 })
    await addTemplate(chair, { [screws]: 4 })
    // With 0 chairs their line is dropped, so the first case has a plan for tables alone. The plan
    // is for four times the quantity of a day.
    const products = [line(table, 3, 0), line(chair, chairs, 0)].filter(({ number }) => number)
    const hmxProductionPlanInfoList = products.map((one) => ({ ...one, number: 4 * one.number }))
    const head = { hmxCompanyId: shop.addPartner('甲'), hmxStorehouseId: '2', hmxProductionPlanInfoList }
    const plan = await audited(plans, { productionPlanPage: head }, 'productionPlanOrderPage')
    for (const day of [1, 2, 3, 4]) {
      // Boards at 40, 80, 120 and 160 come in on the four days, so the average rises, on the first
      // day from 20 to 30. The account is checked after every receipt, so wood at the cost of
      // another day would be seen at once.
      openingOf(wood, '1', 100, 4000 * day)
      for (const [index, product] of products.entries()) {
        const made = { ...product, ...calling(plan.hmxProductionPlanInfoList[index], 37) }
        const materials = [line(wood, 3, 0), line(screws, 4 * product.number, 0)].slice(index)
        await audited(pickings, picked({ ...made, claimMaterialType: 1 }, ...materials))
        await audited(receipts, received(made), 'productReceiveOrderPage')
        expect([day, inProduction()]).toEqual([day, 0])
      }
    }
  },
)

test.each(['chairs', 'other tables'])(
  'a bench without a template takes none of the materials of %s that came in before their picking',
  async (late) => {
    const [chair, bench] = ['椅子', '长凳'].map((name) => shop.addGoods(name))
    await addTemplate(table, { [wood]: 2, [screws]: 4 })
    await addTemplate(chair, { [wood]: 1, [screws]: 6 })
    const second = late === 'chairs' ? chair : table
    const planned = late === 'chairs' ? { [table]: 5, [chair]: 5, [bench]: 1 } : { [table]: 10, [bench]: 1 }
    const hmxProductionPlanInfoList = Object.entries(planned).map(([id, number]) => line(id, number, 0))
    const head = { hmxCompanyId: shop.addPartner('甲'), hmxStorehouseId: '2', hmxProductionPlanInfoList }
    const plan = await audited(plans, { productionPlanPage: head }, 'productionPlanOrderPage')
    const open = new Map(Object.entries(planned))
    // The position is looked up by key in the same object that the plan was made from, so it stays
    // right in whatever order the object gives its keys.
    const made = (id: string, number: number) =>
      line(id, number, 0, calling(plan.hmxProductionPlanInfoList[Object.keys(planned).indexOf(id)], 37))
    // The page proposes all open pieces.
    function pick(boards: number, ofScrews: number) {
      const named = [...open].flatMap(([id, number]) => (number ? { ...made(id, number), claimMaterialType: 1 } : []))
      const materials = [line(wood, boards, 0), line(screws, ofScrews, 0)]
      return audited(pickings, picked(...named, ...materials), undefined, { compulsory: 1 })
    }
    async function receive(id: string, number: number) {
      open.set(id, open.get(id)! - number)
      const receipt = await audited(receipts, received(made(id, number)), 'productReceiveOrderPage')
      return fromUnits(bookedMoves(receipt.id)[0].value)
    }

    await pick(10, 20)
    expect(await receive(table, 5)).toBe(210)
    // The five tables took the whole first picking, 210, although it named the other products,
    // too. The next five pieces, chairs at 23 or tables at 42, come in with nothing left for them
    // and put the account at −115 or −210.
    const cost = late === 'chairs' ? 115 : 210
    expect([await receive(second, 5), inProduction()]).toEqual([cost, -cost])
    // By now the bench is the only open piece, so this picking names it alone, though the
    // materials are for the five pieces that came in before. They fill the gap, and the bench is
    // left with its own 4 boards and 10 screws, 85.
    await (late === 'chairs' ? pick(5, 30) : pick(10, 20))
    await pick(4, 10)
    expect([await receive(bench, 1), inProduction()]).toEqual([85, 0])
  },
)

test.each([
  [9, 10],
  [18, 20],
  [19, 20],
])(
  'tables cost the same if materials for %i of %i are picked first, also if chairs of their plan need the same screws',
  async (first, total) => {
    const chair = shop.addGoods('椅子')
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
    // A table takes a board and a screw, 20.5, and a chair two screws, 1. This picking has the
    // screws of all five chairs; one table fewer than it has boards for is received next.
    await pick(first, { ...chairs, ...product }, line(screws, first + 10, 0))
    expect(await receive(tables(first - 1))).toBe(20.5 * (first - 1))
    await pick(total - first, line(screws, total - first, 0))
    // These take what the open table left and what the second picking brought: for 9 of 10, two
    // tables at 20.5. What remains are 10 screws, the 5 that the chairs cost.
    expect(await receive(tables(total - first + 1))).toBe(20.5 * (total - first + 1))
    expect([await receive(chairs), inProduction()]).toEqual([5, 0])
  },
)

// Costs are those of a table and of a chair. Five tables need 20 boards, and the other 10 of the
// first case make 20 for each chair. In the second, the 21st board stays with the tables, 420 / 5
// = 84, and the 40 screws, which their template lacks, go to the chairs. In the last, the chairs
// take their purchase price, which leaves −350.
test.for([
  { taken: { wood: 30 }, costs: [80, 20] },
  { taken: { wood: 21, screws: 40 }, costs: [84, 2] },
  // A template that is made after the picking changes nothing.
  { taken: { wood: 30 }, later: { wood: 1 }, costs: [80, 20] },
  // Nothing was picked for the chairs, which were bought.
  { taken: { wood: 20 }, bought: 35, costs: [80, 35], left: -350 },
])(
  'tables cost what their template says, and chairs without one what is left of the same picking: %o',
  async ({ taken, later, bought, costs, left = 0 }) => {
    const chair = shop.addGoods('椅子')
    const materials = (numbers: object) =>
      Object.entries(numbers).map(([name, number]) => [name === 'wood' ? wood : screws, number] as const)
    if (bought) {
      const purchase = shop.save(
        billTypes.receipt,
        bill(shop.addPartner('乙'), [billLine(chair, 1, bought, { side: 'in' })]),
      )
      shop.command(purchase.id, commandCodes.audit)
    }
    await addTemplate(table, { [wood]: 4 })
    const hmxProductionPlanInfoList = [line(table, 5, 0), line(chair, 10, 0)]
    const head = { hmxCompanyId: shop.addPartner('甲'), hmxStorehouseId: '2', hmxProductionPlanInfoList }
    const plan = await audited(plans, { productionPlanPage: head }, 'productionPlanOrderPage')
    const [tables, chairs] = plan.hmxProductionPlanInfoList.map((planned: { id: string }) => calling(planned, 37))

    const products = [line(table, 5, 0, tables), line(chair, 10, 0, chairs)]
    const named = products.map((product) => ({ ...product, claimMaterialType: 1 }))
    const pickedLines = materials(taken).map(([id, number]) => line(id, number, 0))
    const picking = audited(pickings, picked(...named, ...pickedLines))
    await expect(picking).rejects.toThrow('椅子没有生产模板：其他成品按模板用料')
    // The refused picking is saved all the same. A page of one bill is enough to find it, as the
    // list begins with the newest.
    const [{ id }] = (await shop.ask(`GET ${pickings}/list`, { pageSize: 1 })).records
    await command(pickings, id, commandCodes.audit, { compulsory: 1 })
    if (later) await addTemplate(chair, Object.fromEntries(materials(later)))
    const receive = (part: object, consent = {}) =>
      audited(receipts, received(part), 'productReceiveOrderPage', consent)
    for (const part of [line(chair, 4, 0, chairs), line(table, 5, 0, tables)])
      await receive(part, bought ? { compulsory: 1 } : {})
    const last = line(chair, 6, 0, chairs)
    if (left) await expect(receive(last)).rejects.toThrow('椅子没有领料')
    await receive(last, { compulsory: 1, recomputesCosts: 1 })
    expect([...[table, chair].map((goods) => stockOf(goods, '2').costPrice), inProduction()]).toEqual([...costs, left])
  },
)

test('tables cost their own materials, also if those of chairs are picked with them before their purchase is entered', async () => {
  shop.setParameter('allow_negative_inventory', '1')
  const [chair, cloth] = ['椅子', '布料'].map((name) => shop.addGoods(name))
  await addTemplate(table, { [wood]: 4 })
  await addTemplate(chair, { [cloth]: 1 })
  // An old table at 300 gives the tables a former cost, so the expected value below is an average
  // over it and the five new ones.
  const oldTables = billLine(table, 1, 300, { side: 'in', hmxStorehouseId: '2' })
  shop.command(shop.save(billTypes.receipt, bill(shop.addPartner('乙'), [oldTables])).id, commandCodes.audit)

  const hmxProductionPlanInfoList = [line(table, 5, 0), line(chair, 10, 0)]
  const head = { hmxCompanyId: shop.addPartner('甲'), hmxStorehouseId: '2', hmxProductionPlanInfoList }
  const plan = await audited(plans, { productionPlanPage: head }, 'productionPlanOrderPage')
  const products = hmxProductionPlanInfoList.map((product, index) => ({
    ...product,
    ...calling(plan.hmxProductionPlanInfoList[index], 37),
  }))
  const named = products.map((product) => ({ ...product, claimMaterialType: 1 }))
  const sent = { ...picked(...named, line(wood, 20, 0), line(cloth, 10, 0)), negativeInventory: 1 }
  const { id } = await shop.ask(`POST ${pickings}/add`, sent)
  // The cloth has no stock and no cost yet, so the picking takes it below zero. That was accepted
  // when the bill was saved and is accepted again here, together with a cost of 0.
  await shop.ask(`GET ${pickings}/changeStatus`, {
    id,
    code: commandCodes.audit,
    negativeInventory: 1,
    allowZeroCost: 1,
  })
  await audited(receipts, received(products[0]), 'productReceiveOrderPage')
  // The tables bear the whole 400 for 20 boards, 80 each, although the chairs named beside them
  // have cloth that stands at 0. One old and five new tables are (300 + 400) / 6 on average.
  expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([(300 + 5 * 80) / 6, 0])
})

/** Plans products, and returns their lines as pickings and receipts call them in. */
async function linesOfPlan(...products: ReturnType<typeof line>[]) {
  const head = { hmxCompanyId: shop.addPartner('甲'), hmxStorehouseId: '2', hmxProductionPlanInfoList: products }
  const plan = await audited(plans, { productionPlanPage: head }, 'productionPlanOrderPage')
  // Each result is a function, so a test can call in the same plan line several times with
  // different numbers; without an argument it gives the whole planned quantity. The results keep
  // the order of the arguments.
  return products.map((product, index) => (number = product.number) => ({
    ...product,
    ...calling(plan.hmxProductionPlanInfoList[index], 37),
    number,
  }))
}
/**
 * Marks lines as the products that a picking is for. Receipts take the same lines without this
 * mark.
 */
const named = (...products: object[]) => products.map((product) => ({ ...product, claimMaterialType: 1 }))

test('tables for which a little less wood was picked cost the same, also if each picking names the delivery of their plan', async () => {
  await addTemplate(table, { [wood]: 1 })
  const delivery = shop.addGoods('送货安装', { goodsNatureId: '2' })
  const [tables, service] = await linesOfPlan(line(table, 4, 0), line(delivery, 1, 0))
  for (const number of [2, 2]) await audited(pickings, picked(...named(tables(number), service()), line(wood, 1.8, 0)))
  // Twice 1.8 boards are 72, or 18 for each of four tables, where the template says 20. The
  // receipts of 1, 2 and 1 do not match the two pickings of 2, yet the cost has to be 18 after
  // each, and the service may not take a part.
  for (const number of [1, 2, 1]) {
    await audited(receipts, received(tables(number)), 'productReceiveOrderPage')
    expect(stockOf(table, '2').costPrice).toBe(18)
  }
  expect(inProduction()).toBe(0)
})

test.for([
  { hasTemplate: true, lamps: 'in stock' },
  { hasTemplate: true, lamps: 'on order' },
  { hasTemplate: false, lamps: 'in stock' },
  { hasTemplate: false, lamps: 'on order' },
])('a table takes all materials beside bought lamps that the customer ordered with it: %o', async (given) => {
  const lamp = shop.addGoods('台灯')
  const kind = given.lamps === 'in stock' ? billTypes.receipt : billTypes.purchaseOrder
  const purchase = shop.save(kind, bill(shop.addPartner('乙'), [billLine(lamp, 6, 35, { side: 'in' })]))
  shop.command(purchase.id, commandCodes.audit)
  if (given.hasTemplate) await addTemplate(table, { [wood]: 4 })
  const [tables, lamps] = await linesOfPlan(line(table, 1, 0), line(lamp, 6, 0))
  await audited(pickings, picked(...named(tables(), lamps()), line(wood, 4, 0), line(screws, 10, 0)))
  await audited(receipts, received(tables()), 'productReceiveOrderPage')
  // 4 boards and 10 screws are 85. The template has no screws, and the lamps are named in the same
  // picking, yet the table bears the 5 for the screws, too, since the lamps are bought and not
  // made.
  expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([85, 0])
})

test.for([
  { lamps: 'parts of a table without a template', needs: {}, picked: 2, costs: [156, 35] },
  { lamps: 'parts of a table by its template', needs: { wood: 4, lamp: 1 }, picked: 1, costs: [121, 35] },
  { lamps: 'engraved', needs: { wood: 4 }, picked: 6, costs: [80, 36] },
])('six ordered lamps and a table take their own materials, if the picked lamps are $lamps', async (given) => {
  const lamp = shop.addGoods('台灯')
  const purchase = [billLine(lamp, 20, 35, { side: 'in' })]
  shop.command(shop.save(billTypes.receipt, bill(shop.addPartner('乙'), purchase)).id, commandCodes.audit)
  // Two lamps as parts make the table 80 + 6 + 70 = 156, and one by the template 80 + 6 + 35 =
  // 121. Six lamps that are picked for engraving come back with the screws on them, 35 + 6 / 6 =
  // 36 each, and the table keeps its 80.
  const { wood: boards = 0, lamp: built = 0 } = given.needs
  if (boards) await addTemplate(table, { [wood]: boards, ...(built && { [lamp]: built }) })
  const materials = [line(wood, 4, 0), line(screws, 12, 0), line(lamp, given.picked, 0)]
  // The second round has a new plan for the same goods. The pickings and costs of the first are
  // there by then, and must not move the averages.
  for (const order of ['first', 'second']) {
    const [tables, lamps] = await linesOfPlan(line(table, 1, 0), line(lamp, 6, 0))
    await audited(pickings, picked(...named(tables(), lamps()), ...materials), undefined, { compulsory: 1 })
    await audited(receipts, received(tables()), 'productReceiveOrderPage')
    const receipt = audited(receipts, received(lamps()), 'productReceiveOrderPage')
    if (given.lamps === 'engraved') await receipt
    else {
      // Here the picked lamps are parts of the table, so nothing was picked for the six that were
      // ordered. Receiving them would bring in bought goods once more, which is why the audit
      // asks; the test accepts it to see their cost of 35.
      await expect(receipt).rejects.toThrow('台灯是采购的商品')
      await audited(receipts, received(lamps()), 'productReceiveOrderPage', { compulsory: true })
    }
    expect([order, stockOf(table, '2').costPrice, stockOf(lamp, '2').costPrice]).toEqual([order, ...given.costs])
  }
})

test.for([
  { days: [2, 2], wood: 1, cost: 22 },
  { days: [4], wood: 0.9, cost: 20 },
])(
  'tables take the materials of their day if a bench without a template is named, but made later: %o',
  async (given) => {
    // Two tables a day take 2 boards and 8 screws, 44, or 22 apiece. In the other case 3.6 boards
    // and 16 screws are 80, or 20 for each of four, less than the template says. The bench is
    // named each time but gets nothing from these pickings.
    await addTemplate(table, { [wood]: 1, [screws]: 4 })
    const bench = shop.addGoods('长凳')
    const [tables, benches] = await linesOfPlan(line(table, 4, 0), line(bench, 1, 0))
    let open = 4
    for (const number of given.days) {
      const materials = [line(wood, number * given.wood, 0), line(screws, 4 * number, 0)]
      await audited(pickings, picked(...named(tables(open), benches()), ...materials), undefined, { compulsory: 1 })
      await audited(receipts, received(tables(number)), 'productReceiveOrderPage')
      expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([given.cost, 0])
      open -= number
    }
    // The bench gets a picking of its own at last, three boards or 60, and bears it in full.
    await audited(pickings, picked(...named(benches()), line(wood, 3, 0)))
    await audited(receipts, received(benches()), 'productReceiveOrderPage')
    expect([stockOf(bench, '2').costPrice, inProduction()]).toEqual([60, 0])
  },
)

test.for([
  { hasTemplate: true, early: [10, 0] },
  { hasTemplate: true, early: [8, 0] },
  { hasTemplate: false, early: [10, 0] },
  { hasTemplate: false, early: [8, 0] },
  // Without a template, nothing but their number tells for how many tables it is. The page proposes all that lack a picking.
  { hasTemplate: false, early: [0, 3], isForAll: true },
  { hasTemplate: false, early: [10, 3], isForAll: true },
])(
  'chairs and tables cost their materials if the picking for all was entered after some were received, and names the open ones: %o',
  async ({ hasTemplate, early, isForAll }) => {
    const chair = shop.addGoods('椅子')
    await addTemplate(chair, { [wood]: 2 })
    // With no template, a table in stock at 22 gives a known cost to those that come in before
    // their picking.
    if (hasTemplate) await addTemplate(table, { [wood]: 1, [screws]: 4 })
    else openingOf(table, '2', 1, 22)
    const products = await linesOfPlan(line(chair, 10, 0), line(table, 5, 0))
    const made = (numbers: number[]) => products.flatMap((one, index) => (numbers[index] ? one(numbers[index]) : []))
    // The picking names what the early receipts have left open, or everything. In both cases it
    // holds the materials of the whole plan: 25 boards and 20 screws are 510, which is 10 chairs
    // at 40 and 5 tables at 22.
    const open = [10 - early[0], 5 - early[1]]

    await audited(receipts, received(...made(early)), 'productReceiveOrderPage')
    await audited(
      pickings,
      picked(...named(...made(isForAll ? [10, 5] : open)), line(wood, 25, 0), line(screws, 20, 0)),
      undefined,
      { compulsory: 1 },
    )
    for (const part of [
      [0, 1],
      [open[0], open[1] - 1],
    ])
      await audited(receipts, received(...made(part)), 'productReceiveOrderPage')
    expect([...[chair, table].map((goods) => stockOf(goods, '2').costPrice), inProduction()]).toEqual([40, 22, 0])
  },
)

test('tables whose materials are picked daily from two warehouses cost the same each day', async () => {
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  openingOf(screws, '2', 100, 50)
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  for (const day of [1, 2, 3, 4]) {
    const product = line(table, 3, 0, { claimMaterialType: 1, ...ofPlan })
    await audited(pickings, picked(product, line(wood, 3, 0)))
    // Boards and screws leave two warehouses in two pickings that name the same three tables. They
    // may not be taken as materials for six: together they are 60 + 6 = 66, for three tables at
    // 22.
    await audited(pickings, { ...picked(product, line(screws, 12, 0)), hmxOutStorehouseId: '2' })
    await audited(receipts, received(line(table, 3, 0, ofPlan)), 'productReceiveOrderPage')
    expect([day, stockOf(table, '2').costPrice, inProduction()]).toEqual([day, 22, 0])
  }
})

test.each(['the template is changed', 'others are picked by a new template', 'others were picked by an old template'])(
  'tables cost the materials that were picked for them, also if %s before they are received',
  async (change) => {
    // By the larger template a table would be 60. The picking for the plan has 24 boards for 12
    // tables, 40 apiece, and this has to be the cost in all three cases.
    const [smaller, larger] = [2, 3].map((count) => ({
      templateName: `${count}块木板`,
      goodsId: table,
      hmxProductionMaterialList: [{ goodsId: wood, count }],
    }))
    const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
    // Without the plan line, the picking is for 12 other tables while a plan for the same product
    // is open. The audit has a question about that, hence the consent.
    const pick = (wooden: number, more = {}) => {
      const bill = picked(line(table, 12, 0, { claimMaterialType: 1, ...more }), line(wood, wooden, 0))
      return audited(pickings, bill, undefined, { compulsory: 1, recomputesCosts: 1 })
    }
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
    expect(stockOf(table, '2')).toMatchObject({ number: 12, costPrice: 40 })
  },
)

// Each row gives the numbers of boards, screws and old boards. An old board costs 20 like a new
// one, so whichever way 12 of them are mixed, and in one picking or two, a table is 20 + 2 = 22.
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
  openingOf(boards, '1', 12, 240)
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  for (const numbers of amounts) {
    const materials = [wood, screws, boards].flatMap((id, index) => (numbers[index] ? line(id, numbers[index], 0) : []))
    await audited(pickings, picked(line(table, 12, 0, { claimMaterialType: 1, ...ofPlan }), ...materials))
  }
  for (const number of [3, 9]) {
    await audited(receipts, received(line(table, number, 0, ofPlan)), 'productReceiveOrderPage')
    expect(stockOf(table, '2').costPrice).toBe(22)
  }
  expect(inProduction()).toBe(0)
})

test('a spoiled board is replaced for the tables, not for the bench without a template that the page names, too', async () => {
  await addTemplate(table, { [wood]: 4, [screws]: 4 })
  const bench = shop.addGoods('长凳')
  const [tables, benches] = await linesOfPlan(line(table, 5, 0), line(bench, 3, 0))
  const cloth = shop.addGoods('布')
  openingOf(cloth, '1', 10, 300)
  const materials = [line(wood, 20, 0), line(screws, 20, 0), line(cloth, 3, 0)]
  await audited(pickings, picked(...named(tables(), benches()), ...materials), undefined, { compulsory: 1 })
  await audited(receipts, received(tables(3)), 'productReceiveOrderPage')
  // Four more boards, 80, are for the tables, though the benches are named beside them. Five
  // tables bear 410 + 80 = 490, or 98 apiece; the three benches keep their cloth, 30 each.
  await audited(pickings, picked(...named(tables(2), benches()), line(wood, 4, 0)))
  await audited(receipts, received(tables(2), benches()), 'productReceiveOrderPage', {
    compulsory: 1,
    recomputesCosts: 1,
  })
  expect([stockOf(table, '2').costPrice, stockOf(bench, '2').costPrice]).toEqual([98, 30])
})

test.for([
  { cloth: 4, leather: 4, cost: 47 },
  { cloth: 0, leather: 8, cost: 52 },
])(
  'only the chairs cost more if leather takes the place of their cloth, and was picked for them alone: %o',
  async (given) => {
    const [chair, cloth, leather] = ['椅子', '布', '皮'].map((name) => shop.addGoods(name))
    openingOf(cloth, '1', 10, 400)
    openingOf(leather, '1', 10, 500)
    await addTemplate(table, { [wood]: 4, [screws]: 4 })
    await addTemplate(chair, { [cloth]: 1, [screws]: 4 })
    const [tables, chairs] = await linesOfPlan(line(table, 10, 0), line(chair, 8, 0))
    const lines = [line(leather, given.leather, 0), ...(given.cloth ? [line(cloth, given.cloth, 0)] : [])]
    const common = [line(wood, 40, 0), line(screws, 72, 0)]
    await audited(pickings, picked(...named(tables(), chairs()), ...common))
    // Leather is in no template, and as this picking names the chairs alone, they bear it. 4 of
    // cloth and 4 of leather are 360, or 45 a chair; 8 of leather are 50 a chair; each has 2 more
    // for screws. The tables stay at 80 + 2.
    await audited(pickings, picked(...named(chairs()), ...lines))
    for (const parts of [4, 4]) {
      await audited(receipts, received(tables(5), chairs(parts)), 'productReceiveOrderPage')
      expect([stockOf(table, '2').costPrice, stockOf(chair, '2').costPrice]).toEqual([82, given.cost])
    }
  },
)

test.for([
  // The page proposes all open tables. Those for which materials are picked first are nearly all.
  {
    steps: [
      { named: 12, wood: 10, made: 10 },
      { named: 2, wood: 2, made: 2 },
    ],
    cost: 22,
  },
  // A few boards more than needed come back at the end.
  {
    steps: [
      { named: 12, wood: 14, made: 10 },
      { back: 2, made: 2 },
    ],
    cost: 22,
  },
  // From the second day on, they are made of cheaper boards.
  {
    steps: [
      { named: 4, wood: 4, made: 4 },
      { named: 4, boards: 4, made: 4 },
      { named: 4, boards: 4, made: 4 },
    ],
    cost: 22 - (8 * 5) / 12,
  },
  // Materials are booked after the tables, and the picking names only those that are still open.
  { steps: [{ made: 9 }, { named: 3, wood: 12, made: 2 }, { made: 1 }], cost: 22 },
] as { steps: { named?: number; wood?: number; boards?: number; back?: number; made: number }[]; cost: number }[])(
  'tables that are made over several days cost what was used for them: %j',
  async ({ steps, cost }) => {
    const cheaper = shop.addGoods('松木板')
    openingOf(cheaper, '1', 100, 1500)
    await addTemplate(table, { [wood]: 1, [screws]: 4 })
    const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
    let taken: { id: string; goodsId: string }[] = []
    // A step picks, gives back and receives in this order, and skips what it does not name. The
    // local name boards holds the wood here, and others the cheaper planks.
    for (const { named = 0, wood: boards = 0, boards: others = 0, back, made } of steps) {
      // The screws are for the tables that are really made: 14 boards still get 48 screws, for 12
      // tables. Quantities of 0 are filtered out before the picking is sent.
      const materials = [
        line(wood, boards, 0),
        line(cheaper, others, 0),
        line(screws, 4 * (others || Math.min(boards, 12)), 0),
      ]
      if (named) {
        const sent = picked(
          line(table, named, 0, { claimMaterialType: 1, ...ofPlan }),
          ...materials.filter(({ number }) => number),
        )
        taken = (await audited(pickings, sent)).hmxClaimMaterialOrderInfoList.slice(1)
      }
      // After ten tables, 14 × 20 + 24 − 220 = 84 is left. The two spare boards take 40 of it
      // back, and the last two tables bear 44.
      if (back) await giveBack(taken, [back])
      const { id } = await audited(receipts, received(line(table, made, 0, ofPlan)), 'productReceiveOrderPage')
      // A cheaper plank costs 15 instead of 20, so a table of such a day is worth 17. Each receipt
      // is compared by itself, so that the planks of the second day cannot lower the value of the
      // first.
      const isCheaper = others ? 5 : 0
      expect([made, fromUnits(bookedMoves(id)[0].value)]).toEqual([made, made * (22 - isCheaper)])
    }
    expect(stockOf(table, '2').costPrice).toBeCloseTo(cost, 6)
    expect(inProduction()).toBe(0)
  },
)

test('tables take all that was picked for them, also if these are nearly all of the plan', async () => {
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  // Eleven of twelve tables are nearly the whole plan. They take all of the 242 that was picked
  // for them, and the account is 0 in between: nothing is held back for the twelfth, which has a
  // picking of its own.
  for (const number of [11, 1]) {
    await pickForTables(number, ofPlan)
    await audited(receipts, received(line(table, number, 0, ofPlan)), 'productReceiveOrderPage')
    expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([22, 0])
  }
})

test.for([
  // Other quantities than the templates say.
  { wood: [14, 13], costs: [280, 270] },
  { wood: [14, 13], back: 2, costs: [240, 270] },
])('tables and chairs cost what was picked for each of them, in any order and also audited again: %o', async (each) => {
  const chair = shop.addGoods('椅子')
  // By the templates the tables need 12 boards and the chairs 16, but 14 and 13 are picked for
  // them separately. The tables bear 14 × 20 = 280 and the chairs 260 + 10 for screws = 270, not
  // shares by the templates. With 2 boards back, the tables bear 240.
  await addTemplate(table, { [wood]: 1 })
  await addTemplate(chair, { [wood]: 0.8, [screws]: 1 })
  const head = { hmxCompanyId: shop.addPartner('甲'), hmxStorehouseId: '2' }
  const planned = [table, chair].map((goods, index) => line(goods, [12, 20][index], 0))
  const receive = (made: object) =>
    audited(receipts, received(made), 'productReceiveOrderPage', { compulsory: 1, recomputesCosts: 1 })
  const worth = (ids: string[]) =>
    ids.reduce((sum, id) => sum + bookedMoves(id).reduce((all, { value }) => all + fromUnits(value), 0), 0)
  for (const isTableFirst of [true, false]) {
    const productionPlanPage = { ...head, hmxProductionPlanInfoList: planned }
    const plan = await audited(plans, { productionPlanPage }, 'productionPlanOrderPage')
    const [ofTables, ofChairs] = plan.hmxProductionPlanInfoList.map((one: { id: string }) => calling(one, 37))
    const pick = (product: object, ...materials: object[]) =>
      audited(pickings, picked({ ...product, claimMaterialType: 1 }, ...materials), undefined, {
        compulsory: 1,
        recomputesCosts: 1,
      })
    const [ofTable, ofChair] = each.wood.map((number) => line(wood, number, 0))
    const picking = await pick(line(table, 12, 0, ofTables), ofTable)
    await pick(line(chair, 20, 0, ofChairs), ofChair, line(screws, 20, 0))

    const tables = async () => [
      (await receive(line(table, 5, 0, ofTables))).id,
      (await receive(line(table, 7, 0, ofTables))).id,
    ]
    const chairs = async () => [(await receive(line(chair, 20, 0, ofChairs))).id]
    const early = isTableFirst ? await tables() : await chairs()
    // The tables stay at index 0 and the chairs at 1, whichever came in first, so that their
    // totals can be compared with the expected costs.
    const made = isTableFirst ? [early] : [[], early]
    if (!isTableFirst) made[0] = await tables()
    if (each.back) {
      const ofPicking = calling(picking.hmxClaimMaterialOrderInfoList[1], billTypes.picking)
      const sent = { hmxStorehouseId: '1', returnedMaterialOrderInfoList: [line(wood, each.back, 0, ofPicking)] }
      const { id } = await shop.ask(`POST ${returns}/add`, sent)
      // The chairs that may be open yet were not made of this wood.
      await expect(command(returns, id, commandCodes.audit)).rejects.toThrow('成品入库单')
      await command(returns, id, commandCodes.audit, { compulsory: 1, recomputesCosts: 1 })
    }
    if (isTableFirst) made[1] = await chairs()
    // Each receipt is un-audited and audited again by itself while the others stay booked, so it
    // has to find its own materials and not those of the others.
    for (const id of made.flat())
      for (const code of [commandCodes.unaudit, commandCodes.audit])
        await command(receipts, id, code, { compulsory: 1, recomputesCosts: 1 })
    expect([...made.map(worth), inProduction()]).toEqual([...each.costs, 0])
  }
})

test('materials that come back after most of the tables came in lower the cost of the last ones', async () => {
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  const taken = await pickForTables(12, ofPlan)
  const receive = (number: number) =>
    audited(receipts, received(line(table, number, 0, ofPlan)), 'productReceiveOrderPage', {
      compulsory: 1,
      recomputesCosts: 1,
    })
  await receive(8)
  // The tables were glued.
  await giveBack(taken, [0, 48])
  // Of the 264 for 12 sets, 240 is left without the screws, 20 for each of 12 tables. The last
  // four take 80, and the account can only be 0 if the first eight now stand at 160. The consent
  // sent with this receipt lets them be computed anew.
  const { id } = await receive(4)
  expect([fromUnits(bookedMoves(id)[0].value), inProduction()]).toEqual([4 * 20, 0])
})

test('spare materials that come back before the last tables are received lower the cost of these', async () => {
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  // 15 sets are 330, though 12 tables are named. Six tables take 132, the 3 spare sets bring back
  // 66, and 132 remains for the last six.
  const taken = await pickForTables(15, ofPlan, 12)
  await audited(receipts, received(line(table, 6, 0, ofPlan)), 'productReceiveOrderPage')
  await giveBack(taken, [3, 12])
  for (const number of [2, 2, 2])
    await audited(receipts, received(line(table, number, 0, ofPlan)), 'productReceiveOrderPage')
  expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([22, 0])
})

test.each([
  { back: [4, 12], parts: [3, 1], cost: 43.5 },
  { back: [4, 12], parts: [4], cost: 43.5 },
  { back: [2, 10], parts: [3, 1], cost: 53.75 },
  // That is all that two tables need, so they are made another day.
  { back: [6, 20], parts: [2], cost: 65 },
])(
  'tables without a template cost what is left if $back of each material come back: %o',
  async ({ back, parts, cost }) => {
    const chair = shop.addGoods('椅子')
    await addTemplate(chair, { [wood]: 1, [screws]: 2 })
    const [tables, chairs] = await linesOfPlan(line(table, 4, 0), line(chair, 20, 0))
    // The chairs are picked for by themselves, with a little more wood than they need.
    await audited(pickings, picked(...named(chairs()), line(wood, 22, 0), line(screws, 40, 0)))
    // 12 boards and 40 screws are 260. Less 4 and 12 they are 174, or 43.5 for each of 4 tables;
    // less 2 and 10 they are 215, or 53.75. If half comes back and two tables are made, they bear
    // the other half, 65 each.
    const taken = await audited(pickings, picked(...named(tables()), line(wood, 12, 0), line(screws, 40, 0)))
    await giveBack(taken.hmxClaimMaterialOrderInfoList.slice(1), back)
    for (const number of parts) {
      await audited(receipts, received(tables(number)), 'productReceiveOrderPage')
      expect(stockOf(table, '2').costPrice).toBe(cost)
    }
    await audited(receipts, received(chairs()), 'productReceiveOrderPage')
    // The chairs keep the two extra boards that were picked for them: (440 + 20) / 20 = 23. The
    // tables got none of that wood.
    expect([stockOf(chair, '2').costPrice, inProduction()]).toEqual([23, 0])
  },
)

test('a return asks about materials of a plan whose picking it does not call in', async () => {
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  // Gives materials back without calling in a picking line. The save passes and the question comes
  // with the audit, so the flags of consent are sent there.
  async function giveBackByHand(materials: string[], consent = {}) {
    const returnedMaterialOrderInfoList = materials.map((id) => line(id, 1, 0))
    const { id } = await shop.ask(`POST ${returns}/add`, { hmxStorehouseId: '1', returnedMaterialOrderInfoList })
    await shop.ask(`GET ${returns}/changeStatus`, { id, code: commandCodes.audit, ...consent })
  }
  await giveBackByHand([wood])

  const product = line(table, 12, 0, { claimMaterialType: 1, ...ofPlan })
  const { orderNumber } = await audited(pickings, picked(product, line(wood, 12, 0)))
  // Wood and screws are returned, but of the two, wood alone was picked for the plan. The message
  // names it with the number of that picking.
  await expect(giveBackByHand([wood, screws])).rejects.toThrow(`木板（${orderNumber}）已领用于生产计划`)
  await giveBackByHand([wood], { compulsory: 1, recomputesCosts: 1 })

  // Rests mostly come back when the last products are in.
  await audited(receipts, received(line(table, 12, 0, ofPlan)), 'productReceiveOrderPage', { compulsory: 1 })
  await expect(giveBackByHand([wood])).rejects.toThrow(`木板（${orderNumber}）已领用于生产计划`)
  // Wood has now also been picked without a plan, later than for the plan, so a return by hand can
  // belong to this picking and passes without a question.
  await audited(pickings, picked(line(wood, 1, 0)))
  await giveBackByHand([wood])
})

test('whole boxes that are picked for a few tables cost them only what they need, and the rest can come back later', async () => {
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  // 24 sets are twice what the 12 named tables need. The first four take 88, as their template
  // says, and 440 stays in the account.
  const taken = await pickForTables(24, ofPlan, 12)
  await audited(receipts, received(line(table, 4, 0, ofPlan)), 'productReceiveOrderPage')
  expect(stockOf(table, '2').costPrice).toBe(22)

  // The last receipt is saved apart from its audit, because its id is needed after the refusal.
  // The 20 sets left are far more than 8 tables need.
  const last = await shop.ask(`POST ${receipts}/add`, received(line(table, 8, 0, ofPlan)))
  const { id } = last.productReceiveOrderPage
  await expect(command(receipts, id, commandCodes.audit)).rejects.toThrow('木板、螺丝的领用数量远超所需')
  await giveBack(taken, [12, 48])
  // With 12 boards and 48 screws back, 8 sets or 176 are left for 8 tables, and the receipt that
  // was refused passes without consent.
  await command(receipts, id, commandCodes.audit)
  expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([22, 0])
})

test('whole boxes cost the tables only what they need, also if another box is picked later', async () => {
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  const pick = async (number: number, ...materials: object[]) => {
    const product = line(table, number, 0, { claimMaterialType: 1, ...ofPlan })
    return (await audited(pickings, picked(product, ...materials))).hmxClaimMaterialOrderInfoList.slice(1)
  }
  const first = await pick(12, line(wood, 20, 0), line(screws, 48, 0))
  await audited(receipts, received(line(table, 6, 0, ofPlan)), 'productReceiveOrderPage')
  const second = await pick(6, line(screws, 24, 0))
  await audited(receipts, received(line(table, 4, 0, ofPlan)), 'productReceiveOrderPage')
  expect(stockOf(table, '2').costPrice).toBe(22)

  const last = await shop.ask(`POST ${receipts}/add`, received(line(table, 2, 0, ofPlan)))
  const { id } = last.productReceiveOrderPage
  await expect(command(receipts, id, commandCodes.audit)).rejects.toThrow('木板、螺丝的领用数量远超所需')
  // The first picking had 8 boards too many and the second 24 screws. Without them 12 and 48 are
  // left, 264 in all. Ten tables have taken 220 of it, so the last two bear 44.
  await giveBack(first, [8])
  await giveBack(second, [24])
  await command(receipts, id, commandCodes.audit)
  expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([22, 0])
})

test('more tables than planned that are made of the same whole boxes cost no more than these', async () => {
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  // 20 sets are for 20 tables in the end, although 12 were planned and named. Four take 88 and the
  // other sixteen the remaining 352, so nothing is too much and the last audit has no question.
  await pickForTables(20, ofPlan, 12)
  await audited(receipts, received(line(table, 4, 0, ofPlan)), 'productReceiveOrderPage')
  await audited(receipts, received(line(table, 16, 0, ofPlan)), 'productReceiveOrderPage')
  expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([22, 0])
})

test('spare materials that do not come back are a part of the last products', async () => {
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  await pickForTables(24, ofPlan, 12)
  const { id } = (await shop.ask(`POST ${receipts}/add`, received(line(table, 12, 0, ofPlan)))).productReceiveOrderPage
  // With consent the 12 tables bear all 24 sets: 528 / 12 = 44, twice what the template says.
  await shop.ask(`GET ${receipts}/changeStatus`, { id, code: commandCodes.audit, compulsory: 1, recomputesCosts: 1 })
  expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([44, 0])
})

test.for([
  { sizes: [6, 6], back: 12, values: [132, 132] },
  { sizes: [5, 7], back: 12, values: [110, 154] },
  { sizes: [5, 7], back: 0, values: [220, 308] },
])(
  'tables are made from the whole boxes that were picked for the first of them: %o',
  async ({ sizes, back, values }) => {
    await addTemplate(table, { [wood]: 1, [screws]: 4 })
    const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
    const taken = await pickForTables(24, ofPlan, 6)
    const receive = async (number: number) => {
      const saved = await shop.ask(`POST ${receipts}/add`, received(line(table, number, 0, ofPlan)))
      return saved.productReceiveOrderPage.id as string
    }
    const [first, last] = [await receive(sizes[0]), await receive(sizes[1])]
    await command(receipts, first, commandCodes.audit)
    await expect(command(receipts, last, commandCodes.audit)).rejects.toThrow('领用数量远超所需')
    if (back) await giveBack(taken, [back, 4 * back])
    // With 12 sets back, 264 is left, and 5 and 7 tables cost 110 and 154. With none back, the
    // consent spreads 528 over all twelve, 44 apiece. That reaches the first receipt, too, which
    // was audited before without a question and now has to show 220.
    await shop.ask(`GET ${receipts}/changeStatus`, {
      id: last,
      code: commandCodes.audit,
      ...(!back && { compulsory: 1, recomputesCosts: 1 }),
    })
    expect([first, last].map((id) => fromUnits(bookedMoves(id)[0].value))).toEqual(values)
    expect(inProduction()).toBe(0)
  },
)

test('tables keep their cost if their receipts are un-audited together after the last one has taken the spare materials', async () => {
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  await pickForTables(24, ofPlan, 12)
  const ids: string[] = []
  // The three receipts together bear 24 sets, 528. At 44 a table, 4, 3 and 5 tables are 176, 132
  // and 220.
  for (const number of [4, 3, 5]) {
    const saved = await shop.ask(`POST ${receipts}/add`, received(line(table, number, 0, ofPlan)))
    const { id } = saved.productReceiveOrderPage
    await shop.ask(`GET ${receipts}/changeStatus`, { id, code: commandCodes.audit, compulsory: 1, recomputesCosts: 1 })
    ids.push(id)
  }
  const values = () => ids.map((id) => fromUnits(bookedMoves(id)[0].value))
  expect(values()).toEqual([176, 132, 220])
  const corrected = ids.slice(0, 2)
  // Both receipts are un-audited before either is audited again, so 308 lies open in the account
  // for a while with the third one still booked. Each has to get its own part back: the first may
  // not take that of the second.
  for (const code of [commandCodes.unaudit, commandCodes.audit])
    for (const id of corrected) await command(receipts, id, code)
  expect(values()).toEqual([176, 132, 220])
})

test('tables cost what was used of the boxes that were picked for them, also if that is less than their template says', async () => {
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  // 20 sets less 8.6 are 11.4 sets, 250.8, for 12 tables. The two receipts bear this in full, a
  // little less than the 264 of the template.
  await giveBack(await pickForTables(20, ofPlan, 12), [8.6, 34.4])
  for (const number of [8, 4])
    await audited(receipts, received(line(table, number, 0, ofPlan)), 'productReceiveOrderPage')
  expect(stockOf(table, '2').costPrice).toBeCloseTo((11.4 * 22) / 12, 6)
  expect(inProduction()).toBe(0)
})

test('half of the tables cost what is left of their wood if the other half comes back, also if their template names it twice', async () => {
  // 0.4 and 0.6 of a board add up to one. This list replaces the one that addTemplate would build,
  // since its object cannot hold the same goods id twice.
  const hmxProductionMaterialList = [0.4, 0.6].map((count) => ({ goodsId: wood, count, price: 20 }))
  await addTemplate(table, {}, { hmxProductionMaterialList })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  const products = line(table, 12, 0, { claimMaterialType: 1, ...ofPlan })
  const taken = (await audited(pickings, picked(products, line(wood, 12, 0)))).hmxClaimMaterialOrderInfoList
  await giveBack(taken.slice(1), [6])
  await audited(receipts, received(line(table, 6, 0, ofPlan)), 'productReceiveOrderPage')
  expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([20, 0])
})

test.each([
  { back: 2, costs: [22, 44, 2] },
  { back: 1, costs: [24.2, 48.4, 2.2] },
])('products cost their materials and the tools that were lost, if $back of 2 come back', async ({ back, costs }) => {
  const [clamp, cloth, chair, cushion] = ['夹具', '布料', '椅子', '坐垫'].map((name) => shop.addGoods(name))
  // A clamp is worth 45 and a piece of cloth 2. By their templates a table is 22, a chair 44 and a
  // cushion 2, so the plan needs 220 + 220 + 10 = 450.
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
  const materials = [line(wood, 20, 0), line(screws, 80, 0), line(cloth, 5, 0), line(clamp, 2, 0)]
  const sent = picked(...products.map((one) => ({ ...one, claimMaterialType: 1 })), ...materials)
  const taken = (await audited(pickings, sent, undefined, { compulsory: 1, recomputesCosts: 1 }))
    .hmxClaimMaterialOrderInfoList
  // A clamp that stays away adds 45, a tenth of the 450, and raises each product by a tenth: 24.2,
  // 48.4 and 2.2. The slice skips the three product lines, so the last of the four numbers is for
  // the clamps.
  await giveBack(taken.slice(products.length), [0, 0, 0, back])
  await audited(receipts, received(...products), 'productReceiveOrderPage')
  expect([...[table, chair, cushion].map((one) => stockOf(one, '2').costPrice), inProduction()]).toEqual([...costs, 0])
})

test.each([[[5]], [[2, 3]]])(
  'a frame that is exchanged after the tables are finished does not come out of the cushions, received as %j',
  async (parts) => {
    const [frame, cloth, cushion] = ['桌架', '布料', '坐垫'].map((name) => shop.addGoods(name))
    // A frame is 90 and a piece of cloth 10, so a table costs 90 + 40 + 2 = 132 and a cushion 10 +
    // 0.5 = 10.5.
    openingOf(frame, '1', 3, 270)
    openingOf(cloth, '1', 5, 50)
    // They have only the screws in common.
    await addTemplate(table, { [frame]: 1, [wood]: 2, [screws]: 4 })
    await addTemplate(cushion, { [cloth]: 1, [screws]: 1 })
    const hmxProductionPlanInfoList = [line(table, 2, 300), line(cushion, 5, 30)]
    const head = { hmxCompanyId: shop.addPartner('甲'), hmxStorehouseId: '2', hmxProductionPlanInfoList }
    const plan = await audited(plans, { productionPlanPage: head }, 'productionPlanOrderPage')
    const [ofTables, ofCushions] = plan.hmxProductionPlanInfoList.map((one: { id: string }) => calling(one, 37))
    const products = [line(table, 2, 0, ofTables), line(cushion, 5, 0, ofCushions)]
    const materials = [line(frame, 2, 0), line(wood, 4, 0), line(cloth, 5, 0), line(screws, 13, 0)]
    const sent = picked(...products.map((one) => ({ ...one, claimMaterialType: 1 })), ...materials)
    const taken = (await audited(pickings, sent)).hmxClaimMaterialOrderInfoList
    await audited(receipts, received(products[0]), 'productReceiveOrderPage')
    // The 52.5 left for the cushions becomes −37.5 when the frame goes back. The other frame,
    // picked below without a plan or product, brings the 90 in again, and the cushions may not
    // take a part in either step.
    await giveBack(taken.slice(products.length), [1], { keepsCosts: 1 })
    // The plan offers no table any more for which the other frame could be picked.
    await audited(pickings, picked(line(frame, 1, 0)))
    for (const part of parts)
      await audited(receipts, received(line(cushion, part, 0, ofCushions)), 'productReceiveOrderPage')
    // Their cloth is left to them. Only their screws can have gone into the tables.
    expect(stockOf(cushion, '2').costPrice).toBeCloseTo(10.5, 6)
  },
)

test.each([
  ['some', [1, 4, 0], [0, 6, 2]],
  ['those of the first', [1, 4, 0], [1, 6, 2]],
  ['all', [1, 4, 0], [3, 7, 0]],
])('products with %s materials in common cost their own, in any order of bills', async (_, ...needed) => {
  const [cloth, chair] = ['布料', '椅子'].map((name) => shop.addGoods(name))
  const materials = [wood, screws, cloth]
  const costs = [20, 0.5, 3]
  // Far more than 25 plans for nine of each product can need, at the cost that the goods have
  // already. So the averages do not move, and no picking fails for lack of stock.
  materials.forEach((goods, index) => openingOf(goods, '1', 9900, 9900 * costs[index]))
  // For a table and for a chair.
  const products = [table, chair].map((goods, index) => {
    // A table is 20 + 4 × 0.5 = 22 in all three cases, and a chair 3 + 6 = 9, 20 + 9 = 29 or 60 +
    // 3.5 = 63.5.
    const needs = needed[index]
    return { goods, needs, cost: needs.reduce((sum, count, material) => sum + count * costs[material], 0) }
  })
  for (const { goods, needs } of products)
    await addTemplate(
      goods,
      Object.fromEntries(materials.flatMap((id, index) => (needs[index] ? [[id, needs[index]]] : []))),
    )
  const neededFor = (numbers: number[]) =>
    materials.map((_, index) => products.reduce((sum, { needs }, which) => sum + needs[index] * numbers[which], 0))

  for (let seed = 1; seed <= 25; seed++) {
    // The seed fixes the whole course of a run, so a failure can be repeated.
    const { roll } = seededRandom(seed)
    const hmxProductionPlanInfoList = products.map(({ goods }) => line(goods, 9, 300))
    const head = { hmxCompanyId: shop.addPartner(`客户${seed}`), hmxStorehouseId: '2', hmxProductionPlanInfoList }
    const plan = await audited(plans, { productionPlanPage: head }, 'productionPlanOrderPage')
    const linesOf = (numbers: number[], more = {}) =>
      products.flatMap(({ goods }, which) =>
        numbers[which]
          ? line(goods, numbers[which], 0, { ...calling(plan.hmxProductionPlanInfoList[which], 37), ...more })
          : [],
      )
    // Earlier runs may have left picked materials in the account, so the comparison below uses the
    // change since the start of this one.
    const before = inProduction()
    const open = [9, 9]
    // taken has the saved lines of a picking, and unused for how many tables and chairs its
    // materials still lie in production. The expected balance is derived from unused alone.
    const picks: { taken: { id: string; goodsId: string }[]; unused: number[] }[] = []
    const steps: string[] = []
    for (let step = 0; step < 9; step++) {
      // Adds up what is still to be used. No more can be received than this, and no more be picked
      // for than is open and not picked for yet.
      const unused = [0, 1].map((which) => picks.reduce((sum, pick) => sum + pick.unused[which], 0))
      const action = ['pick', 'return', 'receive'][roll(3)]
      // A return takes from a single picking and needs the very array of that picking, which is
      // found by identity and lowered below. Before the first picking this is undefined, the
      // numbers become 0 and the step is skipped.
      const from = action === 'return' ? picks[roll(picks.length)]?.unused : unused
      const numbers = [0, 1].map((which) =>
        roll(1 + (action === 'pick' ? open[which] - unused[which] : (from?.[which] ?? 0))),
      )
      if (!numbers.some(Boolean)) continue
      const quantities = neededFor(numbers)
      if (action === 'pick') {
        const lines = materials.flatMap((id, index) => (quantities[index] ? line(id, quantities[index], 0) : []))
        const saved = await audited(pickings, picked(...linesOf(numbers, { claimMaterialType: 1 }), ...lines))
        picks.push({ taken: saved.hmxClaimMaterialOrderInfoList, unused: numbers })
      } else if (action === 'return') {
        const { taken } = picks.find((pick) => pick.unused === from)!
        // taken also has the product lines. Their goods are not among the materials, so the index
        // is −1, no quantity is found, and the 0 leaves them out of the return.
        await giveBack(
          taken,
          taken.map(({ goodsId }) => quantities[materials.indexOf(goodsId)] ?? 0),
        )
        numbers.forEach((number, which) => (from[which] -= number))
      } else {
        const { id } = await audited(receipts, received(...linesOf(numbers)), 'productReceiveOrderPage')
        steps.push(`worth ${bookedMoves(id).map(({ value }) => fromUnits(value))}`)
        // Uses up the oldest pickings first. Which ones does not affect the expected value, since
        // prices stay the same throughout.
        numbers.forEach((number, which) => {
          open[which] -= number
          for (const pick of picks) {
            const used = Math.min(number, pick.unused[which])
            pick.unused[which] -= used
            number -= used
          }
        })
      }
      steps.push(`${action} ${numbers}`)
      const left = products.map(({ cost }, which) => cost * picks.reduce((sum, pick) => sum + pick.unused[which], 0))
      // The steps stand on both sides so that a failure shows the course that led to it. After
      // every step, production has to hold the unused pieces at the cost of their templates.
      expect([steps, inProduction() - before]).toEqual([steps, left[0] + left[1]])
    }
  }
  for (const { goods, cost } of products) expect(stockOf(goods, '2').costPrice).toBe(cost)
})

test('the present cost of a product is no typed cost, but what was typed on its last receipt is', async () => {
  await addTemplate(table, { [wood]: 1 })
  // The tables in stock are worth 55 apiece, so a receipt that brings 55 has taken that figure
  // over, and one board, 20, is the cost. 70 matches nothing known and stands. The second time it
  // equals the last receipt, but there it was typed, so it stands again.
  openingOf(table, '2', 10, 550)
  expect(await valueOfTables(1, 55)).toBe(20)
  expect(await valueOfTables(1, 70)).toBe(70)
  expect(await valueOfTables(1, 70)).toBe(70)
})

test.for([
  { name: 'have no template', needed: 0, typed: 0, isOld: false, costs: [50, 50, 50] },
  { name: 'have a template, and some a typed cost', needed: 2, typed: 70, isOld: false, costs: [70, 40, 40] },
  { name: 'were partly received by an older version', needed: 2, typed: 0, isOld: true, costs: [40, 40, 40] },
])('the last tables of a plan without pickings cost as much as the others, if they $name', async (one) => {
  openingOf(table, '2', 1, 50)
  if (one.needed) await addTemplate(table, { [wood]: one.needed })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  const costs = []
  for (const [index, number] of [6, 4, 2].entries()) {
    // The typed cost belongs to the first receipt; the later ones send 0 and have theirs computed.
    // Without a template that is the 50 of the table in stock, and with one 40 for two boards.
    const made = line(table, number, index ? 0 : one.typed, ofPlan)
    const { id } = await audited(receipts, received(made), 'productReceiveOrderPage')
    // Removes from the first receipt what it had noted in the field taken, so that the later
    // receipts have to reach the same cost without this.
    if (one.isOld && !index) sql("UPDATE bill_lines SET doc = json_remove(doc, '$[0].taken') WHERE id = ?").run(id)
    costs.push(fromUnits(bookedMoves(id)[0].value) / number)
  }
  expect(costs).toEqual(one.costs)
})

test('a product keeps its value when it is audited again, also one from an older version until the bill is saved', async () => {
  await addTemplate(table, { [wood]: 1 })
  const valuesWhenRepeated = async (isOld: boolean) => {
    const { id } = await audited(receipts, received(line(table, 2, 0)), 'productReceiveOrderPage')
    const mark = "json_set(doc, '$[0].unpriced', json('false'), '$[0].isComputed', json('true'))"
    if (isOld) sql(`UPDATE bill_lines SET doc = ${mark} WHERE id = ?`).run(id)
    const read = async () => (await shop.ask(`GET ${receipts}/getBuyOrderById`, { id })).productReceiveOrderPage
    const repeat = async (between?: () => Promise<unknown>) => {
      await command(receipts, id, commandCodes.unaudit)
      await between?.()
      await command(receipts, id, commandCodes.audit)
      return (await read()).orderAllPrice
    }
    const save = async () => shop.ask(`PUT ${receipts}/edit`, { productReceivePage: await read() })
    const unchanged = await repeat()
    // Wood becomes dearer between the audits. In the first run its average goes from 20 to 25, so
    // two tables computed anew would be 50 and not 40. The second run starts from there, hence its
    // 50, and its wood goes on to 33.33.
    openingOf(wood, '1', 100, 100 * (isOld ? 50 : 30))
    return [unchanged, await repeat(), await repeat(save)]
  }
  expect(await valuesWhenRepeated(false)).toEqual([40, 40, 40])
  expect(await valuesWhenRepeated(true)).toEqual([50, 50, 50])
})

test('products that are corrected cost what their materials were worth at that time, by their corrected prices', async () => {
  const leather = shop.addGoods('皮革')
  const buy = (price: number) => {
    const bought = shop.save(
      billTypes.receipt,
      bill(shop.addPartner('甲'), [billLine(leather, 10, price, { side: 'in' })]),
    )
    shop.command(bought.id, commandCodes.audit)
    return bought
  }
  const first = buy(20)
  await addTemplate(table, { [leather]: 1 })
  const { id } = await audited(receipts, received(line(table, 2, 0)), 'productReceiveOrderPage')
  const read = async () => (await shop.ask(`GET ${receipts}/getBuyOrderById`, { id })).productReceiveOrderPage
  async function correctRemark() {
    await command(receipts, id, commandCodes.unaudit)
    await shop.ask(`PUT ${receipts}/edit`, { productReceivePage: { ...(await read()), remark: '白色' } })
    await command(receipts, id, commandCodes.audit)
    return (await read()).orderAllPrice
  }
  // The new leather raises the average to 55, but the tables were made when it was 20, so a
  // corrected remark leaves them at 40.
  buy(90)
  expect(await correctRemark()).toBe(40)
  shop.command(first.id, commandCodes.unaudit)
  // Now the price of the first purchase itself is corrected, from 20 to 30. The tables follow to
  // 60, and still have no part of the later leather at 90.
  shop.save(billTypes.receipt, { ...first, lines: [billLine(leather, 10, 30, { side: 'in' })] })
  shop.command(first.id, commandCodes.audit)
  expect(await correctRemark()).toBe(60)
})

test('materials have the average of the warehouses that hold them, else their last cost, else that of their own template', async () => {
  const [leg, paint, varnish] = ['桌腿', '油漆', '清漆'].map((name) => shop.addGoods(name))
  const work = shop.addGoods('打磨', { goodsNatureId: '2' })
  const sellOut = (goods: string, storehouse: string) =>
    audited(pickings, { ...picked(line(goods, 1, 0)), hmxOutStorehouseId: storehouse })
  // One board at 100 comes into warehouse 2 and leaves it again. As that warehouse holds none
  // afterwards, wood counts with the 20 of warehouse 1.
  openingOf(wood, '2', 1, 100)
  await sellOut(wood, '2')
  openingOf(paint, '2', 1, 3)
  await sellOut(paint, '2')
  openingOf(paint, '1', 1, 7)
  await sellOut(paint, '1')
  // Paint is sold out in both warehouses, and its last cost of 7 counts, not the 3 before it. The
  // varnish is in stock at no value and stays at 0. Legs have neither stock nor a former cost and
  // are computed by their template: 10 + 1 = 11.
  openingOf(varnish, '1', 5, 0)
  await addTemplate(leg, { [wood]: 0.5, [screws]: 2 })
  await addTemplate(table, { [wood]: 1, [leg]: 4, [paint]: 1, [varnish]: 2, [work]: 3 })
  // A table is 20 for its board, 44 for four legs and 7 for paint; the varnish and the service add
  // nothing. That makes 71, or 142 for two.
  expect(await valueOfTables(2, 0)).toBe(2 * (20 + 4 * (10 + 1) + 7))
})

test.each([
  { former: 25, cost: 40 },
  { former: 60, cost: 60 },
])(
  'tables with a new material, whose purchase is entered later, cost at least the other materials: %o',
  async ({ former, cost }) => {
    shop.setParameter('allow_negative_inventory', '1')
    const ribbon = shop.addGoods('丝带')
    openingOf(table, '2', 1, former)
    await addTemplate(table, { [wood]: 2, [ribbon]: 1 })
    const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
    const product = line(table, 12, 0, { claimMaterialType: 1, ...ofPlan })
    const sent = { ...picked(product, line(wood, 24, 0), line(ribbon, 12, 0)), negativeInventory: 1 }
    const { id } = await shop.ask(`POST ${pickings}/add`, sent)
    const accepted = { negativeInventory: 1, allowZeroCost: 1 }
    await shop.ask(`GET ${pickings}/changeStatus`, { id, code: commandCodes.audit, ...accepted })
    // The boards alone are 40 a table. A former cost of 25 is below that, so 40 counts; one of 60
    // leaves room for the ribbon, which has no cost yet, and is kept. A table that is received
    // without the plan gets the same.
    expect(await valueOfTables(12, 0, ofPlan)).toBe(12 * cost)
    expect(await valueOfTables(1, 0)).toBe(cost)
  },
)

test.each([0, 30])(
  'products with water, which nobody buys, follow the price of soap, after an opening cost of %i',
  async (opening) => {
    shop.setParameter('allow_negative_inventory', '1')
    shop.setParameter('allow_zero_cost', '1')
    const [cleaner, water, soap] = ['洁厕液', '自来水', '原液'].map((name) => shop.addGoods(name))
    // An opening cost of 30 with soap at 20 leaves 10 for the water. This part stays while the
    // soap gets cheaper: 30, 28 and 25 apiece. Without it the water adds nothing.
    if (opening) openingOf(cleaner, '2', 1, opening)
    await addTemplate(cleaner, { [water]: 1, [soap]: 1 })
    const values: number[] = []
    // Ten of the soap are bought and ten picked each time, so none is left over and its cost is
    // exactly the price of that round.
    for (const price of [20, 18, 15]) {
      const purchase = bill(shop.addPartner(`甲${price}`), [billLine(soap, 10, price, { side: 'in' })])
      shop.command(shop.save(billTypes.receipt, purchase).id, commandCodes.audit)
      const materials = [line(water, 10, 0), line(soap, 10, 0)]
      const { id } = await shop.ask(`POST ${pickings}/add`, { ...picked(...materials), negativeInventory: 1 })
      await shop.ask(`GET ${pickings}/changeStatus`, { id, code: commandCodes.audit, negativeInventory: 1 })
      const receipt = await audited(receipts, received(line(cleaner, 10, 0)), 'productReceiveOrderPage')
      values.push(fromUnits(bookedMoves(receipt.id)[0].value))
    }
    // The opening cost tells that of the water.
    expect(values).toEqual(opening ? [300, 280, 250] : [200, 180, 150])
  },
)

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
  await addTemplate(shed, { [wall]: 6, [board]: 20 })
  await addTemplate(kennel, { [board]: 15, [paint]: 2 })
  const [sheds, kennels] = await linesOfPlan(line(shed, 3, 0), line(kennel, 10, 0))
  // Cypress at 13 takes the place of the boards in the sheds: 6 × 150 + 20 × 13 = 1160. The 150
  // boards picked for the kennels make 15 × 10 + 2 × 42 = 234. Sheds that took boards by their
  // template would leave too few for the kennels.
  const pickSheds = () => audited(pickings, picked(...named(sheds()), line(wall, 18, 0), line(cypress, 60, 0)))
  const pickKennels = () => audited(pickings, picked(...named(kennels()), line(board, 150, 0), line(paint, 20, 0)))
  const receive = (made: object) => audited(receipts, received(made), 'productReceiveOrderPage')

  const [pickFirst, pickNext] = first.picked === 'sheds' ? [pickSheds, pickKennels] : [pickKennels, pickSheds]
  await pickFirst()
  await pickNext()
  for (const made of first.received === 'sheds' ? [sheds, kennels] : [kennels, sheds]) await receive(made())
  expect([shed, kennel].map((goods) => stockOf(goods, '2').costPrice)).toEqual([1160, 234])
})

test.each([
  { days: ['glass', 'acrylic'], costs: [32, 36] },
  { days: ['acrylic', 'glass'], costs: [36, 32] },
  { days: ['museum', 'museum'], costs: [64, 64] },
  { days: ['glass', 'museum'], costs: [32, 64] },
  { days: ['acrylic', 'acrylic'], costs: [36, 36], isPickedAlone: true },
])('small frames of $days leave the glass to the large ones', async ({ days, costs, isPickedAlone }) => {
  const prices = { moulding: 12, glass: 8, acrylic: 12, museum: 40 }
  const ids = Object.fromEntries(Object.keys(prices).map((name) => [name, shop.addGoods(name)]))
  for (const [name, price] of Object.entries(prices)) openingOf(ids[name], '1', 1000, 1000 * price)
  const [small, large] = ['小框', '大框'].map((name) => shop.addGoods(name))
  // With glass a small frame is 24 + 8 = 32, with acrylic 36 and with museum glass 64. A large one
  // is 36 + 16 = 52, and has to stay so whatever the small ones are made of.
  await addTemplate(small, { [ids.moulding]: 2, [ids.glass]: 1 })
  await addTemplate(large, { [ids.moulding]: 3, [ids.glass]: 2 })
  const [ofSmall, ofLarge] = await linesOfPlan(line(small, 40, 0), line(large, 10, 0))
  const pick = (made: object, ...materials: object[]) => audited(pickings, picked(...named(made), ...materials))
  const receive = async (made: object) => {
    const { id } = await audited(receipts, received(made), 'productReceiveOrderPage', {
      compulsory: 1,
      keepsCosts: 1,
    })
    return fromUnits(bookedMoves(id)[0].value)
  }

  const values: number[] = []
  for (const glass of days) {
    const materials = [line(ids.moulding, 40, 0), line(ids[glass], 20, 0)]
    // In the last case moulding and acrylic are taken in two pickings, so the one with the acrylic
    // does not show by itself that something else than glass completes the frames.
    for (const together of isPickedAlone ? materials.map((one) => [one]) : [materials])
      await pick(ofSmall(20), ...together)
    await pick(ofLarge(5), line(ids.moulding, 15, 0), line(ids.glass, 10, 0))
    values.push(await receive(ofSmall(20)), await receive(ofLarge(5)))
  }
  expect(values).toEqual([20 * costs[0], 5 * 52, 20 * costs[1], 5 * 52])
})

test('the audit asks if products cost much more than the former ones, since pickings name more than one day', async () => {
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  const pick = (open: number) =>
    audited(pickings, picked(line(table, open, 0, { claimMaterialType: 1, ...ofPlan }), line(wood, 9, 0)))
  // Nine boards, 180, are for 12 open tables, so the first six bear half, 15 apiece. The next nine
  // are for six tables, which with the other half makes 270, or 45 apiece, three times as much.
  await pick(12)
  await audited(receipts, received(line(table, 6, 0, ofPlan)), 'productReceiveOrderPage')
  await pick(6)
  const { productReceiveOrderPage: last } = await shop.ask(`POST ${receipts}/add`, received(line(table, 6, 0, ofPlan)))
  const audit = { id: last.id, code: commandCodes.audit }
  const ask = (user: Pick<typeof shop, 'ask'>) => user.ask(`GET ${receipts}/changeStatus`, audit)
  await expect(ask(shop)).rejects.toThrow('桌子的成本为45.00，通常约15.00')
  // Who may not see costs gets the question without the figures. The refusal has left the receipt
  // as it was, so both users can ask about the same one.
  await expect(ask(shop.hire({ 成品入库: ['view', 'verify'] }))).rejects.toThrow('桌子的成本与通常相差很大')
})

test.for([
  { planks: [4, 4, 8], asks: true },
  { planks: [4, 8, 4], asks: false },
])('products without a template are compared with former plans if these cost alike: %o', async ({ planks, asks }) => {
  const receive = async (number: number) => {
    // Each receipt has its own plan for four tables; 4 boards make 20 a table and 8 make 40. After
    // 20 and 20, a cost of 40 is doubtful. After 20 and 40 the former plans do not agree, and
    // nothing is asked.
    const [made] = await linesOfPlan(line(table, 4, 0))
    await audited(pickings, picked(...named(made(4)), line(wood, number, 0)))
    return audited(receipts, received(made(4)), 'productReceiveOrderPage')
  }
  for (const number of planks.slice(0, 2)) await receive(number)
  const last = receive(planks[2])
  if (asks) await expect(last).rejects.toThrow('桌子的成本为40.00，通常约20.00')
  else await last
})

test('the audit asks if the template has the materials of a whole batch', async () => {
  // 12 boards and 48 screws are for twelve tables, but the template has them for one. What is
  // picked is therefore a twelfth of what it calls for, and the first part receipt brings this up.
  await addTemplate(table, { [wood]: 12, [screws]: 48 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  const product = line(table, 12, 0, { claimMaterialType: 1, ...ofPlan })
  await audited(pickings, picked(product, line(wood, 12, 0), line(screws, 48, 0)))
  const first = audited(receipts, received(line(table, 5, 0, ofPlan)), 'productReceiveOrderPage')
  await expect(first).rejects.toThrow('的领用数量远低于生产模板')
})

test('the audit asks if a picking or a receipt does not call in the open plan of its products', async () => {
  await addTemplate(table, { [wood]: 1 })
  const plan = await auditedPlan()
  openingOf(wood, '2', 50, 1000)
  const ofPlan = calling(plan.hmxProductionPlanInfoList[0], 37)
  const pick = (more = {}) =>
    audited(pickings, {
      ...picked(line(table, 12, 0, { claimMaterialType: 1, ...more }), line(wood, 12, 0)),
      hmxOutStorehouseId: '2',
    })
  const receive = (more = {}) => audited(receipts, received(line(table, 12, 0, more)), 'productReceiveOrderPage')
  const question = `桌子（${plan.orderNumber}）有未完工的生产计划`
  await expect(pick()).rejects.toThrow(question)
  await pick(ofPlan)
  await expect(receive()).rejects.toThrow(question)
  await receive(ofPlan)
  // All 12 tables are in and the plan is finished, so the picking that was refused at first passes
  // without naming it.
  await pick()
})

test('the audit asks about each part receipt if much less of one material was picked than its template needs', async () => {
  await addTemplate(table, { [wood]: 10, [screws]: 4 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  const product = line(table, 12, 0, { claimMaterialType: 1, ...ofPlan })
  const pick = () => audited(pickings, picked(product, line(wood, 12, 0), line(screws, 48, 0)))
  const picking = await pick()
  const made: string[] = []
  for (const number of [4, 8]) {
    const saved = await shop.ask(`POST ${receipts}/add`, received(line(table, number, 0, ofPlan)))
    // The newest receipt goes to the front, so the loops below begin with it, and the expected
    // values name the eight tables before the four.
    made.unshift(saved.productReceiveOrderPage.id)
    // By the template four tables need 40 boards, more than the 12 that were picked, so they take
    // the whole 264. Nothing is left for the other eight, hence the cost of 0 in the second
    // question. Accepting it spreads the 264 over all twelve, 22 apiece.
    const question = number === 4 ? '木板的领用数量远低于生产模板' : '桌子的成本为0.00，通常约202.00'
    await expect(command(receipts, made[0], commandCodes.audit)).rejects.toThrow(question)
    await command(receipts, made[0], commandCodes.audit, { compulsory: 1, recomputesCosts: 1 })
  }
  const values = () => made.map((id) => fromUnits(bookedMoves(id)[0].value))
  expect(values()).toEqual([8 * 22, 4 * 22])

  // The template is corrected, and the materials are picked by it.
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  for (const id of made) await command(receipts, id, commandCodes.unaudit)
  // The receipts were made of this picking, so they are un-audited before it. Only then is it
  // cancelled, to be replaced by one that follows the corrected template.
  for (const code of [commandCodes.unaudit, commandCodes.cancel]) await command(pickings, picking.id, code)
  await pick()
  for (const id of made) await command(receipts, id, commandCodes.audit)
  expect(values()).toEqual([8 * 22, 4 * 22])
})

test('a picking asks before several products without a template share its materials by pieces', async () => {
  const chair = shop.addGoods('椅子')
  const products = await linesOfPlan(line(table, 4, 0), line(chair, 4, 0))
  const pick = (...made: object[]) => audited(pickings, picked(...named(...made), line(wood, 8, 0)))
  const [tables, chairs] = products.map((made) => made(4))
  await expect(pick(tables, chairs)).rejects.toThrow('桌子、椅子没有生产模板，本单的材料将按数量平均分摊')
  // Once is enough for a plan.
  await audited(pickings, picked(...named(tables, chairs), line(wood, 8, 0)), undefined, { compulsory: 1 })
  await pick(tables, chairs)
  await pick(tables)
  await addTemplate(chair, { [wood]: 2 })
  await pick(tables, chairs)
})

test('a picking asks before different products share a material that only one customer ordered', async () => {
  const [wool, shed, bed] = ['保温棉', '工具房', '种植箱'].map((name) => shop.addGoods(name))
  openingOf(wool, '1', 50, 900)
  await addTemplate(shed, { [wood]: 20 })
  await addTemplate(bed, { [wood]: 2, [screws]: 20 })
  const [sheds, beds] = await linesOfPlan(line(shed, 2, 0), line(bed, 2, 0))
  const pick = (made: object[], ...materials: object[]) => audited(pickings, picked(...named(...made), ...materials))
  // Two sheds need 40 boards, and two beds 4 boards and 40 screws. The insulation is in neither
  // template, and 20 of it at 18 are 360, of which the beds would bear a part if the picking names
  // both.
  const standard = [line(wood, 44, 0), line(screws, 40, 0)]
  const question = '保温棉不在生产模板中，成本将由本单的全部成品分摊'
  await expect(pick([sheds(), beds()], ...standard, line(wool, 20, 0))).rejects.toThrow(question)
  await pick([sheds(), beds()], ...standard, line(wool, 0.5, 0))
  await pick([sheds()], line(wool, 20, 0))
  for (const made of [sheds(), beds()])
    await audited(receipts, received(made), 'productReceiveOrderPage', { compulsory: 1, recomputesCosts: 1 })
  // The half m² that is worth less than a tenth of the beds is shared.
  const costs = [shed, bed].map((goods) => stockOf(goods, '2').costPrice)
  // The shared half is worth 9 and is split by value, 800 to 100: 8 for the sheds and 1 for the
  // beds. The 360 was picked for the sheds alone and stays with them.
  expect(costs).toEqual([(800 + 8 + 360) / 2, (100 + 1) / 2])
})

test('a picking asks for whom another motor is, also if the castings came from another warehouse', async () => {
  const [casting, motor, better, small, large] = ['铸件', '电机', '防爆电机', '管道泵', '离心泵'].map((name) =>
    shop.addGoods(name),
  )
  openingOf(casting, '2', 50, 20_000)
  openingOf(motor, '1', 50, 20_000)
  openingOf(better, '1', 50, 60_000)
  for (const pump of [small, large]) await addTemplate(pump, { [casting]: 1, [motor]: 1 })
  const pumps = (await linesOfPlan(line(small, 3, 0), line(large, 3, 0))).map((made) => made())
  // The castings leave warehouse 2 in a picking of their own, so the one with the motors does not
  // have them. Six pumps need six motors, of which three are the better ones at 1200 instead of
  // 400, and nothing tells which pumps get these.
  await audited(pickings, { ...picked(...named(...pumps), line(casting, 6, 0)), hmxOutStorehouseId: '2' })
  const pick = () => audited(pickings, picked(...named(...pumps), line(motor, 3, 0), line(better, 3, 0)))
  await expect(pick()).rejects.toThrow('防爆电机不在生产模板中')
})

test.each([
  { boards: 58, glasses: 0, asks: true },
  { boards: 40, glasses: 0, asks: false },
  { boards: 58, glasses: 20, asks: false },
])('a picking of $boards boards and $glasses glasses asks if boards replace the glass: $asks', async (given) => {
  const [glass, shelf] = ['玻璃', '架子'].map((name) => shop.addGoods(name))
  openingOf(glass, '1', 50, 1000)
  await addTemplate(table, { [wood]: 4 })
  await addTemplate(shelf, { [glass]: 2 })
  // Ten tables need 40 boards and ten shelves 20 glasses. With 58 boards and no glass, 18 boards
  // are too many where the glass is missing. With 40 boards nothing is too many, and with all
  // glasses there the extra boards replace none.
  const products = (await linesOfPlan(line(table, 10, 0), line(shelf, 10, 0))).map((made) => made())
  const materials = [line(wood, given.boards, 0), ...(given.glasses ? [line(glass, given.glasses, 0)] : [])]
  const pick = audited(pickings, picked(...named(...products), ...materials))
  if (given.asks) await expect(pick).rejects.toThrow('木板的领用数量多于生产模板，玻璃不足')
  else await pick
})

test.each([
  { some: 'half of 10 chargers get', housings: [5, 105], asks: true },
  { some: 'none of 10 chargers gets', housings: [10, 100], asks: false },
  { some: 'none, but one is spoiled: ', housings: [10, 101], asks: false },
])('a picking asks if $some the housing of 100 larger ones: $asks', async ({ housings, asks }) => {
  const [board, plain, metal, small, large] = ['线路板', '塑料壳', '铝壳', '充电器', '双口充电器'].map((name) =>
    shop.addGoods(name),
  )
  openingOf(board, '1', 300, 2100)
  openingOf(plain, '1', 100, 200)
  openingOf(metal, '1', 200, 2000)
  await addTemplate(small, { [board]: 1, [plain]: 1 })
  await addTemplate(large, { [board]: 2, [metal]: 1 })
  const products = (await linesOfPlan(line(small, 10, 0), line(large, 100, 0))).map((made) => made())
  // Ten small and a hundred large chargers need 210 boards, 10 plastic housings and 100 of metal.
  // 5 and 105 add up to the right number, so five small ones seem to get metal. 101 beside all ten
  // of plastic is merely one too many.
  const materials = [line(board, 210, 0), line(plain, housings[0], 0), line(metal, housings[1], 0)]
  const pick = audited(pickings, picked(...named(...products), ...materials))
  if (asks) await expect(pick).rejects.toThrow('铝壳的领用数量多于生产模板，塑料壳不足')
  else await pick
})

test('a picking asks if a material takes the place of a part of another one that different products need', async () => {
  const [glass, acrylic, small, large] = ['玻璃', '亚克力', '小框', '大框'].map((name) => shop.addGoods(name))
  openingOf(glass, '1', 100, 800)
  openingOf(acrylic, '1', 100, 1200)
  await addTemplate(small, { [screws]: 2, [glass]: 1 })
  await addTemplate(large, { [screws]: 4, [glass]: 2 })
  const [ofSmall, ofLarge] = await linesOfPlan(line(small, 10, 0), line(large, 5, 0))
  const pick = (...materials: object[]) =>
    audited(pickings, picked(...named(ofSmall(), ofLarge()), line(screws, 40, 0), ...materials))
  // The frames need 20 glasses, one for each of 10 small ones and two for each of 5 large ones.
  // Half of them are acrylic, and since the picking names both products, it is open who gets it.
  await expect(pick(line(glass, 10, 0), line(acrylic, 10, 0))).rejects.toThrow('亚克力不在生产模板中')
  // The glass of a customer costs nothing.
  const own = shop.addGoods('来料玻璃')
  openingOf(own, '1', 100, 0)
  openingOf(screws, '1', 40, 8)
  shop.setParameter('allow_zero_cost', '1')
  // Glass that costs nothing is asked about as well, since whoever gets it bears less of the glass
  // that was paid for.
  await expect(pick(line(glass, 10, 0), line(own, 10, 0))).rejects.toThrow('来料玻璃不在生产模板中')
  await expect(pick(line(acrylic, 20, 0))).rejects.toThrow('亚克力不在生产模板中')
})

test('a picking for a special order asks for one of its own if it also names tables', async () => {
  await addTemplate(table, { [wood]: 4, [screws]: 16 })
  const bench = shop.addGoods('长凳')
  const [tables, benches] = await linesOfPlan(line(table, 6, 0), line(bench, 1, 0))
  const pick = (made: object[], boards: number, packed: number, consent = {}) =>
    audited(pickings, picked(...named(...made), line(wood, boards, 0), line(screws, packed, 0)), undefined, consent)
  // The materials are meant for the bench, which has no template, but the tables are named as well
  // and would take them by theirs.
  await expect(pick([tables(), benches()], 10, 12)).rejects.toThrow('将长凳和其他成品分开领料')
  await pick([benches()], 10, 12)
  // Eight boards and 40 screws are for two tables at 88, with eight screws to spare. The bench has
  // 200 + 6 = 206 from the picking of its own.
  await pick([tables(), benches()], 8, 40, { compulsory: 1 })
  for (const made of [tables(2), benches()]) await audited(receipts, received(made), 'productReceiveOrderPage')
  const costs = [table, bench].map((goods) => Math.round(stockOf(goods, '2').costPrice))
  expect(costs).toEqual([88, 206])
})

test('the products of a picking name their plans, since two customers can have ordered the same', async () => {
  const ordered = [await auditedPlan(), await auditedPlan()]
  // Both plans are for the same tables, so the goods do not tell one product line from the other,
  // but the number of the plan does. The wood comes last and belongs to no plan, hence the
  // undefined.
  const products = ordered.map((plan) =>
    line(table, 2, 0, { claimMaterialType: 1, ...calling(plan.hmxProductionPlanInfoList[0], 37) }),
  )
  const { hmxClaimMaterialOrderInfoList: lines } = await shop.ask(
    `POST ${pickings}/add`,
    picked(...products, line(wood, 4, 0)),
  )
  expect(lines.map((one: { callDocumentId_dictText?: string }) => one.callDocumentId_dictText)).toEqual([
    ...ordered.map(({ orderNumber }) => orderNumber),
    undefined,
  ])
})

test('a picking whose quantity is corrected or cancelled names the products that were made of it', async () => {
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  const product = line(table, 4, 0, { claimMaterialType: 1, ...ofPlan })
  const picking = await audited(pickings, picked(product, line(wood, 0.7, 0)))
  const again = (consent = {}) => shop.ask(`GET ${pickings}/changeStatus`, { id: picking.id, code: 5, ...consent })
  // The picking is un-audited before it is edited. Its stored lines are sent back as they are, and
  // the wood alone gets the new number.
  const correct = async (number: number) => {
    await command(pickings, picking.id, commandCodes.unaudit)
    const stored = await shop.ask(`GET ${pickings}/queryById`, { id: picking.id })
    const hmxClaimMaterialOrderInfoList = stored.hmxClaimMaterialOrderInfoList.map((one: { goodsId: string }) =>
      one.goodsId === wood ? { ...one, number } : one,
    )
    await shop.ask(`PUT ${pickings}/edit`, { ...stored, hmxClaimMaterialOrderInfoList })
  }
  // Nothing has been made of the picking yet, so the correction needs no consent. 0.6 boards are
  // 12, or 3 for each of four tables.
  await correct(0.6)
  await again()
  const receipt = await audited(receipts, received(line(table, 4, 0, ofPlan)), 'productReceiveOrderPage')
  expect(stockOf(table, '2').costPrice).toBe(3)

  // Ten times the wood is 120, or 30 a table, while the tables already stand at 3. So the audit
  // names their receipt.
  await correct(6)
  await expect(again()).rejects.toThrow(receipt.orderNumber)
  await again({ compulsory: 1, recomputesCosts: 1 })
  for (const code of [commandCodes.unaudit, commandCodes.audit]) await command(receipts, receipt.id, code)
  expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([30, 0])
  // The same quantity as before changes no cost, so the audit passes without consent.
  await command(pickings, picking.id, commandCodes.unaudit)
  await again()
  // The picking cannot be reversed as long as the receipt of its tables is booked. With the
  // receipt reversed first, it can.
  await expect(command(pickings, picking.id, commandCodes.reverse)).rejects.toThrow(receipt.orderNumber)
  await command(receipts, receipt.id, commandCodes.reverse)
  await command(pickings, picking.id, commandCodes.reverse)
})

test.for([
  { wrong: 'plan', hasTemplate: true },
  { wrong: 'plan', hasTemplate: false },
  { wrong: 'product', hasTemplate: true },
  { wrong: 'product', hasTemplate: false },
])('a picking that was for another $wrong names the products of both (template: $hasTemplate)', async (each) => {
  const chair = shop.addGoods('椅子')
  if (each.hasTemplate) for (const goods of [table, chair]) await addTemplate(goods, { [wood]: 1 })
  const [tables, chairs] = await linesOfPlan(line(table, 10, 0), line(chair, 8, 0))
  const [others] = await linesOfPlan(line(table, 8, 0))
  // What the eight boards should have been picked for: the tables of the other plan, or the chairs
  // of the same one.
  const right = each.wrong === 'plan' ? others : chairs
  await audited(pickings, picked(...named(tables()), line(wood, 10, 0)))
  const wrong = picked(...named(tables(8)), line(wood, 8, 0))
  const { id } = await audited(pickings, wrong, undefined, { compulsory: 1, recomputesCosts: 1 })
  const made = []
  // Both products come in while the eight boards still name the tables of the first plan. The
  // second one may then have no cost of its own, so a cost of 0 is accepted, too.
  for (const products of [tables(), right()])
    made.push(
      await audited(receipts, received(products), 'productReceiveOrderPage', {
        compulsory: 1,
        recomputesCosts: 1,
        allowZeroCost: 1,
      }),
    )

  await command(pickings, id, commandCodes.unaudit)
  await shop.ask(`PUT ${pickings}/edit`, { id, ...picked(...named(right()), line(wood, 8, 0)) })
  // With templates, the chairs have already taken the wood that was left of that for the tables.
  const isRight = each.wrong === 'product' && each.hasTemplate
  if (!isRight) await expect(command(pickings, id, commandCodes.audit)).rejects.toThrow(made[0].orderNumber)
  await command(pickings, id, commandCodes.audit, isRight ? {} : { compulsory: 1, recomputesCosts: 1 })
  // Both receipts are un-audited before either is audited, so the corrected picking decides for
  // both: 10 boards for the first and 8 for the second, at 20 each.
  for (const code of [commandCodes.unaudit, commandCodes.audit])
    for (const one of made)
      await command(receipts, one.id, code, { compulsory: 1, recomputesCosts: 1, negativeInventory: 1 })
  expect(made.map((one) => fromUnits(bookedMoves(one.id)[0].value))).toEqual([200, 160])
  expect(inProduction()).toBe(0)
})

test.each([30, 15])(
  'the last tables do not bear the difference of a purchase that is corrected from 20 to %i when most of them are in',
  async (price) => {
    await addTemplate(table, { [wood]: 1 })
    const beech = bill(shop.addPartner('乙'), [billLine(wood, 100, 20, { side: 'in' })])
    const purchase = shop.save(billTypes.receipt, beech)
    shop.command(purchase.id, commandCodes.audit)
    const [tables] = await linesOfPlan(line(table, 10, 0))
    await audited(pickings, picked(...named(tables()), line(wood, 10, 0)))
    await audited(receipts, received(tables(9)), 'productReceiveOrderPage')
    shop.command(purchase.id, commandCodes.unaudit, { negativeInventory: true })
    const [{ id }] = purchase.lines
    const { revision } = bills.head(purchase.id)!
    // The line keeps its id, and the bill is sent with the revision that it has now, after the
    // un-audit, not with that of the first save.
    const lines = [{ ...billLine(wood, 100, price, { side: 'in' }), id }]
    shop.save(billTypes.receipt, { ...beech, id: purchase.id, revision, lines })
    const audit = (consent = {}) => shop.command(purchase.id, commandCodes.audit, consent)
    expect(() => audit()).toThrow('的成品成本与领用的材料不符')
    audit({ compulsory: true })
    await audited(receipts, received(tables(1)), 'productReceiveOrderPage')
    // With 100 boards at 20 and 100 at 30 the average is 25, so ten boards are 250 and each table
    // 25; at 15 it is 17.5. The consent lets the nine older tables be computed anew, so the last
    // one costs no more or less than they do.
    expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([(20 + price) / 2, 0])
  },
)

test('a purchase that is corrected to half its price asks about both plans that were picked for together', async () => {
  shop.setParameter('allow_negative_inventory', '1')
  const leather = shop.addGoods('皮革')
  await addTemplate(table, { [leather]: 1 })
  const buy = (price: number) => bill(shop.addPartner('乙'), [billLine(leather, 12, price, { side: 'in' })])
  const purchase = shop.save(billTypes.receipt, buy(40))
  shop.command(purchase.id, commandCodes.audit)
  const plansOfTables = [await linesOfPlan(line(table, 6, 0)), await linesOfPlan(line(table, 6, 0))]
  const made = plansOfTables.map(([tables]) => tables())
  await audited(pickings, picked(...named(...made), line(leather, 12, 0)))
  const ids: string[] = []
  for (const one of made) ids.push((await audited(receipts, received(one), 'productReceiveOrderPage')).id)
  shop.command(purchase.id, commandCodes.unaudit, { negativeInventory: true })
  shop.save(billTypes.receipt, { ...buy(20), id: purchase.id, revision: bills.head(purchase.id)!.revision })
  // A refused audit changes nothing, so it can be tried once for each receipt, and the message has
  // to name both. At the corrected price, 12 pieces of leather are 240, or 20 a table.
  for (const id of ids) expect(() => shop.command(purchase.id, commandCodes.audit)).toThrow(bills.head(id)!.orderNumber)
  shop.command(purchase.id, commandCodes.audit, { compulsory: true })
  expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([20, 0])
})

test('a template that was saved while a table was taken apart does not tell what was picked for others', async () => {
  // 400 screws that came out of one table say nothing about what others need. The four boards make
  // 20 for each of four tables, and no question comes although the template lists far more.
  await addTemplate(table, { [screws]: 400 }, { templateName: '桌子拆装模板', isAssembled: false })
  const [tables] = await linesOfPlan(line(table, 4, 0))
  await audited(pickings, picked(...named(tables()), line(wood, 4, 0)))
  for (const number of [2, 2]) await audited(receipts, received(tables(number)), 'productReceiveOrderPage')
  expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([20, 0])
})

test.for([
  { when: 'before the first tables came in', before: [], after: [40, 60] },
  { when: 'after the first tables came in', before: [40], after: [60] },
  { when: 'after the last tables came in', before: [40, 60], after: [] },
])('tables without a template cost the right part if ten times too much comes back $when', async (each) => {
  openingOf(screws, '1', 4000, 2000)
  const [tables] = await linesOfPlan(line(table, 100, 0))
  // 100 boards and 4000 screws are worth 4000, ten times what is needed. With 90 and 3600 back,
  // 400 is left for 100 tables: 160 for 40 of them and 240 for 60.
  const picking = await audited(pickings, picked(...named(tables()), line(wood, 100, 0), line(screws, 4000, 0)))
  const receive = (number: number) =>
    audited(receipts, received(tables(number)), 'productReceiveOrderPage', {
      compulsory: 1,
      recomputesCosts: 1,
      allowZeroCost: 1,
    })
  const made = []
  for (const number of each.before) made.push(await receive(number))
  const back = giveBack(picking.hmxClaimMaterialOrderInfoList.slice(1), [90, 3600])
  // With tables in already, the return asks and names their receipt. It stays saved, and its id is
  // read from the list for the audit with consent.
  if (each.before.length) {
    await expect(back).rejects.toThrow(made[0].orderNumber)
    const [{ id }] = (await shop.ask(`GET ${returns}/list`, { pageSize: 1 })).records
    await command(returns, id, commandCodes.audit, { compulsory: 1, recomputesCosts: 1 })
  } else await back
  for (const code of [commandCodes.unaudit, commandCodes.audit])
    for (const { id } of made) await command(receipts, id, code, { compulsory: 1, recomputesCosts: 1 })
  for (const number of each.after) made.push(await receive(number))
  expect(made.map(({ id }) => fromUnits(bookedMoves(id)[0].value))).toEqual([160, 240])
  expect(inProduction()).toBe(0)
})

test.each([{}, { alsoBought: '灯' }])(
  'the last receipt of a plan asks if the materials of the second day were not picked: %o',
  async ({ alsoBought }) => {
    await addTemplate(table, { [wood]: 1 })
    const bought = alsoBought ? [shop.addGoods(alsoBought)] : []
    for (const goods of bought) {
      const purchase = bill(shop.addPartner('乙'), [billLine(goods, 1, 35, { side: 'in' })])
      shop.command(shop.save(billTypes.receipt, purchase).id, commandCodes.audit)
    }
    const [tables] = await linesOfPlan(line(table, 10, 0), ...bought.map((goods) => line(goods, 1, 0)))
    // Boards for five of ten tables, which the first receipt uses up. The last five find nothing,
    // and the question comes also if a bought lamp of the same plan is still open.
    await audited(pickings, picked(...named(tables(5)), line(wood, 5, 0)))
    const receive = () => audited(receipts, received(tables(5)), 'productReceiveOrderPage')
    await receive()
    await expect(receive()).rejects.toThrow('桌子没有领料')
  },
)

test('the only receipt of a plan asks if nothing was picked, unless that is never noted', async () => {
  const cabinet = shop.addGoods('衣柜')
  openingOf(cabinet, '2', 1, 800)
  // Plans one piece and hands back its receipt as a function, so that a test can pick materials
  // first or leave that out.
  const receive = async (goods = cabinet) => {
    const [cabinets] = await linesOfPlan(line(goods, 1, 0))
    return { cabinets, receipt: () => audited(receipts, received(cabinets()), 'productReceiveOrderPage') }
  }
  // Nothing was ever picked for a cabinet so far, so nothing seems to be missing. After the second
  // one, which has a picking, a third without one is asked about.
  await (await receive()).receipt()
  const { cabinets, receipt } = await receive()
  await audited(pickings, picked(...named(cabinets()), line(wood, 40, 0)))
  await receipt()
  await expect((await receive()).receipt()).rejects.toThrow('衣柜没有领料')
  // Cabinets to order are always new goods.
  const ordered = await Promise.all(
    ['书柜', '鞋柜', '酒柜'].map((name) => {
      const goods = shop.addGoods(name)
      openingOf(goods, '2', 1, 800)
      return receive(goods)
    }),
  )
  // The first of three new products gets no picking. It has no history of its own; that materials
  // were picked for other products is enough for the question.
  const [forgotten, ...others] = ordered
  for (const { cabinets, receipt } of others) {
    await audited(pickings, picked(...named(cabinets()), line(wood, 4, 0)))
    await receipt()
  }
  await expect(forgotten.receipt()).rejects.toThrow('书柜没有领料')
})

test.each([4, 8])(
  'bought goods of a plan are not received again without a question: 4 lamps in stock, %i planned',
  async (planned) => {
    const lamp = shop.addGoods('射灯')
    const purchase = bill(shop.addPartner('乙'), [billLine(lamp, 4, 60, { side: 'in' })])
    shop.command(shop.save(billTypes.receipt, purchase).id, commandCodes.audit)
    // The lamps came in by a purchase. On the receipt of the tables they would be booked a second
    // time, so the audit asks, whether the plan has as many as were bought or more.
    const [tables, lamps] = await linesOfPlan(line(table, 2, 0), line(lamp, planned, 0))
    await audited(pickings, picked(...named(tables()), line(wood, 4, 0)))
    const receipt = audited(receipts, received(tables(), lamps()), 'productReceiveOrderPage')
    await expect(receipt).rejects.toThrow('射灯是采购的商品')
  },
)

test.each([38, 25])(
  '%i of 40 tables cost all that was picked, also for a spoiled batch, if their plan is completed',
  async (made) => {
    await addTemplate(table, { [wood]: 1 })
    const [tables] = await linesOfPlan(line(table, 40, 0))
    for (const number of [40, 40]) await audited(pickings, picked(...named(tables()), line(wood, number, 0)))
    await audited(receipts, received(tables(made)), 'productReceiveOrderPage')
    const { id } = bills.find({ kinds: [billTypes.plan] }).at(-1)!
    const complete = (consent = {}) => shop.ask(`GET ${plans}/stopOrder`, { id, code: 1, ...consent })
    await expect(complete()).rejects.toThrow('的成品成本与领用的材料不符')
    // With consent, completing the plan puts the whole 1600 for 80 boards on the tables that came
    // in: 64 each for 25, and about 42.11 for 38. The total is rounded because such an average has
    // many decimals.
    await complete({ compulsory: 1, recomputesCosts: 1 })
    expect([Math.round(made * stockOf(table, '2').costPrice), inProduction()]).toEqual([1600, 0])
  },
)

test('who completes a plan is told what was not picked for it, since nobody can pick for it afterwards', async () => {
  const chair = shop.addGoods('椅子')
  openingOf(screws, '1', 100, 50)
  openingOf(chair, '2', 1, 10)
  await addTemplate(table, { [wood]: 1, [screws]: 4 })
  const [tables, chairs] = await linesOfPlan(line(table, 40, 0), line(chair, 4, 0))
  await audited(pickings, picked(...named(tables()), line(wood, 40, 0)))
  await audited(receipts, received(tables(39)), 'productReceiveOrderPage')
  const complete = () =>
    shop.ask(`GET ${plans}/stopOrder`, { id: bills.find({ kinds: [billTypes.plan] }).at(-1)!.id, code: 1 })
  await expect(complete()).rejects.toThrow('螺丝没有领料，不会计入成品成本')
  await audited(pickings, picked(...named(tables()), line(screws, 160, 0)), undefined, {
    compulsory: 1,
    recomputesCosts: 1,
  })
  // The missing screws have been picked by now. Three of the four chairs come in without a
  // picking, so the next question is about them.
  await audited(receipts, received(chairs(3)), 'productReceiveOrderPage')
  await expect(complete()).rejects.toThrow('椅子没有领料或只领了一部分')
})

test('products whose cost was computed anew twice for a late picking get their former cost if it is taken back', async () => {
  // 100 boards at 40 beside the 100 at 20 make an average of 30, so the ten tables cost 300 at
  // first. The late picking of ten more doubles that to 600.
  const beech = shop.save(billTypes.receipt, bill(shop.addPartner('乙'), [billLine(wood, 100, 40, { side: 'in' })]))
  shop.command(beech.id, commandCodes.audit)
  const [tables] = await linesOfPlan(line(table, 10, 0))
  const pick = (consent = {}) => audited(pickings, picked(...named(tables()), line(wood, 10, 0)), undefined, consent)
  await pick()
  const { id } = await audited(receipts, received(tables()), 'productReceiveOrderPage')
  const cost = () => fromUnits(bookedMoves(id)[0].value)
  const late = await pick({ compulsory: 1, recomputesCosts: 1 })
  const costs = [cost()]
  await command(pickings, late.id, commandCodes.unaudit)
  // Without the beech, wood is back at 20, and 20 boards with the late picking are 400. When that
  // is taken back, the tables return to the 300 they had before they were computed anew, not to 10
  // × 20.
  shop.command(beech.id, commandCodes.reverse, { negativeInventory: true, compulsory: true })
  for (const code of [commandCodes.audit, commandCodes.unaudit]) {
    await command(pickings, late.id, code, { recomputesCosts: 1 })
    costs.push(cost())
  }
  expect(costs).toEqual([600, 400, 300])
})

test('products are computed anew with those that were made of them', async () => {
  shop.setParameter('allow_negative_inventory', '1')
  const set = shop.addGoods('桌椅套装')
  const pick = async (made: object, ...materials: object[]) =>
    (await audited(pickings, picked(...named(made), ...materials), undefined, { compulsory: 1, recomputesCosts: 1 }))
      .id as string
  const receive = async (made: object) =>
    (await audited(receipts, received(made), 'productReceiveOrderPage')).id as string
  const [tables] = await linesOfPlan(line(table, 10, 0))
  const ofTables = await pick(tables(), line(wood, 1, 0))
  const made = [await receive(tables())]
  const [sets] = await linesOfPlan(line(set, 10, 0))
  // The finished tables lie in warehouse 2 and are picked from there, as the material of the sets.
  const moved = { ...picked(...named(sets()), line(table, 10, 0)), hmxOutStorehouseId: '2' }
  await audited(pickings, moved)
  made.push(await receive(sets()))

  await command(pickings, ofTables, commandCodes.unaudit)
  await shop.ask(`PUT ${pickings}/edit`, { id: ofTables, ...picked(...named(tables()), line(wood, 10, 0)) })
  // The correction from one board to ten reaches the receipt of the tables and, through it, that
  // of the sets, so the message has to name both. Each refusal leaves the picking un-audited,
  // ready for the next try.
  for (const id of made)
    await expect(command(pickings, ofTables, commandCodes.audit)).rejects.toThrow(bills.head(id)!.orderNumber)
  // Ten boards are 200, or 20 a table, and the sets made of these tables rise from 2 to 20 without
  // a correction of their own.
  await command(pickings, ofTables, commandCodes.audit, { recomputesCosts: 1 })
  expect([stockOf(set, '2').costPrice, inProduction()]).toEqual([20, 0])
})

test('the audit asks about by-products that are worth something, since the other products keep all of their materials', async () => {
  const offcuts = shop.addGoods('边角料')
  // An offcut is worth 5. So 0.4 of one is 2 beside two tables of 40 together and passes, while 4
  // are 20, half as much as the tables.
  openingOf(offcuts, '2', 10, 50)
  const [tables] = await linesOfPlan(line(table, 4, 0))
  await audited(pickings, picked(...named(tables()), line(wood, 4, 0)))
  const receive = (number: number) =>
    audited(receipts, received(tables(2), line(offcuts, number, 0)), 'productReceiveOrderPage')
  await receive(0.4)
  await expect(receive(4)).rejects.toThrow('边角料没有生产计划和生产模板')
})

test('the audit asks about products that were cut from the rests of others, since nothing was picked for them', async () => {
  const shelf = shop.addGoods('层板')
  await addTemplate(shelf, { [wood]: 1 })
  const [tables] = await linesOfPlan(line(table, 4, 0))
  // 22 boards for four tables, with no template to limit them, belong to the tables. Two shelves
  // cut from these boards would take wood that was picked for others.
  await audited(pickings, picked(...named(tables()), line(wood, 22, 0)))
  const receive = () =>
    audited(receipts, received(tables(2), line(shelf, 2, 0)), 'productReceiveOrderPage', { compulsory: 0 })
  await expect(receive()).rejects.toThrow('请先将余料退料，再为层板领料')
  // Two boards of their own cover two shelves once. The next receipt of shelves finds nothing left
  // of them.
  await audited(pickings, picked(...named(line(shelf, 2, 0)), line(wood, 2, 0)))
  await receive()
  // What was picked for the former ones is in them.
  await expect(receive()).rejects.toThrow('请先将余料退料，再为层板领料')
})

test.each([
  { boards: 8, asks: true },
  { boards: 18, asks: false },
])(
  'a picking of $boards boards for the tables of a plan and the benches of another asks: $asks',
  async ({ boards, asks }) => {
    const bench = shop.addGoods('长凳')
    for (const product of [table, bench]) await addTemplate(product, { [wood]: 1 })
    const made = [...(await linesOfPlan(line(table, 8, 0))), ...(await linesOfPlan(line(bench, 10, 0)))]
    const pick = audited(pickings, picked(...named(...made.map((one) => one())), line(wood, boards, 0)))
    if (asks) await expect(pick).rejects.toThrow('不足以生产各计划的全部桌子、长凳')
    else await pick
  },
)

test.each([
  { plans: 2, boards: 8, asks: true },
  { plans: 2, boards: 18, asks: false },
  { plans: 1, boards: 8, asks: false },
])('a picking of $boards boards for 18 tables of $plans plans asks: $asks', async ({ plans, boards, asks }) => {
  await addTemplate(table, { [wood]: 1 })
  const lines = [line(table, 8, 0), line(table, 10, 0)]
  // The same 8 and 10 tables belong to two plans or are two lines of one. Eight boards are too few
  // in both cases, but within a single plan this is not asked about.
  const made =
    plans > 1 ? [...(await linesOfPlan(lines[0])), ...(await linesOfPlan(lines[1]))] : await linesOfPlan(...lines)
  const pick = audited(pickings, picked(...named(...made.map((one) => one())), line(wood, boards, 0)))
  if (asks) await expect(pick).rejects.toThrow('不足以生产各计划的全部桌子')
  else await pick
})

test('a picking for two plans asks if some tables lack their glass, though the benches on it take enough wood', async () => {
  const [glass, bench] = ['玻璃', '长凳'].map((name) => shop.addGoods(name))
  openingOf(glass, '1', 20, 70)
  await addTemplate(table, { [wood]: 2, [glass]: 1 })
  await addTemplate(bench, { [wood]: 2 })
  const made = [
    ...(await linesOfPlan(line(table, 6, 0), line(bench, 5, 0))),
    ...(await linesOfPlan(line(table, 4, 0), line(bench, 5, 0))),
  ].map((one) => one())
  const pick = (...materials: object[]) => audited(pickings, picked(...named(...made), ...materials))
  // Ten tables need 20 boards and 10 glasses, and ten benches 20 boards. 32 boards and 6 glasses
  // are right for all benches and six tables, so four tables lack their glass.
  await expect(pick(line(wood, 32, 0), line(glass, 6, 0))).rejects.toThrow('不足以生产各计划的全部桌子')
})

test.for([
  { back: [12, 24], asks: true },
  { back: [3, 0], asks: false },
  { back: [1.3, 2], asks: false },
])('a return of $back for tables of two customers asks if one has cancelled some: $asks', async ({ back, asks }) => {
  await addTemplate(table, { [wood]: 3, [screws]: 6 })
  const made = [...(await linesOfPlan(line(table, 4, 0))), ...(await linesOfPlan(line(table, 6, 0)))].map((one) =>
    one(),
  )
  const { hmxClaimMaterialOrderInfoList: taken } = await audited(
    pickings,
    picked(...named(...made), line(wood, 30, 0), line(screws, 60, 0)),
  )
  // 12 boards and 24 screws are just what four tables need, the whole first plan, so its customer
  // may have cancelled. Three boards alone, or 1.3 boards and 2 screws, make no whole table and
  // pass. The slice skips the two product lines.
  const returned = giveBack(taken.slice(2), back)
  if (asks) await expect(returned).rejects.toThrow('如果是其中一张计划取消了桌子')
  else await returned
})

test('a return asks if a customer may have cancelled his whole plan, which was picked together with that of another', async () => {
  const chair = shop.addGoods('椅子')
  await addTemplate(table, { [wood]: 3, [screws]: 6 })
  await addTemplate(chair, { [wood]: 1, [screws]: 8 })
  const plans = [await linesOfPlan(line(table, 8, 0)), await linesOfPlan(line(table, 1, 0), line(chair, 2, 0))]
  const products = plans.flat().map((made) => made())
  const { hmxClaimMaterialOrderInfoList: taken } = await audited(
    pickings,
    picked(...named(...products), line(wood, 29, 0), line(screws, 70, 0)),
  )
  await giveBack(taken.slice(3), [2, 0])
  // Five boards and 22 screws are one table and two chairs, 3 + 2 and 6 + 16, which is the whole
  // second plan. The two spare boards that came back before do not hide this.
  await expect(giveBack(taken.slice(3), [5, 22])).rejects.toThrow('如果是其中一张计划取消了桌子、椅子')
})

test('a return asks about a part of an order that was cancelled, though its materials were fetched in two goes', async () => {
  const [pen, cup, box, bag, set, gift] = ['笔', '杯子', '盒子', '袋子', '礼品套装', '礼品杯'].map((name) =>
    shop.addGoods(name),
  )
  for (const material of [pen, cup, box, bag]) openingOf(material, '1', 300, 3000)
  await addTemplate(set, { [pen]: 1, [cup]: 1, [box]: 1, [bag]: 1 })
  await addTemplate(gift, { [cup]: 1, [box]: 1 })
  const plans = [await linesOfPlan(line(set, 100, 0)), await linesOfPlan(line(gift, 10, 0))]
  const products = plans.flat().map((made) => made())
  const pick = async (...materials: object[]) =>
    (await audited(pickings, picked(...named(...products), ...materials))).hmxClaimMaterialOrderInfoList
  const first = await pick(line(pen, 100, 0), line(cup, 110, 0))
  await pick(line(box, 110, 0), line(bag, 100, 0))
  // 26 pens and cups belong to 26 sets. The boxes and bags of these were fetched in the second
  // picking and do not come back with them, yet the question comes. The slice skips the two
  // product lines.
  await expect(giveBack(first.slice(2), [26, 26])).rejects.toThrow('如果是其中一张计划取消了礼品套装')
})

test('a return of whole sheets that were too much shows that acrylic took the place of glass', async () => {
  const [glass, acrylic, frame, poster] = ['玻璃', '亚克力', '相框', '海报框'].map((name) => shop.addGoods(name))
  openingOf(glass, '1', 30, 660)
  openingOf(acrylic, '1', 40, 2400)
  await addTemplate(frame, { [wood]: 0.5, [glass]: 0.4 })
  await addTemplate(poster, { [wood]: 0.5, [acrylic]: 0.7 })
  const products = (await linesOfPlan(line(frame, 30, 0), line(poster, 40, 0))).map((made) => made())
  // 30 frames need 12 of the glass and 40 posters 28 of the acrylic, so 18 and 6 more were taken
  // than needed.
  const materials = [line(wood, 35, 0), line(glass, 30, 0), line(acrylic, 34, 0)]
  const { hmxClaimMaterialOrderInfoList: taken } = await audited(pickings, picked(...named(...products), ...materials))
  // With 24 back, 6 of the glass are left where 12 are needed, and 6 of the acrylic are too many,
  // so half of the frames seem to be made of acrylic. 18 back leaves exactly the 12 and passes.
  // The slice skips two products and the wood.
  await expect(giveBack(taken.slice(3), [24])).rejects.toThrow('退料后，亚克力仍多于生产模板，玻璃不足')
  await giveBack(taken.slice(3), [18])
})

test('who picks for tables and a bench without a template is told once that the bench takes the rest', async () => {
  const bench = shop.addGoods('长凳')
  openingOf(screws, '1', 100, 50)
  await addTemplate(table, { [wood]: 2, [screws]: 4 })
  const [tables, benches] = await linesOfPlan(line(table, 5, 0), line(bench, 1, 0))
  const pick = (boards: number, packed: number, consent = {}) =>
    audited(
      pickings,
      picked(...named(tables(), benches()), line(wood, boards, 0), line(screws, packed, 0)),
      undefined,
      consent,
    )
  await expect(pick(10, 20)).rejects.toThrow('将长凳和其他成品分开领料')
  // 10 boards and 20 screws are what five tables need, so nothing would be left for the bench.
  // Once this is accepted, the next picking, with ten screws more, passes without the advice.
  await pick(10, 20, { compulsory: 1 })
  await pick(10, 30)
  // Later the page still proposes the tables to somebody who takes a few boards for the bench.
  await expect(pick(3, 5)).rejects.toThrow('请先从明细中删除桌子')
})

test('a picking asks before tables to measure of two customers cost the same, but not for standard ones', async () => {
  const pick = async () => {
    const products = [await linesOfPlan(line(table, 1, 0)), await linesOfPlan(line(table, 2, 0))].flat()
    // Three tables of two plans share nine boards. Without a template each gets three, whatever
    // its size.
    const made = products.map((one) => one())
    await audited(pickings, picked(...named(...made), line(wood, 9, 0)))
    return made
  }
  await expect(pick()).rejects.toThrow(
    '桌子没有生产模板，本单的材料将按数量平均分摊，每件成本相同。如果相差较大，请为每张计划分别领料',
  )
  // Two plans with one table each, both at 60, show that these tables are made alike. So sharing
  // by number is no longer doubtful, and the picking that was refused passes.
  for (let plans = 0; plans < 2; plans++) {
    const [made] = await linesOfPlan(line(table, 1, 0))
    await audited(pickings, picked(...named(made()), line(wood, 3, 0)))
    await audited(receipts, received(made()), 'productReceiveOrderPage')
  }
  await pick()
})

test('the rest of a roll is of the day when it was fetched, also for the other plan that was picked for with it', async () => {
  const bench = shop.addGoods('长凳')
  await addTemplate(table, { [wood]: 4 })
  await addTemplate(bench, { [wood]: 1 })
  const [[tables], [benches]] = [await linesOfPlan(line(table, 10, 0)), await linesOfPlan(line(bench, 20, 0))]
  const pick = (made: object[], boards: number) => audited(pickings, picked(...named(...made), line(wood, boards, 0)))
  const receive = (made: object[]) => audited(receipts, received(...made), 'productReceiveOrderPage')
  await pick([tables(8), benches(2)], 34)
  await receive([tables(8), benches(2)])
  // Two tables and 18 benches need 26 of these 50 boards, and 24 come back. The rest is of this
  // second picking, while the first one, 34 boards for 8 tables and 2 benches, was used up: both
  // products stay at 80 and 20.
  const { hmxClaimMaterialOrderInfoList: taken } = await pick([tables(2), benches(18)], 50)
  await giveBack(taken.slice(2), [24])
  await receive([tables(2), benches(18)])
  expect([stockOf(table, '2').costPrice, stockOf(bench, '2').costPrice, inProduction()]).toEqual([80, 20, 0])
})

test('the audit asks if a special product would cost nothing, since others of its plan seem to need all materials', async () => {
  await addTemplate(table, { [wood]: 4, [screws]: 8 })
  const [tables, benches] = await linesOfPlan(line(table, 5, 0), line(shop.addGoods('小凳'), 1, 0))
  // Five tables need 20 boards and 40 screws, so a single board and a single screw are left over.
  // The stool comes in first, while the tables are open, and the audit finds no cost for it.
  const materials = [line(wood, 21, 0), line(screws, 41, 0)]
  await audited(pickings, picked(...named(tables(), benches()), ...materials), undefined, {
    compulsory: 1,
    recomputesCosts: 1,
  })
  await expect(audited(receipts, received(benches()), 'productReceiveOrderPage')).rejects.toThrow('小凳的成本价为0')
})

test('tables that are made of none of the materials of their template cost what was picked for them', async () => {
  await addTemplate(table, { [wood]: 5 })
  const [tables] = await linesOfPlan(line(table, 5, 0))
  const remnants = shop.addGoods('旧桌')
  openingOf(remnants, '1', 5, 100)
  // Neither the remnants at 20 nor the screws are in the template, which has wood alone. Together
  // they are 110 for five tables, or 22 apiece.
  await audited(pickings, picked(...named(tables()), line(remnants, 5, 0)))
  await audited(pickings, picked(...named(tables()), line(screws, 20, 0)))
  // By the template five boards are 100 a table, so 22 is asked about. After consent, the value
  // that was picked counts.
  await expect(audited(receipts, received(tables(4)), 'productReceiveOrderPage')).rejects.toThrow('通常约100.00')
  for (const number of [4, 1])
    await audited(receipts, received(tables(number)), 'productReceiveOrderPage', { compulsory: 1, recomputesCosts: 1 })
  expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([22, 0])
})

test('materials that come back after the last product name the receipts, which then cost less', async () => {
  await addTemplate(table, { [wood]: 1 })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  const product = line(table, 12, 0, { claimMaterialType: 1, ...ofPlan })
  const picking = await audited(pickings, picked(product, line(wood, 24, 0)))
  const back = async (number: number) => {
    const ofPicking = calling(picking.hmxClaimMaterialOrderInfoList[1], billTypes.picking)
    const returnedMaterialOrderInfoList = [line(wood, number, 0, ofPicking)]
    return (await shop.ask(`POST ${returns}/add`, { hmxStorehouseId: '1', returnedMaterialOrderInfoList })).id
  }
  const receive = (number: number, consent = {}) =>
    audited(receipts, received(line(table, number, 0, ofPlan)), 'productReceiveOrderPage', consent)
  const first = await receive(4)
  // Eight tables are still open, so one of the 12 spare boards can come back without a question.
  // The last receipt then takes what remains, which makes the next return a matter of its cost.
  await command(returns, await back(1), commandCodes.audit)
  const last = await receive(8, { compulsory: 1, recomputesCosts: 1 })
  const late = await back(11)
  await expect(command(returns, late, commandCodes.audit)).rejects.toThrow(last.orderNumber)
  await command(returns, late, commandCodes.audit, { compulsory: 1, recomputesCosts: 1 })
  // With 11 more back, 12 boards are left for 12 tables. Audited again, the receipts stand at 20
  // apiece, 80 and 160.
  for (const { id } of [first, last])
    for (const code of [commandCodes.unaudit, commandCodes.audit]) await command(receipts, id, code)
  expect([first, last].map(({ id }) => fromUnits(bookedMoves(id)[0].value))).toEqual([80, 160])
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
      made.push(
        await audited(receipts, received(line(table, number, 0, ofPlan)), 'productReceiveOrderPage', {
          compulsory: 1,
          recomputesCosts: 1,
        }),
      )
    await command(pickings, picking.id, commandCodes.unaudit)
    const stored = await shop.ask(`GET ${pickings}/queryById`, { id: picking.id })
    const [tables, boards] = stored.hmxClaimMaterialOrderInfoList
    const hmxClaimMaterialOrderInfoList = [tables, { ...boards, number: 12 }]
    await shop.ask(`PUT ${pickings}/edit`, { ...stored, hmxClaimMaterialOrderInfoList })
    await command(pickings, picking.id, commandCodes.audit, { compulsory: 1, recomputesCosts: 1 })

    // Each receipt is un-audited, saved and audited again while the others are booked, some of
    // them still from the time when 96 boards were picked. None may take the share of another: 12
    // boards are 20 apiece for 4, 2 and 6 tables.
    for (const { id } of made) {
      await command(receipts, id, commandCodes.unaudit)
      const { productReceiveOrderPage } = await shop.ask(`GET ${receipts}/getBuyOrderById`, { id })
      await shop.ask(`PUT ${receipts}/edit`, { productReceivePage: { ...productReceiveOrderPage, remark: '重审' } })
      await command(receipts, id, commandCodes.audit)
    }
    expect(made.map(({ id }) => fromUnits(bookedMoves(id)[0].value))).toEqual([80, 40, 120])
    expect(inProduction()).toBe(0)
  },
)

test('materials that only tables need name their receipts, too, if they come back before the chairs that were picked for with them', async () => {
  const chair = shop.addGoods('椅子')
  await addTemplate(table, { [wood]: 3, [screws]: 2 })
  await addTemplate(chair, { [screws]: 4 })
  const [tables, chairs] = await linesOfPlan(line(table, 4, 0), line(chair, 10, 0))
  // Four tables need 12 boards and 8 screws, and ten chairs 40 screws, so one board and two screws
  // are too many.
  const picking = await audited(pickings, picked(...named(tables(), chairs()), line(wood, 13, 0), line(screws, 50, 0)))
  const [boards, allScrews] = picking.hmxClaimMaterialOrderInfoList.slice(2)
  const made = await audited(receipts, received(tables()), 'productReceiveOrderPage')
  // Chairs need screws, too, and are still open, so screws come back without a question. Boards
  // are used by the tables alone, which are in already, so a board that comes back changes their
  // cost.
  await giveBack([allScrews], [2])
  await expect(giveBack([boards], [1])).rejects.toThrow(made.orderNumber)
  const [{ id }] = (await shop.ask(`GET ${returns}/list`, { pageSize: 1 })).records
  await command(returns, id, commandCodes.audit, { compulsory: 1, recomputesCosts: 1 })
  for (const code of [commandCodes.unaudit, commandCodes.audit]) await command(receipts, made.id, code)
  await audited(receipts, received(chairs()), 'productReceiveOrderPage')
  // Three boards and two screws are 61. The chairs take the 40 screws that are left, and the
  // account is empty.
  expect(stockOf(table, '2').costPrice).toBe(61)
  expect(inProduction()).toBe(0)
})

test.each([true, false])(
  'screws that are picked after the tables came in name their receipt if wood was picked before: %s',
  async (isPicked) => {
    await addTemplate(table, { [wood]: 1, [screws]: 8 })
    const [tables] = await linesOfPlan(line(table, 4, 0), line(shop.addGoods('椅子'), 1, 0))
    const pick = (...materials: object[]) => audited(pickings, picked(...named(tables()), ...materials))
    if (isPicked) await pick(line(wood, 4, 0))
    const made = await audited(receipts, received(tables()), 'productReceiveOrderPage')
    // Without an earlier picking the template has valued the tables at 24 apiece, and the boards
    // and screws that are picked later come to the same 96. If the boards alone were there before,
    // the 32 screws add 16 to finished tables, and the audit asks.
    if (isPicked) {
      await expect(pick(line(screws, 32, 0))).rejects.toThrow(made.orderNumber)
      const [{ id }] = (await shop.ask(`GET ${pickings}/list`, { pageSize: 1 })).records
      await command(pickings, id, commandCodes.audit, { compulsory: 1, recomputesCosts: 1 })
      for (const code of [commandCodes.unaudit, commandCodes.audit]) await command(receipts, made.id, code)
    } else await pick(line(wood, 4, 0), line(screws, 32, 0))
    expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([24, 0])
  },
)

test.each(['new', 'corrected', 'dearer'])(
  'a %s picking for tables that came in before it names their receipt if it takes more than these cost',
  async (kind) => {
    await addTemplate(table, { [wood]: 1, [screws]: 8 })
    const [tables] = await linesOfPlan(line(table, 4, 0), line(shop.addGoods('椅子'), 1, 0))
    const made = await audited(receipts, received(tables()), 'productReceiveOrderPage')
    const materials = (boards: number) => picked(...named(tables()), line(wood, boards, 0), line(screws, 32, 0))
    // Four tables came in at 24 by the template, 96 in all. Six boards and 32 screws are 136, or
    // 34 apiece.
    if (kind === 'new') await expect(audited(pickings, materials(6))).rejects.toThrow(made.orderNumber)
    else if (kind === 'dearer') {
      // 100 boards at 40 raise the average to 30, so the usual four boards and 32 screws come to
      // 136 as well. That is why all three ways end at 34 a table.
      const purchase = bill(shop.addPartner('乙'), [billLine(wood, 100, 40, { side: 'in' })])
      shop.command(shop.save(billTypes.receipt, purchase).id, commandCodes.audit)
      await expect(audited(pickings, materials(4))).rejects.toThrow(made.orderNumber)
    } else {
      const { id } = await audited(pickings, materials(4))
      await command(pickings, id, commandCodes.unaudit)
      await shop.ask(`PUT ${pickings}/edit`, { id, ...materials(6) })
      await expect(command(pickings, id, commandCodes.audit)).rejects.toThrow(made.orderNumber)
    }
    const [{ id }] = (await shop.ask(`GET ${pickings}/list`, { pageSize: 1 })).records
    await command(pickings, id, commandCodes.audit, { compulsory: 1, recomputesCosts: 1 })
    for (const code of [commandCodes.unaudit, commandCodes.audit])
      await command(receipts, made.id, code, { compulsory: 1, recomputesCosts: 1 })
    expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([34, 0])
  },
)

test.each([9, 6])(
  'a picking for %i of 10 tables that came in before it names their receipt if the others are still open',
  async (number) => {
    await addTemplate(table, { [wood]: 1, [screws]: 1 })
    const remnants = shop.addGoods('余料')
    // Remnants at 10 take the place of boards at 20, so a table is 10.5 and not the 20.5 of its
    // template. The picking names as many tables as came in, so it is for these and not for the
    // open ones, and the audit asks.
    openingOf(remnants, '1', number, 10 * number)
    const [tables] = await linesOfPlan(line(table, 10, 0))
    const made = await audited(receipts, received(tables(number)), 'productReceiveOrderPage')
    const materials = picked(...named(tables(number)), line(remnants, number, 0), line(screws, number, 0))
    await expect(audited(pickings, materials)).rejects.toThrow(made.orderNumber)
    const [{ id }] = (await shop.ask(`GET ${pickings}/list`, { pageSize: 1 })).records
    await command(pickings, id, commandCodes.audit, { compulsory: 1, recomputesCosts: 1 })
    for (const code of [commandCodes.unaudit, commandCodes.audit])
      await command(receipts, made.id, code, { compulsory: 1, recomputesCosts: 1 })
    expect([stockOf(table, '2').costPrice, inProduction()]).toEqual([10.5, 0])
  },
)

test.for([
  { chair: 2, shares: [150, 50] },
  { chair: 0, shares: [80, 120] },
  { chair: 2, templateName: '椅子拆装模板', shares: [150, 50] },
  { chair: 2, isChosen: true, shares: [150, 50] },
])('products that are picked for together share the materials by their templates or by pieces: %o', async (each) => {
  const chair = shop.addGoods('椅子')
  await addTemplate(table, { [wood]: 9 })
  const { templateName = '椅子' } = each
  // By the templates 4 tables need 36 boards and 6 chairs 12, so ten boards, 200, are split three
  // to one, 150 and 50. Without a template for the chairs the pieces count, four to six: 80 and
  // 120.
  const templateId = each.chair ? await addTemplate(chair, { [wood]: each.chair }, { templateName }) : undefined
  // A newer template with 50 boards a chair exists when the materials are picked, but the line
  // names the older one by its id, and this one has to be followed.
  if (each.isChosen) await addTemplate(chair, { [wood]: 50 })
  const hmxProductionPlanInfoList = [line(table, 4, 300), line(chair, 6, 100)]
  const head = { hmxCompanyId: shop.addPartner('甲'), hmxStorehouseId: '2', hmxProductionPlanInfoList }
  const plan = await audited(plans, { productionPlanPage: head }, 'productionPlanOrderPage')
  const [ofTable, ofChair] = plan.hmxProductionPlanInfoList.map((one: { id: string }) => calling(one, 37))
  const chosen = each.isChosen && { templateId }
  const products = [line(table, 4, 0, ofTable), line(chair, 6, 0, { ...ofChair, ...chosen })]
  const sent = picked(...products.map((one) => ({ ...one, claimMaterialType: 1 })), line(wood, 10, 0))
  // There is much less wood than the templates say, so each audit asks.
  const accepted = { compulsory: 1, recomputesCosts: 1 }
  const { id } = await audited(pickings, sent, undefined, accepted)
  // Their shares would tell the costs of the templates.
  const seen = await shop.hire({ 生产领料: ['view'] }).ask(`GET ${pickings}/queryById`, { id })
  expect(seen.hmxClaimMaterialOrderInfoList[0]).not.toHaveProperty('weight')
  // A later template changes nothing for what was picked before, even if its remark is corrected.
  await addTemplate(chair, { [wood]: 50 })
  await command(pickings, id, commandCodes.unaudit)
  const stored = await shop.ask(`GET ${pickings}/queryById`, { id })
  await shop.ask(`PUT ${pickings}/edit`, { ...stored, remark: '更正' })
  await command(pickings, id, commandCodes.audit, accepted)
  // 300 and 100 are the prices of the plan, so they are no typed costs and the shares of the
  // picking decide.
  await audited(receipts, received(line(table, 4, 300, ofTable)), 'productReceiveOrderPage', accepted)
  await audited(receipts, received(line(chair, 6, 100, ofChair)), 'productReceiveOrderPage', accepted)
  expect([table, chair].map((goods) => stockOf(goods, '2').costPrice * stockOf(goods, '2').number)).toEqual(each.shares)
  expect(inProduction()).toBe(0)
})

test('a disassembly takes goods out at their cost, and brings others in at the typed price', async () => {
  // commitGoodsType 1 marks what leaves warehouse 1, and 2 what comes into warehouse 2. The 110
  // for a table is typed and stays; the 1 for the wood is replaced by its cost.
  const disassembly = (planks: number) => ({
    hmxCStorehouseId: '1',
    hmxRStorehouseId: '2',
    hmxDisAssemblyOrderInfoList: [
      { goodsId: table, unit: '1个', number: 2, salePrice: 110, commitGoodsType: '2' },
      { goodsId: wood, unit: '1个', number: planks, salePrice: 1, commitGoodsType: '1' },
    ],
  })
  // One board more than the stock holds. send hands back the reply with its code, which can be
  // compared, where ask would reject.
  expect(await shop.send(`POST ${disassemblies}/add`, disassembly(101))).toMatchObject({ code: 48, message: '木板' })
  const { id } = await shop.ask(`POST ${disassemblies}/add`, disassembly(10))
  const bill = await shop.ask(`GET ${disassemblies}/audit`, { id })
  expect(bill).toMatchObject({ billOrderStatus: '5', InAllPrice: 220, OutAllPrice: 200 })
  // Ten boards at 20 go out, 200, and two tables at 110 come in, 220. The difference of 20 is
  // booked as an adjustment of the capital.
  expect([stockOf(table, '2').number, fromUnits(balance('capital', 'adjustment'))]).toEqual([2, 20])

  await shop.ask(`GET ${disassemblies}/reverse`, { id, operationFlag: 0 })
  expect([stockOf(table, '2').number, stockOf(wood, '1').number]).toEqual([0, 100])
})

test('if a user who may not see costs assembles goods, they are worth the goods that went into them', async () => {
  const { ask } = shop.hire({ 拆装单: ['view', 'enter', 'edit', 'verify'] })
  const hmxDisAssemblyOrderInfoList = [
    line(table, 2, 0, { commitGoodsType: '2' }),
    line(screws, 20, 0, { commitGoodsType: '2' }),
    line(wood, 10, 0, { commitGoodsType: '1' }),
  ]
  const sides = { hmxCStorehouseId: '1', hmxRStorehouseId: '2', hmxDisAssemblyOrderInfoList }
  const saved = await ask(`POST ${disassemblies}/add`, sides)
  // The clerk sends his own lines again with the ids of the saved ones, joined by their position.
  // The boards go from 10 to 15, and the value of what comes in has to follow.
  saved.hmxDisAssemblyOrderInfoList = saved.hmxDisAssemblyOrderInfoList.map(
    ({ id }: { id: string }, place: number) => ({
      ...hmxDisAssemblyOrderInfoList[place],
      id,
      number: [2, 20, 15][place],
    }),
  )
  await ask(`PUT ${disassemblies}/edit`, saved)
  await ask(`GET ${disassemblies}/audit`, { id: saved.id })
  // 15 boards are 300. The 20 screws keep their 0.5, which is 10, and the two tables share the
  // other 290, 145 each.
  expect([stockOf(screws, '2').costPrice, stockOf(table, '2').costPrice]).toEqual([0.5, (15 * 20 - 10) / 2])
})

test('parts from a template share the value by its prices, whether or not the user sees them', async () => {
  const [top, leg] = ['桌面', '桌腿'].map((name) => shop.addGoods(name))
  const prices = { [top]: 60, [leg]: 5 }
  const hmxProductionMaterialList = Object.entries(prices).map(([goodsId, price]) => ({ goodsId, price, count: 4 }))
  await shop.ask(`POST ${templates}/add`, { templateName: '桌', goodsId: wood, hmxProductionMaterialList })
  const { id: templateId } = (await shop.ask(`GET ${templates}/list`)).records[0]
  const valuesFor = async ({ ask }: Pick<typeof shop, 'ask'>, seesPrice: boolean) => {
    // The owner sends the prices of the template, and the clerk the mask that stands in their
    // place; the cast lets it pass for a number. In both cases the line names the template by its
    // id.
    const part = (goodsId: string) =>
      line(goodsId, 4, seesPrice ? prices[goodsId] : ('******' as never), { commitGoodsType: '2', templateId })
    // 13 boards are 260, exactly 4 × 60 + 4 × 5, so the parts keep the prices of the template
    // unchanged.
    const hmxDisAssemblyOrderInfoList = [part(top), part(leg), line(wood, 13, 0, { commitGoodsType: '1' })]
    const sides = { hmxCStorehouseId: '1', hmxRStorehouseId: '2', hmxDisAssemblyOrderInfoList }
    const { id } = await ask(`POST ${disassemblies}/add`, sides)
    await ask(`GET ${disassemblies}/audit`, { id })
    return bookedMoves(id).map(({ value }) => fromUnits(value))
  }
  const clerk = shop.hire({ 拆装单: ['view', 'enter', 'verify'] })
  expect(await valuesFor(clerk, false)).toEqual([240, 20, -260])
  expect(await valuesFor(shop, true)).toEqual([240, 20, -260])
})

test('the audit asks before several new goods that are filled from one sack get the same cost', async () => {
  const [small, large] = ['50克', '250克'].map((name) => shop.addGoods(name))
  const fill = async () => {
    const part = (goodsId: string) => line(goodsId, 5, 0, { commitGoodsType: '2' })
    const hmxDisAssemblyOrderInfoList = [part(small), part(large), line(wood, 1, 0, { commitGoodsType: '1' })]
    const sides = { hmxCStorehouseId: '1', hmxRStorehouseId: '2', hmxDisAssemblyOrderInfoList }
    const { id } = await shop.ask(`POST ${disassemblies}/add`, sides)
    return (consent = {}, { ask }: Pick<typeof shop, 'ask'> = shop) =>
      ask(`GET ${disassemblies}/audit`, { id, ...consent })
  }
  const clerk = shop.hire({ 拆装单: ['view', 'verify'] })
  const first = await fill()
  await expect(first()).rejects.toThrow('50克、250克还没有成本，将按数量平均分摊，每件成本相同。如果不对，请先填写单价')
  await expect(first({}, clerk)).rejects.toThrow('请由可查看成本的人员填写单价')
  await first({ compulsory: 1, recomputesCosts: 1 })
  // A second sack passes without consent, since both goods have a cost by now.
  await (
    await fill()
  )()
})

test('waste at a typed price of 0 leaves its value to the other parts, unless none of them has a price', async () => {
  const part = (goodsId: string, price: number, isPriceTyped: boolean) =>
    line(goodsId, 4, price, { commitGoodsType: '2', isPriceTyped })
  const valuesOf = async (...parts: object[]) => {
    const hmxDisAssemblyOrderInfoList = [...parts, line(wood, 1, 0, { commitGoodsType: '1' })]
    const sides = { hmxCStorehouseId: '1', hmxRStorehouseId: '2', hmxDisAssemblyOrderInfoList }
    const saved = await shop.ask(`POST ${disassemblies}/add`, sides)
    // A later save of the same prices does not name them as typed.
    const edited = saved.hmxDisAssemblyOrderInfoList.map((one: object) => ({ ...one, isPriceTyped: undefined }))
    await shop.ask(`PUT ${disassemblies}/edit`, { ...saved, hmxDisAssemblyOrderInfoList: edited })
    await shop.ask(`GET ${disassemblies}/audit`, { id: saved.id, compulsory: 1 })
    // Leaves out what is taken apart, whose value is negative, so that the parts alone are
    // compared.
    return bookedMoves(saved.id).flatMap(({ value }) => (value < 0 ? [] : fromUnits(value)))
  }
  // The 3 for a table is not typed here, so the four tables take the whole 20. In the next case it
  // is typed and stays at 12, and the other 8 is not put on the screws, whose 0 was typed, too.
  expect(await valuesOf(part(table, 3, false), part(screws, 0, true))).toEqual([20, 0])
  expect(await valuesOf(part(table, 3, true), part(screws, 0, true))).toEqual([12, 0])
  // With no other part, or merely a service beside them, the screws are all there is to bear the
  // 20, and their typed 0 gives way.
  expect(await valuesOf(part(screws, 0, true))).toEqual([20])
  const painting = shop.addGoods('喷漆', { goodsNatureId: '2' })
  for (const isPriceTyped of [false, true])
    expect(await valuesOf(part(screws, 0, true), part(painting, 60, isPriceTyped))).toEqual([20])
})

test('waste that was typed at 0 once takes no part of a later rise in cost', async () => {
  const [blank, scrap] = ['蜡坯', '碎蜡'].map((name) => shop.addGoods(name, { presetBidPrice: 2 }))
  const clerk = shop.hire({ 拆装单: ['view', 'enter', 'verify'] })
  const cut = async ({ ask }: Pick<typeof shop, 'ask'>, planks: number, isPriceTyped: boolean) => {
    // The price sent is the present cost of the goods. For the scrap this is 0 after the first
    // bill, and the flag tells that nobody typed it there.
    const part = (goodsId: string, number: number, more = {}) =>
      line(goodsId, number, stockOf(goodsId, '1').costPrice, { commitGoodsType: '2', isPriceTyped: false, ...more })
    const out = line(wood, planks, 0, { commitGoodsType: '1' })
    const hmxDisAssemblyOrderInfoList = [part(blank, 10), part(scrap, 2, { isPriceTyped }), out]
    const sides = { hmxCStorehouseId: '1', hmxRStorehouseId: '1', hmxDisAssemblyOrderInfoList }
    const { id } = await ask(`POST ${disassemblies}/add`, sides)
    await ask(`GET ${disassemblies}/audit`, { id })
    return bookedMoves(id).map(({ value }) => fromUnits(value))
  }
  // The 0 for the scrap is typed on this first bill alone. The later ones take 6, 7 and 8 boards,
  // and the blanks bear the whole rise, also when the clerk enters the bill and after the scrap
  // was used up.
  expect(await cut(shop, 5, true)).toEqual([100, 0, -100])
  expect(await cut(shop, 6, false)).toEqual([120, 0, -120])
  expect(await cut(clerk, 7, false)).toEqual([140, 0, -140])
  // Waste that is melted again leaves as the old goods of a disassembly.
  const melted = [line(scrap, 2, 0, { commitGoodsType: '1' }), line(blank, 1, 0, { commitGoodsType: '2' })]
  const sides = { hmxCStorehouseId: '1', hmxRStorehouseId: '1', hmxDisAssemblyOrderInfoList: melted }
  const { id } = await shop.ask(`POST ${disassemblies}/add`, sides)
  await shop.ask(`GET ${disassemblies}/audit`, { id, allowZeroCost: true })
  expect(await cut(shop, 8, false)).toEqual([160, 0, -160])
})

test.for([
  { case: 'what is left of a sack', back: 2, glued: 0, values: [160, 40] },
  { case: 'a typed price of the product', back: 2, glued: 0, typed: 170, values: [170, 30] },
  // The planks are no leftover, but carry a part of the screws.
  { case: 'a repair with other materials', back: 2, glued: 100, values: [125, 125] },
  { case: 'goods that are all back', back: 10, glued: 0, values: [33.33, 166.67] },
])('goods that come back from a disassembly keep their cost: $case', async ({ back, glued, typed, values }) => {
  const costOf = (goods: string, cost: number) => ({
    line: '',
    goods,
    storehouse: '1',
    number: toUnits(1),
    value: cost,
  })
  postOpening('2026-01-01', { moves: [costOf(table, toUnits(40))] })
  // Ten boards, 200, go out. Two that come back are 40, so the product bears 160; a typed 170
  // leaves 30 for them. With screws for 50, the 250 is shared by 40 and 40, so 125 each. With all
  // ten back, 200 is shared by 40 to 200: 33.33 and 166.67.
  const hmxDisAssemblyOrderInfoList = [
    line(table, 1, typed ?? 40, { commitGoodsType: '2', isPriceTyped: Boolean(typed) }),
    line(wood, back, 20, { commitGoodsType: '2', isPriceTyped: false }),
    line(wood, 10, 0, { commitGoodsType: '1' }),
    ...(glued ? [line(screws, glued, 0, { commitGoodsType: '1' })] : []),
  ]
  const sides = { hmxCStorehouseId: '1', hmxRStorehouseId: '1', hmxDisAssemblyOrderInfoList }
  const { id } = await shop.ask(`POST ${disassemblies}/add`, sides)
  await shop.ask(`GET ${disassemblies}/audit`, { id, compulsory: 1 })
  expect(bookedMoves(id).flatMap(({ value }) => (value < 0 ? [] : fromUnits(value)))).toEqual(values)
})

test('the audit asks before the parts of a gift basket bear the cost of the cake that is missing', async () => {
  const [basket, jam] = ['礼篮', '果酱'].map((name) => shop.addGoods(name))
  const valued = (goods: string, value: number) => ({ line: '', goods, storehouse: '1', number: toUnits(1), value })
  postOpening('2026-01-01', { moves: [valued(basket, toUnits(60)), valued(jam, toUnits(20))] })
  // The basket is worth 60 and the jam 20. With nothing else on the bill, the jam would have to
  // take the whole 60, three times its own cost.
  const hmxDisAssemblyOrderInfoList = [
    line(jam, 1, 20, { commitGoodsType: '2', isPriceTyped: false }),
    line(basket, 1, 0, { commitGoodsType: '1' }),
  ]
  const sides = { hmxCStorehouseId: '1', hmxRStorehouseId: '1', hmxDisAssemblyOrderInfoList }
  const { id } = await shop.ask(`POST ${disassemblies}/add`, sides)
  await expect(shop.ask(`GET ${disassemblies}/audit`, { id })).rejects.toThrow('果酱的成本将远高于现有成本')
})

test.for([
  { typed: 12, asks: false, values: [12, 8] },
  { typed: 20, asks: true, values: [20, 0] },
  { typed: 25, asks: true, values: [25, 0] },
])('the audit asks before typed prices leave nothing for the other parts: %o', async ({ typed, asks, values }) => {
  // A board at 20 goes out. A typed 12 leaves 8 for the screws, more than their own 2. A typed 20
  // or 25 uses up or exceeds the value, so the screws would get 0, and the audit asks.
  const hmxDisAssemblyOrderInfoList = [
    line(table, 1, typed, { commitGoodsType: '2', isPriceTyped: true }),
    line(screws, 4, 0.5, { commitGoodsType: '2', isPriceTyped: false }),
    line(wood, 1, 0, { commitGoodsType: '1' }),
  ]
  const sides = { hmxCStorehouseId: '1', hmxRStorehouseId: '2', hmxDisAssemblyOrderInfoList }
  const { id } = await shop.ask(`POST ${disassemblies}/add`, sides)
  const audit = (consent = {}) => shop.ask(`GET ${disassemblies}/audit`, { id, ...consent })
  if (asks) {
    await expect(audit()).rejects.toThrow('螺丝的成本将为0')
    await audit({ compulsory: 1, recomputesCosts: 1 })
  } else await audit()
  expect(bookedMoves(id).flatMap(({ value }) => (value < 0 ? [] : fromUnits(value)))).toEqual(values)
})

test.for([
  { part: 'without a price in the template', price: 0, isFromTemplate: true },
  { part: 'that is added to those of the template', price: 10, isFromTemplate: false },
])('a part $part keeps its share when what is taken apart gets cheaper', async ({ price, isFromTemplate }) => {
  const [panel, leg] = ['面板', '桌腿'].map((name) => shop.addGoods(name))
  const hmxProductionMaterialList = [panel, leg].map((goodsId) => ({ goodsId, price: 5, count: 1 }))
  await shop.ask(`POST ${templates}/add`, { templateName: '桌', goodsId: wood, hmxProductionMaterialList })
  const { id: templateId } = (await shop.ask(`GET ${templates}/list`)).records[0]
  const valuesFrom = async (whole: string, number: number, legPrice: number) => {
    const part = { commitGoodsType: '2', isPriceTyped: false }
    const hmxDisAssemblyOrderInfoList = [
      line(panel, 2, 5, { ...part, templateId }),
      line(leg, 1, legPrice, { ...part, ...(isFromTemplate && { templateId }) }),
      line(whole, number, 0, { commitGoodsType: '1' }),
    ]
    const sides = { hmxCStorehouseId: '1', hmxRStorehouseId: '2', hmxDisAssemblyOrderInfoList }
    const { id } = await shop.ask(`POST ${disassemblies}/add`, sides)
    await shop.ask(`GET ${disassemblies}/audit`, { id })
    return bookedMoves(id).flatMap(({ value }) => (value < 0 ? [] : fromUnits(value)))
  }
  // Two panels at 5 take 10 of the 20 for a board, and the leg, which has no price yet, gets the
  // other 10. So each line has half.
  expect(await valuesFrom(wood, 1, 0)).toEqual([10, 10])
  for (let time = 0; time < 3; time++) {
    // 20 screws are worth 10, half as much as the board. The panels are still sent at 5 apiece and
    // could take all of it, but the leg has to keep its half, 5, in all three rounds. It is sent
    // with no price or with its present average.
    const legPrice = price && stockOf(leg, '2').costPrice
    expect(await valuesFrom(screws, 20, legPrice)).toEqual([5, 5])
  }
})

test.for([
  { known: 20, asks: false, values: [10, 10] },
  { known: 40, asks: true, values: [20, 0] },
  { known: 50, asks: true, values: [20, 0] },
])(
  'the audit asks before the known costs of parts leave nothing for a new one: %o',
  async ({ known, asks, values }) => {
    const panel = shop.addGoods('面板')
    const disassemble = async () => {
      // A board at 20 goes out. 20 screws at their known 0.5 take 10 and leave 10 for the panels.
      // 40 screws take all of it, and 50, worth 25, are cut to the 20 that there is.
      const hmxDisAssemblyOrderInfoList = [
        line(screws, known, 0.5, { commitGoodsType: '2', isPriceTyped: false }),
        line(panel, 2, 0, { commitGoodsType: '2', isPriceTyped: false }),
        line(wood, 1, 0, { commitGoodsType: '1' }),
      ]
      const sides = { hmxCStorehouseId: '1', hmxRStorehouseId: '2', hmxDisAssemblyOrderInfoList }
      const { id } = await shop.ask(`POST ${disassemblies}/add`, sides)
      return (consent = {}) => shop.ask(`GET ${disassemblies}/audit`, { id, ...consent })
    }
    const audit = await disassemble()
    if (asks) await expect(audit()).rejects.toThrow('面板的成本将为0')
    const { id } = await audit(asks ? { compulsory: 1, recomputesCosts: 1 } : {})
    expect(bookedMoves(id).flatMap(({ value }) => (value < 0 ? [] : fromUnits(value)))).toEqual(values)
    // Who has accepted it, as for bones, is not asked each time.
    await (
      await disassemble()
    )()
  },
)

test.for([
  { scrap: '3', alone: false, values: [20, 0] },
  { scrap: '1', alone: false, values: [2, 18] },
  { scrap: '3', alone: true, values: [20] },
])('parts that are kept without cost leave the value to the others: %o', async ({ scrap, alone, values }) => {
  const part = (goodsId: string, number: number, price: number) =>
    line(goodsId, number, price, { commitGoodsType: '2', isPriceTyped: false })
  // Goods of nature 3 get no cost, so the screws take the whole 20 instead of their own 2. With
  // nature 1 the screws keep 2 and the new goods get 18. If the goods without cost are the only
  // part, they take the 20 after all.
  const hmxDisAssemblyOrderInfoList = [
    ...(alone ? [] : [part(screws, 4, 0.5)]),
    part(shop.addGoods('废料', { goodsNatureId: scrap }), 2, 0),
    line(wood, 1, 0, { commitGoodsType: '1' }),
  ]
  const sides = { hmxCStorehouseId: '1', hmxRStorehouseId: '2', hmxDisAssemblyOrderInfoList }
  const { id } = await shop.ask(`POST ${disassemblies}/add`, sides)
  await shop.ask(`GET ${disassemblies}/audit`, { id })
  expect(bookedMoves(id).flatMap(({ value }) => (value < 0 ? [] : fromUnits(value)))).toEqual(values)
})

test('a typed price of 0 is the cost of a by-product, but that of a product is computed', async () => {
  const sawdust = shop.addGoods('木屑')
  const typed = (goodsId: string, price: number, more = {}) => line(goodsId, 1, price, { isPriceTyped: true, ...more })
  const valuesOf = async (...products: object[]) => {
    const { id } = await audited(receipts, received(...products), 'productReceiveOrderPage', {
      compulsory: 1,
      recomputesCosts: 1,
    })
    return bookedMoves(id).map(({ value }) => fromUnits(value))
  }
  expect(await valuesOf(typed(sawdust, 2), typed(table, 30))).toEqual([2, 30])
  // Nothing was picked and there is no template, so no material tells a cost, and both zeros are
  // replaced by the 2 and 30 of the receipt before.
  expect(await valuesOf(typed(sawdust, 0), typed(table, 0))).toEqual([2, 30])

  const { hmxProductionPlanInfoList } = await auditedPlan()
  const ofPlan = calling(hmxProductionPlanInfoList[0], 37)
  await audited(pickings, picked(line(table, 1, 0, { claimMaterialType: 1, ...ofPlan }), line(wood, 3, 0)))
  // Three boards, 60, were picked for the table, so its cost comes from its materials. Now the
  // typed 0 of the sawdust stands, as it does below with a template of two boards.
  expect(await valuesOf(typed(sawdust, 0), typed(table, 0, ofPlan))).toEqual([0, 60])

  const hmxProductionMaterialList = [{ goodsId: wood, count: 2, price: 9 }]
  await shop.ask(`POST ${templates}/add`, { templateName: '桌', goodsId: table, hmxProductionMaterialList })
  expect(await valuesOf(typed(sawdust, 0), typed(table, 0))).toEqual([0, 40])
  // Alone on a receipt, the sawdust gets its present average: four pieces came in at 2, 2, 0 and
  // 0, which is 1 apiece.
  expect(await valuesOf(typed(sawdust, 0))).toEqual([1])
})

test('a mistyped cost of a saved receipt that is corrected to the proposed price is no typed cost', async () => {
  const hmxProductionMaterialList = [{ goodsId: wood, count: 2, price: 9 }]
  await shop.ask(`POST ${templates}/add`, { templateName: '桌', goodsId: table, hmxProductionMaterialList })
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  const valueOf = async (...costs: number[]) => {
    // The first price is saved with a new line, and the others correct that same line by its id
    // before the audit. Two boards by the template are 40, the value wherever no cost counts as
    // typed.
    const [first, ...corrected] = costs.map((price) => line(table, 1, price, { isPriceTyped: true, ...ofPlan }))
    const { id, hmxProductReceiveInfoList: saved } = (await shop.ask(`POST ${receipts}/add`, received(first)))
      .productReceiveOrderPage
    for (const one of corrected) {
      const hmxProductReceiveInfoList = [{ ...one, id: saved[0].id }]
      await shop.ask(`PUT ${receipts}/edit`, {
        productReceivePage: { id, hmxStorehouseId: '2', hmxProductReceiveInfoList },
      })
    }
    await command(receipts, id, commandCodes.audit)
    return fromUnits(bookedMoves(id)[0].value)
  }
  // The plan, which names the price of the customer, proposes 100. Who corrects a slip before he leaves the field has also
  // typed only that price.
  expect([await valueOf(10, 100), await valueOf(10, 50), await valueOf(100)]).toEqual([40, 50, 40])
})

test('a remark by a user who may not see costs changes no value of a disassembly', async () => {
  const clerk = shop.hire({ 拆装单: ['view', 'edit', 'verify'] })
  const valuesAfter = async (remark: boolean) => {
    // A new part for each run, since the first run gives its part a cost that the second would
    // otherwise start from.
    const part = shop.addGoods(`零件${remark}`)
    const hmxDisAssemblyOrderInfoList = [
      line(table, 1, 150, { commitGoodsType: '2' }),
      line(part, 10, 0, { commitGoodsType: '2' }),
      line(wood, 10, 20, { commitGoodsType: '1' }),
    ]
    const sides = { hmxCStorehouseId: '1', hmxRStorehouseId: '2', hmxDisAssemblyOrderInfoList }
    const { id } = await shop.ask(`POST ${disassemblies}/add`, sides)
    if (remark) {
      // The clerk sends back what he was shown, and his prices are hidden. If they were stored,
      // the 150 for the table would be lost; it has to stay, and the part keeps the 50 that is
      // left of 200.
      const seen = await clerk.ask(`GET ${disassemblies}/queryById`, { id })
      await clerk.ask(`PUT ${disassemblies}/edit`, { ...seen, remark: '已核对' })
    }
    const audited = await shop.ask(`GET ${disassemblies}/audit`, { id })
    return audited.hmxDisAssemblyOrderInfoList.map((one: { allPrice: number }) => one.allPrice)
  }
  expect(await valuesAfter(false)).toEqual([150, 50, 200])
  expect(await valuesAfter(true)).toEqual([150, 50, 200])
})

test('finished goods are priced by their last receipt, and open plans lower the suggested quantity', async () => {
  const hmxGoodsTypeId = await shop.ask('POST /hmxGoodsType/hmxGoodsType/add', { goodsTypeName: '家具' })
  // auditedPlan plans whatever table holds, so from here on the desk with its goods type is
  // planned and received.
  table = shop.addGoods('书桌', { hmxGoodsTypeId })
  await shop.ask('POST /hmxGoodsWarning/hmxGoodsWarning/saveOrUpdate', [
    { hmxGoodsId: table, miniStock: 20, highStock: 30 },
  ])
  const ofPlan = calling((await auditedPlan()).hmxProductionPlanInfoList[0], 37)
  await audited(receipts, received(line(table, 5, 50, ofPlan)), 'productReceiveOrderPage')

  // Five desks were received at 50, so a unit of three is proposed at 150.
  const prices = { hmxGoodsId: table, unit: '3个' }
  expect((await shop.ask('POST /hmxPriorityConfig/hmxPriorityConfig/getAppPriorityConfValById', prices))[5].val).toBe(
    150,
  )
  await shop.ask('POST /smartReplenishment/analyse', { goodType: hmxGoodsTypeId, isConsiderPendingOrder: true })
  // 12 were planned and 5 are in, so 7 are still to come. To reach the minimum of 20, 20 − 5 − 7 =
  // 8 more are suggested.
  expect((await shop.ask('GET /smartReplenishment/getAnalyseResult', {})).records).toMatchObject([
    { opNumber: 5, productionOrder: 7, suggestPlanProductionNumber: 8, suggestPurchaseNumber: 0 },
  ])
})

test('plans to be called in are listed with their lines, and can be searched by partner', async () => {
  const { orderNumber } = await auditedPlan()
  const found = (more: object) =>
    shop.ask(`GET ${plans}/list`, { createTime_begin: today(), createTime_end: today(), ...more })
  // The field for the order number also finds the name of the partner. orderState 5 fits the
  // audited plan, while the search for 0 below finds nothing.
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
  // The date is read under the field name that each source gives. The bills are searched from this
  // day on and found by their own date, though they were entered at another time.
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
  // Added in this order, the third is the newest, but it is stopped next, so the second is the
  // newest active one. The id of the first is not needed.
  const [, screwed, stopped] = [await add('粘的', wood), await add('拧的', screws), await add('旧的', wood)]
  await shop.ask(`POST ${templates}/updateBatchStatus`, { ids: [stopped], status: '2' })

  const listed = async (filter: object) => (await shop.ask(`GET ${templates}/list`, filter)).records
  expect(await listed({ name: '木板' })).toMatchObject([{ templateName: '旧的', status: 2 }, { templateName: '粘的' }])
  expect(await listed({ name: '木板', status: 1 })).toHaveLength(1)
  // Newest of all and active, but named like a template that was saved from a disassembly. The
  // picking below still gets the one with the screws. Wood is asked about, too, but has no
  // template, so the reply has a single entry.
  await add('桌子拆装模板', wood)
  expect(
    await shop.ask(`GET ${pickings}/queryTemplateByGoodsId`, { goodsIds: `${wood},${table}`, hmxStorehouseId: '1' }),
  ).toMatchObject([
    { id: screwed, hmxProductionMaterialList: [{ goodsName: '螺丝', count: 4, allPrice: 8, availableStock: 100 }] },
  ])
  await expect(shop.ask('DELETE /hmxGoods/hmxGoods/delete', { id: table })).rejects.toThrow('生产模板')

  const clerk = shop.hire({ 生产模板: ['view', 'edit'] })
  const seen = await clerk.ask(`GET ${templates}/queryById`, { id: screwed })
  expect(seen).toMatchObject({ price: '******', hmxProductionMaterialList: [{ price: '******', allPrice: '******' }] })
  // The clerk sends five screws without a price, since he was shown none. The stored price of 2 is
  // kept, and the total becomes 10.
  await clerk.ask(`PUT ${templates}/edit`, { ...seen, hmxProductionMaterialList: [{ goodsId: screws, count: 5 }] })
  expect((await shop.ask(`GET ${templates}/queryById`, { id: screwed })).hmxProductionMaterialList[0].allPrice).toBe(10)
})

test('materials come with their units to bills but not to the list of templates, and too many are refused', async () => {
  // 50 units with a text of 130 characters each are 6500 characters for one material, and 500
  // lines of it about 3.25 million. The reply with one such template still passes, and a second
  // one doubles it.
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
  // The two ways in which bills read templates here: the list of active ones, and the query for
  // the products of a picking. Both have to hand over the units of each material.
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
  // The second query names both products, so the new template for wood makes both replies too
  // large.
  for (const read of forBills) await expect(read()).rejects.toThrow('不能超过10MB')

  // Without a status the list names the templates but leaves out their materials, so it still
  // answers where the calls above are refused.
  const { records } = await shop.ask(`GET ${templates}/list`, { type: 2, status: '', categoryName: '' })
  expect(records).toMatchObject([{ goodsName: '木板' }, { goodsName: '桌子' }])
  expect(records[0]).not.toHaveProperty('hmxProductionMaterialList')
  const { hmxProductionMaterialList: materials } = await shop.ask(`GET ${templates}/queryById`, { id })
  expect(materials[499].manyNormsList).toHaveLength(50)
})
