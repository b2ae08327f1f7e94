/*
 * Checks the carrier reports against each other on one small set of bookings. Most tests start
 * from may(), which creates a new business, books bills and collections through commands and
 * returns helpers that ask the routes for May. The expected figures follow from those bookings, so
 * a changed amount there shifts the numbers in several tests. The other tests cover corrected
 * opening balances, filters, reconciliation marks and the limits of users who are restricted to a
 * warehouse.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { expect, test } from 'vitest'
import { openBills } from '../bills/money/openBills'
import type { SettlementBill } from '../bills/money/settlementWire'
import { postOpening } from '../ledger/postings'
import { carrierOpenings, carriers } from '../records/carriers'
import { bill, createBusiness, line } from '../testing'

const [money, statement] = ['/hmxCollectionPay/hmxCollectionPay', '/hmxExpress/statement']
const reconciliation = `POST ${money}/queryLogisticsVerify`
const byBill = `GET ${statement}/getExpressSettlementListApp`

type Row = Record<string, unknown>
const columns = (rows: Row[], ...fields: string[]) => rows.map((row) => fields.map((field) => row[field]))

/** A carrier with an opening debt of 70. In May it collects, pays and carries for us, and is settled in part. */
function may() {
  const shop = createBusiness()
  const [service, partner] = [shop.addGoods('安装', { goodsNatureId: '2' }), shop.addPartner('甲')]
  const carrier = carriers.add({ expressName: '快运', expressStatus: '0', startCollectPrice: 70 } as never)
  carriers.add({ expressName: '专线', expressStatus: '0' } as never)
  postOpening('2026-01-01', { entries: carrierOpenings(carrier) })

  // Saves and audits one bill with a shipment. expressPayPrice becomes the debt for the goods, and
  // expressPrice the freight. With expressPayStatus true the freight is settled along with the
  // bill, so its item has nothing open from the start. The waybill number is built from the kind,
  // which lets a filter test look for one kind.
  function carry(kind: number, expressPayPrice: number, expressPrice: number, expressPayStatus = false) {
    const accounts = [{ bankId: '1', bankName: '', price: expressPrice }]
    const shipment = { hmxExpressId: carrier.id, expressNumber: `SF${kind}`, expressPayPrice, expressPrice }
    const lines = [line(service, 1, 900, { side: kind === 6 ? 'out' : 'in' })]
    return shop.command(
      shop.save(kind, bill(partner, lines, { logistics: { ...shipment, expressPayStatus, accounts } })).id,
      commandCodes.audit,
    )
  }

  function collect(thisPrice: number, serviceCharge: number) {
    // The item is looked up again for each collection, so that its open amount is current. It is
    // found by its whole amount of 500, which stays the same when a part is settled.
    const open = openBills(29, carrier.id).find(({ allPrice }) => allPrice === 500)!
    // The whole thisPrice settles the debt, but the account receives it less the fee: of 100 with
    // a fee of 3, the account gets 97 and the debt still falls by 100.
    const { id } = shop.save<SettlementBill>(billTypes.carrierCollection, {
      hmxCompanyId: carrier.id,
      hmxCompanyName: '',
      isSupplement: true,
      date: '2026-05-09',
      settlementTypeId: '7',
      discountPrice: 0,
      serviceCharge,
      lines: [{ ...open, id: '', thisPrice }],
      accounts: [{ bankId: '1', bankName: '', price: thisPrice - serviceCharge }],
    })
    return shop.command(id, commandCodes.audit)
  }

  // The bill over 500 must come first, since collect looks for its open item. In the end the
  // carrier owes 70 + 500 - 100 - 150 = 320 and is owed 200 + 30 = 230. The freight of 25 is
  // already paid, and the reversed freight of 99 and collection of 50 count for nothing.
  carry(6, 500, 30)
  carry(2, 200, 25, true)
  shop.command(carry(6, 0, 99).id, commandCodes.reverse)
  collect(100, 3)
  shop.command(collect(50, 9).id, commandCodes.reverse)
  collect(150, 4)

  // Dates in data replace those of May, because they are spread last.
  const ask = (request: string, data = {}) =>
    shop.ask(request, { startDate: '2026-05-01', endDate: '2026-05-31', ...data })
  return {
    shop,
    carrier,
    ask,
    rows: async (request: string, data = {}): Promise<Row[]> => (await ask(request, data)).records,
  }
}

