/*
 * Checks the reports on debts, cash, customer profits and operating results by sending requests to
 * a small business and comparing the rows with amounts worked out by hand. Each test builds its
 * own business, and most start from the same May scenario, whose bills are chosen so that a
 * wrongly counted one changes a balance. Rows are joined into short texts, so that a case fits on
 * one line. The later tests ask as employees with fewer permissions or one warehouse, to see which
 * amounts are masked and which balances stay whole.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { expect, test } from 'vitest'
import { blankMoney, type MoneyBill } from '@rules/bill/money'
import { costData } from '../access/books'
import { openBills } from '../bills/money/openBills'
import type { SettlementBill } from '../bills/money/settlementWire'
import { toUnits } from '../ledger/units'
import { postOpening } from '../ledger/postings'
import { carriers } from '../records/carriers'
import { partnerCategories } from '../records/partners'
import { bill, createBusiness, line } from '../testing'

const debts = 'GET /hmxCollectionPay/hmxCollectionPay'
const cash = 'POST /financialstatements/cashBankStatistics/countCashBankStatistics'
const profits = 'POST /financialstatements/customercreationstatistics/count'
const [byBill, byLine] = [`${debts}/queryPayAndCollectionDetail`, `${debts}/queryDetailForPayAndCollection`]

/**
 * Only `ask` is needed, so the owner's business and a hired employee can both be passed.
 */
type Phone = Pick<ReturnType<typeof createBusiness>, 'ask'>

/** Sends requests for May. `table` joins these fields of each row into one text. */
function asker(phone: Phone) {
  // Requests with "Vo" in their path, the debt summaries, get no period. Fields in `data` come
  // last and so replace the dates of May.
  const ask = (request: string, data?: object) =>
    phone.ask(request, { ...(!request.includes('Vo') && { startDate: '2026-05-01', endDate: '2026-05-31' }), ...data })
  // A field that is absent or null becomes "-", while an empty text stays empty and leaves two
  // spaces in a row. The page size of 100 keeps a case on one page unless it sets its own.
  const table = async (request: string, fields: string, data?: object): Promise<string[]> =>
    (await ask(request, { pageSize: 100, ...data })).records.map((row: Record<string, unknown>) =>
      fields
        .split(' ')
        .map((field) => row[field] ?? '-')
        .join(' '),
    )
  return { ask, table }
}

const through = (price: number) => [{ bankId: '1', bankName: '', price }]

