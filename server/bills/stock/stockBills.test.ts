/*
 * Runs stock bills end to end against a fresh business: losses, overflows, counts, transfers, cost
 * adjustments, serial renamings and other moves. Each test starts with 72 nails at 2 in warehouse
 * 1, worth 144, and the expected numbers build on that. Bills are sent through shop.ask as a page
 * would send them, or saved and commanded directly through shop.save and shop.command. The
 * assertions then read stock, cells, serials and balances from the ledger, so they check what was
 * booked as well as what was replied.
 */
import { count, generated } from '@/features/stock/count'
import { billTypes, commandCodes, refusalCodes } from '@rules/bill/numbers'
import { type BillLine } from '@rules/bill/types'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { sql } from '../../core/database'
import { longestList } from '../../core/input'
import { now } from '../../core/time'
import { cellStock } from '../../ledger/cells'
import { balance } from '../../ledger/entries'
import { fromUnits } from '../../ledger/units'
import { bookedMoves } from '../../ledger/postings'
import { serialsIn } from '../../ledger/serials'
import { stockOf } from '../../ledger/stock'
import { goods } from '../../records/goods'
import { bill, createBusiness, line } from '../../testing'
import { otherIn, otherOut, type OtherMove } from './otherMoves'
import { bills } from '../bill/store'

const counts = '/hmxCheckOrder/hmxCheckOrder'
const differences = '/hmxProfitLossOrder/hmxProfitLossOrder'
const transfers = '/hmxAllotOrder/hmxAllotOrder'
const adjustments = '/hmxAdjustOrder/hmxAdjustOrder'
const renamings = '/serialNumberAdjust/hmxSerialNumberAdjustOrder'
const types = '/hmxotherordertype/hmxOtherOrderType'

/**
 * Reassigned before each test, so the helpers below must be called inside tests or hooks, not
 * while the tests are being collected.
 */
let shop: ReturnType<typeof createBusiness>
let [nails, partner] = ['', '']

/**
 * Saves and audits a receipt, so the goods are in stock at once. Tests keep the returned id when
 * they later take the receipt back.
 */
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

/**
 * The cost of 9 differs from the book cost of 2 on purpose: an expected value based on 2 shows
 * that the cost in the request was ignored. Tests that send a cost on purpose override it through
 * more.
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
 * Builds a loss. Tests turn it into an overflow by overriding billOrderType with '11'.
 */
const lossOf = (...lines: object[]) => ({
  billOrderType: '10',
  hmxStorehouseId: '1',
  hmxHmxProfitLossOrderInfoList: lines,
})
/**
 * Moves goods from warehouse 1 to 2. With commitType '1' they keep their cost, with '2' they
 * arrive at allotPrice.
 */
const transferOf = (commitType: string, ...hmxAllotOrderInfoList: object[]) => ({
  hmxCStorehouseId: '1',
  hmxRStorehouseId: '2',
  commitType,
  hmxAllotOrderInfoList,
})

/**
 * Returns the reply to the audit, not the one to the save, so tests see the values as booked.
 */
async function audited(path: string, body: object) {
  const { id } = await shop.ask(`POST ${path}/add`, body)
  return shop.ask(`GET ${path}/audit`, { id })
}

/**
 * Sends compulsory so that the pre-audit goes through without a question. The reply carries the
 * differences between the count and the books.
 */
