/*
 * Exercises saving, auditing, taking back and cancelling bills against a fresh account book that
 * each test gets from `createBusiness`. Its `save` and `command` act with full rights and throw on
 * a refusal, while users made with `hire` send requests whose replies depend on their rights. Most
 * tests first audit a receipt, since it gives the goods stock and a cost, and later steps build on
 * the figures left by earlier ones, so their order matters. Results are read from the returned
 * bill, from `bills`, or from the ledgers through `stockOf` and `balance`.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { expect, test, vi } from 'vitest'
import type { BillLine } from '@rules/bill/types'
import { refuseOutdatedBill } from './bill/access'
import { bills } from './bill/store'
import { fromUnits } from '../ledger/units'
import { balance } from '../ledger/entries'
import { daysAfter, today } from '../core/time'
import { attributes } from '../records/attributes'
import { carriers } from '../records/carriers'
import { stockOf } from '../ledger/stock'
import { bill, createBusiness, line, receiptRequest } from '../testing'

const receipt = 2
const delivery = 6
/**
 * Spread into the lines of receipts; the lines of deliveries here keep the side that `line` gives
 * them.
 */
const incoming = { side: 'in' } as const

test('an audit changes stock, costs, debts and money, and taking it back restores every figure', () => {
  const { addGoods, addPartner, save, command } = createBusiness()
  const [nail, maker, buyer] = [addGoods('钉子'), addPartner('厂家'), addPartner('客户')]
  // The order is stock, what the buyer owes, what is owed to the maker, and money in account 1.
  // The comparisons below rely on these positions.
  const figures = () => [
    stockOf(nail, '1'),
    ...(['receivable', 'payable'] as const).map((ledger) =>
      fromUnits(balance(ledger, ledger === 'payable' ? maker : buyer)),
    ),
    fromUnits(balance('account', '1')),
  ]
  const buy = (number: number, price: number) =>
    command(save(receipt, bill(maker, [line(nail, number, price, incoming)]), {}).id, commandCodes.audit, {})

  buy(3, 10)
  buy(1, 20)
  // The cost is a weighted average: (3 × 10 + 1 × 20) / 4 = 12.5. Nothing has been paid, so the
  // full 50 is owed to the maker.
  expect(figures()).toEqual([{ number: 4, useNumber: 4, costPrice: 12.5 }, 0, 50, 0])

  const before = figures()
  const accounts = [{ bankId: '1', bankName: '现金', price: 20 }]
  // One unit of scale 3 takes 3 basic pieces from stock at a price of 30 for the whole unit. Less
  // the rebate of 2.5, 27.5 is due; 20 is paid, so 7.5 stays receivable.
  const sale = save(
    delivery,
    bill(buyer, [line(nail, 1, 30, { unitScale: 3 })], { rebate: 2.5, paid: 20, accounts }),
    {},
  ).id
  expect(() => command(sale, commandCodes.audit, {})).not.toThrow()
  expect(figures()).toEqual([{ number: 1, useNumber: 1, costPrice: 12.5 }, 7.5, 50, 20])
  expect(() => command(sale, commandCodes.audit, {})).toThrow('不能审核')

  command(sale, commandCodes.unaudit, {})
  // Taking back the audit returns the 3 pieces to stock, so `number` is 4 again, but the bill
  // still exists and reserves them, so `useNumber` stays at 1. Cancelling it below ends the
  // reservation.
  expect(figures()).toEqual([{ ...(before[0] as object), useNumber: 1 }, ...before.slice(1)])
  command(sale, commandCodes.cancel, {})
  expect(figures()).toEqual(before)
})

