/*
 * Runs count, loss, overflow, transfer, cost adjustment, serial number and other in- and outbound
 * bills through a business that is built anew for each test, and checks the stock, costs and
 * balances that remain. Requests go through `shop.ask`, which rejects when refused, or
 * `shop.send`, which hands back the refusal's code and message; `shop.save` and `shop.command`
 * work on bills directly. Results are then read from the ledger, not just from the replies. A
 * count follows a fixed path: add, `preAudit`, optionally `buildPlusOrMinus` for its loss and
 * overflow, then `audit`. Much of the code disturbs the books between two of these steps, so the
 * order of calls inside a test matters.
 */
import { count, generated } from '@/features/stock/count'
import { billTypes, commandCodes, refusalCodes } from '@rules/bill/numbers'
import {
  billStatus,
  preAudited as preAuditedStatus,
  type BillLine,
  type Consent,
  type TradeBill,
} from '@rules/bill/types'
import { nature } from '@rules/goods/choices'
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { sql } from '../core/database'
import { longestList } from '../core/input'
import { now, today } from '../core/time'
import { cellStock } from '../ledger/cells'
import { balance } from '../ledger/entries'
import { fromUnits } from '../ledger/units'
import { bookedMoves } from '../ledger/postings'
import { serialsIn } from '../ledger/serials'
import { stockOf } from '../ledger/stock'
import { goods } from '../records/goods'
import { bill, createBusiness, line } from '../testing'
import { otherIn, otherOut, type OtherMove } from './families/otherMoves'
import type { StockBill } from './stockBills'
import { bills } from './store'

const counts = '/hmxCheckOrder/hmxCheckOrder'
const differences = '/hmxProfitLossOrder/hmxProfitLossOrder'
const transfers = '/hmxAllotOrder/hmxAllotOrder'
const adjustments = '/hmxAdjustOrder/hmxAdjustOrder'
const renamings = '/serialNumberAdjust/hmxSerialNumberAdjustOrder'
const types = '/hmxotherordertype/hmxOtherOrderType'

/**
 * `shop`, `nails` and `partner` are reassigned before each test, so helpers must read them when
 * they are called and not capture their values while the module loads.
 */
let shop: ReturnType<typeof createBusiness>
let [nails, partner] = ['', '']

/**
 * Puts goods into stock by saving and auditing a receipt. The spread comes last, so `more` can set
 * the warehouse, cells or serial numbers. The returned id lets a test un-audit or reverse this
 * very receipt later.
 */
function receive(goodsId: string, number: number, price: number, more: Partial<BillLine> = {}) {
  const { id } = shop.save(billTypes.receipt, bill(partner, [line(goodsId, number, price, { side: 'in', ...more })]))
  shop.command(id, commandCodes.audit)
  return id
}

// Most expected numbers start from this stock: 72 nails at a cost of 2 in warehouse 1, worth 144.
// This also leaves a debt of 144 to the partner, and one audited receipt, in the books.
beforeEach(() => {
  shop = createBusiness()
  nails = shop.addGoods('钉子')
  partner = shop.addPartner('甲')
  receive(nails, 72, 2)
})

/** Adds a shirt in two colours. `cells` gives a line the quantity of each. */
function addShirt() {
  const record = { specialFunctionType: '1', specialFunctionColorId: '1,2', specialFunctionSizeId: '3' }
  const shirt = shop.addGoods('衬衫', record)
  // The position of a number selects the colour: `cells(0, 3)` means none of colour 1 and three of
  // colour 2, both in size 3. A zero still produces an entry, so the colour is sent explicitly.
  const cells = (...numbers: number[]) => ({
    attributeOrderInfoRequest: numbers.map((number, index) => ({
      goodsId: shirt,
      colorId: String(index + 1),
      sizeId: '3',
      number,
    })),
  })
  return { shirt, cells }
}

/**
 * The default cost of 9 deliberately differs from the nails' cost of 2: a server that believed the
 * request would give visibly different totals. The unit is the single piece unless a test
 * overrides it.
 */
const sentLine = (goodsId: string, number: number, more = {}) => ({
  goodsId,
  number,
  unitId: '1',
  costPrice: 9,
  ...more,
})
const numbered = (...numbers: string[]) => numbers.map((hmxSerialNumber1) => ({ hmxSerialNumber1 }))
const serialsInStock = (goodsId: string, place = '1') =>
  serialsIn(goodsId, place).map((serial) => serial.hmxSerialNumber1)
/**
 * Describes a loss. For an overflow, tests spread this object and then set `billOrderType` to
 * '11'; the override has to follow the spread to win.
 */
const lossOf = (...lines: object[]) => ({
  billOrderType: '10',
  hmxStorehouseId: '1',
  hmxHmxProfitLossOrderInfoList: lines,
})
/**
 * Goods go from warehouse 1 to warehouse 2. With `commitType` '1' they keep their cost, and with
 * '2' they take the `allotPrice` of the line. The list may be left empty by an edit that sends its
 * lines in `updateList`.
 */
const transferOf = (commitType: string, ...hmxAllotOrderInfoList: object[]) => ({
  hmxCStorehouseId: '1',
  hmxRStorehouseId: '2',
  commitType,
  hmxAllotOrderInfoList,
})

/**
 * Returns the reply of the audit and not that of the save, so callers see amounts as they were
 * booked.
 */
async function audited(path: string, body: object) {
  const { id } = await shop.ask(`POST ${path}/add`, body)
  return shop.ask(`GET ${path}/audit`, { id })
}

/**
 * Consents in advance with `compulsory`, so that questions asked at the pre-audit do not stop
 * tests about later steps. Tests of those questions call `preAudit` themselves.
 */
