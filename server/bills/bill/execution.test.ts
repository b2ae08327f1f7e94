/*
 * Tests what bills do to each other when one calls in lines of another: open quantities, the day
 * an order is finished, the order in which bills can be taken back, and the rights needed. A line
 * points to its source by `callDocumentId`, which is the id of a line and not of a bill, and by
 * `callDocumentType`, the kind of the source bill. Each test builds its own business, saves bills
 * and then audits or takes them back by command code, because saving alone leaves the executed
 * quantities as they are. Results are read from the replies that pages get, or directly from the
 * stored heads.
 */
import { billTypes, commandCodes, refusalCodes } from '@rules/bill/numbers'
import { billStatus, type BillLine, type Consent } from '@rules/bill/types'
import { expect, test } from 'vitest'
import { bill, createBusiness, deliveryRequest, line } from '../../testing'
import { bills } from './store'

const deliveries = '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder'

test('an order shows its delivered and open quantities, and a delivery its returned ones', async () => {
  const shop = createBusiness()
  const [customer, nails, screws] = [shop.addPartner('客户'), shop.addGoods('钉子'), shop.addGoods('螺丝')]
  const audited = (kind: number, lines: ReturnType<typeof line>[]) => {
    const saved = shop.save(kind, bill(customer, lines))
    shop.command(saved.id, commandCodes.audit)
    return saved
  }
  audited(billTypes.receipt, [line(nails, 100, 1, { side: 'in' }), line(screws, 100, 1, { side: 'in' })])
  // The nails are ordered in a unit of 12 pieces but delivered by the piece, so quantities have to
  // be converted: 3 units are 36 pieces.
  const order = audited(billTypes.salesOrder, [
    line(nails, 3, 24, { side: 'none', unitScale: 12 }),
    line(screws, 5, 2, { side: 'none' }),
  ])
  const calling = (place: number) => ({ callDocumentId: order.lines[place].id, callDocumentType: '5' })
  const first = audited(billTypes.delivery, [line(nails, 12, 2, calling(0)), line(screws, 5, 2, calling(1))])
  const second = audited(billTypes.delivery, [line(nails, 6, 2, calling(0))])

  const returned = { side: 'in', callDocumentId: first.lines[0].id, callDocumentType: '6' } as const
  const half = shop.save(billTypes.salesReturn, bill(customer, [line(nails, 4, 2, returned)]))
  const deliveredLine = async () => {
    const { saleStorehouseOrderPage } = await shop.ask(`GET ${deliveries}/getBuyOrderById`, { id: first.id })
    return saleStorehouseOrderPage.hmxSaleStorehouseOrderInfoList[0]
  }
  // The return is only saved, so all 12 pieces still count as not returned, though its number is
  // already shown.
  expect(await deliveredLine()).toMatchObject({ notDeliverNumber: 12, calledIn: { 7: half.orderNumber } })
  shop.command(half.id, commandCodes.audit)
  // The audit makes it count: 12 - 4 = 8.
  expect(await deliveredLine()).toMatchObject({ notDeliverNumber: 8, deliverNumber: 4 })

  const executed = `GET ${deliveries}/StorehouseExecutionDetailsList`
  // Quantities are in the units of the order, summed over its lines. The first delivery brought 12
  // / 12 = 1 unit of nails and 5 screws, so 6, and left 3 - 1 = 2 open. The second brought 6 / 12
  // = 0.5 and left 1.5.
  expect(await shop.ask(executed, { hmxSaleOrderId: order.id, orderType: 6 })).toMatchObject([
    { id: first.id, number: 6, noNumber: 2, hmxCompanyId_dictText: '客户', orderType_dictText: '销售出库单' },
    { id: second.id, number: 0.5, noNumber: 1.5, createTime: '2026-05-01' },
  ])
  // An empty order id must find nothing, rather than the deliveries of all orders.
  expect(await shop.ask(executed, { hmxSaleOrderId: '', orderType: 6 })).toEqual([])

  const open = (action: string, ids: string) => shop.ask(`GET /hmxSaleOrder/hmxSaleOrder/${action}`, { ids })
  // Of 36 pieces 18 were delivered, which leaves 1.5 units. The list has one entry because the
  // screws were delivered in full, and such a line is left out even when it is asked for by its
  // own id.
  const rest = [{ id: order.lines[0].id, notDeliverNumber: 1.5 }]
  expect(await open('querySaleOrderDetailByOrderIds', order.id)).toMatchObject(rest)
  expect(await open('querySaleOrderDetailByIds', order.lines[0].id)).toMatchObject(rest)
  expect(await open('querySaleOrderDetailByIds', order.lines[1].id)).toEqual([])
})