/** A customer with an opening debt of 50 buys, pays in part and returns something; another pays at once. */
function may() {
  // The debt of the customer runs 50, 105, 75, 65 and the cash in account 1 runs 1000, 900, 920,
  // 940, 969, 963. Changing an amount or a date here shifts the expected values in several tests.
  const shop = createBusiness()
  const { addGoods, addPartner, save, command } = shop
  const retail = partnerCategories.add({ companyTypeName: '零售' } as never).id
  const [nail, screw] = [addGoods('钉子'), addGoods('螺丝')]
  const maker = addPartner('厂家', { hmxCompanyNatureId: '1' })
  const [buyer, other] = [addPartner('客户'), addPartner('散客', { hmxCompanyTypeId: retail })]
  addPartner('新客')
  const seller = shop.hire().user.id
  postOpening('2026-01-01', {
    entries: [
      { ledger: 'account', subject: '1', reason: 'bill', amount: toUnits(1000) },
      { ledger: 'receivable', subject: buyer, reason: 'bill', amount: toUnits(50) },
    ],
  })
  // The owner is the handler by default. A later `sysUserId` replaces this, as in the sale by the
  // employee.
  const on = (day: string) => ({ date: `2026-${day}`, isSupplement: true, sysUserId: shop.call.user.id })
  const paying = (paid: number) => ({ paid, accounts: through(paid) })
  // Returns the id, so that a bill can be reversed after its audit.
  const audit = (kind: number, ...given: Parameters<typeof bill>) =>
    command(save(kind, bill(...given)).id, commandCodes.audit).id

  const bought = [line(nail, 100, 2, { side: 'in' }), line(screw, 100, 1, { side: 'in' })]
  // Goods for 200 + 100 = 300, of which 100 is paid: 200 remains payable and the cash falls to
  // 900. The unit costs of 2 and 1 set here feed the profit figures.
  audit(billTypes.receipt, maker, bought, { ...on('04-20'), ...paying(100) })
  const sold = [line(nail, 10, 5), line(screw, 10, 3)]
  // 50 + 30 less the rebate of 5 makes 75. With 20 paid at once, the debt grows by 55.
  audit(billTypes.delivery, buyer, sold, { ...on('05-03'), ...paying(20), rebate: 5, sysUserId: seller })
  // The reversal cancels both the 9 and the payment of 4, so the bill shows up only in lists that
  // include reversed bills.
  command(audit(billTypes.delivery, buyer, [line(nail, 1, 9)], { ...on('05-04'), ...paying(4) }), commandCodes.reverse)
  // This bill is saved but not audited. Its 7 may appear as a row in the cash list, yet must not
  // move a balance.
  save(billTypes.delivery, bill(buyer, [line(nail, 1, 7)], { ...on('05-05'), ...paying(7) }))
  // Settles 30 of the employee's sale: 29 in money and 1 as a discount. The owner handles the
  // collection, which lets the debt test tell the two handlers apart.
  const settlement = {
    ...on('05-06'),
    hmxCompanyId: buyer,
    settlementTypeId: '1',
    discountPrice: 1,
    serviceCharge: 0,
    accounts: through(29),
    lines: [{ ...openBills(14, buyer)[1], id: '', thisPrice: 30 }],
  }
  command(save<SettlementBill>(billTypes.collection, settlement as never).id, commandCodes.audit)
  // Returning two nails takes 10 off the debt and 2 × 2 = 4 off the cost of sales.
  audit(billTypes.salesReturn, buyer, [line(nail, 2, 5, { side: 'in' })], on('05-07'))
  const gift = [{ id: '', subject: '1', name: '礼品', amount: 6, remark: '' }]
  // The expense names the customer but is paid from the account, so it lowers the profit on the
  // customer and leaves the debt as it was.
  const expense = { ...blankMoney(), ...on('05-08'), bankId: '1', hmxCompanyId: buyer, lines: gift }
  command(save<MoneyBill>(billTypes.expense, expense).id, commandCodes.audit)
  // Saved last but dated before the other sales in May, so lists must sort by date and not by the
  // order of entry.
  audit(billTypes.delivery, other, [line(nail, 5, 4)], { ...on('05-02'), ...paying(20) })
  return { shop, buyer, maker, seller, retail, ...asker(shop) }
}

test('debts are summed by partner, and by the handler of the bill, not of the collection', async () => {
  const { table, retail, maker } = may()
  const receivable = 'totalReceivablePrice totalSettlementPrice receivableBalance allReceivablePrice'
  const payable = 'totalPayPrice totalPaySettlementPrice payBalance allPayPrice'
  const open = { showGtZero: true }
  // The customer owes 50 + 75 - 10 = 115, of which 20 + 29 + 1 = 50 is settled. The last column
  // repeats the total over the filtered partners or handlers in each row, hence 65 for a partner
  // who owes nothing, and 0 once only retail customers are chosen.
  const cases: [string, string, object, string[]][] = [
    ['CollectionVoByCompany', `companyId_dictText ${receivable}`, {}, ['客户 115 50 65 65', '散客 20 20 0 65']],
    ['CollectionVoByCompany', 'companyId_dictText', open, ['客户']],
    ['CollectionVoByCompany', 'companyId_dictText allReceivablePrice', { companyTypeIds: retail }, ['散客 0']],
    ['CollectionVoByCompany', 'companyId_dictText', { fuzzyQueryParam: '散' }, ['散客']],
    [
      'CollectionVoByUser',
      'sysUserId_dictText receivableBalance companyId_dictText',
      {},
      ['未指定业务员 50 客户', '员工 25 客户', '测试 -10 客户等2家'],
    ],
    ['CollectionVoByUser', `sysUserId_dictText ${receivable}`, { fuzzyQueryParam: '员工' }, ['员工 75 50 25 25']],
    ['PaymentVoByCompany', `companyId_dictText ${payable}`, open, ['厂家 300 100 200 200']],
    ['PaymentVoByUser', `companyId_dictText ${payable}`, { companyId: maker }, ['厂家 300 100 200 200']],
    [
      'PayAndCollectionVoByCompany',
      'afterSettlementPrice allReceivablePrice allPayPrice',
      open,
      ['-200 65 200', '65 65 200'],
    ],
    [
      'PayAndCollectionVoByUser',
      'receivableBalance payBalance afterSettlementPrice',
      { pageSize: 1 },
      ['-10 200 -210'],
    ],
  ]
  for (const [action, fields, data, rows] of cases)
    expect(await table(`${debts}/count${action}`, fields, data), action + JSON.stringify(data)).toEqual(rows)
})

