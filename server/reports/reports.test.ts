/*
 * Runs whole bills through a test business and checks that the reports drawn from them agree with
 * each other and with figures worked out by hand. Most tests start from `day()`, a small fixed set
 * of bills whose totals are known; `history()` builds random bills instead, where only the
 * agreement between reports can be checked. Requests go through `asker`, which fills in the period
 * of May 2026 and a large page. Each test creates its own shop, and bills count in the figures
 * only after the audit command, so tests save, audit and only then ask.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { expect, test } from 'vitest'
import { round } from '@rules/exact'
import { costData } from '../access/books'
import { bills } from '../bills/bill/store'
import { occupyBook } from '../core/busyBooks'
import { attributes } from '../records/attributes'
import { carriers } from '../records/carriers'
import { goods, goodsCategories, type StoredGoods } from '../records/goods'
import { openingLines } from '../records/openingStock'
import { warehouses } from '../records/warehouses'
import { bill, createBusiness, line } from '../testing'

/**
 * The paths come without a method, because some reports below them are requested with GET and
 * others with POST. `home` is a complete request.
 */
const sales = '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder'
const buys = '/hmxBuyOrder/hmxBuyOrder'
const stock = '/hmxStorehouseGoods/hmxStorehouseGoods'
const home = 'POST /homePage/operationsStatement/getOperationsStatementNew2'
const month = { startDate: '2026-05-01', finishDate: '2026-05-31' }

/**
 * The fields are typed as numbers for the sake of the sums. Ids and names come in the same rows,
 * which is why the tests wrap ids in `String()` before they compare them.
 */
type Row = Record<string, number>
type Shop = ReturnType<typeof createBusiness>

/** Sends requests for all rows of May. */
function asker(phone: Pick<Shop, 'ask'>) {
  // `data` is spread last, so a test can replace the period or the page, as in `{ pageNo: 3,
  // pageSize: 4 }`. With 1000 rows to a page, sums over `records` cover the whole report of these
  // small shops.
  const ask = (request: string, data: object = {}) => phone.ask(request, { ...month, pageSize: 1000, ...data })
  return { ask, rows: async (request: string, data?: object): Promise<Row[]> => (await ask(request, data)).records }
}

/**
 * Adding many decimal amounts leaves tiny binary remainders, so the total is rounded to cents
 * before it is compared for equality.
 */
const sum = (rows: Row[], field: string) =>
  round(
    rows.reduce((total, row) => total + Number(row[field]), 0),
    2,
  )

const incoming = { side: 'in' } as const
/**
 * Takes the shop first and returns a function that saves a bill, audits it and gives back its id.
 * The arguments after the kind are those of `bill`. No consents are passed, so the bills must be
 * acceptable without any.
 */
const auditor =
  ({ save, command }: Shop) =>
  (kind: number, ...given: Parameters<typeof bill>) =>
    command(save(kind, bill(...given), {}).id, commandCodes.audit, {}).id

/** A day with purchases, sales, a gift, a rebate, and bills that were reversed or un-audited. */
function day() {
  const shop = createBusiness()
  const { addGoods, addPartner, command } = shop
  // The nail lies in a category below 五金. That lets a test filter by the parent and still expect
  // the nail, while the screw has no category at all.
  const tools = goodsCategories.add({ goodsTypeName: '五金', pid: '0' }).id
  const small = goodsCategories.add({ goodsTypeName: '小件', pid: tools }).id
  const [nail, screw] = [addGoods('钉子', { hmxGoodsTypeId: small }), addGoods('螺丝')]
  const [maker, buyer, other] = [
    addPartner('厂家', { hmxCompanyNatureId: '1' }),
    addPartner('客户'),
    addPartner('散客'),
  ]
  const audit = auditor(shop)
  // Together with the next receipt, 200 nails cost 200 + 300 = 500, hence 2.5 each. Screws cost 4.
  audit(billTypes.receipt, maker, [line(nail, 100, 2, incoming), line(screw, 50, 4, incoming)])
  // The earlier date makes these 100 nails part of the opening stock of May. They still count for
  // the average cost.
  audit(billTypes.receipt, maker, [line(nail, 100, 3, incoming)], { date: '2026-04-30' })
  // The paid lines come to 10 × 5 + 5 × 8 = 90, and the rebate leaves 87. The gift adds nothing to
  // the sales, but its nail leaves the stock and has a cost.
  audit(billTypes.delivery, buyer, [line(nail, 10, 5), line(screw, 5, 8), line(nail, 1, 5, { isGive: true })], {
    rebate: 3,
  })
  // Two units of 12 take 24 nails out of the stock, while the price applies to the unit: 2 × 6 =
  // 12. Nails gone in total: 10 + 1 + 24 = 35.
  audit(billTypes.delivery, other, [line(nail, 2, 6, { unitScale: 12 })])
  // This bill and the next must leave no trace in stock or sales figures, although lists of bills
  // still show them.
  command(audit(billTypes.delivery, buyer, [line(screw, 20, 9)]), commandCodes.reverse, {})
  command(audit(billTypes.delivery, buyer, [line(screw, 7, 9)]), commandCodes.unaudit, {})
  return { shop, audit, nail, screw, maker, buyer, tools, ...asker(shop) }
}