async function preAudited(...hmxCheckOrderInfoList: object[]) {
  const { id } = await shop.ask(`POST ${counts}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList })
  return shop.ask(`GET ${counts}/preAudit`, { id, compulsory: '1' })
}

// Two units of three pieces at a cost of 2 make 6 per unit and 12 in all, whatever cost was sent.
// After the un-audit all 72 pieces are back, but the saved loss still reserves its 6, which leaves
// 66 usable.
test('a loss is booked at the cost of its warehouse, and keeps its number when it is un-audited', async () => {
  const { id, orderNumber, allPrice, infoList } = await audited(
    differences,
    lossOf(sentLine(nails, 2, { unitId: '3' })),
  )
  expect([allPrice, infoList[0].costPrice, fromUnits(balance('expense', 'loss'))]).toEqual([12, 6, 12])
  const back = await shop.ask(`GET ${differences}/reverse`, { id, operationFlag: 1 })
  expect(back).toMatchObject({ id, orderNumber, billOrderStatus: '0' })
  expect(stockOf(nails, '1')).toMatchObject({ number: 72, useNumber: 66 })
})

test('an edit that only sends the changed lines is applied once', async () => {
  const body = {
    ...lossOf(sentLine(nails, 1), sentLine(nails, 2), sentLine(nails, 3)),
    billOrderType: '11',
    draft: 'd',
  }
  const { id, revision, infoList } = await shop.ask(`POST ${differences}/add`, body)
  // Undefined removes the full list that the spread copied from `body`, so that the server has
  // just the three partial lists to go by. Of the quantities 1, 2 and 3, the first is deleted, the
  // last becomes 30 and a 4 is appended.
  const edit = {
    ...body,
    id,
    revision,
    hmxHmxProfitLossOrderInfoList: undefined,
    deleteList: [infoList[0]],
    updateList: [{ ...infoList[2], number: 30 }],
    insertList: [sentLine(nails, 4)],
  }
  const edited = await shop.ask(`PUT ${differences}/edit`, edit)
  expect(edited.infoList.map(({ number }: BillLine) => number)).toEqual([2, 30, 4])
  // The same request carries the old revision, which the first edit has used up. Without that
  // check, a repeated request would insert the line of 4 a second time.
  await expect(shop.ask(`PUT ${differences}/edit`, edit)).rejects.toThrow('单据已被修改')
})

// The limit applies to the lines that result from the edit. One more on a full bill is refused,
// while deleting one and inserting one in the same request leaves the length unchanged and passes.
test('a bill cannot grow by edits beyond the lines that one request may add', async () => {
  const lines = Array.from({ length: longestList }, () => sentLine(nails, 1))
  const overflow = { ...lossOf(...lines), billOrderType: '11' }
  const { id, revision, infoList } = await shop.ask(`POST ${differences}/add`, overflow)
  const changes = { hmxHmxProfitLossOrderInfoList: undefined, insertList: [sentLine(nails, 4)] }
  const edit = { ...overflow, id, revision, ...changes }
  // The refused edit leaves the revision as it was, so the exchange below can still use it.
  await expect(shop.ask(`PUT ${differences}/edit`, edit)).rejects.toThrow(`商品不能超过${longestList}项`)
  const exchange = { ...edit, deleteList: [infoList[0]] }
  expect((await shop.ask(`PUT ${differences}/edit`, exchange)).infoList).toHaveLength(longestList)
})

// The count lacks 5000 of 9000 resistors, and 5000 × 0.0031 is 15.5. A unit cost rounded to cents
// would be 0 and make the whole loss worthless. The count and the loss that is generated from it
// must both keep the fine price.
test('the loss of a count is worth the same before its audit as on the count, even for goods that cost less than a cent', async () => {
  const resistor = shop.addGoods('电阻')
  receive(resistor, 9000, 0.0031)
  const { id, orderInfoList } = await preAudited(sentLine(resistor, 4000))
  expect(orderInfoList).toMatchObject([{ costPrice: 0.0031, plusOrMinusPrice: -15.5 }])
  const [loss] = (await shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })).plusOrMinusList
  expect(bills.get(loss.id)).toMatchObject({ status: 0, total: 15.5, lines: [{ salePrice: 0.0031, allPrice: 15.5 }] })
})

// A box of 12 at 30 gives 2.5 per piece. Four counted pieces are therefore worth 10, and two boxes
// of the other goods 60, which together make the 70 of overflow income.
test('goods that were never bought come in at their 预设进价, by a count as well as by an overflow', async () => {
  const goodsManyNorms = [
    { id: '1', unit: '个', scale: 1 },
    { id: '12', unit: '盒', scale: 12, presetBidPrice: 30 },
  ]
  const [counted, found] = ['螺母', '垫圈'].map((name) => shop.addGoods(name, { goodsManyNorms }))
  const { id, orderInfoList } = await preAudited(sentLine(counted, 4))
  expect(orderInfoList[0].plusOrMinusPrice).toBe(10)
  await shop.ask(`GET ${counts}/audit`, { id })
  await audited(differences, { ...lossOf(sentLine(found, 2, { unitId: '12' })), billOrderType: '11' })
  // Buying 24 at 3.5 on top of the 24 found at 2.5 must average to 3, which shows that the
  // overflow entered the stock with its preset cost and not with 0.
  receive(found, 24, 3.5)
  expect([counted, found].map((goods) => stockOf(goods, '1').costPrice)).toEqual([2.5, 3])
  expect(fromUnits(balance('income', 'overflow'))).toBe(70)
})

// Returns and overflows carry sale prices or none at all, so the 9 on these lines must not become
// a cost. Only goods without any known cost lead to the question.
test.each(['overflow', 'salesReturn', 'materialReturn'] as const)(
  'goods that come in for the first time by a bill without costs (%s) are asked about until their cost is known',
  (name) => {
    const basic = { id: '1', unit: '个', scale: 1 }
    const [thread, labels] = ['缝纫线', '织标'].map((name) => shop.addGoods(name, { goodsManyNorms: [basic] }))
    const samples = shop.addGoods('色卡', { goodsNatureId: nature.costless })
    // Of the four goods, the nails have a cost of 2 from the stock and the samples are costless by
    // nature. That leaves just the thread and the labels to be named.
    const lines = [nails, thread, labels, samples].map((goods) => line(goods, 50, 9, { side: 'in' }))
    const { id } = shop.save(billTypes[name], bill(partner, lines))
    const audit = (consent?: Consent) => shop.command(id, commandCodes.audit, consent)
    expect(audit).toThrow('缝纫线、织标没有成本价')

    goods.change(thread, { goodsManyNorms: [{ ...basic, presetBidPrice: 5 }] } as never)
    // The anchor proves that the thread is no longer listed in front of the labels, now that it
    // has a preset price.
    expect(audit).toThrow(/^织标没有成本价/)
    audit({ compulsory: true })
    // The thread came in at its preset 5, so 50 more at 6 give 5.5. The labels were let in by
    // consent and stay at 0, and the nails keep their 2.
    receive(thread, 50, 6)
    expect([nails, thread, labels].map((goods) => stockOf(goods, '1').costPrice)).toEqual([2, 5.5, 0])
  },
)

// The overflow was audited while the nuts had no cost, so it was booked at 0. Setting `rule`
// directly in the movement recreates an entry that the present audit would not write itself.
test('an overflow that an older version has audited at 0 keeps that value until it is changed', async () => {
  const nuts = shop.addGoods('螺母')
  const { id } = await shop.ask(`POST ${differences}/add`, { ...lossOf(sentLine(nuts, 4)), billOrderType: '11' })
  await shop.ask(`GET ${differences}/audit`, { id, compulsory: '1' })
  sql("UPDATE movement SET rule = 'average' WHERE bill = ?").run(id)
  goods.change(nuts, { goodsManyNorms: [{ id: '1', unit: '个', scale: 1, presetBidPrice: 2.5 }] } as never)
  // Takes the overflow back, edits it if a change is given, and audits it again. The three calls
  // below run one after another on the same bill, since each is awaited inside the array.
  const valueAfter = async (change?: object) => {
    const back = await shop.ask(`GET ${differences}/reverse`, { id, operationFlag: 1 })
    if (change)
      await shop.ask(`PUT ${differences}/edit`, { ...back, hmxHmxProfitLossOrderInfoList: back.infoList, ...change })
    return (await shop.ask(`GET ${differences}/audit`, { id })).allPrice
  }
  // Auditing again without an edit keeps the 0, twice in a row. Even an edit of the remark alone
  // makes the bill take the preset price: 4 × 2.5 = 10.
  expect([await valueAfter(), await valueAfter(), await valueAfter({ remark: '已核对' })]).toEqual([0, 0, 10])
})

// Covers three kinds of difference at once: plain quantities, cells whose total changes, and
// serial numbers whose total stays equal. They end up on one loss and one overflow.
test('a count sets the stock to the counted quantities, colours, sizes and serial numbers', async () => {
  const shirt = shop.addGoods('衬衫', {
    specialFunctionType: '1',
    specialFunctionColorId: '1,2',
    specialFunctionSizeId: '3',
  })
  const drill = shop.addGoods('电钻', { specialFunctionType: '2' })
  const cell = (colorId: string, number: number) => ({ goodsId: shirt, colorId, sizeId: '3', number })
  receive(shirt, 5, 10, { attributeOrderInfoRequest: [cell('1', 5)] })
  receive(drill, 2, 100, { serialNumberList: numbered('A', 'B') })

  // The nails are counted on two lines, 5 boxes of 12 and 6 loose pieces, which make 66 together.
  // The missing 6 are shown once, as half a box on the first line, and the second line shows 0.
  // Subtracting each line from the stock of 72 would report far too much.
  const { id, billOrderStatus, orderInfoList } = await preAudited(
    sentLine(nails, 5, { unitId: '12', costPrice: 24 }),
    sentLine(nails, 6),
    sentLine(shirt, 6, { attributeOrderInfoRequest: [cell('1', 4), cell('2', 2)] }),
    sentLine(drill, 2, { serialNumberList: numbered('B', 'C') }),
  )
  expect(billOrderStatus).toBe('1')
  expect(orderInfoList).toMatchObject([
    { preNumber: 72, plusOrMinusNumber: -0.5, plusOrMinusPrice: -12 },
    { preNumber: 72, plusOrMinusNumber: 0 },
    { preNumber: 5, plusOrMinusNumber: 1 },
    { preNumber: 2, plusOrMinusNumber: 0 },
  ])

  const { plusOrMinusList } = await shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })
  // The loss comes before the overflow in this list. Later tests rely on that order when they take
  // the first element as the loss.
  expect(plusOrMinusList).toMatchObject([{ billOrderType: '10' }, { billOrderType: '11' }])
  // A second request must not create a second pair of bills. Generating them does not move the
  // stock either: it stays at 72 until the final confirmation audits them.
  await expect(shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })).rejects.toThrow('不能生成损溢单')
  expect(stockOf(nails, '1').number).toBe(72)

  await shop.ask(`GET ${counts}/audit`, { id })
  expect([nails, shirt].map((goodsId) => stockOf(goodsId, '1').number)).toEqual([66, 6])
  expect(['1', '2'].map((color) => fromUnits(cellStock(shirt, '1', color, '3')))).toEqual([4, 2])
  expect(serialsInStock(drill)).toEqual(['B', 'C'])
})

test('a count with more differences in colours and sizes than a bill can hold is refused', async () => {
  const specialFunction = { specialFunctionType: '1', specialFunctionColorId: '1', specialFunctionSizeId: '2' }
  const shirt = shop.addGoods('衬衫', specialFunction)
  // Cells are written straight into the table, because a bill could not hold this many. The
  // recursive query yields the sizes 1 to 20001, one more than the limit. The count sends no
  // cells, so each of these is a difference.
  sql(
    `INSERT INTO cell (posting, kind, bill, line, date, goods, storehouse, color, size, number)
     SELECT 0, 2, 0, 0, '2026-01-01', ?, '1', '1', value, 1000000
     FROM (WITH RECURSIVE sizes (value) AS (SELECT 1 UNION ALL SELECT value + 1 FROM sizes WHERE value < 20001)
           SELECT value FROM sizes)`,
  ).run(shirt)
  await expect(preAudited(sentLine(shirt, 0))).rejects.toThrow('盘点差异的颜色尺码和序列号不能超过20000项')
})

// Voiding the loss is the user's decision that the two nails are not missing. The count must still
// be able to finish, and must not replace the voided bill by a new one.
test('a loss that the user has voided stays voided, and the phone offers the final confirmation of its count', async () => {
  const { id } = await preAudited(sentLine(nails, 70))
  const [loss] = (await shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })).plusOrMinusList
  await shop.ask(`GET ${differences}/cancel`, { id: loss.id })
  const reply = await shop.ask(`GET ${counts}/queryById`, { id })
  // `count.read` is the function with which the phone interprets a reply. It has to treat the
  // count as generated although its loss is void, or the phone would offer a step that the server
  // refuses on the next line.
  expect(count.read(reply).status).toBe(generated)
  await expect(shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })).rejects.toThrow('不能生成损溢单')
  await shop.ask(`GET ${counts}/audit`, { id })
  // There is a single loss and it is still void, so the confirmation neither audited it nor
  // created another. The 72 nails are therefore untouched.
  expect(bills.find({ kinds: [billTypes.loss] }).map(({ status }) => status)).toEqual([10])
  expect(stockOf(nails, '1').number).toBe(72)
})

describe('several counts of the same goods', () => {
  // Reads `shirt` when it is called. The variable is declared below and filled by `beforeEach`, so
  // calling this while the tests are being collected would yield an empty id.
  const cell = (colorId: string, number: number) => ({ goodsId: shirt, colorId, sizeId: '3', number })
  let [shirt, drill] = ['', '']
  beforeEach(() => {
    // A bill that is entered a second after a count asks about what the count has corrected.
    vi.useFakeTimers({ toFake: ['Date'] })
    shirt = shop.addGoods('衬衫', {
      specialFunctionType: '1',
      specialFunctionColorId: '1,2',
      specialFunctionSizeId: '3',
    })
    drill = shop.addGoods('电钻', { specialFunctionType: '2' })
    receive(shirt, 5, 10, { attributeOrderInfoRequest: [cell('1', 5)] })
    receive(drill, 2, 100, { serialNumberList: numbered('A', 'B') })
    // Vitest runs the returned function after each test. Without it, the stopped clock would leak
    // into the tests that follow.
    return () => void vi.useRealTimers()
  })

  /** A pre-audited count of the nails, of red and blue shirts, and of the drills with these numbers. */
  const counted = (pieces: number, red: number, blue: number, ...serials: string[]) =>
    preAudited(
      sentLine(nails, pieces),
      sentLine(shirt, red + blue, { attributeOrderInfoRequest: [cell('1', red), cell('2', blue)] }),
      sentLine(drill, serials.length, { serialNumberList: numbered(...serials) }),
    )
  // Flattens the state into one array: nails, red shirts, blue shirts, then the serial numbers in
  // stock. It starts as 72, 5, 0, A, B.
  const stock = () => [
    stockOf(nails, '1').number,
    ...['1', '2'].map((color) => fromUnits(cellStock(shirt, '1', color, '3'))),
    ...serialsInStock(drill),
  ]
  const generate = ({ id }: { id: string }) => shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })
  const confirm = ({ id }: { id: string }, consent = {}) => shop.ask(`GET ${counts}/audit`, { id, ...consent })

  // Each case generates the bills of neither, one or both counts beforehand, and the results must
  // be the same.
  test.for([{ generated: [] }, { generated: [0] }, { generated: [1] }, { generated: [0, 1] }])(
    'the last one decides, whether or not their bills exist already: %j',
    async ({ generated }) => {
      // Both counts are pre-audited against the same books of 72 nails, in this order. The second
      // is the later one and has to win for all three goods.
      const both = [await counted(60, 4, 0, 'B'), await counted(70, 5, 2, 'A', 'B', 'C')]
      for (const index of generated) await generate(both[index])
      // What is sold between pre-audit and confirmation is no difference, unless the sale was forgotten before.
      shop.command(shop.save(billTypes.delivery, bill(partner, [line(nails, 10, 5)])).id, commandCodes.audit)
      await expect(confirm(both[0])).rejects.toThrow('如果差异由此产生')
      await confirm(both[0], { compulsory: '1' })
      // The first count found 12 nails missing when the books said 72. The sale has lowered the
      // books to 62, so the correction leads to 50 and not to the counted 60.
      expect(stock()).toEqual([50, 4, 0, 'B'])
      await confirm(both[1], { compulsory: '1' })
      // The second count found just 2 missing, so 72 - 10 - 2 = 60 is right, and what the first
      // took out in excess comes back. Blue shirts and the pieces A and C return as well.
      expect(stock()).toEqual([60, 5, 2, 'A', 'B', 'C'])
      // A new count that agrees with the books must change nothing. This would fail if differences
      // of the earlier counts were still waiting to be applied.
      await confirm(await counted(60, 5, 2, 'A', 'B', 'C'))
      expect(stock()).toEqual([60, 5, 2, 'A', 'B', 'C'])
    },
  )

  test('two that agree correct the stock once, and the second has no difference left', async () => {
    // Both see the same 72 nails and five red shirts, so each generates a loss of 2 nails and one
    // shirt. Just one of the two losses may take effect.
    const both = [await counted(70, 4, 0, 'A', 'B'), await counted(70, 4, 0, 'A', 'B')]
    const [, second] = await Promise.all(both.map(generate))
    await confirm(both[0])
    // By hand, the loss of the second count would correct the same pieces again.
    const [{ id }] = second.plusOrMinusList
    await expect(shop.ask(`GET ${differences}/audit`, { id })).rejects.toThrow('最终确认')
    const { orderInfoList, plusOrMinusList } = await confirm(both[1])
    expect(stock()).toEqual([70, 4, 0, 'A', 'B'])
    // The reply shows the second count without differences and without bills, because the first
    // confirmation has already settled them. A result of 68 nails would mean that both losses were
    // booked.
    expect(plusOrMinusList).toEqual([])
    expect(orderInfoList.map((one: { plusOrMinusNumber: number }) => one.plusOrMinusNumber)).toEqual([0, 0, 0])
  })

  test('an earlier one that is confirmed last corrects nothing, unless the differences of the later one were voided', async () => {
    const mistyped = await counted(7, 0, 0, 'A')
    await generate(mistyped)
    await confirm(await counted(70, 5, 0, 'A', 'B'))
    // The mistyped count had generated a loss of 65 nails. Once a later count decides, this loss
    // must no longer reserve stock, so all 70 nails are usable.
    expect(stockOf(nails, '1').useNumber).toBe(70)
    const { orderInfoList } = await confirm(mistyped)
    expect(orderInfoList.map((one: { plusOrMinusNumber: number }) => one.plusOrMinusNumber)).toEqual([0, 0, 0])
    expect(stock()).toEqual([70, 5, 0, 'A', 'B'])

    // Now the later count is the wrong one. Voiding its loss rejects its quantities, so confirming
    // it changes nothing, and the earlier count becomes the one that decides again.
    const correct = await counted(60, 4, 0, 'B')
    const rejected = await counted(6, 0, 0)
    const [loss] = (await generate(rejected)).plusOrMinusList
    await shop.ask(`GET ${differences}/cancel`, { id: loss.id })
    await confirm(rejected)
    await confirm(correct)
    expect(stock()).toEqual([60, 4, 0, 'B'])
  })

  test('the second also sets right what is missing since the correction of the first was taken back', async () => {
    const first = await counted(70, 5, 0, 'A', 'B')
    const [loss] = (await generate(first)).plusOrMinusList
    await confirm(first)
    const second = await counted(70, 5, 0, 'A', 'B')
    // The second count agreed with the books while this loss was in effect. Un-auditing the loss
    // brings the nails back to 72, which turns two pieces into a difference that did not exist
    // when the second was pre-audited.
    shop.command(loss.id, commandCodes.unaudit)
    await confirm(second)
    expect(stock()).toEqual([70, 5, 0, 'A', 'B'])
    // Otherwise its audit would take the same pieces out again.
    expect(bills.head(loss.id)!.status).toBe(billStatus.voided)
  })

  // The loss of the later count is already in effect when the counts are confirmed, in either
  // order. The earlier one must not move the stock to its 60 nails and 4 shirts, and the later one
  // must not apply its loss twice.
  test.for([
    [0, 1],
    [1, 0],
  ])('the last one decides, although its bills were audited by hand before: %j', async (order) => {
    const both = [await counted(60, 4, 0, 'A', 'B'), await counted(70, 3, 0, 'A', 'B')]
    const [loss] = (await generate(both[1])).plusOrMinusList
    shop.command(loss.id, commandCodes.audit)
    for (const index of order) await confirm(both[index])
    expect(stock()).toEqual([70, 3, 0, 'A', 'B'])
    // It can be taken back and made again.
    for (const code of [commandCodes.unaudit, commandCodes.audit]) shop.command(loss.id, code)
    expect(stock()).toEqual([70, 3, 0, 'A', 'B'])
  })

  // The loss of the first takes out 12 nails and a red shirt by hand. The later count then finds
  // 10 nails and a shirt too few in the books. Confirming the first restores its loss, and 72 - 12
  // + 10 = 70 still holds; leaving it out would yield 82.
  test('a correction that was made by hand can be taken back and made again after a later count', async () => {
    const first = await counted(60, 4, 0, 'A', 'B')
    const [loss] = (await generate(first)).plusOrMinusList
    shop.command(loss.id, commandCodes.audit)
    await confirm(await counted(70, 5, 0, 'A', 'B'))
    shop.command(loss.id, commandCodes.unaudit)
    await confirm(first)
    expect(stock()).toEqual([70, 5, 0, 'A', 'B'])
  })

  // The first count has its bills but is not confirmed when a later, mistyped one takes over.
  // Reversing the bill of the later one must bring the earlier differences back to life.
  test('an earlier one counts again if the correction of the later one is taken back for good', async () => {
    const first = await counted(70, 4, 0, 'A', 'B')
    await generate(first)
    const mistyped = await counted(7, 5, 0, 'A', 'B')
    const [loss] = (await generate(mistyped)).plusOrMinusList
    await confirm(mistyped)
    // The phone offers to generate the bills of the first again, and then its confirmation.
    expect(count.read(await shop.ask(`GET ${counts}/queryById`, first)).status).toBe(preAuditedStatus)
    expect(count.read(await generate(first)).status).toBe(generated)
    shop.command(loss.id, commandCodes.reverse)
    await confirm(first)
    // The nails follow the first count, since the later loss of 65 was taken back. The red shirts
    // stay at 5: the later count found them complete, so it had no correction of them that could
    // be reversed.
    expect(stock()).toEqual([70, 5, 0, 'A', 'B'])
  })

  test('one that was corrected by hand stays as it is if the correction of a later one is taken back for good', async () => {
    const first = await counted(70, 4, 0, 'A', 'B')
    const [byHand] = (await generate(first)).plusOrMinusList
    shop.command(byHand.id, commandCodes.audit)
    const mistyped = await counted(7, 5, 0, 'A')
    // A local list that hides the imported `bills` in this test. The mistyped count lacks 63 nails
    // and piece B but has one more red shirt, so both a loss and an overflow have to be reversed
    // below.
    const bills = (await generate(mistyped)).plusOrMinusList
    await confirm(mistyped)
    for (const { id } of bills) shop.command(id, commandCodes.reverse)
    // The first count's own loss is still in effect from the audit by hand. Confirming the count
    // must recognise this, or 2 more nails and another shirt would go.
    await confirm(first)
    expect(stock()).toEqual([70, 4, 0, 'A', 'B'])
  })

  // The first count lacks a nail and two red shirts and has two blue ones too many. Auditing the
  // overflow alone leaves it half applied: the blue ones are in, and the red ones are still to be
  // taken out.
  test.for([{ isTakenBack: false }, { isTakenBack: true }])(
    'one of which only the surplus colour was corrected by hand takes out the missing one just once: %o',
    async ({ isTakenBack }) => {
      const first = await counted(71, 3, 2, 'A', 'B')
      const generated = (await generate(first)).plusOrMinusList as { id: string; billOrderType: string }[]
      // Picked by its kind and not by its position, because the loss comes first when a count has
      // both.
      const surplus = generated.find(({ billOrderType }) => billOrderType === String(billTypes.overflow))!
      shop.command(surplus.id, commandCodes.audit)
      const onlyShirts = await preAudited(
        sentLine(shirt, 5, { attributeOrderInfoRequest: [cell('1', 3), cell('2', 2)] }),
      )
      // The count of the shirts alone removes the two red ones. Whether that loss stays or is
      // reversed, the first count must end at three red shirts: it adds nothing in one case and
      // removes two in the other.
      const { plusOrMinusList } = await confirm(onlyShirts)
      if (isTakenBack) for (const { id } of plusOrMinusList) shop.command(id, commandCodes.reverse)
      await confirm(first)
      expect(stock()).toEqual([71, 3, 2, 'A', 'B'])
    },
  )

  // The second count has a surplus of nails and lacks a red shirt, so its voided loss concerns the
  // shirt alone. After the first count has raised the nails to 76, the second needs a loss of 2
  // nails, which the voided bill must not prevent.
  test('a voided loss rejects only its own goods, if others are missing after another count', async () => {
    const first = await counted(76, 5, 0, 'A', 'B')
    const second = await counted(74, 4, 0, 'A', 'B')
    const [loss] = (await generate(second)).plusOrMinusList
    shop.command(loss.id, commandCodes.cancel)
    await confirm(first)
    await confirm(second)
    expect(stock()).toEqual([74, 5, 0, 'A', 'B'])
  })

  // The order is what makes this a conflict: C enters by the audited overflow of the second count,
  // and confirming the first takes it out again because it did not list C.
  test('if one cannot be confirmed because another has taken out what it had brought in, the refusal names that loss', async () => {
    const first = await counted(72, 5, 0, 'A', 'B')
    const second = await counted(72, 5, 0, 'A', 'B', 'C')
    const [overflow] = (await generate(second)).plusOrMinusList
    shop.command(overflow.id, commandCodes.audit)
    const [loss] = (await confirm(first)).plusOrMinusList
    // The second count cannot restore C while that loss is in effect. Its number in the message
    // tells the user which bill to un-audit, after which the same confirmation succeeds.
    await expect(confirm(second)).rejects.toThrow(`请先反审${bills.head(loss.id)!.orderNumber}`)
    shop.command(loss.id, commandCodes.unaudit)
    await confirm(second)
    expect(stock()).toEqual([72, 5, 0, 'A', 'B', 'C'])
  })

  // Later counts look for earlier corrections by warehouse. A generated loss that moved to
  // warehouse 2 would correct goods that its count has not looked at, so the edit is refused there
  // even though 50 nails are in stock.
  test('the loss of one cannot be moved to another warehouse, whose stock later counts would then correct', async () => {
    receive(nails, 50, 2, { hmxStorehouseId: '2' })
    const [loss] = (await generate(await counted(70, 5, 0, 'A', 'B'))).plusOrMinusList
    const { infoList, ...sent } = await shop.ask(`GET ${differences}/getById`, { id: loss.id })
    const edit = (hmxStorehouseId: string) =>
      shop.ask(`PUT ${differences}/edit`, { ...sent, hmxHmxProfitLossOrderInfoList: infoList, hmxStorehouseId })
    await expect(edit('2')).rejects.toThrow('不能更改仓库')
    // The same edit with the original warehouse passes, so it was the change of warehouse that was
    // refused and not editing as such. The refusal has not used up the revision in `sent`.
    await edit('1')
  })

  // Both counts miss B and find C. The first confirmation settles this, and afterwards C is sold
  // and B is bought.
  test('what one has corrected is not corrected again, although the pieces have been sold and bought since', async () => {
    const both = [await counted(72, 5, 0, 'A', 'C'), await counted(72, 5, 0, 'A', 'C')]
    await confirm(both[0])
    const sold = bill(partner, [line(drill, 1, 200, { serialNumberList: numbered('C') })])
    shop.command(shop.save(billTypes.delivery, sold).id, commandCodes.audit)
    receive(drill, 1, 100, { serialNumberList: numbered('B') })
    await confirm(both[1])
    // Comparing the second count with the present stock would take out B and bring in C once more.
    // What counts is that its differences have been corrected already, so A and B remain.
    expect(stock()).toEqual([72, 5, 0, 'A', 'B'])
  })

  // The first count records C with a second number and a remark, while the second lists just its
  // main number. When the first overflow is un-audited, the second has to bring C in itself and
  // take the lost details from the earlier record.
  test('a piece stays found if the correction that brought it in is taken back after the next one', async () => {
    const found = { hmxSerialNumber1: 'C', hmxSerialNumber2: 'C2', hmxSerialNumberRemark: '有划痕' }
    const countOf = (...more: object[]) =>
      preAudited(sentLine(drill, 3, { serialNumberList: [...numbered('A', 'B'), ...more] }))
    const first = await countOf(found)
    const [overflow] = (await generate(first)).plusOrMinusList
    await confirm(first)
    const second = await countOf(...numbered('C'))
    shop.command(overflow.id, commandCodes.unaudit)
    await confirm(second)
    expect(serialsIn(drill, '1').at(-1)).toMatchObject(found)
  })

  // Un-auditing the loss returns the stock to 72 nails and 5 red shirts. Neither the outdated
  // count nor one of the nails alone may drop the pending correction of the shirts.
  test('one of some goods leaves the un-audited corrections of others, and an outdated one leaves all', async () => {
    const outdated = await counted(60, 3, 0, 'A')
    const first = await counted(70, 4, 0, 'A', 'B')
    const [loss] = (await generate(first)).plusOrMinusList
    await confirm(first)
    shop.command(loss.id, commandCodes.unaudit)
    await confirm(outdated)
    await confirm(await preAudited(sentLine(nails, 71)))
    expect(stock()).toEqual([71, 5, 0, 'A', 'B'])
    shop.command(loss.id, commandCodes.audit)
    // Auditing the loss again takes out the red shirt but no nails, because the newer count has
    // fixed those at 71. Booking the loss in full would leave 69.
    expect(stock()).toEqual([71, 4, 0, 'A', 'B'])
  })

  // The three counts lead from 72 to 70 and then 68 nails, while the red shirts go from 5 to 4 and
  // back to 5. The last entry is thus an overflow of one shirt, so corrections in both directions
  // are taken back and repeated.
  test('the correction of an earlier one can be taken back and made again', async () => {
    const losses = []
    for (const [pieces, red] of [
      [70, 5],
      [68, 4],
      [68, 5],
    ]) {
      const one = await counted(pieces, red, 0, 'A', 'B')
      losses.push((await generate(one)).plusOrMinusList[0])
      await confirm(one)
    }
    for (const { id } of losses) {
      shop.command(id, commandCodes.unaudit)
      shop.command(id, commandCodes.audit)
    }
    expect(stock()).toEqual([68, 5, 0, 'A', 'B'])
  })
})

// The sale has left 9 tyres in the books while 10 are counted, which gives an overflow of one. If
// the sale turns out not to have taken a tyre from this warehouse, correcting it adds the same
// piece that the overflow would add.
test.for([
  { corrected: 'is taken off its bill', lines: [] },
  { corrected: 'was sold in the other warehouse', lines: [{ hmxStorehouseId: '2' }] },
  { corrected: 'is taken off its bill after the overflow was audited by hand', lines: [], isAudited: true },
])('a count asks before it brings in a piece again that $corrected', async ({ lines, isAudited }) => {
  const [tyre, bell] = ['外胎', '车铃'].map((name) => shop.addGoods(name))
  for (const one of [tyre, bell]) receive(one, 10, 5)
  receive(tyre, 10, 5, { hmxStorehouseId: '2' })
  const sold = shop.save(billTypes.delivery, bill(partner, [line(bell, 1, 9), line(tyre, 1, 50)]))
  shop.command(sold.id, commandCodes.audit)
  const { id } = await shop.ask(`POST ${counts}/add`, {
    hmxStorehouseId: '1',
    hmxCheckOrderInfoList: [sentLine(tyre, 10), sentLine(bell, 9), sentLine(nails, 71)],
  })
  await shop.ask(`GET ${counts}/preAudit`, { id })
  await shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })
  const [overflow] = bills.find({ kinds: [billTypes.overflow] })
  if (isAudited) shop.command(overflow.id, commandCodes.audit)

  shop.command(sold.id, commandCodes.unaudit)
  const [first, second] = bills.get<TradeBill>(sold.id)!.lines
  // An empty `lines` drops the tyre from the sale, and an entry with a warehouse moves it there.
  // The bell stays on the bill in each case, so the message must not name it.
  const corrected = [first, ...lines.map((more) => ({ ...second, ...more }))]
  shop.save(billTypes.delivery, { ...bill(partner, corrected), id: sold.id })
  shop.command(sold.id, commandCodes.audit)
  // `send` is used because a question arrives as a refusal with its own code, and the test needs
  // that code as well as the text.
  const { code, message } = await shop.send(`GET ${counts}/audit`, { id })
  expect(code).toBe(refusalCodes.doubtfulCount)
  expect(message).toMatch(/^外胎在预审核后/)

  // An audited bill has to be un-audited before it can be voided. With the overflow gone, the
  // confirmation no longer asks, and the missing nail is still corrected: the void bill has not
  // blocked the rest of the count.
  if (isAudited) shop.command(overflow.id, commandCodes.unaudit)
  shop.command(overflow.id, commandCodes.cancel)
  await shop.ask(`GET ${counts}/audit`, { id })
  expect([tyre, bell, nails].map((one) => stockOf(one, '1').number)).toEqual([10, 9, 71])
})

// After the pre-audit, the books themselves drop to zero for goods that the count still wants to
// reduce. Consent cannot help with these, since the pieces are no longer there, so the refusal has
// to name a remedy.
test('a forgotten sale of the last pieces that is entered after the pre-audit does not block the other differences', async () => {
  const [tyre, bell] = ['外胎', '车铃'].map((name) => shop.addGoods(name))
  for (const one of [tyre, bell]) receive(one, 3, 5)
  const { shirt, cells } = addShirt()
  receive(shirt, 6, 10, cells(3, 3))
  // An empty id saves a new delivery, and a given one replaces the lines of that delivery, which
  // must be un-audited first.
  const enter = (one: BillLine, id = '') => {
    const entered = shop.save(billTypes.delivery, { ...bill(partner, [one]), id })
    return shop.command(entered.id, commandCodes.audit).id
  }
  // Red shirts were sold, and blue ones entered.
  const sold = enter(line(shirt, 3, 20, cells(0, 3)))
  const count = (...lines: object[]) =>
    shop
      .ask(`POST ${counts}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList: lines })
      .then(({ id }) => shop.ask(`GET ${counts}/preAudit`, { id, compulsory: '1' }))
  // The plain count lacks 3 tyres and a bell. The coloured one lacks 3 red shirts and has 3 blue
  // ones too many, a difference of 0 in total that exists in the cells alone.
  const [plain, coloured] = [
    await count(sentLine(tyre, 0), sentLine(bell, 2)),
    await count(sentLine(shirt, 3, cells(0, 3))),
  ]
  enter(line(tyre, 3, 9))
  shop.command(sold, commandCodes.unaudit)
  enter(line(shirt, 3, 20, cells(3, 0)), sold)

  const { plusOrMinusList } = await shop.ask(`GET ${counts}/buildPlusOrMinus`, { id: plain.id })
  // The remedy depends on whether bills exist. The plain count has a loss from which the tyres can
  // be removed, while no bill was generated for the coloured one, so its user is told to count
  // again.
  for (const [{ id }, remedy] of [
    [plain, '外胎.*请先修改报损单'],
    [coloured, '衬衫.*请先重新盘点'],
  ] as const)
    expect((await shop.send(`GET ${counts}/audit`, { id })).message).toMatch(RegExp(remedy))
  const loss = bills.get<StockBill>(plusOrMinusList[0].id)!
  shop.save<StockBill>(billTypes.loss, { ...loss, lines: loss.lines.filter(({ goodsId }) => goodsId === bell) })
  await shop.ask(`GET ${counts}/audit`, { id: plain.id, compulsory: '1' })
  // The new count of the shirts agrees with the corrected books and is confirmed first. The older
  // one then has nothing left to correct, and so it can be confirmed too.
  for (const { id } of [await count(sentLine(shirt, 3, cells(0, 3))), coloured])
    await shop.ask(`GET ${counts}/audit`, { id, compulsory: '1' })
  expect([tyre, bell].map((one) => stockOf(one, '1').number)).toEqual([0, 2])
  expect(['1', '2'].map((color) => fromUnits(cellStock(shirt, '1', color, '3')))).toEqual([0, 3])
})

