/*
 * Fills a new business with a seeded, random month of bills and then asks many report requests for
 * the same quantity, which must come out equal. `writeMonth` runs in `beforeAll` for each seed and
 * replaces the shared `shop`, so `ask`, `rows` and the other readers work only after it. Tests
 * collect lists and totals, add them up with `sum` and `added`, and compare them through `alike`,
 * while `endOf` follows running balances. `ofMay` and `entered` bypass the pages and supply
 * figures from stored bills and ledger entries. The test of partner balances also changes a
 * parameter and partner quotas without restoring them.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { invoicePath } from '@rules/bill/invoice'
import { billKinds } from '@rules/bill/kinds'
import { billStatus, type TradeBill } from '@rules/bill/types'
import { round } from '@rules/exact'
import {
  createRandomChoices,
  consent,
  randomFamilies,
  unlessRefused,
  defaultCommands,
} from '../bills/testing/randomBills'
import { members } from '../access/books'
import { checkCredit } from '../bills/bill/checks'
import { audit, voidBill, runCommand, type Command } from '../bills/bill/commands'
import { families } from '../bills/families'
import { bills } from '../bills/bill/store'
import { now } from '../core/time'
import { fromUnits, toUnits } from '../ledger/units'
import { postOpening } from '../ledger/postings'
import { queryNumber } from '../ledger/rows'
import { carriers } from '../records/carriers'
import { partners } from '../records/partners'
import { bill, createBusiness, line } from '../testing'

/** After a month of bills of every kind, each figure is the same wherever a page reads it. */

// eslint-disable-next-line @typescript-eslint/no-explicit-any -- A test says itself what it expects of a reply.
type Row = Record<string, any>

const kinds = families.flatMap((family) => family.kinds)
/**
 * `last` is also the day on which the clock stands while the tests run, so a figure as of today
 * and one as of the end of the period can be compared.
 */
const [first, last] = ['2026-05-01', '2026-05-31']
const { audited } = billStatus
/**
 * `writeMonth` posts this amount once in each of four ledgers, and the test of opening balances
 * expects to read it back unchanged.
 */
const openingBalance = 321.09
/**
 * Assigned anew for each seed. The helpers below read it when they are called, not when they are
 * defined.
 */
let shop: ReturnType<typeof createBusiness>

/**
 * Writes bills of every kind on one day. Most are audited, and some of these then reversed, un-audited or terminated;
 * others are voided or only saved.
 */
function writeDay(chance: ReturnType<typeof createRandomChoices>, date: string, selected = kinds): void {
  // Moves the faked clock to the day of the bills, so that code reading the time during the saves
  // and commands sees that day and not the end of the month.
  vi.setSystemTime(`${date}T12:00`)
  const staff = members.find().map(({ userId }) => userId)
  // Reads the bill again before each command, because a second command must work on the state that
  // the first one left.
  const run = (command: Command, id: string) =>
    unlessRefused(() => runCommand(command, bills.get(id)!, { call: shop.call, consent, time: now() }))
  for (const kind of selected) {
    // Each selected kind needs an entry in `randomFamilies`: without one, this destructuring
    // throws.
    const { make, commands = defaultCommands } = randomFamilies.get(kind)!
    // The default value is evaluated at each call, so a repeated `write()` makes a new random bill
    // instead of offering the refused one again. The date and the user come after the spread and
    // replace what `make` chose.
    const write = (made = make(kind, chance)) =>
      made && unlessRefused(() => shop.save(kind, { ...made, date, sysUserId: chance.pick(staff) } as never, consent))
    // Tries up to three random bills. If none is accepted, the kind gets no bill on this day,
    // which `writeMonth` makes up for if it is still missing at the end.
    const saved = write() ?? write() ?? write()
    // A bill skipped here by the roll gets no command at all and remains as it was saved.
    if (!saved || !chance.roll(8)) continue
    // Where a kind can be audited, the audit comes first so that later commands have something to
    // reverse or take back. Other kinds start with their own first command and two random ones,
    // which may repeat.
    const firstCommands = commands.includes(audit)
      ? [audit]
      : [commands[0], chance.pick(commands), chance.pick(commands)]
    const further = chance.roll(3) ? [] : [chance.pick(commands)]
    // Voiding takes the place of the whole sequence, so a bill is either voided straight after
    // saving or goes through the commands in their order.
    for (const command of chance.roll(12) ? [...firstCommands, ...further] : [voidBill]) run(command, saved.id)
  }
}