test('short stock, low prices, high debts and missing costs are refused until the user accepts them', () => {
  const { addGoods, addPartner, setParameter, save, command } = createBusiness()
  const [nail, buyer] = [addGoods('钉子', { specs: '75mm' }), addPartner('客户', { receivableQuota: '100' })]
  // Gives the code of the refusal, or undefined if the action succeeds. `toBeUndefined` below
  // therefore means that the bill was accepted.
  const refusal = (action: () => unknown) => {
    try {
      action()
    } catch (error) {
      return (error as { code: number }).code
    }
  }
  const stocked = save(receipt, bill(buyer, [line(nail, 5, 10, incoming)]), {}).id
  command(stocked, commandCodes.audit, {})

  const sell = (number: number, price: number, consent = {}) =>
    save(delivery, bill(buyer, [line(nail, number, price)]), consent)
  expect(refusal(() => sell(6, 20))).toBe(48)
  // Consent alone is not enough: the account book must also allow negative stock, which the next
  // line switches on.
  expect(refusal(() => sell(6, 20, { negativeInventory: true }))).toBe(48)
  setParameter('allow_negative_inventory', '1')

  const oversold = sell(6, 20, { negativeInventory: true })
  // Consent given at save does not carry over to the audit, which asks again. The bill thus stays
  // unaudited and keeps 6 pieces reserved, which the next sales run into.
  expect(refusal(() => command(oversold.id, commandCodes.audit, {}))).toBe(48)

  // The stock of 5 would do, so the message tells who has reserved it.
  expect(() => sell(1, 20)).toThrow(`钉子（未审核的${oversold.orderNumber}已占用）`)
  // Once several goods may share a name, the message adds the specification to tell them apart.
  setParameter('allow_goods_name_repeat', '1')
  expect(() => sell(1, 20)).toThrow(`钉子 75mm（未审核的${oversold.orderNumber}已占用）`)

  setParameter('sell_below_cost_alarm', '1')
  // The cost is 10 from the receipt, so a price of 9 is below it. Consent to negative stock does
  // not cover this. The two parameters are tried one at a time, and each leads to the same code.
  expect(refusal(() => sell(1, 9, { negativeInventory: true }))).toBe(303)
  setParameter('sell_below_cost_alarm', '0')
  setParameter('prompt_sales_lower_cost', '1')
  setParameter('prompt_credit_limit', '1')
  const lenient = { negativeInventory: true }
  expect(refusal(() => sell(1, 9, lenient))).toBe(303)
  // An order can name a warehouse to which the goods have yet to be brought.
  const order = (price: number) =>
    save(billTypes.salesOrder, bill(buyer, [line(nail, 1, price, { side: 'none', hmxStorehouseId: '2' })]), {})
  expect([9, 10].map((price) => refusal(() => order(price)))).toEqual([303, undefined])
  // A rebate lowers the price: 10 pieces for 100 less 1 are sold below their cost of 10.
  const sellTen = (rebate: number) => save(delivery, bill(buyer, [line(nail, 10, 10)], { rebate }), lenient)
  // Without a rebate the price equals the cost of 10, which is allowed. With a rebate of 1 it is
  // 99 / 10 = 9.9, which is not.
  expect([0, 1].map((rebate) => refusal(() => sellTen(rebate)))).toEqual([undefined, 303])
  // The limit is 100, so a debt of 101 exceeds it. The 50 owed to the same partner for the receipt
  // is not set off against it.
  expect(refusal(() => sell(1, 101, lenient))).toBe(101)
  expect(refusal(() => sell(1, 101, { ...lenient, compulsoryCredit: true }))).toBeUndefined()
  // Each of two sales is within the limit, both together are not.
  const [first, second] = [sell(1, 60, lenient), sell(1, 60, lenient)]
  command(first.id, commandCodes.audit, lenient)
  // The first audit brought the debt to 60, and 60 + 60 = 120 exceeds 100. Both could be saved
  // before, since unaudited bills do not count as debt; that is why the audit has to check again.
  expect(refusal(() => command(second.id, commandCodes.audit, lenient))).toBe(101)

  // A gift brings in stock without a cost. The sale of it can be saved, but its audit needs
  // consent of its own, since no profit could be worked out from a missing cost.
  const gift = save(receipt, bill(buyer, [line(addGoods('样品'), 1, 0, { ...incoming, isGive: true })]), {})
  command(gift.id, commandCodes.audit, {})
  const free = save(delivery, bill(buyer, [line(gift.lines[0].goodsId, 1, 5)]), lenient)
  expect(refusal(() => command(free.id, commandCodes.audit, {}))).toBe(50)
  expect(refusal(() => command(free.id, commandCodes.audit, { allowZeroCost: true }))).toBeUndefined()
})