// Both deliveries were saved before the pre-audit, without the tyre. The time of creation is
// therefore not enough to detect that they explain the missing piece: it is the later change of
// their lines that matters.
test('a count asks before it takes out a piece again that was added to a saved delivery after the pre-audit', async () => {
  const [tyre, bell] = ['外胎', '车铃'].map((name) => shop.addGoods(name))
  for (const one of [tyre, bell]) receive(one, 10, 5)
  const lines = [line(bell, 1, 9)]
  const [changed, waiting] = [1, 2].map(() => shop.save(billTypes.delivery, bill(partner, lines)).id)
  const { id } = await preAudited(sentLine(tyre, 9))
  await shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })

  const enter = (delivery: string) =>
    shop.save(billTypes.delivery, { ...bill(partner, [...lines, line(tyre, 1, 50)]), id: delivery })
  for (const delivery of [changed, waiting]) enter(delivery)
  // The other one still waits for its audit, which would take the piece out as well.
  shop.command(changed, commandCodes.audit)
  const { code, message } = await shop.send(`GET ${counts}/audit`, { id })
  expect(code).toBe(refusalCodes.doubtfulCount)
  const numbers = [changed, waiting].map((delivery) => bills.head(delivery)!.orderNumber)
  expect(message).toContain(`外胎在预审核后录入或更正的${numbers.join('、')}中`)
})

