/*
 * Checks, by asking report routes of a freshly made business, which bills still have something
 * open and what happens to marks and sums when a bill or invoice changes. `business` fills a shop
 * with small bills in different states and hands back `write` for adding more. The table of cases
 * reads the same bills through four routes, while the last two tests follow a single delivery
 * through an invoice and through a reconciliation.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { expect, test } from 'vitest'
import { invoicePath } from '@rules/bill/invoice'
import type { TradeBill } from '@rules/bill/types'
import { bills } from '../bills/bill/store'
import { bill, createBusiness, line } from '../testing'

const sales = '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder'
const orders = '/hmxSaleOrder/hmxSaleOrder'

/** An order and a delivery of each status, all unpaid and undelivered. */
function business() {
  const shop = createBusiness()
  const [service, partner] = [shop.addGoods('安装', { goodsNatureId: '2' }), shop.addPartner('甲')]
  // Each command returns the id that the next one gets, so `write(6, 5, 20)` saves a bill, runs 5
  // and then 20 on it, and returns its id. Without commands the id of the saved bill comes back.
  // The line is 2 pieces at 5, hence the 10 expected below.
  const write = (kind: number, ...commands: number[]) =>
    commands.reduce((id, code) => shop.command(id, code).id, shop.save(kind, bill(partner, [line(service, 2, 5)])).id)
  for (const kind of [5, 6]) [[], [5], [10], [5, 20]].forEach((commands) => write(kind, ...commands))
  return { shop, partner, write }
}

const everyStatus = '0,5,10,20'

// `open` is the row of the audited bill, `notAudited` the other rows. The executed orders have
// only two of those, because that list leaves out voided orders. A trailing blank stands for an
// empty last field.
test.for([
  {
    name: 'executed orders',
    request: `GET ${orders}/saleOrderCount`,
    query: { type: 4 },
    fields: 'notDeliverNumber notDeliverAmount performState_dictText',
    open: '2 10 未完成',
    notAudited: ['0 0 ', '0 0 '],
    filter: { status: '0' },
  },
  {
    name: 'lines of orders',
    request: `POST ${orders}/querySaleOrderDetail`,
    query: {},
    fields: 'notDeliverNumber notDeliverAmount performState_dictText',
    open: '2 10 未完成',
    notAudited: ['0 0 ', '0 0 ', '0 0 '],
    filter: { status: '0' },
  },
  {
    name: 'sales bills',
    request: `POST ${sales}/saleStorehouseCountList`,
    query: { orderStatusStr: everyStatus },
    fields: 'balance settlementPrice status_dictText',
    open: '10 0 未结销',
    notAudited: ['0 0 ', '0 0 已作废', '0 0 '],
  },
  {
    name: 'deliveries',
    request: `GET ${sales}/queryPageList`,
    query: { orderType: 6 },
    fields: 'owePrice closingStatus_dictText',
    open: '10 未结销',
    notAudited: ['0 ', '0 已作废', '0 '],
    filter: { collectionState: '0' },
  },
])(
  'only audited bills have open quantities and amounts: $name',
  async ({ request, query, fields, open, notAudited, filter }) => {
    const { shop } = business()
    // `join` turns a null or missing field into an empty string, so such a field still leaves its
    // blank in the row.
    const rows = async (more = {}): Promise<string[]> =>
      (await shop.ask(request, { ...query, ...more })).records.map((row: Record<string, unknown>) =>
        fields
          .split(' ')
          .map((field) => row[field])
          .join(' '),
      )
    // Both sides are sorted, so the order of the rows doesn't matter, but a missing or additional
    // row fails.
    expect((await rows()).sort()).toEqual([open, ...notAudited].sort())
    if (filter) expect(await rows(filter)).toEqual([open])
  },
)

test('a voided invoice has no open amount and does not count in the total', async () => {
  const { shop, partner, write } = business()
  const delivery = write(6, 5)
  // Invoices 4 of the delivery's 10, which leaves the 6.00 expected below.
  const { id } = await shop.ask(`POST ${invoicePath}/add`, {
    type: 1,
    invoiceTime: '2026-05-02',
    invoiceNumber: '1',
    invoiceType: '2',
    invoiceWay: '1',
    invoicePrice: 4,
    hmxCompanyId: partner,
    hmxInvoiceInfoList: [{ orderId: delivery, nowInvoiceAmount: 4 }],
  })
  const entries = (orderInvoiceStatus = '') =>
    shop.ask('GET /hmxInvoiceInfo/hmxInvoiceInfo/invoiceInfoQuery', { invoiceWay: 1, orderInvoiceStatus })
  const total = () => shop.ask(`GET ${invoicePath}/listTotal`, { type: 1 })
  expect(await entries('1')).toMatchObject({ records: [{ uninvoicedAmount: '6.00', invoiceStatus: 0 }] })
  expect(await total()).toEqual({ totalCount: 1, invoicePrice: 4 })
  await shop.ask(`GET ${invoicePath}/invoiceCancel`, { invoiceId: id })
  expect(await entries()).toMatchObject({ records: [{ uninvoicedAmount: '0.00', invoiceStatus: 1 }] })
  expect(await entries('1')).toMatchObject({ total: 0 })
  // The voided invoice is still counted as one; only its price drops from 4 to 0.
  expect(await total()).toEqual({ totalCount: 1, invoicePrice: 0 })
})

test('changing a bill removes its reconciliation mark', async () => {
  const { shop, write } = business()
  const id = write(6, 5)
  const statement = 'GET /hmxCollectionPay/hmxCollectionPay'
  // Searches by bill, since `business` has already written another audited delivery.
  const find = async () =>
    (await shop.ask(`${statement}/queryPayAndCollectionDetail`)).records.find(
      ({ documentOrderId }: { documentOrderId: string }) => documentOrderId === id,
    )
  const { collectionPayId } = await find()
  await shop.ask(`${statement}/reconciliation`, { collectionPayId, reconciliationFlag: '1' })

  // Auditing the unchanged bill again keeps the mark. Only the changed rebate further down resets
  // it to 0.
  shop.command(id, commandCodes.unaudit)
  shop.command(id, commandCodes.audit)
  expect(await find()).toMatchObject({ reconciliationFlag: '1' })
  shop.command(id, commandCodes.unaudit)
  shop.save(billTypes.delivery, { ...bills.get<TradeBill>(id)!, rebate: 1 })
  shop.command(id, commandCodes.audit)
  expect(await find()).toMatchObject({ reconciliationFlag: '0' })
})