test('a bill that is sent twice is saved once, and an outdated version cannot be saved or audited', () => {
  const { addGoods, addPartner, save, command } = createBusiness()
  const sent = bill(addPartner('厂家'), [line(addGoods('钉子'), 1, 3, incoming)], { draft: 'a' })
  const first = save(receipt, sent, {})
  // The request has no id, so the shared draft name is what identifies the bill. The second
  // request becomes revision 2 of the first bill instead of a new one.
  const second = save(receipt, { ...sent, remark: '又发一次' }, {})
  expect([second.id, second.orderNumber, second.revision]).toEqual([first.id, first.orderNumber, 2])
  expect(bills.find({ kinds: [receipt] })).toHaveLength(1)

  // `first` still carries revision 1 while the stored bill is at 2. The other draft name shows
  // that the revision decides here.
  expect(() => save(receipt, { ...first, draft: 'b' }, {})).toThrow('已被修改')
  expect(() => refuseOutdatedBill(second, first.revision)).toThrow('已被修改')
  const [one] = second.lines
  // A repeated id and an empty one: the first line with an id keeps it, and the other two get new
  // ids.
  const lines = [one, one, { ...one, id: '' }]
  const ids = (of: BillLine[]) => of.map((each) => each.id)
  const third = save(receipt, { ...second, lines }, {})
  expect(ids(third.lines)).toEqual(['2', '3', '4'])
  // The ids 3 and 4 of the removed lines are not given out again, so the new line gets 5. A
  // reference to a removed line can therefore not end up at a different one.
  expect(ids(save(receipt, { ...third, lines: [one, { ...one, id: '' }] }, {}).lines)).toEqual(['2', '5'])

  // Somebody else has audited the bill before its first page, which got no reply, sends it once more.
  command(first.id, commandCodes.audit, {})
  expect(() => save(receipt, sent, {})).toThrow(`已经保存为${first.orderNumber}`)
})

const withLogistics = (more: object) => ({
  logistics: {
    hmxExpressId: '',
    expressNumber: '',
    expressPrice: 0,
    expressPayStatus: false,
    accounts: [],
    expressPayPrice: 0,
    ...more,
  },
})
/**
 * Each case overrides fields of an otherwise valid receipt of 2 pieces at 3, and names a part of
 * the expected message. The total is 6, so a payment of 6.01 is just too high.
 */
const refusedBills: [fault: string, lineFields: object, billFields: object, message: string][] = [
  ['a warehouse that does not exist', { hmxStorehouseId: '9' }, {}, '仓库不存在'],
  ['a goods that was deleted meanwhile', { goodsId: '9', goodsName: '托盘' }, {}, '商品“托盘”不存在或已删除'],
  ['an account that does not exist', {}, { paid: 1, accounts: [{ bankId: '9', bankName: '', price: 1 }] }, '不存在'],
  ['a payment without an account', {}, { paid: 1 }, '账户金额'],
  ['a handler who is no member of the account book', {}, { sysUserId: '9' }, '经手人'],
  ['a unit that the goods does not have', { unit_id: '9', unit: '桶' }, {}, '没有单位“桶”'],
  ['a price with tax that does not fit its price without tax', { taxUnitPrice: 5.5 }, {}, '不一致'],
  ['a barcode as the price', { salePrice: 6.9e12, discountUnitPrice: 6.9e12, taxUnitPrice: 6.9e12 }, {}, '单价不正确'],
  [
    'a payment above the amount due',
    {},
    { paid: 6.01, accounts: [{ bankId: '1', bankName: '', price: 6.01 }] },
    '不能大于',
  ],
  ['a negative rebate', {}, { rebate: -1 }, '金额不正确'],
  ['a day that does not exist', {}, { date: '2026-02-30' }, '日期'],
  ['a day before the start of the account book', {}, { date: '2025-12-31' }, '启用时间'],
  ['a day after tomorrow', {}, { date: daysAfter(today(), 2) }, '不能晚于今天'],
  ['freight without a carrier', {}, withLogistics({ expressPrice: 5 }), '物流公司'],
]
test.for(refusedBills)('a bill is refused with %s', ([, lineFields, billFields, message]) => {
  const { addGoods, addPartner, save } = createBusiness()
  const sent = bill(addPartner('厂家'), [line(addGoods('钉子'), 2, 3, { ...incoming, ...lineFields })], billFields)
  expect(() => save(receipt, sent, {})).toThrow(message)
})