/** A sale is red-reversed, another is entered late, and the price at which the goods were bought is corrected. */
function correct(partner: string): void {
  // The goods are added after the random days were written, so none of the random bills can
  // contain them and the report row for them shows just the sales below.
  const pump = shop.addGoods('水泵')
  const enter = (kind: number, given: TradeBill) =>
    shop.command(shop.save(kind, given, consent).id, commandCodes.audit, consent).id
  // Three sales of 3 pieces follow, of which one is reversed. The test of the corrected price
  // therefore expects 9 - 3 = 6 pieces sold.
  const sell = (date: string) => enter(6, bill(partner, [line(pump, 3, 90)], { date }))
  const receipt = enter(2, bill(partner, [line(pump, 10, 70, { side: 'in' })], { date: '2026-05-10' }))
  sell('2026-05-20')
  shop.command(sell('2026-05-21'), commandCodes.reverse, consent)
  // Dated eight days before the receipt, when none of these goods had come in yet. Its cost can
  // only come from a receipt with a later date.
  sell('2026-05-02')
  // The receipt is un-audited before its lines are replaced, and read only afterwards, so that the
  // copy saved again below carries the state after this command.
  shop.command(receipt, commandCodes.unaudit, consent)
  const wrong = bills.get<TradeBill>(receipt)!
  // Everything but the lines is kept from the stored bill. The price changes from 70 to 57.77
  // after all three sales were entered, so their cost has to be computed again.
  enter(2, { ...wrong, lines: [line(pump, 10, 57.77, { side: 'in' })] })
}

/** A third of each receipt and delivery is invoiced; one of the invoices of each side is voided. */
async function invoice(): Promise<void> {
  // The index serves as the invoice type: bills of kind 2 get type 0 and those of kind 6 get type
  // 1. The invoicing test at the end pairs them in the same way.
  for (const [type, kind] of [2, 6].entries())
    for (const [place, one] of bills.find<TradeBill>({ kinds: [kind], status: [audited] }).entries()) {
      // A due amount of 100 gives an invoice of 33.33 and leaves the bill partly open. An amount
      // of 0 or 0.01 rounds to 0, and such a bill is skipped.
      const invoicePrice = round(one.due / 3, 2)
      if (!invoicePrice) continue
      const { id } = await shop.ask(`POST ${invoicePath}/add`, {
        type,
        invoiceTime: last,
        invoiceNumber: `FP${one.id}`,
        invoiceType: '2',
        invoiceWay: '1',
        invoicePrice,
        hmxCompanyId: one.hmxCompanyId,
        hmxInvoiceInfoList: [{ orderId: one.id, nowInvoiceAmount: invoicePrice }],
      })
      // Cancels the invoice of the second bill found, so that the register holds a cancelled
      // invoice beside those in force.
      if (place === 1) await shop.ask(`GET ${invoicePath}/invoiceCancel`, { invoiceId: id })
    }
}

async function writeMonth(seed: number): Promise<void> {
  // The clock is set before the business is created, so that its records do not depend on the real
  // date.
  vi.setSystemTime(`${last}T12:00`)
  shop = createBusiness()
  // Random deliveries do not follow what is in stock, and `correct` enters a sale dated before the
  // receipt of its goods.
  shop.setParameter('allow_negative_inventory', '1')
  shop.hire()
  const chance = createRandomChoices(shop, seed)
  // Ledger entries are kept in units, hence the conversion. The fields are shared by the four
  // entries, which differ only in ledger and subject.
  const opening = { reason: 'bill', amount: toUnits(openingBalance) } as const
  // The opening balances of records that are added later are posted on that day.
  postOpening('2026-05-15', {
    entries: [
      { ...opening, ledger: 'receivable', subject: chance.partner() },
      { ...opening, ledger: 'payable', subject: chance.partner() },
      { ...opening, ledger: 'carrierReceivable', subject: chance.carrier() },
      { ...opening, ledger: 'account', subject: '2' },
    ],
  })
  // The two days in April lie before the period, so balances at its start also contain earlier
  // bills, which must not appear in the figures of May. The list ends with 31 May and thus leaves
  // the clock on that day for everything that follows.
  for (const day of ['04-28', '04-30', ...'01 04 08 11 15 18 22 25 28 31'.split(' ').map((day) => `05-${day}`)])
    writeDay(chance, `2026-${day}`)
  // By chance, all bills of a kind may have been refused or taken back.
  const missing = () => kinds.filter((kind) => !ofMay(kind).length)
  // Writes only the kinds that still lack an audited bill, and gives up after 20 rounds. The first
  // test then names the kinds that are missing.
  for (let tries = 0; tries < 20 && missing().length; tries++) writeDay(chance, last, missing())
  // Comes before `invoice`, so that the receipt is invoiced with its corrected price and is not
  // un-audited while an invoice refers to it.
  correct(chance.partner())
  await invoice()
}

/** The period. Each page has its own field names for the first and the last day. */
const during = (from: string, to: string) => ({ [from]: first, [to]: last })
/**
 * Gives `{ startDate: '2026-05-01', endDate: '2026-05-31' }`; `times` holds the same days under
 * other names. A request must get the names that it reads.
 */
const dates = during('startDate', 'endDate')
const times = during('beginTime', 'endTime')
const stockDates = { startDate: `${first} 00:00:00`, finishDate: `${last} 23:59:59` }

const ask = (request: string, data?: object): Promise<Row> => shop.ask(request, data)

/** All rows, page after page as a list asks for them. */
async function rows(request: string, data: object = {}, pageNo = 1): Promise<Row[]> {
  // With ten rows a page, longer lists run over several pages, so running balances are also
  // checked across page borders. The page fields come last and replace any in `data`.
  const { records, pages } = await ask(request, { ...data, pageNo, pageSize: 10 })
  // A list of 25 rows is read as 10, 10 and 5, in the order of the pages. An empty list ends at
  // once, as page 1 is not below the number of pages.
  return pageNo < pages ? [...records, ...(await rows(request, data, pageNo + 1))] : records
}

