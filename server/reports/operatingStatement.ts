import type { Menu } from '@rules/menus'
import { hiddenFigure } from '@rules/exact'
import { defineSchema } from '../core/database'
// Imported first, because it creates the table of the index below.
import { accounts } from '../ledger/entries'
import { warehouses } from '../records/warehouses'
import type { ReportQuery } from './query'
import { turnoverBy } from './monthlyTurnover'
import { queryRoute, withoutCosts, type ReportContext } from './report'
import { select } from './selection'
import { entries, restrictedByBill, turnover } from './sources'
import { profit, sales } from './trade'
import { amount, sumColumns } from './formats'

/** The operating statement: revenue, costs, profit and payments of a period. */

defineSchema(`CREATE INDEX IF NOT EXISTS entry_in_time ON entry (
  ledger, live, date, reason, amount, subject, kind, partner, handler, posting, bill
)`)

/** The money entries of bills in the user's warehouses, for the sums of a period. Balances include all entries. */
export const visibleEntries = restrictedByBill(entries())

const inLedger = (ledger: string) => ({ where: [`ledger = '${ledger}'`] })
/** Goods that were lost or found count at their cost. */
const stockDifferences = [accounts.overflow, accounts.loss, accounts.costDifference]
const isStockDifference = `subject IN (${stockDifferences.map(({ subject }) => `'${subject}'`)})`
/** The sum of income or expenses, and how much of it would reveal the cost of goods. */
export const sumsWithCosts = { amount: 'amount', atCost: `iif(${isStockDifference}, abs(amount), 0)` }
const sumOf = (ledger: string, query: ReportQuery) =>
  select(visibleEntries, query, inLedger(ledger)).sums(sumsWithCosts)

/** Collected and paid money. Opening balances, adjustments and transfers between accounts do not count. */
const moneyMoved = (query: ReportQuery) =>
  select(visibleEntries, query, { where: ["ledger = 'account'", "reason NOT IN ('bill', 'transfer')"] }).sums({
    collected: 'max(amount, 0)',
    paid: 'max(-amount, 0)',
  })

/** Only users who may see all warehouses get a net profit, since most expenses belong to no warehouse. */
export const seesAllWarehouses = ({ workplace }: ReportQuery) =>
  !workplace || warehouses.ids({}).every((id) => workplace.includes(id))

const costs = ['salesCost', 'sumCost', 'pureProfit', 'salesGrossProfit', 'grossProfitMargin']

function statementOf({ call, query }: ReportContext) {
  const sold = select(turnoverBy('handler'), { ...query, kind: sales }).sums(sumColumns('worth', 'cost'))
  const [{ amount: income, atCost: found }, { amount: expense, atCost: lost }] = [
    sumOf('income', query),
    sumOf('expense', query),
  ]
  const { collected, paid } = moneyMoved(query)
  const { grossProfit, grossProfitRate } = profit(sold)
  const statement = {
    salesRevenue: amount(sold.worth),
    otherRevenue: amount(income),
    sumRevenue: amount(sold.worth + income),
    salesCost: amount(sold.cost),
    feeCost: amount(expense),
    sumCost: amount(sold.cost + expense),
    pureProfit: seesAllWarehouses(query) ? amount(sold.worth + income - sold.cost - expense) : hiddenFigure,
    salesGrossProfit: grossProfit,
    grossProfitMargin: grossProfitRate,
    settlementAmount: amount(collected),
    paymentAmount: amount(paid),
  }
  const revealing = [...(found ? ['otherRevenue', 'sumRevenue'] : []), ...(lost ? ['feeCost'] : [])]
  return withoutCosts(call, statement, [...costs, ...revealing])
}

export const operatingStatement = (menu: Menu) =>
  queryRoute({ menu, source: turnover }, (_, context) => statementOf(context))