test('all reports agree on the figures of a day', async () => {
  const { nail, screw, ask, rows } = day()

  // 35 nails at 2.5 and 5 screws at 4 were sold for 102, less a rebate of 3.
  for (const countType of [1, 2, 3]) {
    // The three views group the same sales differently, so their columns must have equal sums.
    // Cost is 35 × 2.5 + 5 × 4 = 107.5, which gives a profit of 99 − 107.5 = −8.5.
    const sold = await rows(`GET ${sales}/saleStorehouseCount`, { countType })
    const figures = ['salePrice', 'discountPrice', 'taxPrice', 'costPrice', 'grossProfit']
    expect(figures.map((field) => sum(sold, field))).toEqual([102, 99, 99, 107.5, -8.5])
  }
  // The list also holds bills that are not in force, so the request has to select the audited
  // status to match the statistics.
  const summary = await rows(`POST ${sales}/saleStorehouseCountList`, { orderStatusStr: '5' })
  expect([sum(summary, 'receivablePrice'), sum(summary, 'salesMargin')]).toEqual([99, -8.5])
  expect(await ask(home)).toMatchObject({ sumRevenue: 99, sumCost: 107.5, salesGrossProfit: -8.5 })
  expect(await ask('GET /saleCount/saleCount/getSaleCountNew')).toMatchObject({
    saleroom: { saleroomNum: 99 },
    orders: { saleroomNum: 2 },
  })
  // The first row is the customer with the larger sales. The percentage relates the rebate to the
  // amount before it: 3 / 90 = 3.33 %.
  expect((await rows(`POST ${sales}/querySalesPromotionList`, { countType: 1 }))[0]).toMatchObject({
    hmxCompanyId_dictText: '客户',
    allPrice: 90,
    orderDiscountPrice: 3,
    priceDifference: 87,
    priceDifferencePercent: 3.33,
  })

  const stockRows = await rows(`GET ${stock}/storehouseGoods2`)
  const moved = await rows(`GET ${stock}/goodsOutSaleStore`)
  // Left are 200 − 35 = 165 nails and 50 − 5 = 45 screws. Each stock report has to arrive at these
  // numbers in its own way.
  for (const [goodsId, left] of [
    [nail, 165],
    [screw, 45],
  ] as const) {
    const ledger = await rows(`GET ${stock}/storehouseChangeDetail`, { goodsId, showFlag: '0' })
    const row = moved.find((one) => String(one.goodsId) === goodsId)!
    expect(stockRows.find(({ id }) => String(id) === goodsId)!.opNumber).toBe(left)
    // The ledger runs from the oldest row to the newest, so its last running balance is the stock
    // at the end of the period.
    expect(ledger.at(-1)!.opNumber).toBe(left)
    expect(await ask(`GET ${stock}/storehouseChangeDetailCount`, { goodsId })).toMatchObject({ finalNumber: left })
    expect(row.finalNumber).toBe(left)
    // For the nails this is 100 from April, plus 100 received in May, minus 35 sold.
    expect(row.beforeNumber + row.sumInNumber - row.sumOutNumber).toBe(left)
    expect(row.saleOutNumber).toBe(sum(ledger, 'outNumber'))
  }
  expect(await ask(`GET ${stock}/storehouseGoods2Total`)).toMatchObject({
    totalCount: 2,
    stockPrice: sum(stockRows, 'stockPrice'),
  })
})

/** Random purchases and sales of several months, some of which are reversed or un-audited. */
function history(seed: number) {
  const shop = createBusiness()
  const { addGoods, addPartner, setParameter, save, command } = shop
  // The order of purchases and sales is random, so a sale may come before any receipt. This
  // parameter and the consents below keep such bills from being refused.
  setParameter('allow_negative_inventory', '1')
  // A Lehmer generator whose state is the parameter `seed`. The product stays below 2^53, so it is
  // exact, and the same seed gives the same bills on every run. A seed of 0 would stay 0 forever.
  // Adding or moving a call of `roll` changes all the data that follows it.
  const roll = (sides: number) => (seed = (seed * 48271) % 2147483647) % sides
  const pick = <T>(list: T[]) => list[roll(list.length)]
  const [wares, partners] = [
    ['钉子', '螺丝', '垫片'].map((name) => addGoods(name)),
    ['甲', '乙'].map((name) => addPartner(name)),
  ]
  const consent = { negativeInventory: true, allowZeroCost: true, compulsory: true }
  const cents = (amount: number) => round(amount, 2)
  // Audited bills that have not been reversed or un-audited yet. A bill leaves the list when that
  // happens, so none gets a second command of this sort.
  const known: string[] = []
  for (let step = 0; step < 120; step++) {
    // Kinds 2 and 6 are listed twice to be drawn twice as often as 3 and 7. Kinds 2 and 7 bring
    // goods in, the others send them out.
    const kind = pick([2, 2, 3, 6, 6, 7])
    const lines = Array.from({ length: 1 + roll(3) }, () => {
      // A rate of 33 and the taxes give unit prices that do not come out even in cents, which is
      // where reports could drift apart.
      const [discountRate, taxRate] = [pick([100, 90, 33]), pick([0, 6, 13])]
      const salePrice = (100 + roll(9999)) / 100
      // Each price is rounded before the next is derived from it. At 1.01 with a rate of 33 and a
      // tax of 6, the discounted price is 0.3333, so 0.33, and the taxed one 0.3498, so 0.35.
      const discountUnitPrice = cents((salePrice * discountRate) / 100)
      const taxUnitPrice = cents((discountUnitPrice * (100 + taxRate)) / 100)
      const prices = { discountRate, discountUnitPrice, taxRate, taxUnitPrice }
      // About one line in eight is a gift, since `roll(8)` gives 0 that often.
      const more = { unitScale: pick([1, 3, 12]), isGive: !roll(8), hmxStorehouseId: pick(['1', '2']) }
      return line(pick(wares), (100 + roll(999)) / 100, salePrice, {
        side: kind === 2 || kind === 7 ? 'in' : 'out',
        ...prices,
        ...more,
      })
    })
    // The dates lie before, in and after May and come in any order, so later steps also add bills
    // to the past of earlier ones.
    const date = pick(['2026-04-03', '2026-05-01', '2026-05-17', '2026-06-09'])
    // A bill of nothing but gifts has no amount to deduct from, so it gets no rebate. Otherwise
    // the rebate is at most 0.29, below the smallest paid line of 1 × 0.33.
    const given = lines.every(({ isGive }) => isGive)
    const { id } = save(kind, bill(pick(partners), lines, { date, rebate: given ? 0 : roll(30) / 100 }), consent)
    known.push(command(id, commandCodes.audit, consent).id)
    // On average every third step takes a random bill out of `known` and cancels it. The list is
    // never empty here, because the line above has just added a bill.
    if (!roll(3)) command(known.splice(roll(known.length), 1)[0], pick([15, 20]), consent)
  }
  return asker(shop)
}