/**
 * Rounding removes the noise of binary fractions, so 0.1 + 0.2 gives 0.3. Adding 0 turns -0 into
 * 0, which `toBe` and `toEqual` would otherwise treat as different. Without figures the result is
 * 0.
 */
const added = (...figures: number[]) =>
  round(
    figures.reduce((all, figure) => all + figure, 0),
    6,
  ) + 0
/**
 * `Number` also accepts figures sent as text. A misspelled field gives NaN, which `alike` rejects,
 * instead of a sum that silently leaves it out.
 */
const sum = (list: Row[], field: string) => added(...list.map((row) => Number(row[field])))

/** Expects the same figure at all places. A failure shows those that differ from the first one. */
function alike(places: Record<string, number>): void {
  const [figure] = Object.values(places)
  // Without this check, a field missing in all places would pass, since undefined equals
  // undefined.
  expect(figure).toSatisfy(Number.isFinite)
  expect(places).toEqual(Object.fromEntries(Object.keys(places).map((place) => [place, figure])))
}

/** Expects that each row of a statement continues the balance of the one before, and returns the last balance. */
function endOf(start: number, list: Row[], change: (row: Row) => number, balance: string): number {
  // The balance shown in a row becomes the start for the next one: from 300, a row that takes out
  // 3 must show 297. An empty list returns `start`, so accounts or goods without movements need no
  // special case.
  return list.reduce((before, row) => {
    expect(row[balance], row.orderNumber).toBe(added(before, change(row)))
    return row[balance]
  }, start)
}

/**
 * Beginnings of requests, to which the tests append an action. `cash` and `earnings` are complete
 * requests too, and lead to their details and totals with a suffix. `debts` has no method, because
 * it is used with both GET and POST.
 */
const stock = 'GET /hmxStorehouseGoods/hmxStorehouseGoods'
const sales = billKinds[billTypes.delivery].path
const debts = '/hmxCollectionPay/hmxCollectionPay'
const cash = 'POST /financialstatements/cashBankStatistics/countCashBankStatistics'
const earnings = 'POST /financialstatements/customercreationstatistics/count'
const settlements = `POST ${billKinds[billTypes.collection].path}`
/**
 * These are functions because there is no `shop` to ask until `beforeAll` has run.
 */
const statement = () => ask('POST /financialstatements/operatingstatements/count', dates)
const homeCard = () => ask('POST /homePage/operationsStatement/getOperationsStatementNew2', { ...times, type: 5 })

/**
 * Needs no end date, as the bills written here stop at `last`. Saved, voided and reversed bills
 * are left out by the status.
 */
const ofMay = (...kinds: number[]) => bills.find({ kinds, status: [audited], from: first }) as Row[]

/** The sum of the ledger entries that meet an SQL condition. No page shows them separately. */
const entered = (which: string) =>
  fromUnits(queryNumber(`SELECT sum(amount) FROM entry WHERE date BETWEEN ? AND ? AND ${which}`, first, last))

// The faked clock would otherwise stay in place after the last test.
afterAll(() => void vi.useRealTimers())

