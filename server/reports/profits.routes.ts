import { billTypes } from '@rules/bill/numbers'
import { hiddenFigure } from '@rules/exact'
import { seesCosts } from '../access/books'
import { pageOf, type Routes } from '../core/api'
import { field } from '../core/input'
import type { ReportQuery } from './query'
import { aboutPartner, byCustomer } from './groupings'
import { turnoverBy } from './months'
import { added, idleOf, reading, withoutCosts, type Context } from './report'
import { operatingStatement, ownEntries, seesAllSales } from './results'
import { select, type Selection } from './selection'
import { profit, sales } from './trade'
import { amount, summed } from './formats'

/** What the business has earned in a time, as a whole and with each partner. */

const scope = { search: ['partner'] } as const
const nothing = { net: 0, worth: 0, cost: 0, income: 0, expense: 0 }
type Earned = typeof nothing

const netProfit = ({ worth, cost, income, expense }: Earned) => worth - cost + income - expense

/** All without the tax: the sales less the rebates are the revenue. */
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

const shown = (earned: Earned, { call, asked }: Context) =>
  withoutCosts(call, { ...figures(earned), ...(!seesAllSales(asked) && { profit: hiddenFigure }) }, costs)

/** What customers pay with their bills, in advance and afterwards, less what they get back. */
const fromCustomers = `ledger = 'account' AND reason = 'money' AND kind IN (${[...sales, billTypes.salesOrder, billTypes.collection, billTypes.plan]})`

const entered = (asked: ReportQuery, name: string, which: string) =>
  select(ownEntries, { ...asked, kind: undefined }, { ...scope, where: [which, "partner <> ''"] }).groups('partner', {
    [name]: 'amount',
  })

/** Every customer, and whoever else has brought income or expense. The best come first. */
function earnings(sold: Selection, { call, asked }: Context): [partner: string, Earned][] {
  const parts = [
    sold.groups('partner', summed('net', 'worth', 'cost')),
    ...['income', 'expense'].map((ledger) => entered(asked, ledger, `ledger = '${ledger}'`)),
  ]
  const all = new Map(idleOf({ by: byCustomer, scope }, asked).map((id) => [id, nothing]))
  for (const part of parts) for (const [id, sums] of part) all.set(id, added(all.get(id) ?? nothing, sums))

  const hidesIdle = field.flag('不显示未创利单位')(call.data.hideZero)
  const rank = seesCosts(call.member) && seesAllSales(asked) ? netProfit : ({ net }: Earned) => net
  return [...all]
    .filter(([, earned]) => !hidesIdle || rank(earned) > 0)
    .sort(([, one], [, other]) => rank(other) - rank(one))
}

const basis = { menu: '客户创利统计' as const, over: turnoverBy('partner'), kinds: sales, scope }

const rows = reading(basis, (sold, context) => {
  const { records, ...counts } = pageOf(earnings(sold, context), context.call.data)
  const paid = entered({ ...context.asked, partner: records.map(([id]) => id) }, 'amount', fromCustomers)
  const written = records.map(([id, earned]) => ({
    ...aboutPartner(id),
    ...shown(earned, context),
    settlementPrice: amount(paid.get(id)?.amount ?? 0),
  }))
  return { ...counts, records: written }
})

const totals = reading(basis, (sold, context) => {
  const together = earnings(sold, context).reduce((all, [, earned]) => added(all, earned), nothing)
  return shown(together, context)
})

export default {
  'POST /financialstatements/operatingstatements/count': operatingStatement('经营状况报表'),
  'POST /financialstatements/customercreationstatistics/count': rows,
  'POST /financialstatements/customercreationstatistics/countSum': totals,
} satisfies Routes as Routes