test.each([receipt, billTypes.overflow, billTypes.purchaseOrder])(
  'bill type %s is refused with lines that only together are too large',
  (kind) => {
    const { addGoods, addPartner, save } = createBusiness()
    const screws = addGoods('螺丝')
    // Each quantity of 600 million is below the limit of 1000 million, but the sum of 1200 million
    // is not. The price of 0.01 keeps the amounts at 6 million a line, so it is the quantity that
    // exceeds the limit.
    const sent = bill(addPartner('厂家'), [line(screws, 6e8, 0.01, incoming), line(screws, 6e8, 0.01, incoming)])
    expect(() => save(kind, sent, {})).toThrow('单据各行的数量或原价合计不能大于1000000000')
  },
)

test.for([
  ['partner', '/hmxCompany/hmxCompany', '2'],
  ['carrier', '/hmxExpress/hmxExpress', '2'],
  ['money account', '/hmxBank/hmxBank', '2'],
  ['warehouse', '/hmxStorehouse/hmxStorehouse', '3'],
])('a %s that a saved bill names cannot be deleted, but an unused one can', async ([, path, unusedId]) => {
  const { addGoods, addPartner, ask, save } = createBusiness({ places: ['一仓', '二仓', '三仓'] })
  const [nail, maker] = [addGoods('钉子'), addPartner('厂家')]
  addPartner('另一厂家')
  const [hmxExpressId] = ['快运', '专线'].map(
    (expressName) => carriers.add({ expressName, expressStatus: '0' } as never).id,
  )
  // One unaudited bill names a record of each of the four kinds. The payment is needed for the
  // account: its use is looked up in the `payment` table, which gets a row only for an entry in
  // the account ledger.
  save(
    receipt,
    bill(maker, [line(nail, 1, 30, incoming)], {
      paid: 20,
      accounts: [{ bankId: '1', bankName: '现金', price: 20 }],
      logistics: {
        hmxExpressId,
        expressNumber: '',
        expressPrice: 0,
        expressPayStatus: false,
        expressPayPrice: 0,
        accounts: [],
      },
    }),
  )
  // One used record makes the whole request fail, even though the unused one comes first.
  await expect(ask(`POST ${path}/delete`, { ids: [unusedId, '1'] })).rejects.toThrow('不能删除')
  await ask(`POST ${path}/delete`, { ids: [unusedId] })
})

test('an ordinary bill has the day of its first save in the time zone of the business', ({ onTestFinished }) => {
  onTestFinished(() => void vi.useRealTimers())
  const { addGoods, addPartner, save, command, call } = createBusiness()
  const sent = bill(addPartner('厂家'), [line(addGoods('钉子'), 1, 3, incoming)], { isSupplement: false, date: '' })
  const saveAt = (time: string, stored: object = {}) => {
    // Only `Date` is faked, so timers keep running normally.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(time) })
    return save(receipt, { ...sent, ...stored })
  }
  // In UTC this is still 23:00 on 31 December 2026, so a date taken in UTC would be a day early.
  const newYear = saveAt('2027-01-01T07:00+08:00')
  // The last 11 characters are the day in 8 digits and a counter of 3 digits that starts anew for
  // each kind and day.
  expect([newYear.date, newYear.orderNumber.slice(-11)]).toEqual(['2027-01-01', '20270101001'])
  expect(saveAt('2027-01-03T07:00+08:00', newYear).date).toBe('2027-01-01')

  // The account book was opened only after that day.
  call.book = { ...call.book, enableDate: '2027-01-02' }
  expect(() => command(newYear.id, commandCodes.audit)).toThrow('不能早于账套启用时间')
  // The stored day is now before the start of the account book, so saving again replaces it with
  // the current day instead of keeping it.
  expect(saveAt('2027-01-03T07:00+08:00', bills.get(newYear.id)).date).toBe('2027-01-03')

  // It begins tomorrow.
  call.book = { ...call.book, enableDate: '2027-01-04' }
  expect(() => saveAt('2027-01-03T23:00+08:00')).toThrow('不能早于账套启用时间')
  expect(saveAt('2027-01-04T00:00+08:00').date).toBe('2027-01-04')

  // The clock of the server ran ahead, and was corrected.
  const ahead = saveAt('2027-06-01T12:00+08:00')
  // A stored day that lies in the future is not kept either; the bill moves to the current day.
  expect(saveAt('2027-01-05T12:00+08:00', ahead).date).toBe('2027-01-05')
})