test.for([1, 2, 3])('all reports agree to the cent after random bills: %s', async (seed) => {
  const { ask, rows } = history(seed)
  // Requests the same report once for each view and expects the column sums of the first view from
  // all of them. Returns the rows of that first view for further comparisons.
  const alike = async (request: string, views: number[], figures: string) => {
    const all = await Promise.all(views.map((countType) => rows(request, { countType })))
    const sums = all.map((view) => figures.split(' ').map((figure) => sum(view, figure)))
    for (const other of sums) expect(other).toEqual(sums[0])
    return all[0]
  }
  // These columns exist in the statistics of sales and of purchases alike.
  const both = 'discountAmount taxPrice taxAmount giftPrice'
  const sold = await alike(
    `GET ${sales}/saleStorehouseCount`,
    [1, 2, 3],
    `saleNum salePrice costPrice grossProfit ${both}`,
  )
  const bought = await alike(`GET ${buys}/buyCount`, [1, 2], `allNumber allPrice ${both}`)
  const rebates = await alike(`POST ${sales}/querySalesPromotionList`, [1, 2], 'allPrice priceDifference')

  // The statistics count audited bills only, while these lists would include the cancelled ones as
  // well.
  const audited = (request: string) => rows(request, { orderStatus: '5' })
  const heads = await audited(`POST ${sales}/saleStorehouseCountList`)
  const profits = await audited(`POST ${sales}/salesMarginDetailList`)
  const statement = await ask(home)
  const profit = sum(sold, 'grossProfit')
  expect([sum(heads, 'salesMargin'), sum(profits, 'grossProfit'), statement.salesGrossProfit]).toEqual([
    profit,
    profit,
    profit,
  ])
  expect(sum(profits, 'taxedAllPrice')).toBe(statement.salesRevenue)
  // Checked for each row, not just for the total: tax belongs to the price but not to the profit,
  // which is the discounted price minus the cost.
  for (const one of sold)
    expect([one.taxPrice, one.grossProfit]).toEqual([
      round(one.discountPrice + one.taxAmount, 2),
      round(one.discountPrice - one.costPrice, 2),
    ])
  expect(sum(heads, 'receivablePrice')).toBe(sum(sold, 'taxPrice'))
  expect(sum(heads, 'receivablePrice')).toBe(sum(rebates, 'priceDifference'))
  expect(round(statement.sumRevenue - statement.sumCost, 2)).toBe(statement.pureProfit)
  // The lists of lines show amounts before the rebate of the bill, so the rebate is added back to
  // the statistics. With the figures of `day()` that would be 99 + 3 = 102.
  const beforeRebate = (all: typeof sold) => round(sum(all, 'taxPrice') + sum(all, 'discountAmount'), 2)
  expect(sum(await audited(`POST ${sales}/querySaleStorehouseOrderDetail`), 'allPrice')).toBe(beforeRebate(sold))
  expect(sum(await audited(`POST ${buys}/queryBuyOrderDetail`), 'allPrice')).toBe(beforeRebate(bought))

  const moved = await rows(`GET ${stock}/goodsOutSaleStore`)
  // Returned goods come back into the stock at a cost, so the cost of sales is what went out for
  // sales minus what came back.
  expect(round(sum(moved, 'saleOutAccount') - sum(moved, 'saleBackInAccount'), 2)).toBe(sum(sold, 'costPrice'))
  for (const { goodsId, ...row } of moved) {
    expect(round(row.beforeAccount + row.sumInAccount - row.sumOutAccount, 2)).toBe(row.finalAccount)
    const ledger = await rows(`GET ${stock}/storehouseChangeDetail`, { goodsId })
    expect(ledger.at(-1)!.opNumber).toBe(row.finalNumber)
    // The third page of four rows must equal rows 9 to 12 of the full ledger, running balances
    // included. It fails if a page starts its balances from zero instead of from the rows before
    // it.
    expect(await rows(`GET ${stock}/storehouseChangeDetail`, { goodsId, pageNo: 3, pageSize: 4 })).toEqual(
      ledger.slice(8, 12),
    )
  }
  const now = (await rows(`GET ${stock}/storehouseGoods2`)).at(-1)!
  // The current stock also contains the bills of June, so the period has to reach beyond them
  // before the two reports can match.
  const whole = (await rows(`GET ${stock}/goodsOutSaleStore`, { finishDate: '2026-12-31' })).at(-1)!
  expect([now.opNumber, now.stockPrice]).toEqual([whole.finalNumber, whole.finalAccount])
})