/** Filters of other reports. Statements ignore them, in their rows and in their balances. */
const notOnThePage = { expressId: '1', arrivalTimeBegin: '2026-01-01' }

test('the balances in the list of an account are correct with every filter and on every page', async () => {
  const { ask, table } = may()
  // The 69 coming in is 20 + 20 + 29. The unaudited 7 is left out, and the reversed 4 cancels
  // itself.
  expect(await table(cash, 'id_dictText beforeBalance addCapital reduceCapital balance')).toEqual([
    '一仓现金 900 69 6 963',
    '二仓现金 0 0 0 0',
  ])
  expect(await ask(`${cash}Total`, { endDate: '2026-05-02' })).toMatchObject({ balance: 920 })

  // The third row is the unaudited bill: it shows its 7, but the balance stays at 940.
  const all = ['900 20 0 920', '920 20 0 940', '940 7 0 940', '940 29 0 969', '969 0 6 963']
  // A row keeps its true balance when rows before it are filtered out or lie on an earlier page,
  // so the collection starts from 940 in each case that shows it. The opening entry of 1000 is no
  // row even if the period includes its day; it counts as the initial balance.
  const cases: [object, string[]][] = [
    [{}, all],
    [notOnThePage, all],
    [{ hideUnVerify: true, pageSize: 2, pageNo: 2 }, ['940 29 0 969', '969 0 6 963']],
    [{ orderType: '14' }, ['940 29 0 969']],
    [{ hideRedRush: false, startDate: '2026-05-04', endDate: '2026-05-04' }, ['940 4 0 944', '944 0 4 940']],
    [{ startDate: '2026-01-01', endDate: '2026-04-30' }, ['1000 0 100 900']],
    [{ bankId: '2' }, []],
  ]
  const fields = 'initialBalance addCapital reduceCapital balance'
  for (const [data, rows] of cases)
    expect(
      await table(`${cash}Detail`, fields, { bankId: '1', hideRedRush: true, ...data }),
      JSON.stringify(data),
    ).toEqual(rows)
})

test('the profit of a customer includes rebates, returns, discounts and expenses', async () => {
  const { ask, table, retail } = may()
  const fields =
    'companyId_dictText salePrice saleDiscountPrice saleCostPrice saleGrossProfit saleGrossProfitRate expense profit settlementPrice'
  // Sales are 80 - 10 = 70 and costs 20 + 10 - 4 = 26, so 70 - 5 - 26 = 39 is the gross profit,
  // 60% of the 65 left after the rebate. The expense of 6 and the discount of 1 reduce it to 32.
  // The money received is 20 + 29 = 49.
  expect(await table(profits, fields)).toEqual([
    '客户 70 5 26 39 60 7 32 49',
    '散客 20 0 10 10 50 0 10 20',
    '新客 0 0 0 0 0 0 0 0',
  ])
  const cases: [object, string[]][] = [
    [{ hideZero: true }, ['客户', '散客']],
    [{ companyTypeIds: [retail] }, ['散客']],
    [{ fuzzyQueryParam: '新' }, ['新客']],
    [{ hideZero: true, endDate: '2026-05-02' }, ['散客']],
    // On that day, the customer only has an expense.
    [{ hideZero: true, startDate: '2026-05-08' }, []],
  ]
  for (const [data, rows] of cases) expect(await table(profits, 'companyId_dictText', data)).toEqual(rows)
  // An empty list of categories means no filter, so the sums cover both customers who bought: 39 +
  // 10 = 49 gross and 32 + 10 = 42 net.
  expect(await ask(`${profits}Sum`, { companyTypeIds: [] })).toMatchObject({
    salePrice: 90,
    saleGrossProfit: 49,
    profit: 42,
  })
})