test('a count asks before it corrects again what was entered on the next day: receipts, and sales of just the missing quantity', async () => {
  // Faking `Date` alone lets the test move to the next day while real timers go on working, which
  // the awaited requests may need.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const [tyre, bell, pump] = ['外胎', '车铃', '气筒'].map((name) => shop.addGoods(name))
  for (const one of [tyre, bell, pump]) receive(one, 10, 5)
  // 4 tyres lie there already, a bell is missing, and the sale of 3 pumps was forgotten.
  const { id } = await preAudited(sentLine(tyre, 14), sentLine(bell, 9), sentLine(pump, 7))
  await shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })

  vi.setSystemTime(Date.now() + 24 * 3600_000)
  function enter(kind: number, one: BillLine) {
    const entered = shop.save(kind, bill(partner, [one], { date: today(), isSupplement: false }))
    shop.command(entered.id, commandCodes.audit)
    return entered.id
  }
  // These sales must not raise a question: two bells do not match the one that is missing, and a
  // sale of tyres cannot explain a surplus of tyres.
  for (const one of [tyre, bell]) enter(billTypes.delivery, line(one, 2, 9))
  const late = [enter(billTypes.receipt, line(tyre, 4, 5, { side: 'in' })), enter(billTypes.delivery, line(pump, 3, 9))]
  // Each pass reverses the bill behind the first goods named: first the receipt of 4 tyres, then
  // the sale of 3 pumps. The anchored text shows that each reversal removes just its own goods
  // from the question.
  for (const asked of ['外胎、气筒', '气筒']) {
    const { code, message } = await shop.send(`GET ${counts}/audit`, { id })
    expect([code, message]).toEqual([refusalCodes.doubtfulCount, expect.stringMatching(`^${asked}在预审核后`)])
    shop.command(late.shift()!, commandCodes.reverse)
  }
  await shop.ask(`GET ${counts}/audit`, { id })
  // The real movements and the counted differences add up: 10 - 2 + 4 tyres, 10 - 2 - 1 bells, and
  // 10 - 3 pumps, where the reversed sale has been replaced by the loss.
  expect([tyre, bell, pump].map((one) => stockOf(one, '1').number)).toEqual([12, 7, 7])
})

