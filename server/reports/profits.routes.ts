import { billTypes } from '@rules/bill/numbers'
import { hiddenFigure } from '@rules/exact'
import { seesCosts } from '../access/books'
import { pageOf, type Routes } from '../core/api'
import { field } from '../core/input'
import type { ReportQuery } from './query'
import { aboutPartner, byCustomer } from './groupings'
import { turnoverBy } from './monthlyTurnover'
import { addSums, matchingIds, placeAmong, queryRoute, withoutCosts, type ReportContext } from './report'
import { operatingStatement, visibleEntries, seesAllWarehouses, sumsWithCosts } from './operatingStatement'
import { select, type Selection, type SumExpressions } from './selection'
import { profit, sales } from './trade'
import { amount, sumColumns } from './formats'

/** The profit of the business in a period, in total and by partner. */

const scope = { search: ['partner'] } as const
/** `found` and `lost` are the parts of `income` and `expense` that would reveal the cost of goods. */
const noEarnings = { net: 0, worth: 0, cost: 0, income: 0, expense: 0, found: 0, lost: 0 }
type Earnings = typeof noEarnings

const netProfit = ({ worth, cost, income, expense }: Earnings) => worth - cost + income - expense

/** The figures of a row, all without tax. The revenue is the sales minus the rebates. */
function figures(earnings: Earnings) {
  const { net, worth, cost, income, expense } = earnings
  const { grossProfit, grossProfitRate } = profit(earnings)
  return {
    salePrice: amount(net),
    saleDiscountPrice: amount(net - worth),
    saleCostPrice: amount(cost),
    saleGrossProfit: grossProfit,
    saleGrossProfitRate: grossProfitRate,
    otherIncome: amount(income),
    expense: amount(expense),
    profit: amount(netProfit(earnings)),
  }
}

const costs = ['saleCostPrice', 'saleGrossProfit', 'saleGrossProfitRate', 'profit']

function visibleFigures(earnings: Earnings, { call, query }: ReportContext) {
  const revealing = [...(earnings.found ? ['otherIncome'] : []), ...(earnings.lost ? ['expense'] : [])]
  const shown = { ...figures(earnings), ...(!seesAllWarehouses(query) && { profit: hiddenFigure }) }
  return withoutCosts(call, shown, [...costs, ...revealing])
}

/**
 * SQL condition for what customers paid with a bill, in advance or later. It includes what carriers collected from them,
 * since a carrier hands over the money of several customers at once.
 */
const fromCustomers = `ledger IN ('account', 'receivable') AND reason = iif(ledger = 'account', 'money', 'carrier')
  AND kind IN (${[...sales, billTypes.salesOrder, billTypes.collection, billTypes.plan]})`
/** A payment lowers the receivable. Refunds are negative. */
const paidByCustomers = "iif(ledger = 'account', amount, -amount)"

/** The sums of the entries that meet an SQL condition, by partner. */
const entriesByPartner = <Name extends string>(query: ReportQuery, condition: string, sums: SumExpressions<Name>) =>
  select(visibleEntries, { ...query, kind: undefined }, { ...scope, where: [condition, "partner <> ''"] }).groups(
    'partner',
    sums,
  )

/** The sums of all customers, and of other partners with income or expenses, the most profitable first. */
function earningsByPartner(sold: Selection, { call, query }: ReportContext): [partner: string, Earnings][] {
  const parts = [
    sold.groups('partner', sumColumns('net', 'worth', 'cost')),
    entriesByPartner(query, "ledger = 'income'", { income: sumsWithCosts.amount, found: sumsWithCosts.atCost }),
    entriesByPartner(query, "ledger = 'expense'", { expense: sumsWithCosts.amount, lost: sumsWithCosts.atCost }),
  ]
  const all = new Map(matchingIds({ by: byCustomer, scope }, query).map((id) => [id, noEarnings]))
  for (const part of parts) for (const [id, sums] of part) all.set(id, addSums(all.get(id) ?? noEarnings, sums))

  const onlyProfitable = field.flag('不显示未创利单位')(call.data.hideZero)
  const rank = seesCosts(call.member) && seesAllWarehouses(query) ? netProfit : ({ net }: Earnings) => net
  return [...all]
    .filter(([, earnings]) => !onlyProfitable || rank(earnings) > 0)
    .sort(([, one], [, other]) => rank(other) - rank(one))
}

const basis = { menu: '客户创利统计' as const, source: turnoverBy('partner'), kinds: sales, scope }

const rows = queryRoute(basis, (sold, context) => {
  const all = earningsByPartner(sold, context)
  const ids = all.map(([id]) => id)
  const { records, ...counts } = pageOf(all, context.call.data)
  const paid = entriesByPartner({ ...context.query, partner: records.map(([id]) => id) }, fromCustomers, {
    amount: paidByCustomers,
  })
  const rowsOfPage = records.map(([id, earnings]) => ({
    ...aboutPartner(id),
    ...visibleFigures(earnings, context),
    settlementPrice: amount(paid.get(id)?.amount ?? 0),
    ...placeAmong(ids, id),
  }))
  return { ...counts, records: rowsOfPage }
})

const totals = queryRoute(basis, (sold, context) => {
  const total = earningsByPartner(sold, context).reduce((sum, [, earnings]) => addSums(sum, earnings), noEarnings)
  return visibleFigures(total, context)
})

export default {
  'POST /financialstatements/operatingstatements/count': operatingStatement('经营状况报表'),
  'POST /financialstatements/customercreationstatistics/count': rows,
  'POST /financialstatements/customercreationstatistics/countSum': totals,
} satisfies Routes as Routes