test('the freight of a bill is divided over its goods, in the stock ledger and in the sums of a period', async () => {
  const { audit, nail, screw, maker, rows } = day()
  const hmxExpressId = carriers.add({ expressName: '快运', expressStatus: '0' } as never).id
  const unpaid = { expressNumber: '', expressPayPrice: 0, expressPayStatus: false, accounts: [] }
  // The 40 are divided by amount: the nails cost 30 and the screws 10, so they carry 30 and 10.
  // Division by quantity would give 20 each.
  const logistics = { ...unpaid, hmxExpressId, expressPrice: 40 }
  audit(billTypes.receipt, maker, [line(nail, 10, 3, incoming), line(screw, 10, 1, incoming)], { logistics })
  // Sending goods back costs freight, too.
  audit(billTypes.purchaseReturn, maker, [line(nail, 2, 3)], { logistics: { ...logistics, expressPrice: 8 } })
  // Samples cost nothing but their freight.
  const sample = { ...incoming, isGive: true, allPrice: 0 }
  // With an amount of zero there is no share to compute from, yet the screws must carry the whole
  // 5. Nails end at 30 + 8 = 38, as the return adds its freight, and screws at 10 + 5 = 15.
  audit(billTypes.receipt, maker, [line(screw, 1, 1, sample)], { logistics: { ...logistics, expressPrice: 5 } })
  const moved = await rows(`GET ${stock}/goodsOutSaleStore`)
  for (const [goodsId, freight] of [
    [nail, 38],
    [screw, 15],
  ] as const) {
    expect(sum(await rows(`GET ${stock}/storehouseChangeDetail`, { goodsId }), 'transportFee')).toBe(freight)
    expect(moved.find((one) => String(one.goodsId) === goodsId)!.transportFee).toBe(freight)
  }
})

test('the row of a category sums the opening stock and the valuation of its goods', async () => {
  const { shop, audit, maker, rows } = day()
  const hmxGoodsTypeId = goodsCategories.add({ goodsTypeName: '灯具', pid: '0' }).id
  for (const [name, presetPriceOne, number] of [
    ['灯泡', 5, 10],
    ['灯管', 7.5, 4],
  ] as const) {
    const id = shop.addGoods(name, { hmxGoodsTypeId })
    // Only the preset price of the first unit changes. The rest of that unit is copied, because
    // the list is replaced as a whole.
    goods.change(id, { goodsManyNorms: [{ ...(goods.get(id) as StoredGoods).goodsManyNorms[0], presetPriceOne }] })
    // The line goes directly into the records, so it shows in the opening columns only: twice 1 ×
    // 12 = 24 pieces and twice 9 = 18.
    openingLines.add({ goodsId: id, hmxStorehouseId: '1', number: 1, scale: 12, stockPrice: 9 } as never)
    audit(billTypes.receipt, maker, [line(id, number, 2, incoming)])
  }
  // The receipts cost 10 × 2 + 4 × 2 = 28. Each lamp is valued at its own preset price, 10 × 5 + 4
  // × 7.5 = 80, so the difference is 52.
  expect(
    await rows(`GET ${stock}/storehouseGoods2`, { groupByGoodsTypeFlag: 1, goodsTypeId: hmxGoodsTypeId }),
  ).toMatchObject([
    { goodsName: '灯具', stockPrice: 28, valuation: 80, difference: 52, initStockNum: 24, initStockPrice: 18 },
  ])
})

test('the rows contain the extension fields of goods, partners, warehouses, bills and lines', async () => {
  const { shop, audit, maker, rows } = day()
  const lamp = shop.addGoods('灯泡', { extendField2: '暖光' })
  const buyer = shop.addPartner('民宿', { companyExtendField3: '老客' })
  warehouses.change('1', { storehouseExtendField4: '一楼' })
  const ofLine = { remark: '轻放', orderInfoExtendField5: '批次七', outerGoodsName: '光源' }
  const ofBill = { postscript: '已签收', extendFields: [{ sort: 1, fieldName: '车号', fieldValue: '浙A1' }] }
  audit(billTypes.receipt, maker, [line(lamp, 9, 1, incoming)])
  // One order and one delivery carry the same fields, so the reports of both can be checked
  // against the same expected rows.
  for (const kind of [5, 6]) audit(kind, buyer, [line(lamp, 1, 5, ofLine)], ofBill as never)

  const ofGoods = { goodsExtendFields: expect.arrayContaining([{ sort: 2, fieldValue: '暖光' }]) }
  const ofPartner = { companyExtendField3: '老客' }
  const head = {
    ...ofPartner,
    storehouseExtendField4: '一楼',
    postscript: '已签收',
    orderExtendFields: [{ sort: 1, fieldValue: '浙A1' }],
  }
  const whole = { ...head, ...ofGoods, ...ofLine }
  const cases: [string, object, object][] = [
    [`POST ${sales}/querySaleStorehouseOrderDetail`, {}, whole],
    [`POST ${sales}/salesMarginDetailList`, {}, whole],
    [`POST ${buys}/queryOutInDetail`, {}, whole],
    ['POST /hmxSaleOrder/hmxSaleOrder/querySaleOrderDetail', {}, whole],
    [`POST ${sales}/saleStorehouseCountList`, {}, head],
    ['GET /hmxSaleOrder/hmxSaleOrder/saleOrderCount', { type: 4 }, head],
    [`GET ${sales}/saleStorehouseCount`, { countType: 1 }, ofPartner],
    [`GET ${sales}/saleStorehouseCount`, { countType: 2 }, ofGoods],
    [`GET ${stock}/goodsOutSaleStore`, {}, ofGoods],
  ]
  // `toMatchObject` with an array also compares its length, so the filters by partner and goods
  // must leave exactly one row. The request is passed as the message to tell the cases apart.
  for (const [request, data, row] of cases)
    expect(await rows(request, { ...data, companyId: buyer, goodsId: lamp }), request).toMatchObject([row])
})