test('money that a carrier collects or pays counts for the customer like cash, and the statement names its way', async () => {
  const shop = createBusiness()
  const { ask, table } = asker(shop)
  const service = shop.addGoods('安装', { goodsNatureId: '2' })
  const { id: hmxExpressId } = carriers.add({ expressName: '快运', expressStatus: '0' } as never)
  const shipment = { hmxExpressId, expressNumber: '', expressPrice: 0, expressPayStatus: false, accounts: [] }
  // Both partners get the same four bills and differ only in who handles the money. The first
  // partner added has the id 1 and pays through the account; for the second, the carrier does.
  for (const partner of [shop.addPartner('现金'), shop.addPartner('代收')])
    for (const [kind, side, price] of [
      [billTypes.delivery, 'out', 70],
      [billTypes.salesReturn, 'in', 20],
      [billTypes.receipt, 'in', 40],
      [billTypes.purchaseReturn, 'out', 10],
    ] as const) {
      const paid =
        partner === '1'
          ? { paid: price, accounts: through(price) }
          : { logistics: { ...shipment, expressPayPrice: price } }
      shop.command(shop.save(kind, bill(partner, [line(service, 1, 90, { side })], paid)).id, commandCodes.audit)
    }
  // 70 from the sale less 20 for the return gives 50; the purchase and its return do not count
  // here. The rows are sorted because equal amounts leave their order open.
  expect((await table(profits, 'companyId_dictText settlementPrice')).sort()).toEqual(['代收 50', '现金 50'])
  expect(await ask(byBill, { hmxCompanyId: '2' })).toMatchObject({
    records: ['应收款、物流代收', '应收款、物流代付', '应付款、物流代付', '应付款、物流代收'].map((settlementType) => ({
      settlementType,
    })),
  })
})

test('the statement of a partner leads from the opening balance to the final one, by bill and by line', async () => {
  const { ask, table, buyer, seller } = may()
  const query = { hmxCompanyId: buyer, hideRedRush: true }
  const fields = 'settlementType goodsName number collectionHappenPrice collectionBalance'
  // Without a partner, these are the balances of the whole business before May: the opening debt
  // of 50 and the 200 still owed for the purchase.
  expect(await ask(`${debts}/sumPayAndCollectionPrice`)).toEqual({
    totalCollectionPrice: 50,
    totalPaymentPrice: 200,
    totalBalance: -150,
  })
  // The columns that exist only by line are "-" here. Starting from 50, the balance adds 75 - 20 =
  // 55, then -30 and -10; the expense adds 0 but is still listed.
  const all = ['应收款、收款 - - 55 105', '收款 - - -30 75', '应收款 - - -10 65', '应付款、付款 - - 0 65']
  // Filtering by handler removes rows but not their effect on balances. By line, the rebate and
  // the payment share a final row of -5 - 20 = -25, and the second page continues from 105. On the
  // day of the reversal, the balance rises to 114 and returns to 105.
  const cases: [string, object, string[]][] = [
    [byBill, {}, all],
    [byBill, notOnThePage, all],
    [byBill, { startDate: '2026-01-01', pageSize: 1 }, ['应收款、收款 - - 55 105']],
    [byBill, { sysUserId: seller }, ['应收款、收款 - - 55 105']],
    [byBill, { hmxCompanyId: '', sysUserId: seller }, ['应收款、收款 - - 55 105']],
    [byLine, { pageSize: 3 }, ['应收款 钉子 10 50 100', '应收款 螺丝 10 30 130', '整单优惠、收款 - - -25 105']],
    [byLine, { pageSize: 3, pageNo: 2 }, ['收款 - - -30 75', '应收款 钉子 -2 -10 65', '应付款、付款 - - 0 65']],
    [
      byLine,
      { hideRedRush: false, startDate: '2026-05-04', endDate: '2026-05-04' },
      ['应收款 钉子 1 9 114', '收款 - - -4 110', '应收款 钉子 -1 -9 101', '收款 - - 4 105'],
    ],
  ]
  for (const [request, data, rows] of cases)
    expect(await table(request, fields, { ...query, ...data }), JSON.stringify(data)).toEqual(rows)

  // One mark made on the bill row must cover its three line rows: nails, screws, and the rebate
  // with the payment. The other three bills stay unmarked and keep their running balances.
  const [collectionPayId] = await table(byBill, 'collectionPayId', query)
  await ask(`${debts}/reconciliation`, { collectionPayId, reconciliationFlag: '1' })
  expect(await table(byLine, 'reconciliationBy_dictText', { ...query, reconciliationFlag: '1' })).toEqual([
    '测试',
    '测试',
    '测试',
  ])
  expect(await table(byBill, 'collectionBalance', { ...query, reconciliationFlag: '0' })).toEqual(['75', '65', '65'])
})