test('all reports agree on the figures of a carrier', async () => {
  const { shop, carrier, ask, rows } = may()
  const record = (await shop.ask('GET /hmxExpress/hmxExpress/list')).records.find(({ id }: Row) => id === carrier.id)
  expect(record).toMatchObject({ allCollectPrice: 320, allPayPrice: 230 })
  expect(
    columns(
      await rows(`POST ${money}/sumReceivableLogistics`),
      'expressName',
      'receivablePrice',
      'payPrice',
      'balance',
    ),
  ).toEqual(
    expect.arrayContaining([
      ['快运', 320, 230, 90],
      ['专线', 0, 0, 0],
    ]),
  )

  // Only the opening 70 lies before May. With the open amounts of the rows below, -200 - 30 + 250
  // = 20, it makes up the balance of 90.
  expect(await ask(`POST ${money}/queryHistoryLogisticsSum`)).toMatchObject({ receivablePrice: 70, payPrice: 0 })
  const figures = ['receivePrice', 'receiveSettlementPrice', 'payPrice', 'paySettlementPrice', 'balance']
  expect(columns(await rows(reconciliation, { hideRedRush: true }), ...figures)).toEqual([
    [0, 0, 25, 0, 0],
    [0, 0, 200, 200, -200],
    [0, 0, 30, 30, -30],
    [500, 250, 0, 0, 250],
  ])

  // Reversed bills are left out here without a filter, as this list shows them only on request.
  // The total is signed: 500 - 200 - 30 - 25 = 245.
  const { records, totalCount, totalPrice } = await ask(byBill)
  expect([totalCount, totalPrice]).toEqual([4, 245])
  expect(columns(records, 'payCollectType', 'status', 'settlementPrice', 'balance')).toEqual([
    ['运费应付款', 2, -25, 0],
    ['物流代付款', 0, 0, -200],
    ['运费应付款', 0, 0, -30],
    ['物流代收款', 1, 250, 250],
  ])
  const settled = await ask(`GET ${statement}/getExpressSettlementListInfoById`, {
    collectionPayId: records[3].collectionPayId,
  })
  // offPrice is what was settled before the row, so it starts at 0 and is 100 for the second. The
  // reversed collection of 50 between them leaves no trace.
  expect(columns(settled, 'allPrice', 'offPrice', 'thisPrice')).toEqual([
    [500, 0, 100],
    [500, 100, 150],
  ])
  // The freight that was paid with its bill has that payment as its single settlement, with the
  // minus of a debt of ours.
  const { collectionPayId } = records[0]
  const paid = await ask(`GET ${statement}/getExpressSettlementListInfoById`, { collectionPayId })
  expect(columns(paid, 'allPrice', 'offPrice', 'thisPrice')).toEqual([[-25, 0, -25]])

  const charged = async (action: string) =>
    columns(await rows(`GET ${statement}/${action}`, { param: '快运' }), 'price').flat()
  expect([await charged('getExpressTransportExpense'), await charged('getExpressServiceExpense')]).toEqual([
    [25, 30],
    [4, 3],
  ])
  expect(await ask('POST /homePage/operationsStatement/getOperationsStatementNew2')).toMatchObject({
    sumCost: 25 + 30 + 4 + 3 + 900,
  })
})

test('the balances of a past day do not include later settlements, but what is still open before a period does', async () => {
  const { ask, rows } = may()
  // On 8 May none of the collections of 9 May had happened, so the receivable is 70 + 500 = 570.
  // The second request looks at the same debts, but takes what is open now, which is 320.
  const stood = { receivablePrice: 570, payPrice: 230 }
  expect(
    await rows(`POST ${money}/sumReceivableLogistics`, { endDate: '2026-05-08', searchValue: '快运' }),
  ).toMatchObject([stood])
  const open = { receivablePrice: 320, payPrice: 230 }
  expect(await ask(`POST ${money}/queryHistoryLogisticsSum`, { startDate: '2026-05-09' })).toMatchObject(open)
})

test('an opening balance that was corrected in an open account book is not shown as settled', async () => {
  const { ask } = createBusiness()
  const path = '/hmxExpress/hmxExpress'
  // Each pair has the amount first typed and the corrected one. 专线 ends at 0 and so drops out of
  // the list, which leaves 80 + 30 = 110.
  const corrections = { 快运: [800, 80], 专线: [60, 0], 货运: [0, 30] }
  for (const [expressName, [typed, right]] of Object.entries(corrections)) {
    await ask(`POST ${path}/add`, { expressName, startCollectPrice: typed })
    const record = await ask(`GET ${path}/queryById`, { id: carriers.first({ expressName })!.id })
    await ask(`PUT ${path}/edit`, { ...record, startCollectPrice: right })
  }
  const { records, totalCount, totalPrice } = await ask(byBill)
  expect([totalCount, totalPrice]).toEqual([2, 110])
  expect(columns(records, 'expressName', 'receivablePrice', 'settlementPrice', 'balance')).toEqual([
    ['货运', 30, 0, 30],
    ['快运', 80, 0, 80],
  ])
  // The correction is a later entry of the same item, but must not appear as a settlement.
  for (const { collectionPayId } of records)
    expect(await ask(`GET ${statement}/getExpressSettlementListInfoById`, { collectionPayId })).toEqual([])
})