// Starting from 10 tyres, the cases vary how later bills relate to the difference: two sales that
// explain it together, a saved one that matches, a smaller one, a larger one that cannot be the
// cause, and a matching receipt.
test.for([
  { counted: 8, sold: [1, 1], isAudited: true, asks: true },
  { counted: 8, sold: [2], isAudited: false, asks: true },
  // Two others are lost.
  { counted: 7, sold: [1], isAudited: false, asks: true },
  // This one is for a customer who fetches the goods later.
  { counted: 8, sold: [3], isAudited: false, asks: false },
  { counted: 14, received: [4], isAudited: false, asks: true },
  // Somebody has found one of two forgotten sales.
  { counted: 8, sold: [1], isAudited: false, isBackdated: true, asks: true },
])(
  'a count asks about bills that explain a difference together, or that somebody else still has to audit: %o',
  async (given) => {
    const { counted, sold = [], received = [], isAudited, isBackdated = false, asks } = given
    vi.useFakeTimers({ toFake: ['Date'] })
    onTestFinished(() => void vi.useRealTimers())
    const tyre = shop.addGoods('外胎')
    receive(tyre, 10, 5)
    const { id } = await preAudited(sentLine(tyre, counted))
    const day = today()
    // Cases without either flag enter their bill on the day of the count with the clock standing
    // still. A backdated bill is entered a day later but bears the date of the count.
    if (isAudited || isBackdated) vi.setSystemTime(Date.now() + 24 * 3600_000)
    const enter = (kind: number, one: BillLine) => {
      const entered = shop.save(
        kind,
        bill(partner, [one], { date: isBackdated ? day : today(), isSupplement: isBackdated }),
      )
      if (isAudited) shop.command(entered.id, commandCodes.audit)
      return entered.orderNumber
    }
    const numbers = [
      ...sold.map((number) => enter(billTypes.delivery, line(tyre, number, 9))),
      ...received.map((number) => enter(billTypes.receipt, line(tyre, number, 5, { side: 'in' }))),
    ]
    const { code, message } = await shop.send(`GET ${counts}/audit`, { id })
    // Success is reported as 200 in the same field as the refusal code. If the count asks, it has
    // to list all bills entered here, in the order of their entry.
    expect(code).toBe(asks ? refusalCodes.doubtfulCount : 200)
    if (asks) expect(message).toContain(`外胎在预审核后录入或更正的${numbers.join('、')}中`)
  },
)

// In both cases the count is right about the books as they were at the pre-audit. Un-auditing one
// bill makes the books agree with the count for the moment, so the difference on B would silently
// vanish if the count went on.
test.each([
  { difference: 'missing', counted: ['A'], sold: [] },
  { difference: 'surplus', counted: ['A', 'B'], sold: ['B'] },
])(
  'a count asks before a $difference serial number seems to be right, since its bill is un-audited',
  async ({ counted, sold }) => {
    const drill = shop.addGoods('电钻', { specialFunctionType: '2' })
    let unaudited = receive(drill, 2, 100, { serialNumberList: numbered('A', 'B') })
    if (sold.length) {
      const lines = [line(drill, 1, 200, { serialNumberList: numbered(...sold) })]
      unaudited = shop.command(shop.save(billTypes.delivery, bill(partner, lines)).id, commandCodes.audit).id
    }
    const { id } = await preAudited(sentLine(drill, counted.length, { serialNumberList: numbered(...counted) }))
    // The question has to come at both steps, since the bill may be un-audited before the
    // generation or before the confirmation. Each pass restores the bill, and the same step then
    // succeeds without consent.
    for (const action of ['buildPlusOrMinus', 'audit']) {
      shop.command(unaudited, commandCodes.unaudit)
      const { code, message } = await shop.send(`GET ${counts}/${action}`, { id })
      expect([code, message]).toEqual([
        refusalCodes.doubtfulCount,
        expect.stringMatching(`^电钻有差异的序列号.*${bills.head(unaudited)!.orderNumber}`),
      ])
      // Nothing was corrected in it, so it is no reason to ask whether it explains the difference.
      shop.command(unaudited, commandCodes.audit)
      await shop.ask(`GET ${counts}/${action}`, { id })
    }
    expect(serialsInStock(drill)).toEqual(counted)
  },
)

// The saved delivery reserves all 72 nails and the drill. A loss that respected reservations could
// not take out anything, so a count has to work on what is physically in stock.
test('goods that a saved delivery has reserved do not block a count', async () => {
  const drill = shop.addGoods('电钻', { specialFunctionType: '2' })
  receive(drill, 1, 100, { serialNumberList: numbered('A') })
  const lines = [line(nails, 72, 5), line(drill, 1, 200, { serialNumberList: numbered('A') })]
  const delivery = shop.save(billTypes.delivery, bill(partner, lines))
  const { id } = await preAudited(sentLine(nails, 70), sentLine(drill, 0))
  await shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })
  await shop.ask(`GET ${counts}/audit`, { id })
  // The spread adds no elements when the drill has left, so the single 70 checks the nails and the
  // missing drill together. The delivery then fails at its audit, because its goods are no longer
  // there.
  expect([stockOf(nails, '1').number, ...serialsInStock(drill)]).toEqual([70])
  expect(() => shop.command(delivery.id, commandCodes.audit)).toThrow()
})

// Two missing nails at the book cost of 2 make -4. The cost of 0 in the request would have made
// the loss free.
test('the difference of a count is valued at the cost in the books, not at the one in the request', async () => {
  const { orderInfoList } = await preAudited(sentLine(nails, 70, { costPrice: 0 }))
  expect(orderInfoList).toMatchObject([{ costPrice: 2, plusOrMinusNumber: -2, plusOrMinusPrice: -4 }])
})

test('a count corrects serial numbers even if the quantity is right, unless they are in another warehouse', async () => {
  const drill = shop.addGoods('电钻', { specialFunctionType: '2' })
  receive(drill, 1, 100, { serialNumberList: numbered('A') })
  receive(drill, 1, 100, { serialNumberList: numbered('X'), hmxStorehouseId: '2' })
  // X belongs to warehouse 2, and bringing it in here would put one piece in two places, so the
  // pre-audit is refused even with consent. The unknown number B is accepted and replaces A.
  await expect(preAudited(sentLine(drill, 1, { serialNumberList: numbered('X') }))).rejects.toMatchObject({ code: 721 })
  const { id } = await preAudited(sentLine(drill, 1, { serialNumberList: numbered('B') }))
  await shop.ask(`GET ${counts}/audit`, { id })
  expect(serialsInStock(drill)).toEqual(['B'])
})

// At the pre-audit, A and B are missing and A2 is a surplus. The renaming settles A by itself,
// whereas B has to be found under its new name B2 to be taken out.
test('serial numbers that are adjusted after the pre-audit do not block the other differences of a count', async () => {
  const drill = shop.addGoods('电钻', { specialFunctionType: '2' })
  receive(drill, 3, 100, { serialNumberList: numbered('A', 'B', 'C') })
  const { id } = await preAudited(sentLine(nails, 70), sentLine(drill, 2, { serialNumberList: numbered('A2', 'C') }))
  // A is called A2 now, so it is not missing any more. B is still missing, although it is called B2 now.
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
  expect([serialsInStock(drill), stockOf(drill, '1').number, stockOf(nails, '1').number]).toEqual([['A2', 'C'], 2, 70])
})