test('a row that was read before its bill got another amount cannot be marked as reconciled', async () => {
  const { ask, save, command, addGoods, addPartner } = createBusiness()
  const [partner, service] = [addPartner('客户'), addGoods('安装', { goodsNatureId: '2' })]
  const sold = (price: number, more = {}) => save(6, bill(partner, [line(service, 1, price)], more))
  const { id } = sold(100)
  command(id, 5)
  const rowOf = async () => (await ask(byBill, { hmxCompanyId: partner })).records[0]
  // Sends back the revision that the row carried when it was read, which is what the server can
  // compare with the current bill.
  const mark = ({ collectionPayId, billRevision }: Awaited<ReturnType<typeof rowOf>>) =>
    ask(`${debts}/reconciliation`, { collectionPayId, billRevision, reconciliationFlag: '1' })

  // This row must be read before the amount changes from 100 to 120, as the test depends on its
  // outdated revision.
  const read = await rowOf()
  const { revision } = command(id, 15)
  sold(120, { id, revision })
  command(id, 5)
  await expect(mark(read)).rejects.toThrow('单据已被修改')
  // The refused request must leave the new row unmarked. Reading the row again gives the current
  // revision, and then the mark succeeds.
  expect(await rowOf()).toMatchObject({ collectionHappenPrice: 120, reconciliationFlag: '0' })
  expect(await mark(await rowOf())).toMatchObject({ reconciliationFlag: '1' })
})

const viewing = (...menus: string[]) => Object.fromEntries(menus.map((menu) => [menu, ['view']]))

test('costs, profits and sales of other warehouses are hidden; each report needs its own permission', async () => {
  const { shop, maker } = may()
  // This employee may open three reports but lacks the permission for costs, so sales prices stay
  // readable while costs and what follows from them are masked.
  const { ask, table } = asker(shop.hire(viewing('客户创利统计', '往来对账(按明细)', '经营状况报表')))
  const hidden = '******'
  expect((await table(profits, 'salePrice saleCostPrice saleGrossProfitRate profit'))[0]).toBe(
    `70 ${hidden} ${hidden} ${hidden}`,
  )
  expect(await ask(`${profits}Sum`)).toMatchObject({ saleGrossProfit: hidden, profit: hidden })
  // Revenue is the 90 of sales less the rebate of 5.
  expect(await ask('POST /financialstatements/operatingstatements/count')).toMatchObject({
    salesRevenue: 85,
    pureProfit: hidden,
  })
  const receipt = { hmxCompanyId: maker, startDate: '2026-04-01' }
  const line = `${hidden} ${hidden} ${hidden}`
  // The two goods lines mask the price, the amount and the running balance, since a balance would
  // give the purchase amount away. The payment row shows -100 and the 200 that remains.
  expect(await table(byLine, 'price paymentHappenPrice paymentBalance', receipt)).toEqual([line, line, '- -100 200'])
  for (const request of [byBill, cash, `${debts}/countPaymentVoByCompany`])
    await expect(ask(request)).rejects.toThrow('权限')

  // From here on warehouses matter. The new employee may see costs but only warehouse 2, where
  // nothing was sold, so sales are 0. The net profit stays masked despite the permission for
  // costs.
  shop.setParameter('enable_storehouse_permission_area', '1')
  const elsewhere = asker(
    shop.hire(viewing('客户创利统计', '往来对账(按明细)', '经营状况报表', costData), { storehouseIds: ['2'] }),
  )
  expect(await elsewhere.ask(`${profits}Sum`)).toMatchObject({ salePrice: 0, saleGrossProfit: 0, profit: hidden })
  // Of the money received, only the 29 of the collection is left; the two payments of 20 belong to
  // sales from the other warehouse.
  expect(await elsewhere.ask('POST /financialstatements/operatingstatements/count')).toMatchObject({
    salesGrossProfit: 0,
    pureProfit: hidden,
    settlementAmount: 29,
  })
  expect(await elsewhere.table(profits, 'settlementPrice', { fuzzyQueryParam: '散' })).toEqual(['0'])
})

