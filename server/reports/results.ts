import type { Menu } from '@rules/menus'
import { hiddenFigure } from '@rules/exact'
import { defineSchema } from '../core/database'
// Its table has to stand before the index below.
import '../ledger/entries'
import { warehouses } from '../records/warehouses'
import type { ReportQuery } from './query'
import { turnoverBy } from './months'
import { reading, withoutCosts } from './report'
import { select } from './selection'
import { entries, inBillsWarehouse, turnover } from './sources'
import { profit, sales } from './trade'
import { amount, summed } from './formats'

/** How the business went in a time. */

defineSchema(`CREATE INDEX IF NOT EXISTS entry_in_time ON entry (
  ledger, live, date, reason, amount, subject, kind, partner, handler, posting, bill
)`)

/** What happened in a time, unlike a balance, can be told for some warehouses alone. */
export const ownEntries = inBillsWarehouse(entries())

const inLedger = (ledger: string) => ({ where: [`ledger = '${ledger}'`] })
const sumOf = (ledger: string, asked: ReportQuery) =>
  select(ownEntries, asked, inLedger(ledger)).sums(summed('amount')).amount

/** Openings, what is set by hand and what only goes from one account to another is neither collected nor paid. */
const moneyMoved = (asked: ReportQuery) =>
  select(ownEntries, asked, { where: ["ledger = 'account'", "reason NOT IN ('bill', 'transfer')"] }).sums({
    collected: 'max(amount, 0)',
    paid: 'max(-amount, 0)',
  })

/** Most expenses belong to no warehouse: whoever sees the sales of only some has nothing to set them against. */
export const seesAllSales = ({ workplace }: ReportQuery) =>
  !workplace || warehouses.ids({}).every((id) => workplace.includes(id))

function resultsOf(asked: ReportQuery) {
  const sold = select(turnoverBy('handler'), { ...asked, kind: sales }).sums(summed('worth', 'cost'))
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
    pureProfit: seesAllSales(asked) ? amount(sold.worth + income - sold.cost - expense) : hiddenFigure,
    salesGrossProfit: grossProfit,
    grossProfitMargin: grossProfitRate,
    settlementAmount: amount(collected),
    paymentAmount: amount(paid),
  }
}

const costs = ['salesCost', 'sumCost', 'pureProfit', 'salesGrossProfit', 'grossProfitMargin']

export const operatingStatement = (menu: Menu) =>
  reading({ menu, over: turnover }, (_, { call, asked }) => withoutCosts(call, resultsOf(asked), costs))