test('the warehouse of a sales exchange is the one that the new goods leave', async () => {
  const { audit, buyer, nail, rows } = day()
  const lines = [line(nail, 2, 5, { hmxStorehouseId: '2' }), line(nail, 1, 5, incoming)]
  // `day()` puts nothing into warehouse 2, so the goods that leave it in the exchange have to be
  // received there first.
  audit(billTypes.receipt, buyer, [line(nail, 9, 1, { ...incoming, hmxStorehouseId: '2' })], { hmxStorehouseId: '2' })
  audit(billTypes.salesExchange, buyer, lines, { hmxStorehouseId: '1', hmxOutStorehouseId: '2' })
  // The two lists read the kind from different request fields, so both are sent.
  const exchanges = { orderType: billTypes.salesExchange, orderTypeStr: billTypes.salesExchange }
  for (const request of [`GET ${sales}/queryPageList`, `POST ${sales}/saleStorehouseCountList`])
    expect(await rows(request, exchanges), request).toMatchObject([{ hmxOutStorehouseId_dictText: '二仓' }])
})

test('a search finds a line by its own goods or its bill number, never by the other goods of the bill', async () => {
  const { shop, audit, buyer, rows } = day()
  // These goods are sold without any receipt before, and the delivery is still audited without
  // consent to negative stock.
  const named = (name: string) => ({ ...line(shop.addGoods(name, { goodsNatureId: '2' }), 1, 5), goodsName: name })
  const { orderNumber } = bills.get(audit(billTypes.delivery, buyer, [named('送货'), named('安装')]))!
  const found = async (fuzzyQueryParam: string) =>
    (await rows(`POST ${sales}/querySaleStorehouseOrderDetail`, { fuzzyQueryParam })).map((row) => row.goodsName)
  expect(await found('送货')).toEqual(['送货'])
  // A match on the bill number brings both lines, the last one first. Lower case shows that the
  // letters of a number may be typed either way.
  expect(await found(orderNumber.toLowerCase())).toEqual(['安装', '送货'])
  expect(await found('没有')).toEqual([])
})