test('an order was finished on the day of its last delivery, also if these are audited again later', () => {
  const shop = createBusiness()
  shop.setParameter('allow_negative_inventory', '1')
  const [customer, nails] = [shop.addPartner('客户'), shop.addGoods('钉子')]
  // Nails were never received, so the deliveries need consent both to negative stock and to an
  // unknown cost.
  const consent = { negativeInventory: true, allowZeroCost: true }
  const deliver = (source: string, number: number, date: string) => {
    const calling = { callDocumentId: source, callDocumentType: '5' }
    return shop.save(billTypes.delivery, bill(customer, [line(nails, number, 2, calling)], { date }), consent)
  }
  const { audit, unaudit, reverse } = commandCodes
  const order = shop.save(billTypes.salesOrder, bill(customer, [line(nails, 10, 2, { side: 'none' })]))
  shop.command(order.id, audit)
  const [{ id: ordered }] = order.lines
  const [first, second] = [deliver(ordered, 4, '2026-05-02'), deliver(ordered, 6, '2026-05-03')]
  // Runs one command on both deliveries, the earlier one first. Together they bring 4 + 6 = 10,
  // exactly what was ordered, so taking back either of them opens the order again.
  const run = (code: number) => [first, second].forEach(({ id }) => shop.command(id, code, consent))
  run(audit)
  expect(bills.head(order.id)).toMatchObject({ execution: 1, finished: '2026-05-03' })
  run(unaudit)
  expect(bills.head(order.id)).toMatchObject({ execution: 0, finished: '' })
  run(audit)
  // The same day as before, since it comes from the date of the last delivery and not from the
  // moment of the audit.
  expect(bills.head(order.id)).toMatchObject({ execution: 1, finished: '2026-05-03' })

  // Leaves 4 of 10 delivered. The new delivery of 6 finishes the order again, now on its own later
  // date.
  shop.command(second.id, reverse, consent)
  shop.command(deliver(ordered, 6, '2026-05-11').id, audit, consent)
  expect(bills.head(order.id)).toMatchObject({ execution: 1, finished: '2026-05-11' })
})

test.each([
  { source: billTypes.receipt, caller: billTypes.purchaseReturn, sides: ['in', 'out'] },
  { source: billTypes.delivery, caller: billTypes.salesReturn, sides: ['out', 'in'] },
  { source: billTypes.salesReturn, caller: billTypes.loss, sides: ['in', 'out'] },
  { source: billTypes.otherOut, caller: billTypes.otherIn, sides: ['out', 'in'] },
] as const)('a bill $source is taken back only after the bill $caller that has called it in', (given) => {
  const shop = createBusiness()
  const [partner, lamp] = [shop.addPartner('灯具店'), shop.addGoods('台灯')]
  const audited = (kind: number, more: Partial<BillLine>) => {
    const saved = shop.save(kind, bill(partner, [line(lamp, 2, 30, more)]))
    shop.command(saved.id, commandCodes.audit)
    return saved
  }
  // Ten lamps in stock beforehand, so that a refusal below comes from the link between the bills
  // and not from a shortage.
  audited(billTypes.receipt, { side: 'in', number: 10 })
  const source = audited(given.source, { side: given.sides[0] })
  const call = { callDocumentId: source.lines[0].id, callDocumentType: String(given.source) }
  const caller = audited(given.caller, { side: given.sides[1], ...call })
  for (const code of [commandCodes.unaudit, commandCodes.reverse])
    expect(() => shop.command(source.id, code)).toThrow(`单据已被${caller.orderNumber}调用`)
  // Once the caller is reversed, it no longer holds the source, and the same command succeeds.
  shop.command(caller.id, commandCodes.reverse)
  expect(shop.command(source.id, commandCodes.reverse)).toMatchObject({ status: billStatus.reversed })
})

test('who corrects a purchase whose goods are gone is asked once, whatever the account book allows', () => {
  const shop = createBusiness()
  const [partner, lamp] = [shop.addPartner('灯具店'), shop.addGoods('台灯')]
  const audited = (kind: number, side: 'in' | 'out') => {
    const { id } = shop.save(kind, bill(partner, [line(lamp, 2, 30, { side })]))
    shop.command(id, commandCodes.audit)
    return id
  }
  const receipt = audited(billTypes.receipt, 'in')
  audited(billTypes.delivery, 'out')
  // `takeBack` in the commands asks only if the consent has `canAsk` or names `negativeInventory`
  // at all, even as false. An empty consent therefore gets a plain refusal, the next two get the
  // question with its code, and true carries the command out. The setting for negative stock is
  // never turned on here, so it plays no part in this.
  const takeBack = (code: number, consent: Consent) => () => shop.command(receipt, code, consent)
  const asks = expect.objectContaining({ code: refusalCodes.goodsGone })
  expect(takeBack(commandCodes.unaudit, {})).toThrow('商品台灯库存不足')
  expect(takeBack(commandCodes.unaudit, { canAsk: true })).toThrow(asks)
  expect(takeBack(commandCodes.reverse, { negativeInventory: false })).toThrow(asks)
  expect(takeBack(commandCodes.unaudit, { negativeInventory: true })()).toMatchObject({ status: billStatus.saved })
  // Two lamps were received and two delivered, so the stock was -2 after the un-audit. The new
  // audit brings it back to 0.
  expect(shop.command(receipt, commandCodes.audit)).toMatchObject({ status: billStatus.audited })
})

test('who calls in a bill must be allowed to view it, since the reply names its number', async () => {
  const shop = createBusiness()
  const [customer, lamp] = [shop.addPartner('客户'), shop.addGoods('台灯')]
  const order = shop.save(billTypes.salesOrder, bill(customer, [line(lamp, 2, 30)]))
  const call = { callDocumentId: order.lines[0].id, callDocumentType: '5' }
  const sent = deliveryRequest(customer, [line(lamp, 2, 30, call)])
  // There are no lamps in stock. The setting and the consent in the request rule out a shortage as
  // the reason for a refusal, which leaves only the missing right.
  shop.setParameter('allow_negative_inventory', '1')
  sent.saleStorehouseOrderPage = { ...sent.saleStorehouseOrderPage, negativeInventory: '1' } as never
  // Hires a new clerk for each try, who sends the same request. He may enter deliveries in both
  // cases, so the right to view sales orders makes the whole difference.
  const clerk = (menus: object) =>
    shop.hire({ 销售出库: ['view', 'enter'], ...menus }).send(`POST ${deliveries}/add`, sent)
  expect(await clerk({})).toMatchObject({ success: false, message: '没有权限！' })
  expect(await clerk({ 销售订单: ['view'] })).toMatchObject({ success: true })
})