test('colours and sizes must add up to the quantity, and each needs enough stock', () => {
  const { addGoods, addPartner, save, command } = createBusiness()
  const [blueId, redId, sizeId] = ['蓝', '红', 'M'].map(
    (attributeValue) => attributes.add({ attributeType: '1', attributeGroupId: '', attributeValue, sort: 1 }).id,
  )
  const colors = { specialFunctionColorId: `${blueId},${redId}`, specialFunctionSizeId: sizeId }
  const [shirt, partner] = [addGoods('衬衫', { specialFunctionType: '1', ...colors }), addPartner('单位')]
  // Builds one line whose quantity is the sum of its cells, unless `more` overrides `number` to
  // make the two disagree.
  const shirts = (blue: number, red: number, more = {}) => {
    const cells = Object.entries({ [blueId]: blue, [redId]: red }).map(([colorId, number]) => ({
      goodsId: shirt,
      colorId,
      sizeId,
      number,
    }))
    return bill(partner, [line(shirt, blue + red, 10, { attributeOrderInfoRequest: cells, ...more })])
  }
  expect(() => save(receipt, shirts(2, 3, { ...incoming, number: 6 }), {})).toThrow('颜色尺码数量')
  expect(() => save(receipt, shirts(0, 0, { ...incoming, number: 6 }), {})).toThrow('请点击衬衫的数量，选择颜色尺码')
  const received = command(save(receipt, shirts(2, 3, incoming), {}).id, commandCodes.audit, {})
  // The total stock of 5 would cover 3 pieces, but only 2 of them are blue: stock is checked for
  // each colour and size.
  expect(() => save(delivery, shirts(3, 0), {})).toThrow('衬衫（蓝 M）')
  const { id } = command(save(delivery, shirts(1, 3), {}).id, commandCodes.audit, {})
  expect(() => save(delivery, shirts(0, 1), {})).toThrow('衬衫（红 M）')
  command(save(receipt, shirts(4, 0, incoming), {}).id, commandCodes.audit, {})
  // After the sale and the second receipt there are 5 blue and 0 red. Taking back the first
  // receipt would leave a total of 0, which looks fine, but red would be at -3.
  expect(() => command(received.id, commandCodes.unaudit, {})).toThrow('衬衫（红 M）')
  command(id, commandCodes.unaudit, {})
  expect(save(delivery, shirts(1, 0), {}).total).toBe(10)
})

test('a purchase at a price of 0 can only be audited by a user who may see costs', async () => {
  const { addGoods, addPartner, command, hire } = createBusiness()
  const [glue, maker] = [addGoods('胶水'), addPartner('厂家')]
  const { ask } = hire({ 采购入库: ['view', 'enter', 'verify'] })
  const head = { buyType: receipt, hmxCompanyId: maker, hmxStorehouseId: '1', hmxBuyOrderInfoList: [line(glue, 1, 9)] }
  const { id } = (await ask('POST /hmxBuyOrder/hmxBuyOrder/add', { buyOrderPage: head })).buyOrderPage

  await expect(ask('GET /hmxBuyOrder/hmxBuyOrder/changeStatus', { id, code: 5 })).rejects.toThrow(/^胶水还没有进价/)
  // The amount due is 0 although the clerk sent a price of 9: it was not taken over, and glue had
  // no earlier price to propose.
  expect(command(id, commandCodes.audit)).toMatchObject({ status: 5, due: 0 })
})