test('the statement hides sums with lost or found goods from users who may not see costs', async () => {
  const shop = createBusiness()
  const clerk = asker(shop.hire(viewing('经营状况报表')))
  const statement = ({ ask }: ReturnType<typeof asker>) => ask('POST /financialstatements/operatingstatements/count')
  const nail = shop.addGoods('钉子')
  const on = { date: '2026-05-09', isSupplement: true }
  const audit = (kind: number, ...given: Parameters<typeof bill>) =>
    shop.command(shop.save(kind, bill(...given)).id, commandCodes.audit)
  audit(
    billTypes.receipt,
    shop.addPartner('厂家', { hmxCompanyNatureId: '1' }),
    [line(nail, 10, 2, { side: 'in' })],
    on,
  )
  const hidden = '******'
  // Before goods are lost or found these sums are 0 and may be shown, although the total cost is
  // already masked.
  expect(await statement(clerk)).toMatchObject({ otherRevenue: 0, sumRevenue: 0, feeCost: 0, sumCost: hidden })

  // The line has a price of 0; the loss is valued at cost, 3 × 2 = 6. Only the fee cost becomes
  // masked, as the revenue still holds nothing that reveals a cost.
  audit(billTypes.loss, '', [line(nail, 3, 0)], on)
  expect(await statement(clerk)).toMatchObject({ otherRevenue: 0, sumRevenue: 0, feeCost: hidden })
  // The nail that was found adds 1 × 2 = 2 to the other revenue, so from now on that sum and the
  // total revenue are masked too. The owner still sees the numbers.
  audit(billTypes.overflow, '', [line(nail, 1, 0, { side: 'in' })], on)
  expect(await statement(clerk)).toMatchObject({ otherRevenue: hidden, sumRevenue: hidden, feeCost: hidden })
  expect(await statement(asker(shop))).toMatchObject({ otherRevenue: 2, sumRevenue: 2, feeCost: 6 })
})

test('users who are restricted to a warehouse see only its bills, but the whole balances', async () => {
  const { shop, buyer } = may()
  const polish = shop.addGoods('抛光', { goodsNatureId: '2' })
  // One bill takes goods from both warehouses, which tests masking within a bill. It adds 16 to
  // the debt of 65.
  const [here, there] = ['2', '1'].map((hmxStorehouseId) => line(polish, 1, 8, { hmxStorehouseId }))
  shop.command(
    shop.save(
      billTypes.delivery,
      bill(buyer, [here, there], { date: '2026-05-09', isSupplement: true, hmxStorehouseId: '2' }),
    ).id,
    commandCodes.audit,
  )
  shop.setParameter('enable_storehouse_permission_area', '1')
  const menus = viewing('往来对账(按单据)', '往来对账(按明细)', '现金银行统计表')
  const { ask, table } = asker(shop.hire(menus, { storehouseIds: ['2'] }))
  const query = { hmxCompanyId: buyer, bankId: '1', hideRedRush: true }

  // The sale and the return from warehouse 1 are missing, but their amounts are in the balances:
  // 75, 65 and then 65 + 16 = 81.
  expect(await table(byBill, 'orderType collectionBalance', query)).toEqual(['14 75', '27 65', '6 81'])
  // The first two rows, the collection and the expense, are skipped. The line from warehouse 1
  // keeps its place without goods or price, and its balance still rises from 73 to 81.
  expect((await table(byLine, 'goodsName price abstractMark collectionBalance', query)).slice(2)).toEqual([
    '抛光 8  73',
    '- -  81',
  ])
  // The balance before 6 May is 50 + 55 = 105, including the sale that this user cannot see.
  expect(await ask(`${debts}/sumPayAndCollectionPrice`, { ...query, startDate: '2026-05-06' })).toMatchObject({
    totalCollectionPrice: 105,
  })
  // The collection and the expense remain visible, and 940 as the first balance includes the
  // payments of the hidden bills.
  expect(await table(`${cash}Detail`, 'orderType initialBalance balance', { bankId: '1' })).toEqual([
    '14 940 969',
    '27 969 963',
  ])
})
