/*
 * Answers the home page with sales, profit and payments for a time, and with counts of bills,
 * partners and stock. The sales figures come from turnover rows of bill kinds 6, 7 and 8 in the
 * current book, limited by dates from the request. statement folds the rows into one total and
 * passes it through the cost filter, while saleCount keeps them by bill and partner to count
 * distinct ones. Sums stay in ledger units until the result is written.
 */
import { round } from '../../src/common/exact'
import { needs, text, type Call, type Routes } from '../api'
import { fromUnits } from '../ledger/figures'
import { profitOf, turnoverBy, type Turnover } from '../ledger/turnover'
import { day } from '../reports/filter'
import { hidden, withoutCosts } from '../reports/rows'
import { moneyMoved, owedOn } from '../reports/money'
import { profitRate } from '../reports/sales'
import { lyingByGoods } from '../reports/stock'
import { goods } from '../goods'

/** How the business went in a time, on the cards of the home page. */

const sales = [6, 7, 8]
/**
 * Adding and subtracting happen in units first, so each amount is rounded only once, here.
 */
const cents = (units: number) => round(fromUnits(units), 2)
/**
 * As text, '0' sorts before and '9' after a date such as 2024-05-01, so a bound that is not given
 * leaves that side open.
 */
const range = ({ data }: Call, from: string, to: string) => ({ from: day(data, from) || '0', to: day(data, to) || '9' })

/**
 * The keys come from sum alone, so a field missing from the starting value would silently drop out
 * of the total.
 */
const add = (sum: Turnover, row: Turnover) =>
  Object.fromEntries(
    Object.entries(sum).map(([key, value]) => [key, value + row[key as keyof Turnover]]),
  ) as unknown as Turnover
/**
 * Also the result when nothing was sold: reduce on an empty list without a starting value would
 * throw.
 */
const none: Turnover = { number: 0, list: 0, net: 0, tax: 0, gross: 0, rebate: 0, cost: 0, given: 0, giftPrice: 0 }

/**
 * withoutCosts works on lists, so the single row goes in as a list of one. Profit must be named
 * there along with cost, because revenue less profit would give the cost away.
 */
function statement(call: Call) {
  const time = range(call, 'beginTime', 'endTime')
  const book = call.book.id
  const sold = turnoverBy(['kind'], { book, kinds: sales, ...time }).reduce<Turnover>(add, none)
  const profit = cents(profitOf(sold))
  const { received, paid } = moneyMoved(book, time)
  const row = {
    sumRevenue: cents(sold.net - sold.rebate),
    sumCost: cents(sold.cost) as number | typeof hidden,
    pureProfit: profit,
    salesGrossProfit: profit,
    grossProfitMargin: profitRate(sold),
    settlementAmount: cents(received),
    paymentAmount: cents(paid),
  }
  return withoutCosts(call, [row], ['sumCost', 'pureProfit', 'salesGrossProfit', 'grossProfitMargin'])[0]
}

/**
 * Takes gross less rebate, where statement takes net less rebate, so the two sales figures may
 * differ. Goods with nothing lying count as 0.
 */
function saleCount(call: Call) {
  const time = range(call, 'startDateStr', 'endDateStr')
  const rows = turnoverBy(['bill', 'partner'], { book: call.book.id, kinds: sales, ...time })
  const counted = (saleroomNum: number) => ({ saleroomNum })
  const own = goods.ids({ match: { hmxAccountBookId: text(call.book.id) } })
  const lying = lyingByGoods('')
  return {
    saleroom: counted(cents(rows.reduce((sum, { gross, rebate }) => sum + gross - rebate, 0))),
    orders: counted(new Set(rows.map(({ bill }) => bill)).size),
    customers: counted(new Set(rows.map(({ partner }) => partner)).size),
    collections: counted(cents(owedOn(call.book.id, sales, time))),
    repertoryNum: fromUnits(own.reduce((sum, id) => sum + (lying.get(id)?.number ?? 0), 0)),
  }
}

export default {
  'POST /homePage/operationsStatement/getOperationsStatementNew2': needs('经营报表', 'view', statement),
  'GET /saleCount/saleCount/getSaleCountNew': needs('销售状况', 'view', saleCount),

  'GET /hmxRequestForm/hmxRequestForm/getRequestForm': () => [],
} satisfies Routes as Routes