test('a user who may not see costs can enter purchases, but can neither read, set nor guess their prices', async () => {
  const { addGoods, addPartner, save, command, hire } = createBusiness()
  const [nail, maker] = [addGoods('钉子'), addPartner('厂家')]
  command(save(receipt, bill(maker, [line(nail, 10, 3, incoming)])).id, commandCodes.audit)
  const accounts = [{ bankId: '1', bankName: '', price: 7.77 }]
  const open = save(receipt, bill(maker, [line(nail, 2, 4.44, incoming)], { paid: 7.77, accounts }))
  const ordered = [line(nail, 5, 6, { side: 'none' }), line(nail, 1, 1, { side: 'none', unitScale: 12 })]
  const order = command(save(billTypes.purchaseOrder, bill(maker, ordered)).id, commandCodes.audit)

  const clerk = hire({ 采购入库: ['view', 'enter', 'edit'], 采购订单: ['view'], 补录单据: ['view'] })
  const path = '/hmxBuyOrder/hmxBuyOrder'
  const read = await clerk.ask(`GET ${path}/getBuyOrderById`, { id: open.id })
  expect(read).toMatchObject({ buyOrderPage: { allPrice: '******', hmxBuyOrderInfoList: [{ salePrice: '******' }] } })
  // These are the price, the amount 2 × 4.44, the payment and the remainder 8.88 - 7.77. Any one
  // of them outside the masked fields would help to work out the price.
  expect(JSON.stringify(read)).not.toMatch(/4\.44|8\.88|7\.77|1\.11/)

  const [firstLine] = read.buyOrderPage.hmxBuyOrderInfoList
  const calling = (place: number) => ({ callDocumentId: order.lines[place].id })
  const called = [line(nail, 1, 999, calling(0)), line(nail, 12, 999, calling(1))]
  // The prices of 999 must be ignored. The stored line keeps its 4.44, the new one gets 3 from the
  // earlier receipt, and the called-in lines take theirs from the order.
  const hmxBuyOrderInfoList = [{ ...firstLine, number: 5 }, line(nail, 1, 999), ...called]
  const edit = (more: object) =>
    clerk.send(`PUT ${path}/edit`, { ...read, buyOrderPage: { ...read.buyOrderPage, hmxBuyOrderInfoList, ...more } })
  const [tooLittle, tooMuch] = [await edit({ rebatePrice: 0.01 }), await edit({ rebatePrice: 1e6 })]
  // A rebate that is far too high gets the same reply as a tiny one. A different reply would let
  // the clerk narrow down the total by trying out rebates.
  expect([tooLittle.success, tooLittle]).toEqual([false, tooMuch])
  await edit({})
  // The masked payment leaves the stored 7.77 in place, and 5 × 4.44 gives 22.2. The last line
  // calls in 12 single pieces of a unit of 12 ordered at 1, so its amount is 1.
  expect(bills.get(open.id)).toMatchObject({
    paid: 7.77,
    lines: [{ salePrice: 4.44, allPrice: 22.2 }, { salePrice: 3 }, { salePrice: 6 }, { allPrice: 1 }],
  })
})

test('purchases by a user who may not see costs get the proposed prices, and need one', async () => {
  const { addGoods, addPartner, save, command, hire, setParameter } = createBusiness()
  const goodsManyNorms = [
    { id: '1', unit: '张', scale: 1, presetBidPrice: 1.2 },
    { id: '12', unit: '包', scale: 12, presetBidPrice: 13 },
  ]
  const [paper, glue, maker] = [addGoods('砂纸', { goodsManyNorms }), addGoods('胶水'), addPartner('厂家')]
  const cartage = addGoods('搬运', { goodsNatureId: '2' })
  command(save(receipt, bill(maker, [line(paper, 10, 2, incoming)], { rebate: 5 })).id, commandCodes.audit)

  const clerk = hire({ 采购入库: ['view', 'enter', 'verify'] })
  const path = '/hmxBuyOrder/hmxBuyOrder'
  async function bought(...lines: BillLine[]): Promise<string> {
    return (await clerk.ask(`POST ${path}/add`, receiptRequest(maker, lines))).buyOrderPage.id
  }
  const audit = (id: string) => clerk.ask(`GET ${path}/changeStatus`, { id, code: 5 })
  const papers = [line(paper, 1, 0), line(paper, 1, 0, { unitScale: 12 })]
  expect(bills.get(await bought(...papers))).toMatchObject({ lines: [{ salePrice: 1.2 }, { salePrice: 13 }] })
  setParameter('enable_price_tracking', '1')
  // With price tracking, the last purchase price of 2 replaces the preset 1.2; the rebate of 5 on
  // that purchase does not lower it. The larger unit was never bought, so it keeps its preset 13
  // rather than 12 × 2.
  expect(bills.get(await bought(...papers))).toMatchObject({ lines: [{ salePrice: 2 }, { salePrice: 13 }] })

  const unpriced = await bought(line(paper, 1, 0), line(glue, 1, 0), line(cartage, 1, 0))
  // The message starts with glue: the sandpaper has a price and is not listed.
  await expect(audit(unpriced)).rejects.toThrow(/^胶水.搬运还没有进价/)
  expect(stockOf(glue).number).toBe(0)
  // The clerk may audit this one, since a gift needs no price. With the receipt audited next by a
  // user with full rights, it makes the stock of 2.
  await audit(save(receipt, bill(maker, [line(glue, 1, 0, { ...incoming, isGive: true })])).id)
  command(unpriced, commandCodes.audit)
  expect(stockOf(glue).number).toBe(2)
})