// The pieces that were surplus at the pre-audit enter the books by ordinary bills, and some leave
// again. Their absence at the confirmation then no longer means that they have yet to be brought
// in.
test('a counted piece that was entered after the pre-audit is not brought in again if it has left before the confirmation', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const later = () => vi.setSystemTime(Date.now() + 24 * 3600_000)
  const drill = shop.addGoods('电钻', { specialFunctionType: '2' })
  const pieces = (...names: string[]) => ({ serialNumberList: numbered(...names) })
  receive(drill, 4, 100, pieces('A', 'B', 'C', 'D'))
  // A, B and C lie there with other labels, E and F have not been entered yet, and D is missing.
  const { id } = await preAudited(sentLine(drill, 5, pieces('A2', 'B2', 'C2', 'E', 'F')))
  later()
  async function rename(before: string, after: string) {
    // Names the piece by its former number instead of its id, which is the other way in which a
    // renaming can refer to it.
    const renamed = { goodsId: drill, beforeSerialNumberOne: before, afterSerialNumberOne: after }
    const adjustment = { hmxStorehouseId: '1', hmxSerialNumberAdjustOrderInfoList: [renamed] }
    const { orderPage } = await shop.ask(`POST ${renamings}/add`, adjustment)
    await shop.ask(`GET ${renamings}/changeStatus`, { id: orderPage.id, code: 5 })
  }
  for (const name of ['A', 'B', 'C']) await rename(name, `${name}2`)
  receive(drill, 2, 100, pieces('E', 'F'))
  // A2 and E are sold, B2 goes to the other warehouse and C2 is renamed again: four ways for a
  // counted number to be absent from the stock, although it had been entered.
  const { id: sale } = shop.save(billTypes.delivery, bill(partner, [line(drill, 2, 200, pieces('A2', 'E'))]))
  shop.command(sale, commandCodes.audit)
  const moved = await shop.ask(`POST ${transfers}/add`, transferOf('1', sentLine(drill, 1, pieces('B2'))))
  shop.command(moved.id, commandCodes.audit)
  await rename('C2', 'C3')
  await shop.ask(`GET ${counts}/audit`, { id, compulsory: '1' })
  // What remains is C3 and F, with B2 in warehouse 2. D is gone as the real loss, and none of the
  // numbers A2, B2, C2 and E has come back to warehouse 1.
  expect([serialsInStock(drill), serialsInStock(drill, '2')]).toEqual([['C3', 'F'], ['B2']])
})

// Needs a business of its own, because `beforeEach` has already booked a receipt in `shop`. Here
// no bill precedes the count, so there is no earlier entry that could mark the moment of its
// pre-audit.
test('a piece that was counted before the first bill of a business is not brought in again after its sale', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const business = createBusiness()
  const customer = business.addPartner('甲')
  const drill = business.addGoods('电钻', { specialFunctionType: '2' })
  const piece = { serialNumberList: numbered('A') }
  const { id } = await business.ask(`POST ${counts}/add`, {
    hmxStorehouseId: '1',
    hmxCheckOrderInfoList: [sentLine(drill, 1, piece)],
  })
  await business.ask(`GET ${counts}/preAudit`, { id, compulsory: '1' })
  vi.setSystemTime(Date.now() + 24 * 3600_000)
  for (const [kind, side] of [
    [billTypes.receipt, 'in'],
    [billTypes.delivery, 'out'],
  ] as const) {
    const entered = bill(customer, [line(drill, 1, 100, { side, ...piece })], { date: today(), isSupplement: false })
    business.command(business.save(kind, entered).id, commandCodes.audit)
  }
  await business.ask(`GET ${counts}/audit`, { id })
  expect(serialsInStock(drill)).toEqual([])
})

// The receipt of the nails has to be reversed before the opening can be taken back in this test.
test('the pre-audit of a count is undone when the opening is taken back', async () => {
  const { id } = await preAudited(sentLine(nails, 70))
  await shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })
  bills.find({ kinds: [2] }).forEach((one) => shop.command(one.id, commandCodes.reverse))
  await shop.ask('GET /openAccount/reverseAccountOpening')
  // The count, kind 9, is back at status 0 and can be pre-audited anew. The loss that it had
  // generated, kind 10, is void, as it belonged to the abandoned pre-audit.
  expect(bills.find({}).map(({ kind, status }) => [kind, status])).toEqual([
    [2, 20],
    [9, 0],
    [10, 10],
  ])
})

// The wrong receipt raises the average to 3, which the first transfer takes along. Reversing the
// receipt lowers the cost to 2 in both warehouses. Goods moved at the typed price of 5 keep it,
// because that price never came from the cost.
test.for([
  { commitType: '1', before: 3, after: 2 },
  { commitType: '2', before: 5, after: 5 },
])('a corrected cost only follows a transfer that keeps the value: %o', async ({ commitType, before, after }) => {
  const wrong = receive(nails, 72, 4)
  await audited(transfers, transferOf(commitType, sentLine(nails, 10, { allotPrice: 5 })))
  expect(stockOf(nails, '2')).toMatchObject({ number: 10, costPrice: before })
  shop.command(wrong, commandCodes.reverse)
  expect(stockOf(nails, '2')).toMatchObject({ number: 10, costPrice: after })
})

// The first line has a price equal to the cost of 3, so it means "at cost" and has to follow the
// correction. The price of 5 on the second line was chosen and stays.
test.for(['saved', 'saved, and then saved again by a user who may not see costs', 'audited'])(
  'a changed-price transfer whose price is the cost follows a receipt that is corrected when it is %s',
  async (stage) => {
    const wrong = receive(nails, 72, 4)
    const body = transferOf(
      '2',
      sentLine(nails, 10, { costPrice: 3, allotPrice: 3 }),
      sentLine(nails, 2, { allotPrice: 5 }),
    )
    const { id } = await shop.ask(`POST ${transfers}/add`, body)
    const audit = () => shop.ask(`GET ${transfers}/audit`, { id })
    if (stage === 'audited') await audit()
    shop.command(wrong, commandCodes.reverse)
    if (stage.includes('again')) {
      // The clerk receives the lines without costs and sends them back as they are. Saving them
      // must neither turn the hidden prices into 0 nor lose the fact that the first line follows
      // the cost.
      const clerk = shop.hire({ 调拨单: ['view', 'edit'] })
      const { revision, allotOrderInfoList: updateList } = await clerk.ask(`GET ${transfers}/getById`, { id })
      await clerk.ask(`PUT ${transfers}/edit`, {
        ...transferOf('2'),
        id,
        revision,
        hmxAllotOrderInfoList: undefined,
        updateList,
      })
    }
    if (stage !== 'audited') await audit()
    // After the correction, 10 nails at 2 and 2 nails at 5 make 30, or 2.5 each. `allotAllprice`
    // is the gain over the cost: 0 for the first line and 2 × (5 - 2) = 6 for the second.
    expect(stockOf(nails, '2')).toMatchObject({ number: 12, costPrice: (10 * 2 + 2 * 5) / 12 })
    const shown = await shop.ask(`GET ${transfers}/getById`, { id })
    expect([shown.allPrice, shown.allotOrderInfoList]).toMatchObject([
      30,
      [
        { costPrice: 2, allotPrice: 2, price: 20, allotAllprice: 0 },
        { costPrice: 2, allotPrice: 5, price: 10, allotAllprice: 6 },
      ],
    ])
  },
)

// Ten nails at 8 are waiting in warehouse 2, so the average shows which value ten more have
// brought: 5 if they came at their cost of 2, or 6.5 at the typed 5.
test.for([
  ['the cost of their old warehouse', '1', 2],
  ['the typed price', '2', 5],
] as const)('transferred goods are valued at %s', async ([, commitType, price]) => {
  receive(nails, 10, 8, { hmxStorehouseId: '2' })
  await audited(transfers, transferOf(commitType, sentLine(nails, 10, { allotPrice: 5 })))
  expect(stockOf(nails, '2').costPrice).toBe((8 + price) / 2)
})

// The price is that of one piece from a box of 12 for 0.5, so 60 pieces are five boxes and worth
// 2.5. Rounding the piece price to cents first would give 2.4.
test('a transfer at the price of a piece from a box books the amount that its page shows', async () => {
  await audited(transfers, transferOf('2', sentLine(nails, 60, { allotPrice: 0.041666666667 })))
  const { number, costPrice } = stockOf(nails, '2')
  expect(number * costPrice).toBeCloseTo(2.5)
})

// The box of 12 goes from 24 to 36, which is one more per piece. Hence the amount is 72 for the 72
// nails at the time of saving.
test('a cost adjustment revalues the stock at the time of its audit', async () => {
  const body = (hmxStorehouseId: string) => ({
    hmxStorehouseId,
    hmxAdjustOrderInfoList: [sentLine(nails, 0, { unitId: '12', newPrice: 36 })],
  })
  await expect(shop.ask(`POST ${adjustments}/add`, body('2'))).rejects.toThrow('没有库存')
  const { id, infoList } = await shop.ask(`POST ${adjustments}/add`, body('1'))
  expect(infoList).toMatchObject([{ updateNumber: 6, oldPrice: 24, trimPrice: 72 }])
  receive(nails, 28, 2)
  const audit = (consent = {}) => shop.send(`GET ${adjustments}/audit`, { id, ...consent })
  // The 28 nails that arrived since raise the amount to 100. The audit uses the present stock, but
  // first asks the user, who has seen 72.
  expect(await audit()).toMatchObject({ message: expect.stringContaining('约为100.00，而不是72.00') })
  expect(await audit({ compulsory: '1' })).toMatchObject({ result: { allPrice: 100 } })
  expect(stockOf(nails, '1').costPrice).toBe(3)

  // Un-audited and saved again, it still starts from the stock and cost before later purchases.
  receive(nails, 100, 9)
  const { revision } = await shop.ask(`GET ${adjustments}/reverse`, { id, operationFlag: 1 })
  const again = await shop.ask(`PUT ${adjustments}/edit`, { ...body('1'), id, revision })
  // The purchase of 100 at 9 came after the first audit and would raise the cost of a box well
  // above 24. The edit keeps the old starting point, so the amount stays at 100.
  expect(again.infoList).toMatchObject([{ oldPrice: 24, newPrice: 36, trimPrice: 100 }])
})

// A renaming must not create two pieces with one number, so B is refused. Renaming does not move
// goods either: the quantity stays at 2.
test('a serial number can be changed, but not into one that is already in stock', async () => {
  const drill = shop.addGoods('电钻', { specialFunctionType: '2' })
  const [a, b] = numbered('A', 'B')
  const received = receive(drill, 2, 100, { serialNumberList: [{ ...a, hmxSerialNumberRemark: '展示' }, b] })
  const renaming = (afterSerialNumberOne: string) => ({
    hmxStorehouseId: '1',
    hmxSerialNumberAdjustOrderInfoList: [
      { goodsId: drill, serialNumberId: serialsIn(drill, '1')[0].id, afterSerialNumberOne },
    ],
  })
  expect(await shop.send(`POST ${renamings}/add`, renaming('B'))).toMatchObject({ code: 721 })
  const { id } = (await shop.ask(`POST ${renamings}/add`, renaming('C'))).orderPage
  // The receipt is taken back and booked again between saving the renaming and applying it. The
  // renaming still finds its piece afterwards, although the stock has been rebuilt meanwhile.
  for (const code of [commandCodes.unaudit, commandCodes.audit]) shop.command(received, code)
  await shop.ask(`GET ${renamings}/changeStatus`, { id, code: 5 })
  expect([serialsInStock(drill), stockOf(drill, '1').number]).toEqual([['B', 'C'], 2])
  expect(serialsIn(drill, '1')[1]).toMatchObject({ hmxSerialNumberRemark: '展示' })
  // The status change works in both directions: code 5 has applied the new number and code 15
  // restores A. The remark stays with the piece through the renaming.
  await shop.ask(`GET ${renamings}/changeStatus`, { id, code: 15 })
  expect(serialsInStock(drill)).toEqual(['A', 'B'])
})

