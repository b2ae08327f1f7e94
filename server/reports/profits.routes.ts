import { billTypes } from '@rules/bill/numbers'
import { hiddenFigure } from '@rules/exact'
import { seesCosts } from '../access/books'
import { pageOf, type Routes } from '../core/api'
import { field } from '../core/input'
import type { ReportQuery } from './query'
import { aboutPartner, byCustomer } from './groupings'
import { turnoverBy } from './months'
import { addSums, matchingIds, queryRoute, withoutCosts, type Context } from './report'
import { operatingStatement, visibleEntries, seesAllWarehouses } from './results'
import { select, type Selection } from './selection'
import { profit, sales } from './trade'
import { amount, sumColumns } from './formats'

/** The profit of the business in a period, as a whole and by partner. */

const scope = { search: ['partner'] } as const
const nothing = { net: 0, worth: 0, cost: 0, income: 0, expense: 0 }
type Earned = typeof nothing

const netProfit = ({ worth, cost, income, expense }: Earned) => worth - cost + income - expense

/** The figures of a row, all without tax. Revenue is sales less rebates. */
function figures(earned: Earned) {
  const { net, worth, cost, income, expense } = earned
  const { grossProfit, grossProfitRate } = profit(earned)
  return {
    salePrice: amount(net),
    saleDiscountPrice: amount(net - worth),
    saleCostPrice: amount(cost),
    saleGrossProfit: grossProfit,
    saleGrossProfitRate: grossProfitRate,
    otherIncome: amount(income),
    expense: amount(expense),
    profit: amount(netProfit(earned)),
  }
}

const costs = ['saleCostPrice', 'saleGrossProfit', 'saleGrossProfitRate', 'profit']

const visibleFigures = (earned: Earned, { call, asked }: Context) =>
  withoutCosts(call, { ...figures(earned), ...(!seesAllWarehouses(asked) && { profit: hiddenFigure }) }, costs)

/** SQL condition for what customers paid with a bill, in advance or later. Refunds are negative. */
const fromCustomers = `ledger = 'account' AND reason = 'money' AND kind IN (${[...sales, billTypes.salesOrder, billTypes.collection, billTypes.plan]})`

const entriesByPartner = (asked: ReportQuery, name: string, which: string) =>
  select(visibleEntries, { ...asked, kind: undefined }, { ...scope, where: [which, "partner <> ''"] }).groups(
    'partner',
    {
      [name]: 'amount',
    },
  )

/** The sums of all customers, and of other partners with income or expenses, the most profitable first. */
function earnings(sold: Selection, { call, asked }: Context): [partner: string, Earned][] {
  const parts = [
    sold.groups('partner', sumColumns('net', 'worth', 'cost')),
    ...['income', 'expense'].map((ledger) => entriesByPartner(asked, ledger, `ledger = '${ledger}'`)),
  ]
  const all = new Map(matchingIds({ by: byCustomer, scope }, asked).map((id) => [id, nothing]))
  for (const part of parts) for (const [id, sums] of part) all.set(id, addSums(all.get(id) ?? nothing, sums))

  const hidesIdle = field.flag('不显示未创利单位')(call.data.hideZero)
  const rank = seesCosts(call.member) && seesAllWarehouses(asked) ? netProfit : ({ net }: Earned) => net
  return [...all]
    .filter(([, earned]) => !hidesIdle || rank(earned) > 0)
    .sort(([, one], [, other]) => rank(other) - rank(one))
}

const basis = { menu: '客户创利统计' as const, over: turnoverBy('partner'), kinds: sales, scope }

const rows = queryRoute(basis, (sold, context) => {
  const { records, ...counts } = pageOf(earnings(sold, context), context.call.data)
  const paid = entriesByPartner({ ...context.asked, partner: records.map(([id]) => id) }, 'amount', fromCustomers)
  const written = records.map(([id, earned]) => ({
    ...aboutPartner(id),
    ...visibleFigures(earned, context),
    settlementPrice: amount(paid.get(id)?.amount ?? 0),
  }))
  return { ...counts, records: written }
})

const totals = queryRoute(basis, (sold, context) => {
  const together = earnings(sold, context).reduce((all, [, earned]) => addSums(all, earned), nothing)
  return visibleFigures(together, context)
})

export default {
  'POST /financialstatements/operatingstatements/count': operatingStatement('经营状况报表'),
  'POST /financialstatements/customercreationstatistics/count': rows,
  'POST /financialstatements/customercreationstatistics/countSum': totals,
} satisfies Routes as Routes
