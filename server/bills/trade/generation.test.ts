/*
 * Tests the bills that the server generates from orders, mostly through the same requests that a
 * client sends. Each test sets up its own business, audits an order, often executes a part of it,
 * then generates the rest and checks amounts, stock or refusals. The orders must be audited first,
 * since generation refuses them otherwise. Lines refer to the order that they execute by
 * `callDocumentId` and `callDocumentType`. Some tests read the stored bill as well as the reply,
 * because a reply can hide prices from its user.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { BillLine, TradeBill } from '@rules/bill/types'
import { expect, test } from 'vitest'
import { serialsIn } from '../../ledger/serials'
import { stockOf } from '../../ledger/stock'
import { attributes, type Attribute } from '../../records/attributes'
import { partners } from '../../records/partners'
import { bill, createBusiness, line, receiptRequest } from '../../testing'
import { bills } from '../bill/store'

const receive = 'GET /hmxBuyOrder/hmxBuyOrder/addBuyOrderByPurchaseOrderNumbers'
const deliver = 'GET /hmxSaleStorehouseOrder/hmxSaleStorehouseOrder/addSaleOrderByOrderNumbers'

function business() {
  const shop = createBusiness()
  const [partner, nails] = [shop.addPartner('老街'), shop.addGoods('钉子')]
  const saved = (kind: number, lines: BillLine[]) => shop.save(kind, bill(partner, lines))
  // Returns the bill as written before the audit, so its status is out of date, while its id,
  // number and lines can be used for calling.
  function audited(kind: number, lines: BillLine[]) {
    const written = saved(kind, lines)
    shop.command(written.id, commandCodes.audit)
    return written
  }
  // `more` is spread last, so a test can override any of these values, including the side.
  const ordered = (number: number, more = {}) => line(nails, number, 24, { side: 'none', ...more })
  return { shop, nails, saved, audited, ordered }
}

test('receipts are generated from the open lines of several orders, which are completed by their audit', async () => {
  const { shop, nails, audited, ordered } = business()
  const [first, second] = [
    audited(billTypes.purchaseOrder, [ordered(3, { unitScale: 12 })]),
    audited(billTypes.purchaseOrder, [ordered(5)]),
  ]
  // The order has 3 units of 12 at 24 each. These 12 single pieces at 2 are one such unit, worth
  // 24, so 72 - 24 = 48 stays open.
  audited(billTypes.receipt, [
    line(nails, 12, 2, { side: 'in', callDocumentId: first.lines[0].id, callDocumentType: '1' }),
  ])
  const execution = async () =>
    (await shop.ask('GET /hmxPurchaseOrder/hmxPurchaseOrder/purchaseCount', { type: 4 })).records
  // The order that was made later is expected first.
  expect(await execution()).toMatchObject([
    { orderNumber: second.orderNumber, allPrice: 120, arrivalAmount: 0, notArrivalAmount: 120 },
    { allPrice: 72, arrivalAmount: 24, notArrivalAmount: 48, terminationAmount: 0, status_dictText: '未完成' },
  ])

  const made = await shop.ask(receive, { purchaseOrderNumbers: [first.orderNumber, second.orderNumber].join() })
  // The bills come in the sequence of the request: 2 × 24 = 48 for the rest of the first order,
  // and 5 × 24 = 120 for the untouched second.
  expect(made).toMatchObject([
    {
      buyOrderPage: {
        allPrice: 48,
        buyOrderStatus: '0',
        hmxCompanyId_dictText: '老街',
        hmxStorehouseId_dictText: '一仓',
      },
    },
    { buyOrderPage: { allPrice: 120 } },
  ])
  // Generated bills are merely saved, with status 0. The orders count as completed after these
  // audits.
  for (const { buyOrderPage } of made) shop.command(buyOrderPage.id, commandCodes.audit)
  expect(await execution()).toMatchObject(Array(2).fill({ notArrivalAmount: 0, status_dictText: '已完成' }))
})

test('a generated bill gets what is left of the rebate of the order', async () => {
  const { shop, nails, audited, ordered } = business()
  const order = shop.save(billTypes.purchaseOrder, bill(shop.addPartner('新街'), [ordered(3)], { rebate: 10 }))
  shop.command(order.id, commandCodes.audit)
  const calling = { side: 'in', callDocumentId: order.lines[0].id, callDocumentType: '1' } as const
  // This receipt takes 1 of 3 and no rebate, so the entire 10 is left for the other 2, which
  // amount to 48.
  audited(billTypes.receipt, [line(nails, 1, 24, calling)])

  expect(await shop.ask(receive, { purchaseOrderNumbers: order.orderNumber })).toMatchObject([
    { buyOrderPage: { allPrice: 48, rebatePrice: 10 } },
  ])
})

test('a generated receipt has exactly the rest of an order, even if a part was received in another unit', async () => {
  const { shop, nails, audited, ordered } = business()
  const order = audited(billTypes.purchaseOrder, [
    ordered(2, { unitScale: 12, salePrice: 100, discountUnitPrice: 100, taxUnitPrice: 100 }),
  ])
  const calling = { side: 'in', callDocumentId: order.lines[0].id, callDocumentType: '1' } as const
  // Of 2 × 12 = 24 pieces, 5 come at the rounded price of 8.33.
  audited(billTypes.receipt, [line(nails, 5, 8.33, calling)])

  const [{ buyOrderPage }] = await shop.ask(receive, { purchaseOrderNumbers: order.orderNumber })
  // The remaining 19 pieces are no whole number of dozens, so the line is in single pieces. Its
  // amount comes from the price of the order: 19 × 100 / 12 = 158.33, whereas the rounded price
  // would give 19 × 8.33 = 158.27.
  expect(buyOrderPage).toMatchObject({ allPrice: 158.33, hmxBuyOrderInfoList: [{ number: 19, unitScale: 1 }] })
  shop.command(buyOrderPage.id, commandCodes.audit)
  // 5 + 19 = 24 pieces, so the two receipts together bring neither more nor less than was ordered.
  expect(stockOf(nails).number).toBe(24)
  expect(bills.head(order.id)).toMatchObject({ execution: 1 })
})

test('a generated receipt has the prices and rebate of its order, even if the user may not see costs', async () => {
  const { shop, nails, ordered } = business()
  const order = shop.save(billTypes.purchaseOrder, bill(shop.addPartner('新街'), [ordered(5)], { rebate: 20 }))
  shop.command(order.id, commandCodes.audit)
  const clerk = shop.hire({ 采购入库: ['view', 'enter', 'edit'], 采购订单: ['view'] })

  const [{ buyOrderPage }] = await clerk.ask(receive, { purchaseOrderNumbers: order.orderNumber })
  // The reply masks the amounts, so the real ones have to be read from the store: 5 × 24 = 120,
  // less 20.
  expect(buyOrderPage).toMatchObject({ allPrice: '******', rebatePrice: '******' })
  const received = bills.get<TradeBill>(buyOrderPage.id)!
  expect(received).toMatchObject({ total: 120, due: 100 })

  // The clerk cannot send a price that he does not see, so the line has 0 and names the line that
  // it copies. The total of 120 shows that the server took the price from there.
  const copy = receiptRequest(received.hmxCompanyId, [line(nails, 5, 0, { copiedId: received.lines[0].id })])
  const copied = await clerk.ask('POST /hmxBuyOrder/hmxBuyOrder/add', copy)
  expect(bills.head(copied.buyOrderPage.id)).toMatchObject({ total: 120 })
})

test('a copy by a user who may not see costs keeps the rebate, unless that exceeds its amount', async () => {
  const { shop, nails } = business()
  const received = bill(shop.addPartner('新街'), [line(nails, 100, 8, { side: 'in' })], { rebate: 50 })
  const original = shop.save(billTypes.receipt, received)
  const clerk = shop.hire({ 采购入库: ['view', 'enter', 'edit'] })

  async function copy(number: number) {
    const request = receiptRequest(original.hmxCompanyId, [line(nails, number, 0, { copiedId: original.lines[0].id })])
    const { buyOrderPage } = await clerk.ask('POST /hmxBuyOrder/hmxBuyOrder/add', request)
    return bills.get<TradeBill>(buyOrderPage.id)
  }
  // 100 × 8 = 800 can bear the rebate of 50.
  expect(await copy(100)).toMatchObject({ total: 800, rebate: 50, due: 750 })
  // 5 × 8 = 40 is less than 50, so the rebate is dropped altogether and not cut down to 40.
  expect(await copy(5)).toMatchObject({ total: 40, rebate: 0, due: 40 })
})

test('a generated receipt has only the open colours and sizes', async () => {
  const { shop, audited } = business()
  const [red, small, large] = ['红', 'S', 'L'].map(
    (attributeValue) => attributes.add({ attributeValue } as Attribute).id,
  )
  const shirts = shop.addGoods('衬衫', {
    specialFunctionType: '1',
    specialFunctionColorId: red,
    specialFunctionSizeId: [small, large].join(),
  })
  // Quantities are kept per colour and size. Those of a line add up to its number, as in 3 + 4 =
  // 7.
  const cell = (sizeId: string, number: number) => ({ goodsId: shirts, colorId: red, sizeId, number })
  const order = audited(billTypes.purchaseOrder, [
    line(shirts, 7, 9, { side: 'none', attributeOrderInfoRequest: [cell(small, 3), cell(large, 4)] }),
  ])
  const calling = { side: 'in', callDocumentId: order.lines[0].id, callDocumentType: '1' } as const
  // Brings 2 of the 3 small ones, so the generated line must have 1 small and all 4 large.
  audited(billTypes.receipt, [line(shirts, 2, 9, { ...calling, attributeOrderInfoRequest: [cell(small, 2)] })])

  const [{ buyOrderPage }] = await shop.ask(receive, { purchaseOrderNumbers: order.orderNumber })
  expect(bills.get<TradeBill>(buyOrderPage.id)!.lines[0].attributeOrderInfoRequest).toEqual([
    cell(small, 1),
    cell(large, 4),
  ])
})

test.each([
  { scale: 7, boxes: [1, 2], pieces: [3, 9] },
  // 27 pieces are left. These are 2.25 boxes, but neither 10 nor 17 of them can be written in boxes.
  { scale: 12, boxes: [3, 3], pieces: [26, 19] },
])(
  'of $boxes boxes of $scale by colour, $pieces pieces have come: a generated receipt brings the rest in whole pieces',
  async ({ scale, boxes, pieces }) => {
    const { shop, audited } = business()
    const colours = ['红', '蓝'].map((attributeValue) => attributes.add({ attributeValue } as Attribute).id)
    const size = attributes.add({ attributeValue: 'L' } as Attribute).id
    const shirts = shop.addGoods('衬衫', {
      specialFunctionType: '1',
      specialFunctionColorId: colours.join(),
      specialFunctionSizeId: size,
      goodsManyNorms: [1, scale].map((count) => ({ id: String(count), unit: `${count}件`, scale: count })),
    })
    // Pairs each number with the colour at the same index, and gives the line their sum. Without
    // `more` the numbers are pieces; the order passes a unit to make them boxes.
    const counted = (numbers: number[], more: Partial<BillLine>) =>
      line(shirts, numbers[0] + numbers[1], 9, {
        attributeOrderInfoRequest: numbers.map((number, index) => {
          return { goodsId: shirts, colorId: colours[index], sizeId: size, number }
        }),
        ...more,
      })
    const order = audited(billTypes.purchaseOrder, [
      counted(boxes, { side: 'none', unit_id: String(scale), unitScale: scale }),
    ])
    const calling = { side: 'in', callDocumentId: order.lines[0].id, callDocumentType: '1' } as const
    audited(billTypes.receipt, [counted(pieces, calling)])

    // In the first case 7 and 14 pieces were ordered, and 3 and 9 have come. The rest is 4 and 5,
    // and these 9 pieces are no whole number of boxes of 7 either.
    const [{ buyOrderPage }] = await shop.ask(receive, { purchaseOrderNumbers: order.orderNumber })
    shop.command(buyOrderPage.id, commandCodes.audit)
    // All pieces of each colour can be sold.
    audited(billTypes.delivery, [
      counted(
        boxes.map((count) => count * scale),
        { side: 'out' },
      ),
    ])
    // The delivery has exactly the ordered pieces, so zero means that the two receipts brought the
    // same quantity.
    expect(stockOf(shirts).number).toBe(0)
  },
)

test('if one order of a request is refused, the reason is given and no bill is generated', async () => {
  const { shop, nails, saved, audited, ordered } = business()
  // A stock of 10 is enough for the orders of 1, so the order of 50 is the one that fails for lack
  // of stock.
  audited(billTypes.receipt, [line(nails, 10, 30, { side: 'in' })])
  const [deliverable, waiting, terminated] = [1, 1, 1].map((number) => audited(billTypes.salesOrder, [ordered(number)]))
  // Leaves a delivery that is saved but not audited, which blocks another one for the same order.
  await shop.ask(deliver, { orderNumbers: waiting.orderNumber })
  shop.command(terminated.id, commandCodes.terminate)

  const cases: [{ orderNumber: string }, string][] = [
    [waiting, '已有待审核的销售出库单'],
    [terminated, '执行状态不是未完成'],
    [saved(billTypes.salesOrder, [ordered(1)]), '不是已审核状态'],
    [audited(billTypes.salesOrder, [ordered(50)]), '钉子库存不足'],
    [{ orderNumber: 'XSDD' }, '单据不存在'],
  ]
  // The deliverable order comes first in each request, so its bill would already exist when the
  // second order is refused. It has to be undone with the rest.
  for (const [{ orderNumber }, reason] of cases)
    await expect(shop.ask(deliver, { orderNumbers: `${deliverable.orderNumber},${orderNumber}` })).rejects.toThrow(
      reason,
    )
  // The one bill is that of the waiting order, generated before the loop.
  expect(bills.find({ kinds: [6] })).toHaveLength(1)
})

test('a generated bill cannot be audited before its serial numbers have been entered', async () => {
  const { shop, audited } = business()
  const phones = shop.addGoods('手机', { specialFunctionType: '2' })
  const { orderNumber } = audited(billTypes.purchaseOrder, [line(phones, 2, 900, { side: 'none' })])
  const [made] = await shop.ask(receive, { purchaseOrderNumbers: orderNumber })
  const { id, hmxBuyOrderInfoList } = made.buyOrderPage
  expect(hmxBuyOrderInfoList).toMatchObject([{ number: 2, serialNumberList: [] }])
  // `command` throws at once, so it is wrapped in a function, whereas `ask` returns a promise that
  // rejects.
  expect(() => shop.command(id, commandCodes.audit)).toThrow('手机还没有序列号')

  // Sends the generated bill back as an edit in which only the serial numbers differ, as a user
  // would after filling them in.
  const enter = (...numbers: string[]) => {
    const serialNumberList = numbers.map((hmxSerialNumber1) => ({ hmxSerialNumber1 }))
    const head = { ...made.buyOrderPage, hmxBuyOrderInfoList: [{ ...hmxBuyOrderInfoList[0], serialNumberList }] }
    return shop.ask('PUT /hmxBuyOrder/hmxBuyOrder/edit', { ...made, buyOrderPage: head })
  }
  // No serial numbers for a quantity of 2 are refused on saving as well, so the bill stays as it
  // was for the next attempt.
  await expect(enter()).rejects.toThrow('序列号个数与数量不一致')
  await enter('A1', 'A2')
  shop.command(id, commandCodes.audit)
  expect(serialsIn(phones, '1')).toHaveLength(2)
})

test('an order beyond the credit limit is not delivered by itself, and the user is told how he can', async () => {
  const { shop, audited, ordered } = business()
  const order = audited(billTypes.salesOrder, [ordered(3)])
  // The limit is switched on after the order's audit, so it bears on the delivery alone. The order
  // amounts to 3 × 24 = 72, which exceeds the quota of 50.
  shop.setParameter('prompt_credit_limit', '1')
  partners.change(order.hmxCompanyId, { receivableQuota: 50 })
  // `send` gives the failed reply itself, so that both its flag and its message can be checked.
  const { success, message } = await shop.send(deliver, { orderNumbers: order.orderNumber })
  expect([success, message]).toEqual([false, expect.stringMatching(/超出信用额度50，.*新增销售出库单并调用该订单/)])
})
