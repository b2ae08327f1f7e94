import type { Menu } from '@rules/menus'
import { hiddenFigure } from '@rules/exact'
import { defineSchema } from '../core/database'
// Imported first, because it creates the table of the index below.
import '../ledger/entries'
import { warehouses } from '../records/warehouses'
import type { ReportQuery } from './query'
import { turnoverBy } from './months'
import { queryRoute, withoutCosts } from './report'
import { select } from './selection'
import { entries, restrictedByBill, turnover } from './sources'
import { profit, sales } from './trade'
import { amount, sumColumns } from './formats'

/** The operating statement: revenue, costs, profit and payments of a period. */

defineSchema(`CREATE INDEX IF NOT EXISTS entry_in_time ON entry (
  ledger, live, date, reason, amount, subject, kind, partner, handler, posting, bill
)`)

/** The money entries of the warehouses that the user may see, for sums of a period. Balances need all entries. */
export const visibleEntries = restrictedByBill(entries())

const inLedger = (ledger: string) => ({ where: [`ledger = '${ledger}'`] })
const sumOf = (ledger: string, asked: ReportQuery) =>
  select(visibleEntries, asked, inLedger(ledger)).sums(sumColumns('amount')).amount

/** Collected and paid money. Opening balances, adjustments and transfers between accounts do not count. */
const moneyMoved = (asked: ReportQuery) =>
  select(visibleEntries, asked, { where: ["ledger = 'account'", "reason NOT IN ('bill', 'transfer')"] }).sums({
    collected: 'max(amount, 0)',
    paid: 'max(-amount, 0)',
  })

/** Whether the user may see all warehouses. Others get no net profit, since most expenses belong to no warehouse. */
export const seesAllWarehouses = ({ workplace }: ReportQuery) =>
  !workplace || warehouses.ids({}).every((id) => workplace.includes(id))

function resultsOf(asked: ReportQuery) {
  const sold = select(turnoverBy('handler'), { ...asked, kind: sales }).sums(sumColumns('worth', 'cost'))
  const [income, expense] = [sumOf('income', asked), sumOf('expense', asked)]
  const { collected, paid } = moneyMoved(asked)
  const { grossProfit, grossProfitRate } = profit(sold)
  return {
    salesRevenue: amount(sold.worth),
    otherRevenue: amount(income),
    sumRevenue: amount(sold.worth + income),
    salesCost: amount(sold.cost),
    feeCost: amount(expense),
    sumCost: amount(sold.cost + expense),
    pureProfit: seesAllWarehouses(asked) ? amount(sold.worth + income - sold.cost - expense) : hiddenFigure,
    salesGrossProfit: grossProfit,
    grossProfitMargin: grossProfitRate,
    settlementAmount: amount(collected),
    paymentAmount: amount(paid),
  }
}

const costs = ['salesCost', 'sumCost', 'pureProfit', 'salesGrossProfit', 'grossProfitMargin']

export const operatingStatement = (menu: Menu) =>
  queryRoute({ menu, over: turnover }, (_, { call, asked }) => withoutCosts(call, resultsOf(asked), costs))
