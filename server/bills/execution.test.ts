/*
 * Drives whole bills through a test business to check how orders, deliveries, returns, losses,
 * purchase orders and plans that call in each other's lines stay consistent. Bills are saved, then
 * audited, and a later bill points at a line of an earlier one through `callDocumentId` and
 * `callDocumentType`. The tests then correct, un-audit, reverse, cancel or terminate one side and
 * expect either a new status or a refusal that names the other bill. Each test creates its own
 * business, so no stock or bills are shared, but within a test the order of the steps matters,
 * because revisions and statuses carry over from one to the next.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { billStatus, type BillLine, type TradeBill } from '@rules/bill/types'
import { expect, test } from 'vitest'
import { transaction } from '../core/database'
import { bill, createBusiness, line } from '../testing'
import { changeStatus } from './commands'
import { bills } from './store'

const deliveries = '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder'

test('an order shows its delivered and open quantities, and a delivery its returned ones', async () => {
  const shop = createBusiness()
  const [customer, nails, screws] = [shop.addPartner('客户'), shop.addGoods('钉子'), shop.addGoods('螺丝')]
  // Gives back the bill as it was saved, before the audit. That is enough here, since only its ids
  // and its number are used afterwards.
  const audited = (kind: number, lines: ReturnType<typeof line>[]) => {
    const saved = shop.save(kind, bill(customer, lines))
    shop.command(saved.id, commandCodes.audit)
    return saved
  }
  audited(billTypes.receipt, [line(nails, 100, 1, { side: 'in' }), line(screws, 100, 1, { side: 'in' })])
  // The nails are ordered in boxes of 12, so 3 boxes are 36 pieces, while the deliveries below
  // count single pieces. This makes the expected figures depend on the conversion between units.
  const order = audited(billTypes.salesOrder, [
    line(nails, 3, 24, { side: 'none', unitScale: 12 }),
    line(screws, 5, 2, { side: 'none' }),
  ])
  const calling = (place: number) => ({ callDocumentId: order.lines[place].id, callDocumentType: '5' })
  const first = audited(billTypes.delivery, [line(nails, 12, 2, calling(0)), line(screws, 5, 2, calling(1))])
  const second = audited(billTypes.delivery, [line(nails, 6, 2, calling(0))])

  // Points at the nails of the first delivery, not at the order: a return lowers what is left of a
  // delivery.
  const returned = { side: 'in', callDocumentId: first.lines[0].id, callDocumentType: '6' } as const
  const half = shop.save(billTypes.salesReturn, bill(customer, [line(nails, 4, 2, returned)]))
  const deliveredLine = async () => {
    const { saleStorehouseOrderPage } = await shop.ask(`GET ${deliveries}/getBuyOrderById`, { id: first.id })
    return saleStorehouseOrderPage.hmxSaleStorehouseOrderInfoList[0]
  }
  // A return that is only saved is named in `calledIn` but takes nothing yet, so all 12 pieces are
  // still open. Its audit moves 4 of them to the returned ones and leaves 12 - 4 = 8.
  expect(await deliveredLine()).toMatchObject({ notDeliverNumber: 12, calledIn: { 7: half.orderNumber } })
  shop.command(half.id, commandCodes.audit)
  expect(await deliveredLine()).toMatchObject({ notDeliverNumber: 8, deliverNumber: 4 })

  const executed = `GET ${deliveries}/StorehouseExecutionDetailsList`
  // Quantities are in the units of the order. The first delivery has 12 / 12 = 1 box and 5 screws,
  // thus 6, and leaves 2 boxes open. The second has 6 / 12 = 0.5 box and leaves 1.5, so the open
  // quantity runs on from delivery to delivery.
  expect(await shop.ask(executed, { hmxSaleOrderId: order.id, orderType: 6 })).toMatchObject([
    { id: first.id, number: 6, noNumber: 2, hmxCompanyId_dictText: '客户', orderType_dictText: '销售出库单' },
    { id: second.id, number: 0.5, noNumber: 1.5, createTime: '2026-05-01' },
  ])
  expect(await shop.ask(executed, { hmxSaleOrderId: '', orderType: 6 })).toEqual([])

  const open = (action: string, ids: string) => shop.ask(`GET /hmxSaleOrder/hmxSaleOrder/${action}`, { ids })
  // 18 of 36 pieces were delivered, which leaves 1.5 boxes. Matching an array also compares its
  // length, so the screws, which were delivered in full, must be absent from the answer for the
  // whole order.
  const rest = [{ id: order.lines[0].id, notDeliverNumber: 1.5 }]
  expect(await open('querySaleOrderDetailByOrderIds', order.id)).toMatchObject(rest)
  expect(await open('querySaleOrderDetailByIds', order.lines[0].id)).toMatchObject(rest)
  // Asking for the screws by their own id does not bring them back either: a line with nothing
  // open is left out, not listed with 0.
  expect(await open('querySaleOrderDetailByIds', order.lines[1].id)).toEqual([])
})

test('an order keeps the day of its completion when its deliveries are un-audited and audited again', () => {
  const shop = createBusiness()
  // No receipt brings in nails in this test, so the deliveries take stock below zero.
  shop.setParameter('allow_negative_inventory', '1')
  const [customer, nails] = [shop.addPartner('客户'), shop.addGoods('钉子')]
  // Calls `changeStatus` directly, because the day of each step has to be chosen. `consent` is
  // declared only below, which works because `on` is first called after that.
  const on = (day: string, id: string, command: number) =>
    transaction(() => changeStatus(shop.call, id, command, consent, `${day} 09:00:00`))
  const consent = { negativeInventory: true, allowZeroCost: true, compulsory: true }
  const deliver = (source: string, number: number) => {
    const calling = { callDocumentId: source, callDocumentType: '5' }
    return shop.save(billTypes.delivery, bill(customer, [line(nails, number, 2, calling)]), consent)
  }
  const { audit, unaudit, reverse } = commandCodes
  const order = shop.save(billTypes.salesOrder, bill(customer, [line(nails, 10, 2, { side: 'none' })]))
  on('2026-05-01', order.id, audit)
  // 4 + 6 make up the 10 ordered, so neither delivery completes the order alone. It is completed
  // by the audit of the second, on 2026-05-03.
  const [first, second] = [4, 6].map((number) => deliver(order.lines[0].id, number))
  on('2026-05-02', first.id, audit)
  on('2026-05-03', second.id, audit)

  // The first un-audit reopens the order and puts its day aside in `formerlyFinished`. The second
  // finds it open already and changes nothing, so the day that was put aside is not overwritten
  // with an empty one.
  for (const { id } of [first, second]) on('2026-05-08', id, unaudit)
  expect(bills.head(order.id)).toMatchObject({ execution: 0, finished: '' })
  // The order itself can be corrected meanwhile.
  on('2026-05-08', order.id, unaudit)
  // The lines are saved again with their ids, since the two deliveries still point at them. The
  // revision is read after the un-audit.
  const { id, revision, lines } = bills.get<TradeBill>(order.id)!
  shop.save(billTypes.salesOrder, bill(customer, lines, { id, revision, remark: '加急' }))
  on('2026-05-08', order.id, audit)
  // After the first audit 4 of 10 are delivered and the order stays open. The second completes it
  // again, and as that delivery had been un-audited, the former day counts instead of 2026-05-09.
  for (const { id } of [first, second]) on('2026-05-09', id, audit)
  expect(bills.head(order.id)).toMatchObject({ execution: 1, finished: '2026-05-03' })

  // A reversed delivery is replaced by a new one here. This was never un-audited, so the order is
  // completed on the day of its audit, although a former day is known.
  on('2026-05-10', second.id, reverse)
  on('2026-05-11', deliver(order.lines[0].id, 6).id, audit)
  expect(bills.head(order.id)).toMatchObject({ execution: 1, finished: '2026-05-11' })
})

// `before` holds the terms in which the receipt first differs from the usual ones, and the
// correction always sets it to the usual ones. `returned` holds what the return has otherwise than
// the receipt had then. The quantity is corrected to 200: a return of 20 or of just 200 still
// fits, one of 2000 does not. A rebate matters only if the return or the corrected receipt has
// one.
test.each([
  { change: 'its price', before: { price: 277 }, returned: {}, asks: true },
  { change: 'its discount', before: { discount: 50 }, returned: {}, asks: true },
  { change: 'its supplier', before: { supplier: 1 }, returned: {}, asks: true },
  { change: 'goods that were entered as a gift', before: { isGive: true }, returned: {}, asks: true },
  { change: 'its rebate', before: { rebate: 500 }, returned: {}, asks: true },
  { change: 'its rebate, none of which was returned', before: { rebate: 500 }, returned: { rebate: 0 }, asks: false },
  { change: 'its quantity', before: { number: 150 }, returned: {}, asks: false },
  { change: 'its quantity to less than that', before: { number: 2000 }, returned: { number: 2000 }, asks: true },
  { change: 'its goods, which are picked anew,', before: { price: 277 }, returned: {}, isNew: true, asks: true },
  { change: 'its quantity to just that', before: { number: 2000 }, returned: { number: 200 }, asks: false },
  { change: 'its price, which the return has already', before: { price: 277 }, returned: { price: 27.7 }, asks: false },
])('who corrects $change after a part of a receipt was returned is asked about the return: $asks', (given) => {
  const shop = createBusiness()
  const [suppliers, cloth] = [[shop.addPartner('甲厂'), shop.addPartner('乙厂')], shop.addGoods('亚麻布')]
  // `more` goes into the line, `stored` into the bill. The latter is spread last, so that a
  // correction can pass the id and revision of the receipt it replaces.
  const enter = (kind: number, terms: object, more: Partial<BillLine>, stored: Partial<TradeBill> = {}) => {
    // These are the terms after the correction. Changing them changes the outcome of the rows
    // above.
    const usual = { price: 27.7, discount: 100, supplier: 0, number: 200, isGive: false, rebate: 0 }
    const { price, discount, supplier, number, isGive, rebate } = { ...usual, ...terms }
    // A discount of 50 halves the price, 27.7 * 50 / 100 = 13.85. The same figure serves as the
    // price with tax, so no tax is added.
    const discountUnitPrice = (price * discount) / 100
    const prices = { discountRate: discount, discountUnitPrice, taxUnitPrice: discountUnitPrice }
    return shop.save(kind, {
      ...bill(suppliers[supplier], [line(cloth, number, price, { ...prices, isGive, ...more })], { rebate }),
      ...stored,
    })
  }
  // The receipt can only be taken back if other goods cover what was returned.
  shop.command(enter(billTypes.receipt, { number: 3000 }, { side: 'in' }).id, commandCodes.audit)
  const receipt = enter(billTypes.receipt, given.before, { side: 'in' })
  shop.command(receipt.id, commandCodes.audit)
  const [{ id }] = receipt.lines
  const call = { callDocumentId: id, callDocumentType: '2' }
  // The return copies the terms that the receipt had before its correction, except for its
  // quantity of 20, and `given.returned` overrides both.
  const returned = enter(billTypes.purchaseReturn, { ...given.before, number: 20, ...given.returned }, call)
  shop.command(returned.id, commandCodes.audit)

  // With an empty id the line counts as new, and the one that the return points at is deleted. The
  // return must be found all the same, through the deleted lines that the receipt remembers.
  const correct = () => {
    shop.command(receipt.id, commandCodes.unaudit)
    const { revision } = bills.head(receipt.id)!
    enter(billTypes.receipt, {}, { side: 'in', id: given.isNew ? '' : id }, { id: receipt.id, revision })
    return shop.command(receipt.id, commandCodes.audit)
  }
  // This has to be tried before `correct`: the refused reversal leaves the receipt audited, and
  // `correct` starts by un-auditing it.
  const reverse = () => shop.command(receipt.id, commandCodes.reverse)
  expect(reverse).toThrow(`${returned.orderNumber}退回了本单的商品，仍然有效`)
  if (given.asks) expect(correct).toThrow(`${returned.orderNumber}退回了本单的商品`)
  else expect(correct()).toMatchObject({ status: billStatus.audited })
})

// The two pairs take different paths, `doubtAboutReturns` and `doubtAboutLossesAndLoans`, but both
// compare warehouses through `isMisplacedIn`.
test.each([
  { source: billTypes.receipt, follower: billTypes.purchaseReturn },
  { source: billTypes.salesReturn, follower: billTypes.loss },
])('who corrects the warehouse of a bill $source is asked about the bill $follower that took goods there', (kinds) => {
  const shop = createBusiness()
  const [partner, lamp] = [shop.addPartner('甲厂'), shop.addGoods('灯管')]
  const enter = (kind: number, place: string, more: Partial<BillLine>, stored: Partial<TradeBill> = {}) => {
    const lines = [line(lamp, 4, 24, { hmxStorehouseId: place, ...more })]
    const saved = shop.save(kind, bill(partner, lines, { hmxStorehouseId: place, ...stored }))
    return { ...saved, audit: () => shop.command(saved.id, commandCodes.audit) }
  }
  // Other goods cover what was taken in both warehouses.
  for (const place of ['1', '2']) enter(billTypes.receipt, place, { side: 'in' }).audit()
  const source = enter(kinds.source, '2', { side: 'in' })
  source.audit()
  const [{ id }] = source.lines
  // Both followers call in the same line and differ only in the warehouse they take from: first
  // the one where the source brought the goods, then the other.
  const [there, elsewhere] = ['2', '1'].map((place) => {
    const call = { number: 1, callDocumentId: id, callDocumentType: String(kinds.source) }
    const follower = enter(kinds.follower, place, call)
    follower.audit()
    return follower.orderNumber
  })

  shop.command(source.id, commandCodes.unaudit)
  const { revision } = bills.head(source.id)!
  // The correction moves all goods from warehouse 2 to 1. Warehouse 2 then gets 0 from this bill,
  // less than before and less than was taken there. Warehouse 1 gets more than before, so what was
  // taken there raises no question.
  const corrected = enter(kinds.source, '1', { side: 'in', id }, { id: source.id, revision })
  expect(corrected.audit).toThrow(there)
  // The audit is refused this time, too. `not.toThrow` with a text only demands that the message
  // does not contain it, so this checks that the other follower is not named.
  expect(corrected.audit).not.toThrow(elsewhere)
})

test.each([
  { source: billTypes.receipt, follower: billTypes.purchaseReturn },
  { source: billTypes.salesReturn, follower: billTypes.loss },
])('who corrects colours of a bill $source is asked about the bill $follower if that took too many of one', (kinds) => {
  const shop = createBusiness()
  const colors = { specialFunctionType: '1', specialFunctionColorId: '1,2', specialFunctionSizeId: '3' }
  const [partner, flags] = [shop.addPartner('旗帜厂'), shop.addGoods('彩旗', colors)]
  const enter = (kind: number, red: number, blue: number, more: Partial<BillLine>, stored: Partial<TradeBill> = {}) => {
    // The first number belongs to colour 1 and the second to colour 2, both in the one size.
    const cells = [red, blue].map((number, index) => ({ goodsId: flags, colorId: `${index + 1}`, sizeId: '3', number }))
    const lines = [line(flags, red + blue, 10, { attributeOrderInfoRequest: cells, ...more })]
    return shop.save(kind, bill(partner, lines, stored))
  }
  const audit = ({ id }: { id: string }) => shop.command(id, commandCodes.audit)
  // Other flags cover what was taken of both colours.
  audit(enter(billTypes.receipt, 50, 50, { side: 'in' }))
  // All 10 are red, and the follower takes 3 red ones. The corrections keep the total at 10, so
  // only the comparison by colour can raise a question.
  const source = enter(kinds.source, 10, 0, { side: 'in' })
  audit(source)
  const [{ id }] = source.lines
  const follower = enter(kinds.follower, 3, 0, { callDocumentId: id, callDocumentType: String(kinds.source) })
  audit(follower)

  function correct(red: number, blue: number) {
    shop.command(source.id, commandCodes.unaudit)
    const { revision } = bills.head(source.id)!
    return enter(kinds.source, red, blue, { side: 'in', id }, { id: source.id, revision })
  }
  // 3 red ones are left and 3 were taken, which is just enough.
  expect(audit(correct(3, 7))).toMatchObject({ status: billStatus.audited })
  // With 2 red ones left, the 3 taken are too many. The correction is saved outside of `expect`,
  // so that only the audit can satisfy it.
  const corrected = correct(2, 8)
  expect(() => audit(corrected)).toThrow(follower.orderNumber)
})

test.each([
  { second: '1', asks: true },
  { second: '2', asks: false },
])('who delivers colour $second of an order while another delivers colour 1 is asked: $asks', ({ second, asks }) => {
  const shop = createBusiness()
  const colors = { specialFunctionType: '1', specialFunctionColorId: '1,2', specialFunctionSizeId: '3' }
  const [customer, flags] = [shop.addPartner('学校'), shop.addGoods('彩旗', colors)]
  const enter = (kind: number, colorIds: string[], more: Partial<BillLine>) => {
    const cells = colorIds.map((colorId) => ({ goodsId: flags, colorId, sizeId: '3', number: 10 }))
    const lines = [line(flags, 10 * cells.length, 20, { attributeOrderInfoRequest: cells, ...more })]
    return shop.save(kind, bill(customer, lines))
  }
  const audit = ({ id }: { id: string }) => shop.command(id, commandCodes.audit)
  // Two receipts bring 20 of each colour, enough for colour 1 to be delivered twice. A refusal
  // thus comes from the order and not from missing stock.
  for (let number = 0; number < 2; number++) audit(enter(billTypes.receipt, ['1', '2'], { side: 'in' }))
  const order = enter(billTypes.salesOrder, ['1', '2'], {})
  audit(order)
  // `calledBefore: 0` states that nothing had been called in when the order was read. Without this
  // field the check is skipped.
  const called = { callDocumentId: order.lines[0].id, callDocumentType: String(billTypes.salesOrder), calledBefore: 0 }
  const { orderNumber } = enter(billTypes.delivery, ['1'], called)
  // The question comes on saving, before any audit. The order has 10 of each colour, and two
  // deliveries of 10 do not exceed its total of 20. Only for the same colour do 10 + 10 exceed the
  // 10 ordered.
  const deliver = () => enter(billTypes.delivery, [second], called)
  if (asks) expect(deliver).toThrow(`${orderNumber}也调用了其中的商品`)
  else expect(deliver()).toMatchObject({ status: billStatus.saved })
})

test.each([
  { field: 'sysUserId', asks: true },
  { field: 'remark', asks: false },
])('a delivery asks if $field was changed in its order after it was called in: $asks', ({ field, asks }) => {
  const shop = createBusiness()
  // Either field gets the same new value, so the outcome depends only on which field it is. The
  // handler is among the terms that other bills take over, the remark is not.
  const change = { [field]: shop.hire().user.id }
  const [customer, lamp] = [shop.addPartner('物业'), shop.addGoods('灯管')]
  const terms = { sysUserId: '1' }
  const order = shop.save(billTypes.salesOrder, bill(customer, [line(lamp, 4, 35)], terms))
  const [{ id }] = order.lines
  shop.command(shop.save(billTypes.receipt, bill(customer, [line(lamp, 9, 20, { side: 'in' })])).id, commandCodes.audit)
  const called = line(lamp, 4, 35, { callDocumentId: id, callDocumentType: String(billTypes.salesOrder) })
  // Saved while the order has its first terms. The delivery remembers the `termsRevision` of that
  // moment, and its audit compares this with the present one.
  const delivery = shop.save(billTypes.delivery, bill(customer, [called], terms))

  const { revision } = bills.head(order.id)!
  shop.save(billTypes.salesOrder, {
    ...bill(customer, [line(lamp, 4, 35, { id })], { ...terms, ...change }),
    id: order.id,
    revision,
  })
  // A bill can only be audited if the order it calls in is audited. Without this step the delivery
  // would be refused for another reason.
  shop.command(order.id, commandCodes.audit)
  const audit = () => shop.command(delivery.id, commandCodes.audit)
  if (asks) expect(audit).toThrow(`${order.orderNumber}在调用后有修改`)
  else expect(audit()).toMatchObject({ status: billStatus.audited })
})

test.each([billTypes.purchaseOrder, billTypes.plan])(
  'who changes or ends a sales order is asked about the audited bill of kind %d that was made for it',
  (kind) => {
    const shop = createBusiness()
    const [school, lamp] = [shop.addPartner('学校'), shop.addGoods('台灯')]
    const order = shop.save(billTypes.salesOrder, bill(school, [line(lamp, 400, 35)]))
    const [{ id }] = order.lines
    // Returns a function, as `expect(...).toThrow` needs one. A second pair of brackets runs it at
    // once.
    const command = (code: number) => () => shop.command(order.id, code)
    command(commandCodes.audit)()
    const called = line(lamp, 400, 20, { callDocumentId: id, callDocumentType: String(billTypes.salesOrder) })
    const prepared = shop.save(kind, bill(school, [called]))
    shop.command(prepared.id, commandCodes.audit)
    // Needs an audited order and leaves it un-audited, so an audit has to succeed between two
    // calls. The line keeps its id, which links it to the prepared bill.
    const change = (number: number, remark: string) => {
      command(commandCodes.unaudit)()
      const { revision } = bills.head(order.id)!
      const lines = [line(lamp, number, 35, { id })]
      shop.save(billTypes.salesOrder, { ...bill(school, lines, { remark }), id: order.id, revision })
    }
    // A remark leaves the quantities alone, so nobody who buys or makes the goods is affected.
    change(400, '放学前送')
    expect(command(commandCodes.audit)()).toMatchObject({ status: billStatus.audited })
    // 400 were prepared, but only 100 are ordered now.
    change(100, '')
    const question = `${prepared.orderNumber}是为本单采购或生产的`
    expect(command(commandCodes.audit)).toThrow(`${question}，没有随本单更改`)
    expect(command(commandCodes.terminate)).toThrow(`${question}，仍然有效`)
    // The order is still un-audited after the two refusals, so it is saved here without `change`.
    // Its quantities have changed once more, but 400 ordered equal 400 prepared again, and that
    // settles the question.
    const { revision } = bills.head(order.id)!
    shop.save(billTypes.salesOrder, { ...bill(school, [line(lamp, 400, 35, { id })]), id: order.id, revision })
    expect(command(commandCodes.audit)()).toMatchObject({ status: billStatus.audited })
    change(100, '')
    // The goods are struck off the order.
    const others = bill(school, [line(shop.addGoods('灯泡'), 5, 3)])
    // The new line has no id of the old one, so the prepared bill points at a deleted line. It is
    // still found, because the order keeps the ids of deleted lines that others had called in.
    const { revision: present } = bills.head(order.id)!
    shop.save(billTypes.salesOrder, { ...others, id: order.id, revision: present })
    expect(command(commandCodes.audit)).toThrow(`${question}，没有随本单更改`)
    // Nothing more is expected from a terminated bill, so it no longer counts against the order.
    shop.command(prepared.id, commandCodes.terminate)
    expect(command(commandCodes.audit)()).toMatchObject({ status: billStatus.audited })
  },
)

test('who cancels a sales return is asked about the losses that have written off its goods', () => {
  const shop = createBusiness()
  const [customer, lamp] = [shop.addPartner('客户'), shop.addGoods('台灯')]
  const audited = (kind: number, more: Partial<BillLine>) => {
    const saved = shop.save(kind, bill(customer, [line(lamp, 2, 30, more)]))
    shop.command(saved.id, commandCodes.audit)
    return saved
  }
  // The return can only be taken back if other goods cover what was written off.
  audited(billTypes.receipt, { side: 'in' })
  const returned = audited(billTypes.salesReturn, { side: 'in' })
  const loss = audited(billTypes.loss, { callDocumentId: returned.lines[0].id, callDocumentType: '7' })
  const cancel = (code: number) => () => shop.command(returned.id, code)
  const question = `${loss.orderNumber}报损了本单退回的商品`
  expect(cancel(commandCodes.reverse)).toThrow(question)
  // Un-auditing asks nothing, since the return may be audited again. Cancelling it afterwards is
  // final and raises the same question as the reversal.
  cancel(commandCodes.unaudit)()
  expect(cancel(commandCodes.cancel)).toThrow(question)
  // Only saved and audited losses count as followers, so the reversal of the loss clears the way.
  shop.command(loss.id, commandCodes.reverse)
  expect(cancel(commandCodes.cancel)()).toMatchObject({ status: billStatus.voided })
})

// The return starts with 5 rolls. It may shrink to the 4 that were written off, but at 3 one roll
// would be written off that never came back.
test.each([
  { returned: 3, asks: true },
  { returned: 4, asks: false },
  { returned: 6, asks: false },
])(
  'who corrects a sales return to $returned rolls of which 4 were written off is asked: $asks',
  ({ returned, asks }) => {
    const shop = createBusiness()
    const [customer, rolls] = [shop.addPartner('老林'), shop.addGoods('墙纸')]
    const enter = (kind: number, number: number, more: Partial<BillLine>, stored: Partial<TradeBill> = {}) =>
      shop.save(kind, { ...bill(customer, [line(rolls, number, 88, more)]), ...stored })
    shop.command(enter(billTypes.receipt, 30, { side: 'in' }).id, commandCodes.audit)
    const salesReturn = enter(billTypes.salesReturn, 5, { side: 'in' })
    shop.command(salesReturn.id, commandCodes.audit)
    const [{ id }] = salesReturn.lines
    const loss = enter(billTypes.loss, 4, { callDocumentId: id, callDocumentType: String(billTypes.salesReturn) })
    shop.command(loss.id, commandCodes.audit)

    const correct = () => {
      shop.command(salesReturn.id, commandCodes.unaudit)
      const { revision } = bills.head(salesReturn.id)!
      enter(billTypes.salesReturn, returned, { side: 'in', id }, { id: salesReturn.id, revision })
      return shop.command(salesReturn.id, commandCodes.audit)
    }
    // Tried while the return is still audited with its 5 rolls. A reversal leaves nothing to cover
    // the loss, so it is refused in all three cases.
    const reverse = () => shop.command(salesReturn.id, commandCodes.reverse)
    expect(reverse).toThrow(`${loss.orderNumber}报损了本单退回的商品，仍然有效`)
    if (asks) expect(correct).toThrow(`${loss.orderNumber}报损了本单退回的商品，仓库、颜色尺码或数量没有随本单更改`)
    else expect(correct()).toMatchObject({ status: billStatus.audited })

    shop.command(loss.id, commandCodes.reverse)
    // A refused correction has left the return un-audited with 3 rolls, so its audit is tried
    // again. Otherwise it is audited, and the reversal refused above is tried. Both must pass once
    // the loss is gone.
    expect(() => shop.command(salesReturn.id, asks ? commandCodes.audit : commandCodes.reverse)).not.toThrow()
  },
)