test('the lists can be filtered as on their pages', async () => {
  const { rows } = may()
  // The first case has five rows because it includes the reversed freight of 99, which is also the
  // one voided item in the list by bill. 专线 has no bills, so it has no rows in the lists, but the
  // summary shows it with zeros.
  const cases: [string, object, number][] = [
    [reconciliation, { hideRedRush: false }, 5],
    [reconciliation, { logisticsNumber: 'sf2' }, 2],
    [reconciliation, { searchValue: 'cgrkd' }, 2],
    [reconciliation, { searchValue: '专线' }, 0],
    [byBill, { settlementStatus: '0' }, 2],
    [byBill, { settlementStatus: '3' }, 1],
    [`POST ${money}/sumReceivableLogistics`, { searchValue: '专线' }, 1],
    [`GET ${statement}/getExpressServiceExpense`, { expressId: '2' }, 0],
  ]
  for (const [request, data, count] of cases)
    expect(await rows(request, data), JSON.stringify(data)).toHaveLength(count)
})

test('a reconciled row is marked in the name of the signed-in user, and the mark can be removed', async () => {
  const { shop, rows } = may()
  const [{ collectionPayId }] = await rows(reconciliation)
  // Sends the owner's id as reconciliationBy whoever asks, so that the name shown later proves
  // that the server takes the signed-in user instead.
  const mark = (phone: Pick<typeof shop, 'ask'>, reconciliationFlag: string) =>
    phone.ask(`GET ${money}/reconciliation`, {
      collectionPayId,
      reconciliationFlag,
      reconciliationBy: shop.call.user.id,
    })
  const marked = async () =>
    columns(await rows(reconciliation, { isAllShow: '1' }), 'collectionPayId', 'reconciliationBy_dictText')

  await expect(mark(shop.hire({ '往来对账(按单据)': ['view'] }), '1')).rejects.toThrow('没有权限')
  await mark(shop.hire({ 物流往来对账: ['view'] }), '1')
  expect(await marked()).toEqual([[collectionPayId, '员工']])
  expect(await rows(reconciliation, { isAllShow: '0' })).toHaveLength(4)
  await mark(shop, '0')
  shop.setParameter('enable_storehouse_permission_area', '1')
  // Having the right to the menu is not enough here: the bill belongs to a warehouse that this
  // user may not use, and the refused request must leave no mark.
  const ofOtherWarehouse = shop.hire({ 物流往来对账: ['view'] }, { storehouseIds: ['2'] })
  await expect(mark(ofOtherWarehouse, '1')).rejects.toThrow('没有使用此仓库的权限')
  expect(await marked()).toEqual([])
})

test('a carrier is marked as reconciled once all its rows are, whatever its opening balance', async () => {
  const { shop, rows } = may()
  const flag = async () =>
    columns(await rows(`POST ${money}/sumReceivableLogistics`), 'expressName', 'reconciliationFlag')
  const marks = columns(await rows(reconciliation), 'collectionPayId').flat()
  // The flag is checked before each mark, so it has to stay 0 until the last row is marked. The
  // opening balance has no row to mark and must not hold the flag back, while 专线, without any
  // bill, stays at 0.
  for (const collectionPayId of marks) {
    expect(await flag()).toContainEqual(['快运', '0'])
    await shop.ask(`GET ${money}/reconciliation`, { collectionPayId, reconciliationFlag: '1' })
  }
  expect(await flag()).toEqual(
    expect.arrayContaining([
      ['快运', '1'],
      ['专线', '0'],
    ]),
  )
})

test.for([
  { storehouseId: '1', counts: [5, 4, 2], totalPrice: 245 },
  { storehouseId: '2', counts: [0, 0, 0], totalPrice: 0 },
])(
  'users who are restricted to a warehouse see only its debts, but the whole balance: %o',
  async ({ storehouseId, ...expected }) => {
    const { shop } = may()
    shop.setParameter('enable_storehouse_permission_area', '1')
    const menus = ['物流往来对账', '物流按单结算查询', '物流运费统计表', '物流应收应付汇总表']
    const clerk = shop.hire(Object.fromEntries(menus.map((menu) => [menu, ['view']])), {
      storehouseIds: [storehouseId],
    })
    // The search keeps 专线 out of the summary, which would otherwise add an empty row for it.
    const ask = (request: string) => clerk.ask(request, { startDate: '2026-05-01', searchValue: '快运' })
    const lists = await Promise.all([reconciliation, byBill, `GET ${statement}/getExpressTransportExpense`].map(ask))
    expect({ counts: lists.map(({ total }) => total), totalPrice: lists[1].totalPrice }).toEqual(expected)
    // The balance is 90 for both users, even for the one whose lists are empty.
    expect((await ask(`POST ${money}/sumReceivableLogistics`)).records).toMatchObject([{ balance: 90 }])
  },
)