async function preAudited(...hmxCheckOrderInfoList: object[]) {
  const { id } = await shop.ask(`POST ${counts}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList })
  return shop.ask(`GET ${counts}/preAudit`, { id, compulsory: '1' })
}

// The unit with id '3' holds 3 pieces, so 2 units are 6 nails: 6 per unit and 12 in all, at a cost
// of 2 per nail.
test('a loss is booked at the cost of its warehouse, and keeps its number when it is un-audited', async () => {
  const { id, orderNumber, allPrice, infoList } = await audited(
    differences,
    lossOf(sentLine(nails, 2, { unitId: '3' })),
  )
  expect([allPrice, infoList[0].costPrice, fromUnits(balance('expense', 'loss'))]).toEqual([12, 6, 12])
  const back = await shop.ask(`GET ${differences}/reverse`, { id, operationFlag: 1 })
  expect(back).toMatchObject({ id, orderNumber, billOrderStatus: '0' })
  // The un-audited loss gives the 6 nails back to the stock but still reserves them, hence 72 in
  // stock and 66 usable.
  expect(stockOf(nails, '1')).toMatchObject({ number: 72, useNumber: 66 })
})

test('an edit that only sends the changed lines is applied once', async () => {
  const body = {
    ...lossOf(sentLine(nails, 1), sentLine(nails, 2), sentLine(nails, 3)),
    billOrderType: '11',
    draft: 'd',
  }
  const { id, revision, infoList } = await shop.ask(`POST ${differences}/add`, body)
  // Leaving out the full list and sending deleteList, updateList and insertList makes this a
  // partial edit. The first line goes, the third becomes 30 and a 4 is added at the end, which
  // gives 2, 30, 4.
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
  // The second attempt carries the revision from before the first one. Without that check the 4
  // would be inserted twice.
  await expect(shop.ask(`PUT ${differences}/edit`, edit)).rejects.toThrow('单据已被修改')
})

// The limit holds for the bill that results, not for the lines sent: a full bill plus one line is
// refused, though the request itself carries a single line.
test('a bill cannot grow by edits beyond the lines that one request may add', async () => {
  const lines = Array.from({ length: longestList }, () => sentLine(nails, 1))
  const overflow = { ...lossOf(...lines), billOrderType: '11' }
  const { id, revision, infoList } = await shop.ask(`POST ${differences}/add`, overflow)
  const changes = { hmxHmxProfitLossOrderInfoList: undefined, insertList: [sentLine(nails, 4)] }
  const edit = { ...overflow, id, revision, ...changes }
  await expect(shop.ask(`PUT ${differences}/edit`, edit)).rejects.toThrow(`商品不能超过${longestList}项`)
  // Deleting one line in the same edit makes room for the new one, so the bill stays at the limit.
  const exchange = { ...edit, deleteList: [infoList[0]] }
  expect((await shop.ask(`PUT ${differences}/edit`, exchange)).infoList).toHaveLength(longestList)
})

// 5000 of 9000 pieces are missing, and 5000 × 0.0031 is 15.5. Had the unit cost been rounded to
// cents, it would be 0 and the loss worth nothing.
test('the loss of a count is worth the same before its audit as on the count, even for goods that cost less than a cent', async () => {
  const resistor = shop.addGoods('电阻')
  receive(resistor, 9000, 0.0031)
  const { id, orderInfoList } = await preAudited(sentLine(resistor, 4000))
  expect(orderInfoList).toMatchObject([{ costPrice: 0.0031, plusOrMinusPrice: -15.5 }])
  const [loss] = (await shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })).plusOrMinusList
  expect(bills.get(loss.id)).toMatchObject({ status: 0, total: 15.5, lines: [{ salePrice: 0.0031, allPrice: 15.5 }] })
})

// A preset price of 30 for a box of 12 makes 2.5 per piece. The count finds 4 pieces worth 10, and
// the overflow brings 2 boxes, or 24 pieces, worth 60; together they give the 70 of income.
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
  // A later purchase averages with the preset cost: 24 pieces for 60 and 24 for 84 make 48 for
  // 144, or 3 each.
  receive(found, 24, 3.5)
  expect([counted, found].map((goods) => stockOf(goods, '1').costPrice)).toEqual([2.5, 3])
  expect(fromUnits(balance('income', 'overflow'))).toBe(70)
})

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

  // The nails are counted in two lines, 5 boxes of 12 and 6 single pieces, which is 66 against 72
  // in the books.
  const { id, billOrderStatus, orderInfoList } = await preAudited(
    sentLine(nails, 5, { unitId: '12', costPrice: 24 }),
    sentLine(nails, 6),
    sentLine(shirt, 6, { attributeOrderInfoRequest: [cell('1', 4), cell('2', 2)] }),
    sentLine(drill, 2, { serialNumberList: numbered('B', 'C') }),
  )
  expect(billOrderStatus).toBe('1')
  // The first nail line carries the whole difference, 6 pieces or half a box at 24 per box, and
  // the second shows 0. plusOrMinusNumber is the net change, while missingNumber counts only what
  // is gone: the shirts gain one in all although a red one is missing, and the drills are level
  // although A is missing.
  expect(orderInfoList).toMatchObject([
    { preNumber: 72, plusOrMinusNumber: -0.5, missingNumber: 0.5, plusOrMinusPrice: -12 },
    { preNumber: 72, plusOrMinusNumber: 0, missingNumber: 0 },
    { preNumber: 5, plusOrMinusNumber: 1, missingNumber: 1 },
    { preNumber: 2, plusOrMinusNumber: 0, missingNumber: 1 },
  ])

  // One count yields two bills because it has both missing and surplus goods. They can be
  // generated only once, so the second request is refused.
  const { plusOrMinusList } = await shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })
  expect(plusOrMinusList).toMatchObject([{ billOrderType: '10' }, { billOrderType: '11' }])
  await expect(shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })).rejects.toThrow('不能生成损溢单')
  // Generating the bills books nothing yet; the stock changes when the count is confirmed.
  expect(stockOf(nails, '1').number).toBe(72)

  await shop.ask(`GET ${counts}/audit`, { id })
  expect([nails, shirt].map((goodsId) => stockOf(goodsId, '1').number)).toEqual([66, 6])
  expect(['1', '2'].map((color) => fromUnits(cellStock(shirt, '1', color, '3')))).toEqual([4, 2])
  expect(serialsInStock(drill)).toEqual(['B', 'C'])
})

// Each size in stock is one difference when the count says 0, so 20001 sizes exceed the limit of
// 20000 by one.
test('a count with more differences in colours and sizes than a bill can hold is refused', async () => {
  const specialFunction = { specialFunctionType: '1', specialFunctionColorId: '1', specialFunctionSizeId: '2' }
  const shirt = shop.addGoods('衬衫', specialFunction)
  // Written straight into the cell table, since no single bill could bring in so many sizes.
  sql(
    `INSERT INTO cell (posting, kind, bill, line, date, goods, storehouse, color, size, number)
     SELECT 0, 2, 0, 0, '2026-01-01', ?, '1', '1', value, 1000000
     FROM (WITH RECURSIVE sizes (value) AS (SELECT 1 UNION ALL SELECT value + 1 FROM sizes WHERE value < 20001)
           SELECT value FROM sizes)`,
  ).run(shirt)
  await expect(preAudited(sentLine(shirt, 0))).rejects.toThrow('盘点差异的颜色尺码和序列号不能超过20000项')
})

// Voiding the loss means that the user rejects the correction. Confirming the count must not
// create a second loss, so one voided bill remains and the stock stays at 72.
test('a loss that the user has voided stays voided, and the phone offers the final confirmation of its count', async () => {
  const { id } = await preAudited(sentLine(nails, 70))
  const [loss] = (await shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })).plusOrMinusList
  await shop.ask(`GET ${differences}/cancel`, { id: loss.id })
  const reply = await shop.ask(`GET ${counts}/queryById`, { id })
  // The reply is passed through the reader of the client, which has to see the count as generated
  // even though its only bill is void.
  expect(count.read(reply).status).toBe(generated)
  await expect(shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })).rejects.toThrow('不能生成损溢单')
  await shop.ask(`GET ${counts}/audit`, { id })
  expect(bills.find({ kinds: [billTypes.loss] }).map(({ status }) => status)).toEqual([10])
  expect(stockOf(nails, '1').number).toBe(72)
})

describe('several counts of the same goods', () => {
  // It reads shirt only when called, after beforeEach has filled it, so it may stand above the
  // declaration.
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
    return () => void vi.useRealTimers()
  })

  /** A pre-audited count of the nails, of red and blue shirts, and of the drills with these numbers. */
  const counted = (pieces: number, red: number, blue: number, ...serials: string[]) =>
    preAudited(
      sentLine(nails, pieces),
      sentLine(shirt, red + blue, { attributeOrderInfoRequest: [cell('1', red), cell('2', blue)] }),
      sentLine(drill, serials.length, { serialNumberList: numbered(...serials) }),
    )
  // Flattens everything that is counted into one list: nails, red shirts, blue shirts, then the
  // serial numbers of the drills. The untouched start is 72, 5, 0, A, B.
  const stock = () => [
    stockOf(nails, '1').number,
    ...['1', '2'].map((color) => fromUnits(cellStock(shirt, '1', color, '3'))),
    ...serialsInStock(drill),
  ]
  const generate = ({ id }: { id: string }) => shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })
  const confirm = ({ id }: { id: string }, consent = {}) => shop.ask(`GET ${counts}/audit`, { id, ...consent })

  // Covers both orders of confirmation, with and without bills already generated for the first
  // count. The result must be the same in all four cases.
  test.for([
    { isGenerated: false, order: [0, 1] },
    { isGenerated: false, order: [1, 0] },
    { isGenerated: true, order: [0, 1] },
    { isGenerated: true, order: [1, 0] },
  ])('the last one decides, in whatever order they are confirmed: %j', async ({ isGenerated, order }) => {
    // The first count finds 12 nails missing and the second only 2. The second replaces the first
    // as soon as it is pre-audited.
    const first = await counted(60, 4, 0, 'B')
    if (isGenerated) await generate(first)
    const both = [first, await counted(70, 5, 2, 'A', 'B', 'C')]
    // The loss of the first one would go on reserving goods that are not missing.
    expect(stockOf(nails, '1').useNumber).toBe(72)
    // What is sold between pre-audit and confirmation is no difference.
    shop.command(shop.save(billTypes.delivery, bill(partner, [line(nails, 10, 5)])).id, commandCodes.audit)
    // The second count fixes the loss at 2 nails and the sale takes 10 more, so 72 ends at 60 and
    // not at the counted 70.
    for (const index of order) await confirm(both[index])
    expect(stock()).toEqual([60, 5, 2, 'A', 'B', 'C'])
    const { orderInfoList } = await shop.ask(`GET ${counts}/queryById`, { id: first.id })
    // The first count has nothing left to correct, because the second covered the same goods.
    expect(orderInfoList.map((one: { plusOrMinusNumber: number }) => one.plusOrMinusNumber)).toEqual([0, 0, 0])
  })

  // A later count takes over only the goods it lists. The last one has nails alone, so the first
  // still decides about the shirts and drills, while its 60 nails give way to 71.
  test.for([{ isGenerated: false }, { isGenerated: true }])(
    'an older one keeps the goods that the last one has not counted: %j',
    async ({ isGenerated }) => {
      const first = await counted(60, 4, 0, 'B')
      if (isGenerated) await generate(first)
      const last = await preAudited(sentLine(nails, 71))
      await confirm(first)
      await confirm(last)
      expect(stock()).toEqual([71, 4, 0, 'B'])
    },
  )

  // The second count is 2 nails and 2 red shirts short. Its loss is already booked when the counts
  // are confirmed, so neither confirmation may book it again or fall back to the 60 of the first.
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

  // The loss of the first count brings the nails to 60, then the later count raises them to 70.
  // Taking that loss back and confirming its count again must end at 70, since the later count
  // still decides.
  test('a correction that was made by hand can be taken back and made again after a later count', async () => {
    const first = await counted(60, 4, 0, 'A', 'B')
    const [loss] = (await generate(first)).plusOrMinusList
    shop.command(loss.id, commandCodes.audit)
    await confirm(await counted(70, 5, 0, 'A', 'B'))
    shop.command(loss.id, commandCodes.unaudit)
    await confirm(first)
    expect(stock()).toEqual([70, 5, 0, 'A', 'B'])
  })

  // The mistyped count replaces the first one, which was already corrected by hand. Once its own
  // bills are reversed, the stock has to return to 70 nails and 4 red shirts, and confirming the
  // first count must not take its loss out again.
  test('one that was corrected by hand stays as it is if the correction of a later one is taken back for good', async () => {
    const first = await counted(70, 4, 0, 'A', 'B')
    const [byHand] = (await generate(first)).plusOrMinusList
    shop.command(byHand.id, commandCodes.audit)
    const mistyped = await counted(7, 5, 0, 'A')
    const bills = (await generate(mistyped)).plusOrMinusList
    await confirm(mistyped)
    for (const { id } of bills) shop.command(id, commandCodes.reverse)
    await confirm(first)
    expect(stock()).toEqual([70, 4, 0, 'A', 'B'])
  })

  // The first count is 1 nail and 2 red shirts short and has 2 blue shirts too many. Only the
  // surplus is booked by hand, so the red ones are still open when the next count comes.
  test('one of which only the surplus colour was corrected by hand takes out the missing one just once', async () => {
    const first = await counted(71, 3, 2, 'A', 'B')
    const generated = (await generate(first)).plusOrMinusList as { id: string; billOrderType: string }[]
    const surplus = generated.find(({ billOrderType }) => billOrderType === String(billTypes.overflow))!
    shop.command(surplus.id, commandCodes.audit)
    // This count finds the same 3 red and 2 blue shirts and books the missing red ones. The first
    // may then take out its nail only; booking the shirts again would leave 1 red one.
    const onlyShirts = await preAudited(sentLine(shirt, 5, { attributeOrderInfoRequest: [cell('1', 3), cell('2', 2)] }))
    await confirm(onlyShirts)
    await confirm(first)
    expect(stock()).toEqual([71, 3, 2, 'A', 'B'])
  })

  // Un-auditing both bills brings back 72 nails, 5 red shirts, A and B. They are open again, so a
  // later count can take over the goods that it lists.
  test('the last one also decides about the losses and surpluses of a confirmed one that were un-audited', async () => {
    const first = await counted(50, 4, 2, 'B', 'C')
    await confirm(first)
    const waiting = bills.find({ kinds: [billTypes.loss, billTypes.overflow] })
    for (const { id } of waiting) shop.command(id, commandCodes.unaudit)
    // The receipt of the surplus drill is entered now.
    receive(drill, 1, 100, { serialNumberList: numbered('C') })
    const shirts = sentLine(shirt, 5, { attributeOrderInfoRequest: [cell('1', 5)] })
    await confirm(await preAudited(sentLine(nails, 55), shirts))
    expect(stock()).toEqual([55, 5, 0, 'A', 'B', 'C'])
    const [loss, overflow] = waiting.map(({ id }) => bills.get(id)!)
    // The later count covered nails and shirts, so those lines left the old bills. Each keeps one
    // line for the drill: the loss still has A, the surplus still has C.
    expect([loss.lines.length, overflow.lines.length]).toEqual([1, 1])
    // Auditing what is left of the loss removes A and touches neither nails nor shirts.
    shop.command(loss.id, commandCodes.audit)
    expect(stock()).toEqual([55, 5, 0, 'B', 'C'])
  })

  // The second count has 2 nails too many and one red shirt missing, so the voided loss is about
  // the shirt. The shirts therefore stay at 5, while the nails still end at the 74 of the last
  // count.
  test('a voided loss rejects only its own goods, if others are missing after another count', async () => {
    const first = await counted(76, 5, 0, 'A', 'B')
    const second = await counted(74, 4, 0, 'A', 'B')
    const [loss] = (await generate(second)).plusOrMinusList
    shop.command(loss.id, commandCodes.cancel)
    await confirm(first)
    await confirm(second)
    expect(stock()).toEqual([74, 5, 0, 'A', 'B'])
  })

  test('the correction of an earlier one can be taken back and made again', async () => {
    const losses = []
    // Each pair is compared with the stock that the previous count left. The first two produce
    // losses; the third has one red shirt more than before, so the bill it adds to the list is a
    // surplus.
    for (const [pieces, red] of [
      [70, 5],
      [68, 4],
      [68, 5],
    ]) {
      const one = await counted(pieces, red, 0, 'A', 'B')
      losses.push((await generate(one)).plusOrMinusList[0])
      await confirm(one)
    }
    // Taking back and repeating an earlier correction changes the stock under the later ones, yet
    // it must end where the last count left it.
    for (const { id } of losses) {
      shop.command(id, commandCodes.unaudit)
      shop.command(id, commandCodes.audit)
    }
    expect(stock()).toEqual([68, 5, 0, 'A', 'B'])
  })
})

// The saved delivery reserves all 72 nails and drill A. The count may still take 2 nails and the
// drill, because what was counted outranks a reservation.
test('goods that a saved delivery has reserved do not block a count', async () => {
  const drill = shop.addGoods('电钻', { specialFunctionType: '2' })
  receive(drill, 1, 100, { serialNumberList: numbered('A') })
  const lines = [line(nails, 72, 5), line(drill, 1, 200, { serialNumberList: numbered('A') })]
  const delivery = shop.save(billTypes.delivery, bill(partner, lines))
  const { id } = await preAudited(sentLine(nails, 70), sentLine(drill, 0))
  await shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })
  await shop.ask(`GET ${counts}/audit`, { id })
  expect([stockOf(nails, '1').number, ...serialsInStock(drill)]).toEqual([70])
  // The goods it had reserved are partly gone now, so the delivery can no longer be audited.
  expect(() => shop.command(delivery.id, commandCodes.audit)).toThrow()
})

// The sent cost of 0 would make the difference worthless. The reply shows the book cost of 2 and a
// loss of 2 × 2.
test('the difference of a count is valued at the cost in the books, not at the one in the request', async () => {
  const { orderInfoList } = await preAudited(sentLine(nails, 70, { costPrice: 0 }))
  expect(orderInfoList).toMatchObject([{ costPrice: 2, plusOrMinusNumber: -2, plusOrMinusPrice: -4 }])
})

test('a count corrects serial numbers even if the quantity is right, unless they are in another warehouse', async () => {
  const drill = shop.addGoods('电钻', { specialFunctionType: '2' })
  receive(drill, 1, 100, { serialNumberList: numbered('A') })
  receive(drill, 1, 100, { serialNumberList: numbered('X'), hmxStorehouseId: '2' })
  // X belongs to a drill in warehouse 2. Counting it in warehouse 1 would put one number in two
  // places, so the pre-audit is refused.
  await expect(preAudited(sentLine(drill, 1, { serialNumberList: numbered('X') }))).rejects.toMatchObject({ code: 721 })
  // One drill is in the books and one is counted, so the quantities agree, but A still has to
  // leave and B to come in.
  const { id } = await preAudited(sentLine(drill, 1, { serialNumberList: numbered('B') }))
  await shop.ask(`GET ${counts}/audit`, { id })
  expect(serialsInStock(drill)).toEqual(['B'])
})

// The piece A gets A2 either as its first number or as its second. In both cases the counted A2
// has to be recognised as this piece.
test.for([
  { numbers: { afterSerialNumberOne: 'A2' }, remaining: ['A2', 'C'] },
  { numbers: { afterSerialNumberOne: 'A', afterSerialNumberTwo: 'A2' }, remaining: ['A', 'C'] },
])(
  'serial numbers that are adjusted after the pre-audit do not block the other differences of a count: %j',
  async ({ numbers, remaining }) => {
    const drill = shop.addGoods('电钻', { specialFunctionType: '2' })
    receive(drill, 3, 100, { serialNumberList: numbered('A', 'B', 'C') })
    // At this moment A and B look missing and A2 looks surplus, because the books do not know A2
    // yet.
    const { id } = await preAudited(sentLine(nails, 70), sentLine(drill, 2, { serialNumberList: numbered('A2', 'C') }))
    // A is known as A2 now, so it is not missing any more.
    const renamed = { goodsId: drill, serialNumberId: serialsIn(drill, '1')[0].id, ...numbers }
    const adjustment = { hmxStorehouseId: '1', hmxSerialNumberAdjustOrderInfoList: [renamed] }
    const { orderPage } = await shop.ask(`POST ${renamings}/add`, adjustment)
    // Code 5 audits the renaming. After it only B is missing, so 2 drills remain and the loss of 2
    // nails goes through as well.
    await shop.ask(`GET ${renamings}/changeStatus`, { id: orderPage.id, code: 5 })
    await shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })
    await shop.ask(`GET ${counts}/audit`, { id })
    const pieces = [stockOf(drill, '1').number, stockOf(nails, '1').number]
    expect([serialsInStock(drill), ...pieces]).toEqual([remaining, 2, 70])
  },
)

// T1 is the first number of one phone and the second of another. It must match the phone that has
// it first, so S1 is the missing one; matched with S1 instead, the real T1 would be taken out.
test('a counted number is that of the phone that has it first, though another has it as its second one in older books', async () => {
  const phone = shop.addGoods('手机', { specialFunctionType: '2' })
  receive(phone, 3, 900, { serialNumberList: numbered('S1', 'S2', 'T1') })
  // Sets the duplicate directly in the table to reproduce the state of older books.
  sql("UPDATE serial SET second = 'T1' WHERE first = 'S1'").run()
  const { id } = await preAudited(sentLine(phone, 2, { serialNumberList: numbered('S2', 'T1') }))
  await shop.ask(`GET ${counts}/audit`, { id })
  expect([serialsInStock(phone), stockOf(phone, '1').number]).toEqual([['S2', 'T1'], 2])
})

test('the pre-audit of a count is undone when the opening is taken back', async () => {
  const { id } = await preAudited(sentLine(nails, 70))
  await shop.ask(`GET ${counts}/buildPlusOrMinus`, { id })
  // Receipts have kind 2, so this reverses the nails that beforeEach brought in before the opening
  // is taken back.
  bills.find({ kinds: [2] }).forEach((one) => shop.command(one.id, commandCodes.reverse))
  await shop.ask('GET /openAccount/reverseAccountOpening')
  // The pairs are kind and status: the receipt is reversed, the count is back to unconfirmed and
  // the loss it generated is void.
  expect(bills.find({}).map(({ kind, status }) => [kind, status])).toEqual([
    [2, 20],
    [9, 0],
    [10, 10],
  ])
})

// Two receipts of 72 nails at 2 and at 4 average to 3. Once the one at 4 is reversed the cost is
// 2, which reaches the transferred goods only if they moved at cost; the typed price of 5 stays.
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

// The typed price of the first line equals the cost of 3 at the time of entry, so it counts as the
// cost and follows it. The second line has a price of its own and keeps 5.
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
    // This user gets the lines without costs and sends them back as they came. The save must not
    // turn the hidden amounts into typed prices, or the first line would stop following the cost.
    if (stage.includes('again')) {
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
    // 10 nails at the corrected cost of 2 and 2 at the typed 5 are worth 30, which is 2.5 per
    // nail.
    expect(stockOf(nails, '2')).toMatchObject({ number: 12, costPrice: (10 * 2 + 2 * 5) / 12 })
    const shown = await shop.ask(`GET ${transfers}/getById`, { id })
    // allotAllprice is the gain over cost: nothing on the first line, and (5 − 2) × 2 = 6 on the
    // second.
    expect([shown.allPrice, shown.allotOrderInfoList]).toMatchObject([
      30,
      [
        { costPrice: 2, allotPrice: 2, price: 20, allotAllprice: 0 },
        { costPrice: 2, allotPrice: 5, price: 10, allotAllprice: 6 },
      ],
    ])
  },
)

// Warehouse 2 already holds 10 nails at 8, and 10 more arrive. With equal quantities the new cost
// is the plain mean: 5 if they come at 2, and 6.5 if they come at 5.
test.for([
  ['the cost of their old warehouse', '1', 2],
  ['the typed price', '2', 5],
] as const)('transferred goods are valued at %s', async ([, commitType, price]) => {
  receive(nails, 10, 8, { hmxStorehouseId: '2' })
  await audited(transfers, transferOf(commitType, sentLine(nails, 10, { allotPrice: 5 })))
  expect(stockOf(nails, '2').costPrice).toBe((8 + price) / 2)
})

// 60 pieces at 0.041666666667 are 2.5 to the cent. A price rounded to 0.04 would book 2.4.
test('a transfer at the price of a piece from a box books the amount that its page shows', async () => {
  await audited(transfers, transferOf('2', sentLine(nails, 60, { allotPrice: 0.041666666667 })))
  const { number, costPrice } = stockOf(nails, '2')
  expect(number * costPrice).toBeCloseTo(2.5)
})

test('a cost adjustment revalues the stock at the time of its audit', async () => {
  const body = (hmxStorehouseId: string) => ({
    hmxStorehouseId,
    hmxAdjustOrderInfoList: [sentLine(nails, 0, { unitId: '12', newPrice: 36 })],
  })
  // Warehouse 2 has no nails, so there is nothing to revalue.
  await expect(shop.ask(`POST ${adjustments}/add`, body('2'))).rejects.toThrow('没有库存')
  const { id, infoList } = await shop.ask(`POST ${adjustments}/add`, body('1'))
  // The 72 nails are 6 boxes of 12, and raising a box from 24 to 36 adds 12 each, or 72 in all.
  expect(infoList).toMatchObject([{ updateNumber: 6, oldPrice: 24, trimPrice: 72 }])
  receive(nails, 28, 2)
  // The purchase after the save brings the stock to 100 pieces. The audit uses that stock, so 1
  // more per piece gives 100 instead of the 72 shown before.
  expect(await shop.ask(`GET ${adjustments}/audit`, { id })).toMatchObject({ allPrice: 100 })
  expect(stockOf(nails, '1').costPrice).toBe(3)

  // Un-audited and saved again, it still starts from the stock and cost before later purchases.
  receive(nails, 100, 9)
  const { revision } = await shop.ask(`GET ${adjustments}/reverse`, { id, operationFlag: 1 })
  // The purchase at 9 has raised the average by now. The bill must still show the old 24 per box
  // and a change of 100, not values taken from the current stock.
  const again = await shop.ask(`PUT ${adjustments}/edit`, { ...body('1'), id, revision })
  expect(again.infoList).toMatchObject([{ oldPrice: 24, newPrice: 36, trimPrice: 100 }])
})

// The renaming sends only the id of the serial; its old number A is filled in by the server.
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
  // Auditing the receipt again stores its serials under new ids. The saved renaming then has to
  // find its piece by the number A.
  for (const code of [commandCodes.unaudit, commandCodes.audit]) shop.command(received, code)
  await shop.ask(`GET ${renamings}/changeStatus`, { id, code: 5 })
  expect([serialsInStock(drill), stockOf(drill, '1').number]).toEqual([['B', 'C'], 2])
  // The list is sorted as B, C, so index 1 is the renamed piece, and it has kept the remark of A.
  expect(serialsIn(drill, '1')[1]).toMatchObject({ hmxSerialNumberRemark: '展示' })
  // Code 15 takes the renaming back, which restores A.
  await shop.ask(`GET ${renamings}/changeStatus`, { id, code: 15 })
  expect(serialsInStock(drill)).toEqual(['A', 'B'])
})

test('an other inbound bill is valued without tax and books no debt, and its type cannot be deleted', async () => {
  const [reason, outbound] = await Promise.all(
    [1, 2].map((type) => shop.ask(`POST ${types}/add`, { description: '样品', type })),
  )
  const taxed = line(nails, 10, 3, { hmxStorehouseId: '2', taxRate: 10, taxUnitPrice: 3.3 })
  const head = { buyType: 25, hmxCompanyId: partner, hmxStorehouseId: '2', hmxBuyOrderInfoList: [taxed] }
  // The second reason was created for outbound bills, so an inbound bill that uses it is refused.
  const add = (hmxInType: string) =>
    shop.ask('POST /hmxBuyOrder/hmxBuyOrder/add', { buyOrderPage: { ...head, hmxInType } })
  await expect(add(outbound.id)).rejects.toThrow('入库类型不正确')

  const { buyOrderPage } = await add(reason.id)
  // The total includes tax, 10 × 3.3 = 33, and the tax per unit is 3.3 − 3 = 0.3.
  expect(buyOrderPage).toMatchObject({
    allPrice: 33,
    hmxInType_dictText: '样品',
    hmxBuyOrderInfoList: [{ taxPrice: 0.3 }],
  })
  shop.command(buyOrderPage.id, commandCodes.audit)
  // The goods enter stock at 3, without tax. The payable of 144 comes from the 72 nails of
  // beforeEach alone, so this bill added no debt.
  expect([stockOf(nails, '2').costPrice, fromUnits(balance('payable', partner))]).toEqual([3, 144])
  await expect(shop.ask(`GET ${types}/delete`, { id: reason.id })).rejects.toThrow('不能删除')
})

test('goods that left with an other outbound bill come back at their cost, unless the user types another', () => {
  // Saves and audits a move past the request parser, so a test can set fields such as isPriceTyped
  // directly. It returns both the saved line, whose id later bills call, and the audited bill.
  const move = (kind: number, goodsLine: BillLine) => {
    const head = { hmxCompanyId: partner, hmxStorehouseId: '1', typeId: '', departmentId: '', discountRate: 100 }
    const saved = shop.save<OtherMove>(kind, { ...head, lines: [goodsLine] }, { compulsory: true })
    return { id: saved.id, line: saved.lines[0], audited: shop.command(saved.id, commandCodes.audit) }
  }
  // 4 units of 3 are 12 nails. They leave at their cost of 24; the price of 9 is only what the
  // bill says.
  const lent = move(otherOut, line(nails, 4, 9, { unitScale: 3 }))
  const calling = { side: 'in', callDocumentId: lent.line.id, callDocumentType: String(otherOut) } as const
  const values = (id: string) => bookedMoves(id).map(({ value }) => fromUnits(value))

  // A price of 3 per piece equals the 9 per unit of the loan, so it does not count as typed and
  // the 6 nails return at cost, worth 12.
  const back = move(otherIn, line(nails, 6, 3, calling))
  expect([values(lent.id), values(back.id)]).toEqual([[-24], [12]])
  // The loan must stay booked while a return refers to it, since the return takes its value from
  // the loan.
  for (const code of [commandCodes.unaudit, commandCodes.reverse])
    expect(() => shop.command(lent.id, code)).toThrow(`单据已被${back.audited.orderNumber}调用`)
  // 2.5 differs from the loan price and therefore counts as typed: 6 × 2.5 = 15. A 0 needs the
  // explicit mark to be taken as a cost.
  expect(values(move(otherIn, line(nails, 6, 2.5, calling)).id)).toEqual([15])
  expect(values(move(otherIn, line(nails, 6, 0, { ...calling, isPriceTyped: true })).id)).toEqual([0])
  // The retail price is no cost, unless somebody has typed it.
  goods.change(nails, { goodsManyNorms: [{ id: '1', unit: '个', scale: 1, retailPrice: 5 }] } as never)
  // The same price of 5 is worth 30 when it is marked as typed and 12, the cost, when it is not.
  expect(values(move(otherIn, line(nails, 6, 5, { ...calling, isPriceTyped: true })).id)).toEqual([30])
  expect(values(move(otherIn, line(nails, 6, 5, { ...calling, isPriceTyped: false })).id)).toEqual([12])
})

test('goods that come back keep their cost after they and the loan were corrected from boxes to pieces', () => {
  const head = { hmxCompanyId: partner, hmxStorehouseId: '1', typeId: '', departmentId: '', discountRate: 100 }
  // Given a former bill, it saves under the same ids for bill and line. The link from the return
  // to the loan therefore survives the correction.
  const enter = (kind: number, goodsLine: BillLine, former?: { id: string; lines: BillLine[] }) => {
    const lines = [{ ...goodsLine, id: former?.lines[0].id ?? '' }]
    const saved = shop.save<OtherMove>(kind, { ...head, id: former?.id ?? '', lines }, { compulsory: true })
    shop.command(saved.id, commandCodes.audit, { compulsory: true })
    return saved
  }
  const lent = enter(otherOut, line(nails, 2, 12, { unitScale: 3 }))
  const calling = { side: 'in', callDocumentId: lent.lines[0].id, callDocumentType: String(otherOut) } as const
  const back = enter(otherIn, line(nails, 1, 12, { ...calling, unitScale: 3 }))

  // The return has to be un-audited first, because a loan that is still called refuses the
  // command.
  for (const { id } of [back, lent]) shop.command(id, commandCodes.unaudit)
  // The loan shrinks from 6 nails to 2. The returned piece carries 4, a third of the box price of
  // 12, which differs from the new loan price of 5; it must still count as untyped and return at
  // the cost of 2.
  enter(otherOut, line(nails, 2, 5), lent)
  // The page has converted the price of the box.
  enter(otherIn, line(nails, 1, 4, calling), back)
  expect(bookedMoves(back.id).map(({ value }) => fromUnits(value))).toEqual([2])
})

test('a user who may not see costs neither reads nor sets them in stock bills', async () => {
  const rights = ['view', 'enter', 'pre-verify']
  const clerk = shop.hire({ 报损单: rights, 调拨单: rights, 盘点单: rights, 成本调整单: rights })
  const adjustment = { hmxStorehouseId: '1', hmxAdjustOrderInfoList: [sentLine(nails, 0, { newPrice: 5 })] }
  await expect(clerk.ask(`POST ${adjustments}/add`, adjustment)).rejects.toThrow('没有查看成本价的权限')

  // The clerk may send a price, but the 77 is not accepted: the transfer of one nail is worth its
  // cost of 2 when the owner opens it.
  const moved = await clerk.ask(`POST ${transfers}/add`, transferOf('2', sentLine(nails, 1, { allotPrice: 77 })))
  expect((await shop.ask(`GET ${transfers}/getById`, { id: moved.id })).allPrice).toBe(2)

  const replies = [
    moved,
    await clerk.ask(`POST ${differences}/add`, lossOf(sentLine(nails, 1))),
    await clerk.ask(`GET ${counts}/queryById`, { id: (await preAudited(sentLine(nails, 1))).id }),
    await clerk.ask(`GET ${adjustments}/queryById`, { id: (await shop.ask(`POST ${adjustments}/add`, adjustment)).id }),
  ]
  // Looks for fields of price, total or due whose value does not start with a quote, which would
  // be a number. No match means that none of the four replies reveals an amount.
  expect(JSON.stringify(replies).match(/"(\w*[pP]rice|total|due)":[^"]/g)).toBeNull()
})

// The transfer touches warehouses 1 and 2. Access to either one is enough to list and open it, and
// a user who has only warehouse 3 gets an empty list and a refusal.
test('a restricted user can open and browse the bills with one of his warehouses', async () => {
  shop.setParameter('enable_storehouse_permission_area', '1')
  const { id } = await shop.ask(`POST ${transfers}/add`, transferOf('1', sentLine(nails, 1)))
  const restrictedTo = (...storehouseIds: string[]) => shop.hire({ 调拨单: ['view'] }, { storehouseIds })
  const [both, one, elsewhere] = [restrictedTo('1', '2'), restrictedTo('2'), restrictedTo('3')]
  const steps = async ({ ask }: typeof one) => (await ask(`GET ${transfers}/list`, { orderFlag: 1 })).records
  expect(await Promise.all([both, one, elsewhere].map(steps))).toMatchObject([[{ id }], [{ id }], []])
  expect(await one.ask(`GET ${transfers}/getById`, { id })).toMatchObject({ id })
  await expect(elsewhere.ask(`GET ${transfers}/getById`, { id })).rejects.toThrow('权限')
})

// Seeing a transfer takes one of its warehouses, but entering one takes both.
test('a user who is restricted to one warehouse can neither transfer goods to another nor see its stock', async () => {
  shop.setParameter('enable_storehouse_permission_area', '1')
  const clerk = shop.hire({ 调拨单: ['view', 'enter'], 盘点单: ['view'] }, { storehouseIds: ['1'] })
  await expect(clerk.ask(`POST ${transfers}/add`, transferOf('1', sentLine(nails, 1)))).rejects.toThrow('权限')
  const book = (storehouseId: string) =>
    clerk.ask('GET /hmxStorehouseGoods/hmxStorehouseGoods/getByMap', { storehouseId })
  expect(await book('1')).toEqual({ [nails]: { opNumber: 72 } })
  await expect(book('2')).rejects.toThrow('权限')
})

describe('before the pre-audit, a phone that can ask names counted goods', () => {
  // Timestamps are compared to decide what happened after a count, so each step needs a clearly
  // later time than the one before.
  const later = () => vi.setSystemTime(Date.now() + 60_000)
  beforeEach(() => {
    vi.useFakeTimers({ toFake: ['Date'] })
    later()
    return () => void vi.useRealTimers()
  })
  // countedTime is when the goods were entered on the phone and can lie before the save. The
  // default makes both the same.
  const count = (hmxStorehouseId = '1', countedTime = now()) =>
    shop.ask(`POST ${counts}/add`, {
      hmxStorehouseId,
      hmxCheckOrderInfoList: [sentLine(nails, 70, { countedTime })],
    })
  // Uses send and not ask, because the question comes back as a reply with its own code that the
  // test inspects.
  const ask = ({ id }: { id: string }) => shop.send(`GET ${counts}/preAudit`, { id, canAsk: '1' })
  const run = async ({ id }: { id: string }, ...actions: string[]) => {
    for (const action of actions) await shop.ask(`GET ${counts}/${action}`, { id })
    later()
  }
  // Saves the delivery without auditing it. The cases audit it themselves or leave it waiting.
  const sale = (hmxStorehouseId = '1') => {
    const lines = [line(nails, 2, 5, { hmxStorehouseId })]
    return shop.save(billTypes.delivery, bill(partner, lines, { isSupplement: false })).id
  }
  const transfer = () => shop.ask(`POST ${transfers}/add`, transferOf('1', sentLine(nails, 2)))

  // The flag in each row says whether the phone must ask. It asks when the count may no longer
  // match the shelves: after a movement or another pre-audit since the entry, or while a saved
  // bill for the same warehouse waits.
  test.each<[string, boolean, () => Promise<{ id: string }>]>([
    ['nothing else has happened', false, () => count()],
    [
      'they were sold before',
      false,
      async () => {
        shop.command(sale(), commandCodes.audit)
        later()
        return count()
      },
    ],
    [
      'they were sold between their entry and the save',
      true,
      async () => {
        // The sale falls after the entry but before the save, so comparing it with the time of the
        // save would miss it.
        const entered = now()
        later()
        shop.command(sale(), commandCodes.audit)
        return count('1', entered)
      },
    ],
    [
      'their quantity was corrected after the sale',
      false,
      async () => {
        const { id, revision, orderInfoList } = await count()
        later()
        shop.command(sale(), commandCodes.audit)
        later()
        // Entering the quantity again renews countedTime, so the sale now lies before the count.
        const hmxCheckOrderInfoList = [{ ...orderInfoList[0], number: 68, countedTime: now() }]
        return shop.ask(`PUT ${counts}/edit`, { id, revision, hmxStorehouseId: '1', hmxCheckOrderInfoList })
      },
    ],
    [
      'they were sold after the clock of a phone that is ahead',
      true,
      async () => {
        // A time in the future would make each later sale look older than the count. The question
        // must come nevertheless.
        const counted = await count('1', '2099-01-01 09:00:00')
        later()
        shop.command(sale(), commandCodes.audit)
        return counted
      },
    ],
    ['their sale waits for its audit', true, async () => (sale(), count())],
    ['a transfer to their warehouse waits for its audit', true, async () => (await transfer(), count('2'))],
    [
      'their sale from another warehouse waits for its audit',
      false,
      async () => (receive(nails, 5, 2, { hmxStorehouseId: '2' }), sale('2'), count()),
    ],
    [
      'another count of them was pre-audited before',
      false,
      async () => (await run(await count(), 'preAudit'), count()),
    ],
    [
      'another count of them was pre-audited meanwhile',
      true,
      async () => {
        // The clock moves on between the two saves, and the first count is pre-audited after the
        // second was entered.
        const [first, second] = [await count(), (later(), await count())]
        later()
        await run(first, 'preAudit')
        return second
      },
    ],
    [
      'another count of them was voided meanwhile',
      false,
      async () => {
        const [first, second] = [await count(), await count()]
        later()
        await run(first, 'cancel')
        return second
      },
    ],
    [
      'the loss of their last count waits for its audit',
      false,
      async () => (await run(await count(), 'preAudit', 'buildPlusOrMinus'), count()),
    ],
  ])('if %s: %s', async (_, isAsked, begin) => {
    const counted = await begin()
    expect(await ask(counted)).toMatchObject(
      isAsked ? { code: refusalCodes.question, message: expect.stringMatching(/钉子$/) } : { success: true },
    )
    // A question is no refusal: the same request with compulsory goes through.
    if (isAsked) await shop.ask(`GET ${counts}/preAudit`, { id: counted.id, canAsk: '1', compulsory: '1' })
  })
})