// The two types differ in direction, and an inbound bill accepts just the inbound one.
test('an other inbound bill is valued without tax and books no debt, and its type cannot be deleted', async () => {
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
  // The page shows 33 with tax, but the goods enter the stock at 3 each. The debt to the partner
  // is still the 144 of the first receipt, so this bill has added nothing to it.
  expect([stockOf(nails, '2').costPrice, fromUnits(balance('payable', partner))]).toEqual([3, 144])
  // A type that a bill refers to has to remain, or the bill would lose the name that it displays.
  await expect(shop.ask(`GET ${types}/delete`, { id: reason.id })).rejects.toThrow('不能删除')
})

// Four units of three pieces leave at a cost of 2 each, which is 24. Their price of 9 per unit
// makes 3 per piece, and this is what the page proposes for pieces that come back.
test('goods that left with an other outbound bill come back at their cost, unless the user types another', () => {
  const move = (kind: number, goodsLine: BillLine) => {
    const head = { hmxCompanyId: partner, hmxStorehouseId: '1', typeId: '', departmentId: '', discountRate: 100 }
    // Consent is given on each save. The returns in this test add up to 30 pieces, more than the
    // 12 that were lent.
    const saved = shop.save<OtherMove>(kind, { ...head, lines: [goodsLine] }, { compulsory: true })
    return { id: saved.id, line: saved.lines[0], audited: shop.command(saved.id, commandCodes.audit) }
  }
  const lent = move(otherOut, line(nails, 4, 9, { unitScale: 3 }))
  const calling = { side: 'in', callDocumentId: lent.line.id, callDocumentType: String(otherOut) } as const
  const values = (id: string) => bookedMoves(id).map(({ value }) => fromUnits(value))

  // The price of 3 equals the proposal, so it is no statement about the cost: six pieces return at
  // the cost of 2 at which they left, worth 12.
  const back = move(otherIn, line(nails, 6, 3, calling))
  expect([values(lent.id), values(back.id)]).toEqual([[-24], [12]])
  for (const code of [commandCodes.unaudit, commandCodes.reverse])
    expect(() => shop.command(lent.id, code)).toThrow(`单据已被${back.audited.orderNumber}调用`)
  // A price other than the proposed one counts as typed even without the flag: 6 × 2.5 = 15. For 0
  // the flag is passed, and the goods then return without value.
  expect(values(move(otherIn, line(nails, 6, 2.5, calling)).id)).toEqual([15])
  expect(values(move(otherIn, line(nails, 6, 0, { ...calling, isPriceTyped: true })).id)).toEqual([0])
  // A slip was corrected: this is the price that the page had proposed.
  expect(values(move(otherIn, line(nails, 6, 3, { ...calling, isPriceTyped: true })).id)).toEqual([12])
  // Here, the page has not proposed the retail price.
  goods.change(nails, { goodsManyNorms: [{ id: '1', unit: '个', scale: 1, retailPrice: 5 }] } as never)
  // A price of 5 matches the new retail price but not the 3 that was proposed from the loan. It
  // therefore counts as typed, and the goods are worth 30.
  expect(values(move(otherIn, line(nails, 6, 5, { ...calling, isPriceTyped: true })).id)).toEqual([30])
})

// The goods came back at a typed 2.5, so their value does not depend on the loan. That is why the
// loan may be un-audited here, while cancelling or lowering it leads to a question.
test('who cancels a loan, or lowers it below what has come back at a typed cost, is asked about that', () => {
  const head = { hmxCompanyId: partner, hmxStorehouseId: '1', typeId: '', departmentId: '', discountRate: 100 }
  const save = (kind: number, goodsLine: BillLine, more = {}) =>
    shop.save<OtherMove>(kind, { ...head, ...more, lines: [goodsLine] }, { compulsory: true })
  const lent = save(otherOut, line(nails, 5, 9))
  shop.command(lent.id, commandCodes.audit)
  const calling = { side: 'in', callDocumentId: lent.lines[0].id, callDocumentType: String(otherOut) } as const
  const back = save(otherIn, line(nails, 5, 2.5, { ...calling, isPriceTyped: true }))
  const { orderNumber } = shop.command(back.id, commandCodes.audit)
  expect(() => shop.command(lent.id, commandCodes.reverse)).toThrow(`${orderNumber}收回了本单的商品，仍然有效`)

  shop.command(lent.id, commandCodes.unaudit)
  // Keeps the line id, since the return refers to that line and not just to the bill. The revision
  // is read afresh on each call, because the first one saves the bill before its audit is refused.
  const correct = (number: number) => {
    const { revision } = bills.head(lent.id)!
    save(otherOut, line(nails, number, 9, { id: lent.lines[0].id }), { id: lent.id, revision })
    return shop.command(lent.id, commandCodes.audit)
  }
  // Five pieces have come back, so a loan of 3 contradicts the return, while 6 covers it and is
  // audited without a question.
  expect(() => correct(3)).toThrow(`${orderNumber}收回了本单的商品，数量没有随本单更改`)
  expect(correct(6)).toMatchObject({ status: billStatus.audited })
})

// Both bills were entered in boxes of three by mistake and are corrected to pieces. The loan's own
// price becomes 5 while the return has 4, and this mismatch must not be taken for a typed cost.
test('goods that come back keep their cost after they and the loan were corrected from boxes to pieces', () => {
  const head = { hmxCompanyId: partner, hmxStorehouseId: '1', typeId: '', departmentId: '', discountRate: 100 }
  const enter = (kind: number, goodsLine: BillLine, former?: { id: string; lines: BillLine[] }) => {
    // Reuses the id of the former line if there is one, so that the link between return and loan
    // survives the correction.
    const lines = [{ ...goodsLine, id: former?.lines[0].id ?? '' }]
    const saved = shop.save<OtherMove>(kind, { ...head, id: former?.id ?? '', lines }, { compulsory: true })
    shop.command(saved.id, commandCodes.audit, { compulsory: true })
    return saved
  }
  const lent = enter(otherOut, line(nails, 2, 12, { unitScale: 3 }))
  const calling = { side: 'in', callDocumentId: lent.lines[0].id, callDocumentType: String(otherOut) } as const
  const back = enter(otherIn, line(nails, 1, 12, { ...calling, unitScale: 3 }))

  // The return is un-audited first, as the loan is locked while a return that depends on its cost
  // is in effect. They are entered again in the opposite order.
  for (const { id } of [back, lent]) shop.command(id, commandCodes.unaudit)
  enter(otherOut, line(nails, 2, 5), lent)
  // The page has converted the price of the box.
  enter(otherIn, line(nails, 1, 4, calling), back)
  // One piece is booked at its cost of 2. Taking the 4 as typed would have booked 4.
  expect(bookedMoves(back.id).map(({ value }) => fromUnits(value))).toEqual([2])
})

