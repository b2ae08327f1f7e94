import { billTypes, commandCodes } from '@rules/bill/numbers'
import { expect, test } from 'vitest'
import { bill, createBusiness, line } from '../testing'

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
  expect(await deliveredLine()).toMatchObject({ notDeliverNumber: 12, waitingNumber: half.orderNumber })
  shop.command(half.id, commandCodes.audit)
  expect(await deliveredLine()).toMatchObject({ notDeliverNumber: 8, deliverNumber: 4 })

  const executed = `GET ${deliveries}/StorehouseExecutionDetailsList`
  expect(await shop.ask(executed, { hmxSaleOrderId: order.id, orderType: 6 })).toMatchObject([
    { id: first.id, number: 6, noNumber: 2, hmxCompanyId_dictText: '客户', orderType_dictText: '销售出库单' },
    { id: second.id, number: 0.5, noNumber: 1.5, createTime: '2026-05-01' },
  ])
  expect(await shop.ask(executed, { hmxSaleOrderId: '', orderType: 6 })).toEqual([])

  const open = (action: string, ids: string) => shop.ask(`GET /hmxSaleOrder/hmxSaleOrder/${action}`, { ids })
  const rest = [{ id: order.lines[0].id, notDeliverNumber: 1.5 }]
  expect(await open('querySaleOrderDetailByOrderIds', order.id)).toMatchObject(rest)
  expect(await open('querySaleOrderDetailByIds', order.lines[0].id)).toMatchObject(rest)
  expect(await open('querySaleOrderDetailByIds', order.lines[1].id)).toEqual([])
})