describe.for([3, 8])('a month of bills: %s', (seed) => {
  // The promise is returned so that the tests wait for the month to be written, which gets up to
  // 60 seconds.
  beforeAll(() => writeMonth(seed), 60_000)

  // Guards the other tests: for a kind without bills, their sums would all be 0 and agree without
  // proving anything.
  test('contains audited bills of every kind, and some that do not count', () => {
    expect(kinds.filter((kind) => !ofMay(kind).length)).toEqual([])
    for (const status of [billStatus.saved, billStatus.voided, billStatus.reversed])
      expect(bills.find({ status: [status] })).not.toEqual([])
  })

  // Six pieces at 57.77 cost 346.62. With the first price of 70 it would be 420, so a cost fixed
  // at the time of the sale fails here.
  test('a corrected purchase price becomes the cost of all sales of the goods, even back-dated ones', async () => {
    const sold = await rows(`GET ${sales}/saleStorehouseCount`, { ...times, countType: 2 })
    expect(sold.find(({ goodsName }) => goodsName === '水泵')).toMatchObject({
      saleNum: 6,
      costPrice: round(6 * 57.77, 2),
    })
  })

  test.for(['', '2'])('stock quantity and value in warehouse "%s"', async (storehouseId) => {
    const stockRows = await rows(`${stock}/storehouseGoods2`, { storehouseId })
    const moved = await rows(`${stock}/goodsOutSaleStore`, { ...stockDates, storehouseId })
    const byColor = await rows('GET /hmxGoods/colorSize/storeStatByColorSizeGoods', { storehouseId })
    // The colors are compared below only for goods that have such rows, so an empty list would go
    // unnoticed there.
    expect(byColor).not.toEqual([])
    for (const { id: goodsId, opNumber, stockPrice } of stockRows) {
      // Goods in stock must also be in the turnover list. If they are missing, reading `row` below
      // fails the test.
      const row = moved.find((one) => one.goodsId === goodsId)!
      const query = { ...stockDates, goodsId, storehouseId, showFlag: '1' }
      const ends = await ask(`${stock}/storehouseChangeDetailCount`, query)
      const ledger = await rows(`${stock}/storehouseChangeDetail`, query)
      const spread = (await ask(`${stock}/queryStorehouseGoodsDistributeByGoodsId`, { goodsId })) as Row[]
      // The distribution is asked for by goods alone, so its places are narrowed here when the
      // test is about one warehouse.
      const places = spread.filter((place) => !storehouseId || place.storehouseId === storehouseId)
      const cells = byColor.filter((one) => one.goodsId === goodsId)
      // The present stock can be compared with the end of the period because the clock stands on
      // its last day. The turnover must lead there as well: 300 before, 20 in and 50 out make 270.
      // Goods without color rows skip that comparison, as an empty sum would wrongly claim 0.
      alike({
        opNumber,
        warehouses: sum(places, 'storehouseNumber'),
        ledger: endOf(ends.preNumber, ledger, (one) => one.inNumber - one.outNumber, 'opNumber'),
        ledgerEnd: ends.finalNumber,
        ledgerRows: added(ends.preNumber, sum(ledger, 'zsNumber')),
        ledgerTotal: added(ends.preNumber, (await ask(`${stock}/storehouseChangeDetailTotal`, query)).zsNumber),
        turnoverEnd: row.finalNumber,
        turnover: added(row.beforeNumber, row.sumInNumber, -row.sumOutNumber),
        ...(cells.length && { colors: sum(cells, 'total') }),
      })
      // The same routes as for the quantity, but for the value at cost.
      alike({
        stockPrice,
        warehouses: sum(places, 'storePrice'),
        turnoverEnd: row.finalAccount,
        turnover: added(row.beforeAccount, row.sumInAccount, -row.sumOutAccount),
        // Outgoing goods have a positive value, like their quantity. Only cost adjustments have their own sign.
        ledger: added(
          row.beforeAccount,
          ...ledger.map(({ outNumber, sumCostPrice }) => (outNumber ? -sumCostPrice : sumCostPrice)),
        ),
      })
      expect(await ask(`${stock}/storehouseChangeDetailTotal`, query)).toMatchObject({
        inNumber: sum(ledger, 'inNumber'),
        outNumber: sum(ledger, 'outNumber'),
      })
    }
    expect(await ask(`${stock}/storehouseGoods2Total`, { storehouseId })).toMatchObject({
      totalCount: stockRows.length,
      opNumber: sum(stockRows, 'opNumber'),
      stockPrice: sum(stockRows, 'stockPrice'),
    })
  })

  test('opening balances lie before every period', async () => {
    // A year before the first bill, under all the names that the requests below use for its ends.
    // The openings were posted in May 2026 and must still count as the balance before it.
    const year = { beginDate: '2025-01-01', startDate: '2025-01-01', finishDate: '2025-12-31', endDate: '2025-12-31' }
    const [nail] = await rows(`${stock}/goodsOutSaleStore`, { ...year, keywords: '钉子' })
    expect(nail).toMatchObject({ beforeNumber: 300, beforeAccount: 1000, sumInNumber: 0, finalNumber: 300 })
    const moved = { ...year, goodsId: nail.goodsId }
    expect(await ask(`${stock}/storehouseChangeDetailCount`, moved)).toEqual({ preNumber: 300, finalNumber: 300 })
    // Account 2 is the one to which `writeMonth` posted its opening.
    expect((await rows(cash, year)).find(({ id }) => id === '2')).toMatchObject({
      beforeBalance: openingBalance,
      addCapital: 0,
      balance: openingBalance,
    })
    // One partner has the receivable and one the payable opening, so the totals of all partners
    // equal the single amount.
    expect(await ask(`GET ${debts}/sumPayAndCollectionPrice`, year)).toMatchObject({
      totalCollectionPrice: openingBalance,
      totalPaymentPrice: openingBalance,
    })
    const ofCarriers = await rows('GET /hmxExpress/statement/getExpressSettlementListApp')
    const opened = ofCarriers.filter(({ orderType_dictText }) => orderType_dictText === '期初')
    const { receivablePrice } = await ask(`POST ${debts}/queryHistoryLogisticsSum`, year)
    alike({ receivablePrice, opened: sum(opened, 'balance') })

    // No list shows them again as a movement.
    const joined = { ...year, startDate: '2026-05-15', beginDate: '2026-05-15', finishDate: last, endDate: last }
    // `joined` is spread last and replaces the dates of 2025 in `moved`. Its period starts on the
    // very day of the posting, when an opening would be listed if it were treated as a movement.
    // Searching the JSON text finds the label in whatever field it appears.
    for (const [request, query] of [
      [`${stock}/storehouseChangeDetail`, moved],
      [`${cash}Detail`, { bankId: '2' }],
      [`GET ${debts}/queryPayAndCollectionDetail`, {}],
      [`POST ${debts}/queryLogisticsVerify`, {}],
    ] as const)
      expect(JSON.stringify(await rows(request, { ...query, ...joined }))).not.toContain('期初')
  })

  test('revenue, cost and gross profit', async () => {
    const [whole, home] = [await statement(), await homeCard()]
    const heads = await rows(`POST ${sales}/saleStorehouseCountList`, { ...times, orderStatusStr: '5' })
    const lines = await rows(`POST ${sales}/salesMarginDetailList`, { ...times, orderStatus: '5' })
    const customers = await rows(earnings, dates)
    const moved = await rows(`${stock}/goodsOutSaleStore`, stockDates)
    // Adds up the value columns of several kinds of movement over all goods.
    const side = (...columns: string[]) => added(...columns.map((column) => sum(moved, `${column}Account`)))
    // However the sales are grouped, their cost and gross profit must add up to those of the
    // statement.
    for (const countType of [1, 2, 3]) {
      const sold = await rows(`GET ${sales}/saleStorehouseCount`, { ...times, countType })
      alike({ statement: whole.salesCost, sold: sum(sold, 'costPrice') })
      alike({ statement: whole.salesGrossProfit, sold: sum(sold, 'grossProfit') })
    }
    // The customer report shows the price before the discount, which has to be taken off: 100 less
    // 5 is the revenue of 95 that the statement has.
    alike({
      statement: whole.salesRevenue,
      lines: sum(lines, 'taxedAllPrice'),
      customers: added(sum(customers, 'salePrice'), -sum(customers, 'saleDiscountPrice')),
    })
    // Seen from the warehouse, the cost of sales is the value that left by sales and exchanges,
    // less the value that came back by returns and exchanges.
    alike({
      statement: whole.salesCost,
      heads: sum(heads, 'costPrice'),
      lines: sum(lines, 'totalCostPrice'),
      customers: sum(customers, 'saleCostPrice'),
      stock: added(side('saleOut', 'saleExchangeOut'), -side('saleBackIn', 'saleExchangeIn')),
    })
    alike({
      statement: whole.salesGrossProfit,
      home: home.salesGrossProfit,
      heads: sum(heads, 'salesMargin'),
      lines: sum(lines, 'grossProfit'),
      customers: sum(customers, 'saleGrossProfit'),
    })
    // This card has its own names for the dates. Its three figures are checked against the list of
    // bills: the amount, what is still open, and the number of bills.
    const card = await ask('GET /saleCount/saleCount/getSaleCountNew', during('startDateStr', 'endDateStr'))
    alike({ card: card.saleroom.saleroomNum, heads: sum(heads, 'receivablePrice') })
    alike({ card: card.collections.saleroomNum, heads: sum(heads, 'balance') })
    alike({ card: card.orders.saleroomNum, heads: heads.length })
  })

  // A function for building requests. Inside the test above, `heads` is a local list of rows
  // instead.
  const heads = (kind: number) => `GET ${billKinds[kind].path}/queryPageList`
  const recorded = (kind: number) => `GET ${billKinds[kind].path}/queryRecords`
  /** Each list with the fields of its total, the row fields that these sum, and the request for the total. */
  const totalled: [request: string, fields: Record<string, string>, total?: string][] = [
    ...[2, 5, 6, 12].map((kind): (typeof totalled)[0] => [heads(kind), { billAccount: 'billAccount' }]),
    [recorded(10), { sumNumber: 'sumNumber', sumPrice: 'sumPrice' }],
    [recorded(19), { changeMoney: 'changeMoney' }],
    [cash, { balance: 'balance' }],
    [earnings, { salePrice: 'salePrice', profit: 'profit' }, `${earnings}Sum`],
    [`${stock}/storehouseGoods2`, { opNumber: 'opNumber', stockPrice: 'stockPrice' }],
    ['GET /costOrder/analyze/queryPageList', { balance: 'balance' }],
  ]

  // Each of these filter sets is sent unchanged to all lists in `totalled` and to their totals, so
  // both sides are filtered alike.
  test.for<object>([
    { startDate: '2026-05-10', endDate: '2026-05-20', finishDate: '2026-05-20' },
    { hmxCompanyId: '1', fuzzyQueryParam: '甲' },
    { storehouseId: '1', sysUserId: '1' },
    { orderStatus: '0,10,20', groupByGoodsTypeFlag: '1' },
    { orderStatus: '10,20' },
    { hideRedRush: true, hideZfdj: true, hideZero: true },
  ])(
    'a total is the sum of the listed rows, of which voided and reversed bills count only among themselves: %o',
    async (query) => {
      // The total is requested with the suffix `Total` unless the entry names another request, as
      // `earnings` does.
      for (const [request, fields, total = `${request}Total`] of totalled) {
        const [list, sums] = [await rows(request, query), await ask(total, query)]
        // Rows without a status text, such as those of accounts or goods, are kept, because
        // undefined is not among the two labels.
        const inForce = list.filter(({ billStatus_dictText }) => !['已作废', '已红冲'].includes(billStatus_dictText))
        // With 100 in force and 40 voided, the total must be 100. If the filter leaves only the
        // voided bill, it must be 40.
        const counted = inForce.length ? inForce : list
        for (const [of, field] of Object.entries(fields)) alike({ [request]: sums[of], rows: sum(counted, field) })
      }
    },
  )

  test('net profit, expenses and income', async () => {
    const whole = await statement()
    // Both requests name the dates differently, yet each field of the two replies must agree.
    expect(await homeCard()).toEqual(whole)
    const customers = await rows(earnings, dates)
    const totals = await ask(`${earnings}Sum`, dates)
    for (const field of ['salePrice', 'saleGrossProfit', 'profit'])
      alike({ total: totals[field], rows: sum(customers, field) })
    // Entries without a partner cannot appear in the report by customer, so they are added to its
    // total to reach the profit of the whole business.
    const apart = (ledger: string) => entered(`ledger = '${ledger}' AND partner = ''`)
    // For example, revenue 1000, other income 50, cost 600 and expenses 150 leave a net profit of
    // 300.
    alike({
      statement: whole.pureProfit,
      parts: added(whole.salesRevenue, whole.otherRevenue, -whole.salesCost, -whole.feeCost),
      partners: added(totals.profit, apart('income'), -apart('expense')),
    })

    const sides = [
      [27, 'spendDetail', 'expense', whole.feeCost],
      [28, 'incomeDetail', 'income', whole.otherRevenue],
    ] as const
    for (const [type, action, ledger, all] of sides) {
      const path = 'GET /costOrder/analyze'
      const names = await rows(`${path}/queryPageList`, { ...dates, type })
      const billed = sum(ofMay(type), 'due')
      alike({
        total: (await ask(`${path}/queryPageListTotal`, { ...dates, type })).balance,
        rows: sum(names, 'balance'),
      })
      const notOnlySaved = { ...dates, orderType: type, orderStatus: '5,10,20' }
      // The path of kind 27 serves both sides. `orderType` in the query decides whether expenses
      // or income are listed.
      const listed = await ask(`GET ${billKinds[27].path}/orderManageListTotal`, notOnlySaved)
      alike({ billed, listed: listed.payPrice, names: added(sum(names, 'append'), -sum(names, 'reduce')) })
      // The three views arrange the same bills differently, so each must reach the billed amount
      // both in its rows and in its total.
      for (const view of [1, 2, 3]) {
        const query = { ...dates, type: view }
        const total = (await ask(`${path}/${action}Total`, query)).totalPrice
        alike({ billed, total, rows: sum(await rows(`${path}/${action}`, query), 'totalPrice') })
      }
      // The statement also contains entries that no bill of this kind has produced. Their subjects
      // start with a small letter, as `freight` and `fee` do, and `GLOB` picks them by that.
      alike({ all, withFixedItems: added(billed, entered(`ledger = '${ledger}' AND subject GLOB '[a-z]*'`)) })
    }
  })

  // Maps the two sides to the field names and request parts that the pages use for them, so that a
  // single test covers receivable and payable.
  const debtSides = [
    {
      ledger: 'receivable',
      count: 'Collection',
      booked: 'totalReceivablePrice',
      settled: 'totalSettlementPrice',
      balance: 'receivableBalance',
      total: 'allReceivablePrice',
      word: 'collection',
      before: 'totalCollectionPrice',
      type: '1',
      record: 'totalReceivable',
    },
    {
      ledger: 'payable',
      count: 'Payment',
      booked: 'totalPayPrice',
      settled: 'totalPaySettlementPrice',
      balance: 'payBalance',
      total: 'allPayPrice',
      word: 'payment',
      before: 'totalPaymentPrice',
      type: '4',
      record: 'totalPayable',
    },
  ] as const

  test.for(debtSides)('the $ledger balance of each partner', async (side) => {
    const summary = (name: string, by: string) => rows(`GET ${debts}/count${name}VoBy${by}`, { showGtZero: true })
    const [oneSide, both] = [await summary(side.count, 'Company'), await summary('PayAndCollection', 'Company')]
    // The rows repeat the total of the whole list, so the first one is enough. The total must not
    // depend on grouping by partner or by user, nor on showing one side or both.
    for (const list of [oneSide, both, await summary(side.count, 'User'), await summary('PayAndCollection', 'User')])
      alike({ first: oneSide[0][side.total], total: list[0][side.total], rows: sum(list, side.balance) })

    const time = during('beginDate', 'endDate')
    const byBill = 'queryPayAndCollectionDetail'
    const changed = (row: Row) => row[`${side.word}HappenPrice`]
    const before = async (query: object) =>
      (await ask(`GET ${debts}/sumPayAndCollectionPrice`, { ...time, ...query }))[side.before]
    // Walks the statement of one partner from its balance before the period and returns the last
    // balance. Hiding reversed bills must not change the result, as a bill and its reversal cancel
    // each other.
    async function reconciled(action: string, hmxCompanyId: string, hideRedRush: boolean) {
      const list = await rows(`GET ${debts}/${action}`, { ...time, hmxCompanyId, hideRedRush })
      return endOf(await before({ hmxCompanyId }), list, changed, `${side.word}Balance`)
    }
    const everybody = await rows(`GET ${debts}/${byBill}`, { ...time, hideRedRush: true })
    alike({ total: oneSide[0][side.total], everybody: added(await before({}), ...everybody.map(changed)) })
    for (const { userId: sysUserId } of members.find()) {
      const handled = await rows(`GET ${debts}/${byBill}`, { ...time, hideRedRush: true, sysUserId })
      expect(handled).not.toEqual([])
      // The rows of a handler must be equal to those in the full list, running balances included.
      // The filter hides rows but does not start a new balance.
      expect(everybody).toEqual(expect.arrayContaining(handled))
      alike({ all: await before({}), handler: await before({ sysUserId }) })
    }

    // Set for the calls of `checkCredit` at the end of the loop.
    shop.setParameter('prompt_credit_limit', '1')
    for (const { companyId: id, ...row } of oneSide) {
      const balance = row[side.balance]
      const open = await ask(`${settlements}/querySettlementOrderInfo`, {
        hmxCompanyId: id,
        settlementTypeId: side.type,
      })
      // `amongAll` takes the last row of the partner in the list of everybody, where the balance
      // runs separately for each partner. A partner without movements in May has no row there, and
      // the balance itself is used instead.
      alike({
        balance,
        bookedLessSettled: added(row[side.booked], -row[side.settled]),
        bothSides: both.find(({ companyId }) => companyId === id)![side.balance],
        byBill: await reconciled(byBill, id, false),
        amongAll: everybody.filter(({ companyId }) => companyId === id).at(-1)?.[`${side.word}Balance`] ?? balance,
        byLine: await reconciled('queryDetailForPayAndCollection', id, true),
        byLineWithReversed: await reconciled('queryDetailForPayAndCollection', id, false),
        openBills: sum(open as Row[], 'surplusPrice'),
        record: (await ask('GET /hmxCompany/hmxCompany/queryById', { id }))[side.record],
      })
      // The quota leaves room for exactly 100000 more. Using it up is allowed, and 0.01 beyond
      // that is refused, so the check must start from the same balance as the reports.
      partners.change(id, { [`${side.ledger}Quota`]: added(balance, 1e5) })
      const raise = (by: number) => () => checkCredit({ ledger: side.ledger, subject: id }, by)
      expect(raise(1e5)).not.toThrow()
      expect(raise(1e5 + 0.01)).toThrow('信用额度')
    }
  })

  test('the balance of each account, and the change of all', async () => {
    const accounts = await rows(cash, dates)
    for (const { id: bankId, beforeBalance, addCapital, reduceCapital, balance } of accounts)
      for (const hideRedRush of [true, false]) {
        // Read with and without bills that are only saved. These may be listed, but must leave the
        // last balance as it is.
        const moved = await rows(`${cash}Detail`, { ...dates, bankId, hideRedRush, hideUnVerify: true })
        const withSaved = await rows(`${cash}Detail`, { ...dates, bankId, hideRedRush, hideUnVerify: false })
        alike({
          balance,
          changed: added(beforeBalance, addCapital, -reduceCapital),
          withSaved: withSaved.at(-1)!.balance,
          movements: endOf(beforeBalance, moved, (row) => row.addCapital - row.reduceCapital, 'balance'),
        })
        // Compared only while reversed bills are hidden. Otherwise the rows would also contain
        // money that was booked and taken back, which changes the sums of the columns though not
        // the balance.
        if (hideRedRush) alike({ addCapital, movements: sum(moved, 'addCapital') })
      }
    alike({ total: (await ask(`${cash}Total`, dates)).balance, rows: sum(accounts, 'balance') })
    const { settlementAmount, paymentAmount } = await statement()
    // The change over all accounts must be explained by money settled and paid, plus the bills of
    // kind 19 and less those of kind 20.
    alike({
      accounts: added(sum(accounts, 'balance'), -sum(accounts, 'beforeBalance')),
      statement: added(settlementAmount, -paymentAmount, sum(ofMay(19), 'total'), -sum(ofMay(20), 'total')),
    })
  })

  test('the balance of each carrier, freight and fees', async () => {
    const summary = await rows(`POST ${debts}/sumReceivableLogistics`)
    for (const { id } of carriers.find()) {
      const query = { logisticsId: id, hideRedRush: true }
      // Everything before June includes all that was written, so this must equal the present
      // balance.
      const before = await ask(`POST ${debts}/queryHistoryLogisticsSum`, { ...query, startTime: '2026-06-01' })
      const list = await rows(`POST ${debts}/queryLogisticsVerify`, query)
      const single = await rows('GET /hmxExpress/statement/getExpressSettlementListApp', { expressId: id })
      const collected = single.filter(({ payCollectType }) => payCollectType === '物流代收款')
      const opened = single.filter(({ orderType_dictText }) => orderType_dictText === '期初')
      const record = await ask('GET /hmxExpress/hmxExpress/queryById', { id })
      const { receivablePrice, payPrice } = summary.find(({ expressId }) => expressId === id)!
      // The list of movements leaves out the opening, so it is added to reach the full receivable.
      alike({
        receivablePrice,
        record: record.allCollectPrice,
        rests: sum(collected, 'balance'),
        reconciled: added(sum(opened, 'balance'), sum(list, 'receiveSettlementPrice')),
        beforeJune: before.receivablePrice,
      })
      // The balances of `single` are signed, with what is owed to the carrier as negative. If 100
      // was collected and 30 is owed, they add up to 70, and 100 - 70 gives back the 30.
      alike({
        payPrice,
        record: record.allPayPrice,
        rests: added(sum(collected, 'balance'), -sum(single, 'balance')),
        reconciled: sum(list, 'paySettlementPrice'),
        beforeJune: before.payPrice,
      })
    }
    const charged = async (what: string) =>
      sum(await rows(`GET /hmxExpress/statement/getExpress${what}Expense`, dates), 'price')
    // Freight is compared in the report, in the ledger and on the bills themselves. Bills without
    // a carrier or a freight price count as 0.
    alike({
      report: await charged('Transport'),
      books: entered("subject = 'freight'"),
      bills: added(...ofMay(2, 3, 4, 6, 7, 8).map(({ logistics }) => logistics?.expressPrice ?? 0)),
    })
    alike({
      report: await charged('Service'),
      books: entered("subject = 'fee' AND kind IN (29, 30, 31)"),
      bills: sum(ofMay(29, 30, 31), 'serviceCharge'),
    })
  })

  // Names the requests and fields of the three kinds of orders. The production plan has no
  // execution report to name in `count`, and the test leaves out those comparisons for it.
  const orders = [
    {
      kind: 1,
      name: 'Purchase',
      load: 'getPurchaseOrderById',
      page: 'purchaseOrderPage',
      done: 'arrivalNumber',
      open: 'notArrivalNumber',
      count: 'purchaseCount',
    },
    {
      kind: 5,
      name: 'Sale',
      load: 'getOrderById',
      page: 'saleOrderPage',
      done: 'deliverNumber',
      open: 'notDeliverNumber',
      count: 'saleOrderCount',
    },
    {
      kind: 37,
      name: 'ProductionPlan',
      load: 'getOrderById',
      page: 'productionPlanOrderPage',
      done: 'finishedCount',
      open: 'unfinishCount',
      count: '',
    },
  ]

  test.for(orders)(
    'what is executed and open of an order: $name',
    async ({ kind, name, load, page, done, open, count }) => {
      const { path } = billKinds[kind]
      // Gives `PurchaseOrder`, `SaleOrder` or `ProductionPlan`, from which the names of the
      // request and of the list of lines are built.
      const entity = count ? `${name}Order` : name
      const listed = await rows(`POST ${path}/query${entity}Detail`, times)
      const whole = count ? await rows(`GET ${path}/${count}`, { ...times, type: 4 }) : []
      // The stored lines are needed for their `unitScale`. They are matched with the lines of the
      // reply by position, so both must have the same order.
      for (const { id, lines: stored } of ofMay(kind)) {
        const lines: Row[] = (await ask(`GET ${path}/${load}`, { id }))[page][`hmx${entity}InfoList`]
        const inReport = listed.filter(({ orderId }) => orderId === id)
        // Boxes of 12 with six decimals are exact to only four decimals in pieces.
        const inBasicUnits = (field: string) =>
          round(added(...lines.map((one, place) => one[field] * stored[place].unitScale)), 4)
        // The order and its lines are compared in the units entered, the execution report in basic
        // units. With 12 pieces a box, 0.333333 boxes are 3.999996 pieces, which only rounding to
        // four decimals makes equal to 4.
        for (const field of [done, open]) {
          alike({ order: sum(lines, field), lines: sum(inReport, field) })
          if (count)
            alike({ order: inBasicUnits(field), execution: round(whole.find((row) => row.id === id)![field], 4) })
        }
        if (!count) continue
        // The deliveries that refer to the order must add up to what it shows as done.
        const calling = await ask(`GET ${sales}/StorehouseExecutionDetailsList`, { hmxSaleOrderId: id })
        alike({ order: sum(lines, done), calling: sum(calling as Row[], 'number') })
      }
    },
  )

  // The index again gives the type, as in `invoice`: 0 for kind 2 and 1 for kind 6.
  test.for([2, 6].map((kind, type) => ({ kind, type })))(
    'what is invoiced of bills of kind $kind',
    async ({ kind, type }) => {
      const query = { type, invoiceStatus: 0 }
      const entries = await rows('GET /hmxInvoiceInfo/hmxInvoiceInfo/invoiceInfoQuery', { ...query, invoiceWay: 1 })
      const offered = (await ask(`GET ${billKinds[kind].path}/list`, {
        orderType: kind,
        orderStatus: 5,
        invoiceType: '',
      })) as Row[]
      // Without entries, the loop would compare nothing but zeros.
      expect(entries).not.toEqual([])
      for (const { orderNumber, invoicedOrderAmount, invoicableOrderAmount } of offered) {
        const own = entries.filter((entry) => entry.orderNumber === orderNumber)
        alike({ invoicedOrderAmount, entries: sum(own, 'nowInvoiceAmount') })
        // Any entry of a bill can tell what is left to invoice, so the first one is taken. Bills
        // without an invoice have no entry to compare.
        if (own.length) alike({ invoicableOrderAmount, entry: Number(own[0].uninvoicedAmount) })
      }
      // What the bills count as invoiced must equal the sum of the invoices themselves and the
      // total shown below their list.
      alike({
        picker: sum(offered, 'invoicedOrderAmount'),
        register: sum(await rows(`GET ${invoicePath}/list`, query), 'invoicePrice'),
        total: (await ask(`GET ${invoicePath}/listTotal`, query)).invoicePrice,
      })
    },
  )
})