test('the rows of a long bill show the beginning of its summary, and a search finds all of its goods', async () => {
  const { shop, audit, buyer, rows } = day()
  const [service, last] = ['安装服务', '送货'].map((name) => shop.addGoods(name, { goodsNatureId: '2' }))
  // Fifty times the first name fills more than the summary can show, so 送货 in the last line lies
  // behind the cut. The search must therefore look at the lines, not at the shortened text.
  audit(billTypes.delivery, buyer, [...Array.from({ length: 50 }, () => line(service, 1, 5)), line(last, 1, 5)])
  const [listed] = await rows(`GET ${sales}/queryPageList`, { orderType: 6, fuzzyQueryParam: '送货' })
  const [detail] = await rows(`POST ${sales}/querySaleStorehouseOrderDetail`)
  for (const { summary } of [listed, detail]) expect(summary).toMatch(/^\[安装服务,.{150,200}…$/)
})

test('the stored sums of past months follow later audits, reversals and changes of cost', async () => {
  const { shop, audit, nail, maker, buyer, rows } = day()
  const sold = async (time: object) => {
    const found = await rows(`GET ${sales}/saleStorehouseCount`, { countType: 3, ...time })
    return [sum(found, 'salePrice'), sum(found, 'costPrice')]
  }
  const year = { startDate: '2026-01-01', finishDate: '2026-12-31' }
  expect(await sold(year)).toEqual([102, 107.5])

  // Each sale adds 2 × 10 = 20 to the sales and 2 × 2.5 = 5 to the cost, so the year comes to 142
  // and 117.5.
  const [april, june] = ['2026-04-30', '2026-06-01'].map((date) =>
    audit(billTypes.delivery, buyer, [line(nail, 2, 10)], { date }),
  )
  expect(await sold(year)).toEqual([142, 117.5])
  // The period begins on the last day of April and takes in the April sale: 102 + 20 and 107.5 +
  // 5.
  expect(await sold({ startDate: '2026-04-30', finishDate: '2026-05-31' })).toEqual([122, 112.5])
  // Both ends cut through a month. The sales of 1 May fall out and only the June sale remains, so
  // sums of whole months would be too large here.
  expect(await sold({ startDate: '2026-05-02', finishDate: '2026-06-01' })).toEqual([20, 5])

  shop.command(april, commandCodes.unaudit)
  shop.command(june, commandCodes.reverse)
  expect(await sold(year)).toEqual([102, 107.5])

  // Without the dearer receipt, 35 nails cost 2 each.
  shop.command(bills.find({ partner: maker })[1].id, commandCodes.unaudit)
  // While another thread changes the book, nothing can be stored.
  await occupyBook(shop.id, async () => expect(await sold(year)).toEqual([102, 90]))
  // Asked again with the book free, the figures must be the same: 35 × 2 + 5 × 4 = 90.
  expect(await sold(year)).toEqual([102, 90])
})

test('lists of bills can be filtered, and a selected status is shown even if it is hidden otherwise', async () => {
  const { buyer, screw, ask } = day()
  const hides = { hideRedRushFlag: 'true', hideInvalidFlag: 'true' }
  // Four deliveries exist, of which one is reversed and one un-audited. The hiding flags remove
  // the reversed one, unless its status is requested. An asterisk stands for any text, so `**`
  // does not restrict the number.
  const cases: [object, number][] = [
    [{}, 4],
    [hides, 3],
    [{ ...hides, orderStatus: '20' }, 1],
    [{ hmxCompanyId: buyer, orderStatus: '5' }, 1],
    [{ startDate: '', outTime_begin: '2026-05-02' }, 0],
    [{ orderNumber: '**', orderNumberParam: '散客' }, 1],
    [{ orderNumber: '*002*' }, 1],
    [{ goodsId: screw }, 3],
    [{ hmxOutStorehouseId: '2' }, 0],
  ]
  for (const [data, total] of cases)
    expect(await ask(`GET ${sales}/queryPageList`, { orderType: 6, ...data }), JSON.stringify(data)).toMatchObject({
      total,
    })

  const audited = { orderType: 6, orderStatus: '5' }
  const { records } = await ask(`GET ${sales}/queryPageList`, audited)
  expect(records).toMatchObject([{ billAccount: 12 }, { billAccount: 87, allPrice: 90 }])
  // The totals cover the same filtered bills after the rebate: 12 + 87 = 99.
  expect(await ask(`GET ${sales}/queryPageListTotal`, audited)).toEqual({ totalCount: 2, billAccount: 99 })
  await expect(ask(`GET ${sales}/queryPageList`, { startDate: '昨天' })).rejects.toThrow('开始日期不正确')
})

test('summaries are filtered by category and search, summed by category, and can include empty rows', async () => {
  const { shop, audit, screw, tools, rows } = day()
  shop.addPartner('新客')
  // This customer buys a screw and returns it, so all figures come to 8 − 8 = 0. The row tells
  // apart partners without bills and partners whose bills cancel out.
  const regretful = shop.addPartner('退货客')
  for (const [kind, side] of [
    [6, 'out'],
    [7, 'in'],
  ] as const)
    audit(kind, regretful, [line(screw, 1, 8, { side })])
  // The nails bring 50 + 12 = 62, the screws 40. Filtering by 五金 finds the nails through the
  // category below it. With the kinds 7 and 8 only the return is left, hence −8.
  const cases: [object, string[]][] = [
    [{ countType: 2 }, ['钉子 62', '螺丝 40']],
    [{ countType: 2, pageNo: 2, pageSize: 1 }, ['螺丝 40']],
    [{ countType: 2, goodsTypeId: tools }, ['钉子 62']],
    [{ countType: 2, showCompanyType: true }, ['小件 62', '未分类 40']],
    [{ countType: 1, showZero: false, orderNumberParam: '螺丝' }, ['客户 40']],
    [{ countType: 1, showZero: true }, ['客户 90', '散客 12', '退货客 0', '新客 0']],
    [{ countType: 1, showZero: false }, ['客户 90', '散客 12']],
    [{ countType: 1, showZero: true, orderNumberParam: '新' }, ['新客 0']],
    [{ countType: 1, countRange: '7,8' }, ['退货客 -8']],
    [{ countType: 3, showZero: true }, ['未指定 102', '测试 0']],
  ]
  for (const [data, expected] of cases) {
    const found = await rows(`GET ${sales}/saleStorehouseCount`, data)
    // The view decides which name field a row has, so the first one present is used.
    expect(
      found.map((row) => `${row.goodsName ?? row.companyName ?? row.personName} ${row.salePrice}`),
      JSON.stringify(data),
    ).toEqual(expected)
  }
})

test.for([
  ['SaleOrder', 'saleOrderCount', 5, 6, 'out', 'deliver', 'notDeliver'],
  ['PurchaseOrder', 'purchaseCount', 1, 2, 'in', 'arrival', 'notArrival'],
] as const)(
  'the quantities of orders are divided into executed, open and terminated ones: %s',
  async ([name, count, order, trade, side, done, open]) => {
    const { shop, audit, nail, screw, buyer, rows } = day()
    // The unit scale also sets the due date: the nails are due on 3 June, the screws on 1 June. A
    // filter from 2 June on can thus find only the nails.
    const ordered = (goods: string, unitScale: number) =>
      audit(order, buyer, [line(goods, 3, 3.33, { side: 'none', unitScale })], { dueDate: `2026-06-0${unitScale}` })
    const [first, second] = [ordered(nail, 3), ordered(screw, 1)]
    // Saved but not audited, so its 50 nails must not appear in the quantities.
    shop.save(order, bill(buyer, [line(nail, 50, 1, { side: 'none' })]))
    // Ties the delivery to the line of the order. Without it, the order would stay entirely open.
    const call = { callDocumentId: bills.get(first)!.lines[0].id, callDocumentType: String(order) }
    audit(trade, buyer, [line(nail, 1, 30, { side, unitScale: 3, ...call })])
    shop.command(second, commandCodes.terminate)

    const path = `/hmx${name}/hmx${name}`
    // Quantities are in single pieces: 3 × 3 nails and 3 screws make 12. One unit of nails is
    // executed, so 3 are done and 6 open, while the terminated screws count separately. Amounts
    // use the price of the order, 3.33, not the 30 of the delivery.
    expect(await rows(`GET ${path}/${count}`, { type: 2 })).toMatchObject([
      {
        companyId_dictText: '客户',
        allNumber: 12,
        allPrice: 19.98,
        terminationQuantity: 3,
        terminationAmount: 9.99,
        [`${done}Number`]: 3,
        [`${done}Amount`]: 3.33,
        [`${open}Number`]: 6,
        [`${open}Amount`]: 6.66,
      },
    ])
    // Unlike the summary, the rows of lines count in the unit of the order: 3 ordered, 1 executed,
    // 2 open.
    const lines = (data: object) => rows(`POST ${path}/query${name}Detail`, data)
    expect(await lines({ status: '2' })).toMatchObject([{ id: second, status_dictText: '已终止' }])
    expect(await lines({ arrivalTimeBegin: '2026-06-02', arrivalTimeEnd: '2026-06-30' })).toMatchObject([
      { id: first, saleOrderInfoId: call.callDocumentId, number: 3, [`${done}Number`]: 1, [`${open}Number`]: 2 },
    ])
  },
)

test.for([
  ['SaleOrder', billTypes.salesOrder, 'deliverTime'],
  ['PurchaseOrder', billTypes.purchaseOrder, 'arrivalTime'],
] as const)('a line is due on its own day, or else with its order: %s', async ([name, order, field]) => {
  const { shop, nail, buyer, rows } = day()
  // The second line has no date of its own and falls back on 20 May, the date of its order. The
  // order after it has no date at all.
  const lines = ['2026-05-12', undefined].map((dueDate) => line(nail, 1, 5, { side: 'none', dueDate }))
  shop.save(order, bill(buyer, lines, { dueDate: '2026-05-20' }))
  shop.save(order, bill(buyer, [line(nail, 1, 5, { side: 'none' })]))
  // An empty end leaves the range open on that side. As soon as one end is given, lines without a
  // due date drop out; only the request without both ends shows them.
  const cases = [
    ['2026-05-12', '2026-05-12', ['2026-05-12']],
    ['2026-05-13', '', ['2026-05-20']],
    ['', '2026-05-31', ['2026-05-12', '2026-05-20']],
    ['', '', ['', '2026-05-12', '2026-05-20']],
  ] as const
  for (const [arrivalTimeBegin, arrivalTimeEnd, due] of cases) {
    const found = await rows(`POST /hmx${name}/hmx${name}/query${name}Detail`, { arrivalTimeBegin, arrivalTimeEnd })
    expect(found.map((row) => String(row[field])).sort()).toEqual(due)
  }
})

test('sales by colour and size subtract returned goods, and the sizes add up to the total', async () => {
  const { shop, audit, maker, buyer, ask, rows } = day()
  const attribute = (attributeType: string, attributeValue: string) =>
    attributes.add({ attributeType, attributeValue, attributeGroupId: '', sort: 0 }).id
  const [red, blue, small, large] = [
    attribute('1', '红'),
    attribute('1', '蓝'),
    attribute('2', 'S'),
    attribute('2', 'L'),
  ]
  const special = {
    specialFunctionType: '1',
    specialFunctionColorId: `${red},${blue}`,
    specialFunctionSizeId: `${small},${large}`,
  }
  const goodsId = shop.addGoods('手套', special)
  // The quantity of the line is the sum of its cells, so the line and its division by colour and
  // size cannot contradict each other.
  const gloves = (side: 'in' | 'out', ...cells: [string, string, number][]) => [
    line(
      goodsId,
      cells.reduce((all, [, , number]) => all + number, 0),
      5,
      {
        side,
        attributeOrderInfoRequest: cells.map(([colorId, sizeId, number]) => ({ colorId, sizeId, number })) as never,
      },
    ),
  ]
  audit(billTypes.receipt, maker, gloves('in', [red, small, 9], [red, large, 9], [blue, large, 9]))
  audit(billTypes.delivery, buyer, gloves('out', [red, small, 2], [red, large, 3], [blue, large, 4]))
  // One large red glove comes back: 2 + 3 + 4 − 1 = 8 in total, of which red has 2 small and 3 − 1
  // = 2 large.
  audit(billTypes.salesReturn, buyer, gloves('in', [red, large, 1]))

  const path = 'GET /hmxGoods/colorSize'
  expect(await rows(`${path}/saleStatByColorSizeGoods`)).toMatchObject([
    { goodsName: '手套', colorName: '红、蓝', total: 8 },
  ])
  expect(await ask(`${path}/saleCountTotalByColorSizeGoods`)).toMatchObject({ totalNumber: 8 })
  expect(await ask(`${path}/buyCountTotalByColorSizeGoods`)).toMatchObject({ totalNumber: 27 })
  expect(await rows(`${path}/buyStatByColorSizeGoods`)).toMatchObject([{ total: 27, price: 5 }])
  expect(await rows(`${path}/saleCountByColorSizeGoods`, { goodsId })).toMatchObject([
    {
      colorName: '红',
      total: 4,
      sizeList: [
        { sizeId: small, number: 2 },
        { sizeId: large, number: 2 },
      ],
    },
    { colorName: '蓝', total: 4 },
  ])
  expect((await ask(`${path}/getGoodsUsableColorAndSizeList`, { goodsId })).sizeList).toMatchObject([
    { sizeName: 'S' },
    { sizeName: 'L' },
  ])
})

/**
 * Builds the permissions of an employee who may view the given menus and do nothing else.
 */
const viewing = (...menus: string[]) => Object.fromEntries(menus.map((menu) => [menu, ['view']]))

test('each report needs its own permission, and hides costs in its rows, its totals and its sorting', async () => {
  const { shop, audit, maker, nail, screw } = day()
  // With these, the screws bought in May cost 200 + 900 = 1100 and the nails 200, which makes the
  // order by amount differ from the order in which the goods were added.
  audit(billTypes.receipt, maker, [line(screw, 100, 9, incoming)])
  // `costData` is left out, so this user may open the reports but not see costs.
  const menus = ['库存查询', '经营报表', '销售毛利明细查询', '销售统计(按商品)', '采购统计(按商品)', '采购明细查询']
  const { ask, rows } = asker(shop.hire(viewing(...menus)))
  const hidden = (fields: string) => Object.fromEntries(fields.split(' ').map((field) => [field, '******']))
  const cases: [string, object, string][] = [
    [`GET ${stock}/storehouseChangeDetail`, { goodsId: nail }, 'costPrice sumCostPrice singlePrice sumPrice'],
    [`GET ${stock}/storehouseGoods2`, {}, 'costPrice stockPrice difference initStockPrice'],
    [`GET ${stock}/storehouseGoods2Total`, {}, 'costPrice stockPrice'],
    [home, {}, 'sumCost salesCost salesGrossProfit pureProfit'],
    [`POST ${sales}/salesMarginDetailList`, {}, 'costPrice totalCostPrice grossProfit grossProfitRate'],
    [`GET ${sales}/saleStorehouseCount`, { countType: 2 }, 'costPrice costAveragePrice grossProfit'],
    [`POST ${buys}/queryBuyOrderDetail`, {}, 'goodsPrice salePrice taxUnitPrice allPrice billAccount owePrice'],
  ]
  for (const [request, data, fields] of cases) {
    const result = await ask(request, data)
    // Lists are checked by their first row. Totals and the statement have no `records` and are
    // checked as a whole.
    expect(result.records?.[0] ?? result, request).toMatchObject(hidden(fields))
  }

  const order = async (list: typeof rows) =>
    (await list(`GET ${buys}/buyCount`, { countType: 1 })).map((row) => row.goodsName)
  expect(await order(asker(shop).rows)).toEqual(['螺丝', '钉子'])
  // An order by amount would give away which goods cost more, so this user gets the rows unsorted.
  expect(await order(rows)).toEqual(['钉子', '螺丝'])
  // The user holds the menu of the view by goods only. Another view under the same path needs its
  // own permission.
  await expect(ask(`GET ${sales}/saleStorehouseCount`, { countType: 1 })).rejects.toThrow('权限')
})

test('users who are restricted to a warehouse see nothing of the others', async () => {
  const { shop, audit, maker, buyer, nail } = day()
  const second = { hmxStorehouseId: '2' }
  // The bill and its line both name warehouse 2. Of the 7 nails there, 3 are sold for 15, which
  // leaves 4; the other bills of `day()` must not show through.
  audit(billTypes.receipt, maker, [line(nail, 7, 2, { ...incoming, ...second })], second)
  audit(billTypes.delivery, buyer, [line(nail, 3, 5, second)], second)
  shop.setParameter('enable_storehouse_permission_area', '1')
  const menus = ['库存查询', '商品进销存明细表', '销售单汇总表', '销售明细查询', '销售统计(按商品)', costData]
  const { ask, rows } = asker(shop.hire(viewing(...menus), { storehouseIds: ['2'] }))
  // Asking for a warehouse outside the user's own yields an empty report, not a refusal.
  const cases: [string, object, string, number][] = [
    [`GET ${stock}/storehouseGoods2`, {}, 'opNumber', 4],
    [`GET ${stock}/storehouseGoods2`, { storehouseId: '1' }, 'opNumber', 0],
    [`GET ${stock}/goodsOutSaleStore`, {}, 'finalNumber', 4],
    [`GET ${stock}/storehouseChangeDetail`, { goodsId: nail }, 'inNumber', 7],
    [`POST ${sales}/saleStorehouseCountList`, {}, 'allPrice', 15],
    [`POST ${sales}/querySaleStorehouseOrderDetail`, {}, 'number', 3],
    [`GET ${sales}/saleStorehouseCount`, { countType: 2 }, 'saleNum', 3],
  ]
  for (const [request, data, field, total] of cases) expect(sum(await rows(request, data), field), request).toBe(total)
  // The 4 nails are worth the 2 each paid for this warehouse. The average of 2.5 from the other
  // warehouse must not flow in.
  expect(await ask(`GET ${stock}/storehouseGoods2Total`)).toMatchObject({ stockPrice: 8 })
  expect(await ask(`GET ${stock}/queryStorehouseGoodsDistributeByGoodsId`, { goodsId: nail })).toMatchObject([
    { storehouseName: '二仓' },
  ])
})

test.each([
  [`GET ${buys}/buyCount`, { countType: 2 }],
  ['GET /hmxCollectionPay/hmxCollectionPay/countPaymentVoByCompany', {}],
  ['POST /financialstatements/customercreationstatistics/count', {}],
])('each row of %s, which puts the largest figures first, names itself and the one before', async (request, query) => {
  // Purchases of 50, 55 and 60 and sales of 100, 200 and 300 grow from partner to partner, so the
  // last partner leads in each of the reports.
  const shop = createBusiness()
  const nail = shop.addGoods('钉子')
  const partners = ['甲', '乙', '丙'].map((name) => shop.addPartner(name))
  for (const [index, partner] of partners.entries())
    for (const [kind, price, more] of [
      [billTypes.receipt, 10 + index, incoming],
      [billTypes.delivery, 20 * (index + 1), {}],
    ] as const)
      shop.command(shop.save(kind, bill(partner, [line(nail, 5, price, more)])).id, commandCodes.audit)
  // The reports read the start of the period from different fields, so both are sent. With one row
  // to a page, the key of the row before must come from the whole order, as the page itself does
  // not contain that row.
  const page = (pageNo: number) =>
    shop.ask(request, { ...query, beginTime: '2026-05-01', startDate: '2026-05-01', pageNo, pageSize: 1 })
  const rows = [...(await page(1)).records, ...(await page(2)).records, ...(await page(3)).records]
  const [smallest, second, largest] = partners
  expect(rows).toMatchObject([
    { companyId: largest, rowKey: largest },
    { companyId: second, rowKey: second, previousKey: largest },
    { companyId: smallest, rowKey: smallest, previousKey: second },
  ])
})