// An adjustment consists of nothing but a new cost, so the clerk is refused. A transfer is
// accepted, but its price of 77 is ignored and the nail is booked at its cost of 2.
test('a user who may not see costs neither reads nor sets them in stock bills', async () => {
  const rights = ['view', 'enter', 'pre-verify']
  const clerk = shop.hire({ 报损单: rights, 调拨单: rights, 盘点单: rights, 成本调整单: rights })
  const adjustment = { hmxStorehouseId: '1', hmxAdjustOrderInfoList: [sentLine(nails, 0, { newPrice: 5 })] }
  await expect(clerk.ask(`POST ${adjustments}/add`, adjustment)).rejects.toThrow('没有查看成本价的权限')

  const moved = await clerk.ask(`POST ${transfers}/add`, transferOf('2', sentLine(nails, 1, { allotPrice: 77 })))
  expect((await shop.ask(`GET ${transfers}/getById`, { id: moved.id })).allPrice).toBe(2)

  const replies = [
    moved,
    await clerk.ask(`POST ${differences}/add`, lossOf(sentLine(nails, 1))),
    await clerk.ask(`GET ${counts}/queryById`, { id: (await preAudited(sentLine(nails, 1))).id }),
    await clerk.ask(`GET ${adjustments}/queryById`, { id: (await shop.ask(`POST ${adjustments}/add`, adjustment)).id }),
  ]
  // Finds price, `total` and `due` fields at any depth whose value is not a string. No match means
  // that no number is left in any of them, in all four kinds of bill.
  expect(JSON.stringify(replies).match(/"(\w*[pP]rice|total|due)":[^"]/g)).toBeNull()
})

// Glue has no cost and would enter at 0, which a user without the right to see costs cannot judge.
// The nails have a cost in the books and are not named.
test('a user who may not see costs cannot audit an other inbound bill at a price of 0, except for gifts', async () => {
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
  // The nail that came in at a price of 0 has taken the cost of the others, so the average is
  // still 2. The one piece of glue comes from the second bill, since the first was saved but not
  // audited.
  expect([stockOf(glue, '1').number, stockOf(nails, '1').costPrice]).toEqual([1, 2])
})

// The transfer touches warehouses 1 and 2. Listing it requires access to both, opening it by its
// id requires one of them, and a user of warehouse 3 can do neither.
test('a restricted user can open bills with one of his warehouses, and browse those with no others', async () => {
  shop.setParameter('enable_storehouse_permission_area', '1')
  const { id } = await shop.ask(`POST ${transfers}/add`, transferOf('1', sentLine(nails, 1)))
  const restrictedTo = (...storehouseIds: string[]) => shop.hire({ 调拨单: ['view'] }, { storehouseIds })
  const [both, one, elsewhere] = [restrictedTo('1', '2'), restrictedTo('2'), restrictedTo('3')]
  const steps = async ({ ask }: typeof one) => (await ask(`GET ${transfers}/list`, { orderFlag: 1 })).records
  expect(await Promise.all([both, one, elsewhere].map(steps))).toMatchObject([[{ id }], [], []])
  expect(await one.ask(`GET ${transfers}/getById`, { id })).toMatchObject({ id })
  await expect(elsewhere.ask(`GET ${transfers}/getById`, { id })).rejects.toThrow('权限')
})

// Warehouse 1 alone is not enough to send goods to warehouse 2. The stock book follows the same
// restriction, and for his own warehouse it shows the 72 nails.
test('a user who is restricted to one warehouse can neither transfer goods to another nor see its stock', async () => {
  shop.setParameter('enable_storehouse_permission_area', '1')
  const clerk = shop.hire({ 调拨单: ['view', 'enter'], 盘点单: ['view'] }, { storehouseIds: ['1'] })
  await expect(clerk.ask(`POST ${transfers}/add`, transferOf('1', sentLine(nails, 1)))).rejects.toThrow('权限')
  const book = (storehouseId: string) =>
    clerk.ask('GET /hmxStorehouseGoods/hmxStorehouseGoods/getByMap', { storehouseId })
  expect(await book('1')).toEqual({ [nails]: { opNumber: 72, time: expect.any(String) } })
  await expect(book('2')).rejects.toThrow('权限')
})

test('who counts goods that somebody else has counted meanwhile is asked, since the quantities do not add up', async () => {
  const start = Date.now()
  const hoursLater = (hours: number) => vi.setSystemTime(start + hours * 3600_000)
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  hoursLater(1)
  const enter = async (goods: string, hmxStorehouseId = '1') => {
    const { id } = await shop.ask(`POST ${counts}/add`, {
      hmxStorehouseId,
      hmxCheckOrderInfoList: [sentLine(goods, 5)],
    })
    // Returns nothing but the id, so that the object can be sent directly as a request and spread
    // with a consent.
    return { id }
  }
  const preAudit = (one: object) => shop.send(`GET ${counts}/preAudit`, one)
  // All three are saved before any of them is pre-audited, so each describes the nails without
  // knowing of the others.
  const [first, second, third] = [await enter(nails), await enter(nails), await enter(nails)]
  const screws = shop.addGoods('螺丝', { goodsManyNorms: [{ id: '1', unit: '个', scale: 1, presetBidPrice: 2 }] })
  const others = [await enter(screws), await enter(nails, '2')]
  expect(await preAudit(first)).toMatchObject({ success: true })
  const refused = { code: refusalCodes.doubtfulCount, message: expect.stringContaining('数量不会相加') }
  expect(await preAudit(second)).toMatchObject(refused)
  hoursLater(2)
  await shop.ask(`GET ${counts}/audit`, first)
  // Confirming the first count does not end the overlap: the second was saved before that
  // confirmation and still has to be questioned.
  expect(await preAudit(second)).toMatchObject(refused)
  expect(await preAudit({ ...second, compulsory: '1' })).toMatchObject({ success: true })
  await shop.ask(`GET ${counts}/audit`, second)
  // Other goods, or the same goods in another warehouse, do not overlap. The expectation excludes
  // just this code, so it allows them to be refused for another reason.
  for (const one of others) expect((await preAudit(one)).code).not.toBe(refusalCodes.doubtfulCount)
  hoursLater(3)
  // A count that is entered after the others were confirmed starts from corrected books and
  // passes. The third dates from the first hour and is still questioned.
  expect(await preAudit(await enter(nails))).toMatchObject({ success: true })
  expect(await preAudit(third)).toMatchObject(refused)

  // The stock-taking of a whole shop takes two days.
  const begun = await enter(nails)
  hoursLater(24)
  // Both are saved before `begun` is pre-audited, although it was entered 21 hours earlier. What
  // matters is when a count takes effect, not when it was started: the fourth meets it pre-audited
  // and the fifth confirmed.
  const [fourth, fifth] = [await enter(nails), await enter(nails)]
  expect(await preAudit({ ...begun, compulsory: '1' })).toMatchObject({ success: true })
  expect(await preAudit(fourth)).toMatchObject(refused)
  await shop.ask(`GET ${counts}/audit`, begun)
  expect(await preAudit(fifth)).toMatchObject(refused)
})

describe('a count is questioned if it may describe another moment than the books', () => {
  const preAudit = (id: string) => shop.send(`GET ${counts}/preAudit`, { id })
  const save = (number: number, more = {}) => {
    const hmxCheckOrderInfoList = [sentLine(nails, number, more)]
    return shop.ask(`POST ${counts}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList })
  }
  const sale = () => shop.save(billTypes.delivery, bill(partner, [line(nails, 2, 5)])).id
  const sell = () => shop.command(sale(), commandCodes.audit)
  // Matches a part of the message, so that each test pins the reason for the question and not its
  // full wording.
  const doubt = (text: string) => ({ code: refusalCodes.doubtfulCount, message: expect.stringContaining(text) })

  test('since goods were sold after they were counted, until their quantity is corrected', async () => {
    const { id, revision, orderInfoList } = await save(72)
    sell()
    expect(await preAudit(id)).toMatchObject(doubt('有出入库'))
    const edit = (number: number, revision: number) =>
      shop.ask(`PUT ${counts}/edit`, {
        id,
        revision,
        hmxStorehouseId: '1',
        // The phone has read the present book stock since, and notes that its user was asked.
        hmxCheckOrderInfoList: [{ ...orderInfoList[0], number, preNumber: 70, isRecounted: true }],
      })
    // Saving the same 72 with a fresh book stock and the recount flag does not settle the
    // question. Just the changed quantity of 69 shows that the goods were counted after the sale.
    const remarked = await edit(72, revision)
    expect(await preAudit(id)).toMatchObject(doubt('有出入库'))
    await edit(69, remarked.revision)
    expect(await preAudit(id)).toMatchObject({ success: true })
  })

  test('since a colleague has counted the same goods while the question about other things stood', async () => {
    vi.useFakeTimers({ toFake: ['Date'] })
    onTestFinished(() => void vi.useRealTimers())
    const [{ id }, colleague] = [await save(70), await save(71)]
    vi.advanceTimersByTime(60_000)
    sell()
    expect(await preAudit(id)).toMatchObject(doubt('有出入库'))
    // `preTime` tells the server when the user saw the question. A consent covers what was known
    // at that time: the colleague's count came a minute later, so it is asked about separately,
    // and a newer time covers both.
    const answerTo = (preTime: string) => shop.send(`GET ${counts}/preAudit`, { id, compulsory: '1', preTime })
    const asked = now()
    vi.advanceTimersByTime(60_000)
    await shop.ask(`GET ${counts}/preAudit`, { id: colleague.id, compulsory: '1' })
    expect(await answerTo(asked)).toMatchObject(doubt('数量不会相加'))
    expect(await answerTo(now())).toMatchObject({ success: true })
  })

  // The count is saved after the sale, but its `preNumber` of 72 reveals that the page had read
  // the books before. It is questioned whether it repeats the old stock or matches the new 70.
  test('since goods were sold while the page was open, also if the quantity is that of the books', async () => {
    sell()
    for (const counted of [72, 70])
      expect(await preAudit((await save(counted, { preNumber: 72 })).id)).toMatchObject(doubt('有出入库'))
  })

  // The count found 2 of the 72 nails missing, and then 2 were sold. The books now say 70 as well,
  // yet really 68 should be there, so the equal quantity proves nothing.
  test('since as many pieces were sold as had been missing, so that the quantity is that of the books by chance', async () => {
    const { id } = await save(70)
    sell()
    expect(await preAudit(id)).toMatchObject(doubt('有出入库'))
  })

  // One blue shirt is sold, which leaves 10 red and 9 blue. Both counts have the right total of
  // 19, and the second even the right cells, but the page still knew 20.
  test('since another colour was sold than the one that is missing', async () => {
    const { shirt: shirts, cells: pieces } = addShirt()
    receive(shirts, 20, 5, pieces(10, 10))
    shop.command(
      shop.save(billTypes.delivery, bill(partner, [line(shirts, 1, 9, pieces(0, 1))])).id,
      commandCodes.audit,
    )
    // The page was opened before the sale.
    const count = (...numbers: number[]) => {
      const hmxCheckOrderInfoList = [sentLine(shirts, 19, { preNumber: 20, ...pieces(...numbers) })]
      return shop.ask(`POST ${counts}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList })
    }
    for (const numbers of [
      [9, 10],
      [10, 9],
    ])
      expect(await preAudit((await count(...numbers)).id)).toMatchObject(doubt('有出入库'))
  })

  test('since a counted piece has got another serial number', async () => {
    const drill = shop.addGoods('电钻', { specialFunctionType: '2' })
    receive(drill, 2, 100, { serialNumberList: numbered('A', 'B') })
    const hmxCheckOrderInfoList = [sentLine(drill, 2, { serialNumberList: numbered('A', 'B') })]
    const { id } = await shop.ask(`POST ${counts}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList })
    // Starts the fake clock a minute ahead, so that the renaming clearly comes after the count was
    // saved. It changes no quantity and still has to be noticed as a movement of the goods.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 })
    onTestFinished(() => void vi.useRealTimers())
    const [{ id: serialNumberId }] = serialsIn(drill, '1')
    const renaming = { goodsId: drill, serialNumberId, afterSerialNumberOne: 'C' }
    const adjustment = { hmxStorehouseId: '1', hmxSerialNumberAdjustOrderInfoList: [renaming] }
    const { orderPage } = await shop.ask(`POST ${renamings}/add`, adjustment)
    await shop.ask(`GET ${renamings}/changeStatus`, { id: orderPage.id, code: 5 })
    expect(await preAudit(id)).toMatchObject(doubt('电钻在盘点期间有出入库'))
  })

  // The bill is saved but not audited, so its 2 nails are still, or not yet, in the books. Below,
  // at or above the book stock of 72, a count cannot tell whether they have moved in reality.
  test.each([
    { kind: billTypes.delivery, side: 'out' },
    { kind: billTypes.receipt, side: 'in' },
  ] as const)(
    'since the goods of a saved bill may have moved already, whatever was counted: $side',
    async ({ kind, side }) => {
      const { id, orderNumber } = shop.save(kind, bill(partner, [line(nails, 2, 5, { side })]))
      const saved = []
      for (const number of [70, 72, 74]) saved.push(await save(number))
      for (const one of saved) expect(await preAudit(one.id)).toMatchObject(doubt(`未审核的${orderNumber}`))
      // A void bill no longer moves goods, so the question disappears. The count of 70 then passes
      // without consent, although it differs from the books.
      shop.command(id, commandCodes.cancel)
      expect(await preAudit(saved[0].id)).toMatchObject({ success: true })
    },
  )

  // The count is in the receiving warehouse, where the books show no nails. Two that lie there
  // would be booked as a surplus now and once more when the transfer is audited.
  test('since the goods of a saved transfer may have arrived already', async () => {
    const { orderNumber } = await shop.ask(`POST ${transfers}/add`, transferOf('1', sentLine(nails, 2)))
    const hmxCheckOrderInfoList = [sentLine(nails, 2)]
    const { id } = await shop.ask(`POST ${counts}/add`, { hmxStorehouseId: '2', hmxCheckOrderInfoList })
    expect(await preAudit(id)).toMatchObject(doubt(`未审核的${orderNumber}`))
  })
})
