import { billStatus } from '@rules/bill/types'
import type { Routes } from '../core/api'
import { defineSchema } from '../core/database'
import { field } from '../core/input'
import { moneyAccounts } from '../records/moneyAccounts'
import type { ReportQuery } from './query'
import { aboutPartner, byAccount } from './groupings'
import { listing, summary } from './report'
import { beforePeriod, matchesFilter, select, withoutOpenings } from './selection'
import { entries, entriesBySubject, restrictedByBill, type Source } from './sources'
import { aboutBill, runningBalances } from './statements'
import { amount, sumColumns } from './formats'

/** The balances of the money accounts, and their incoming and outgoing amounts. */

defineSchema(`CREATE INDEX IF NOT EXISTS bill_saved ON bill (date) WHERE status = ${billStatus.saved}`)

const menu = '现金银行统计表'
const onAccounts = "ledger = 'account'"

const balances = summary({
  menu,
  // Ordered by account, so that SQLite need not sort the entries.
  over: entriesBySubject('account'),
  scope: { where: [onAccounts], withEarlier: true },
  by: byAccount,
  withIdle: true,
  sums: {
    balance: 'amount',
    came: `iif(${beforePeriod}, 0, max(amount, 0))`,
    went: `iif(${beforePeriod}, 0, max(-amount, 0))`,
  },
  largest: { sum: 'balance', shownAs: 'balance' },
  figures: ({ balance, came, went }) => ({
    beforeBalance: amount(balance - came + went),
    balance: amount(balance),
    addCapital: amount(came),
    reduceCapital: amount(went),
  }),
})

/** The entries of the accounts, and the payments of saved bills, which come last on their day and change no balance. */
const payments: Source = {
  table: 'payments',
  rows: `SELECT date, 0 AS saved, id, kind, bill, partner, subject, amount, live
    FROM entry WHERE ${onAccounts} AND ${matchesFilter('account', '+subject')}
    UNION ALL SELECT date, 1, payment.rowid, kind, bill, partner, account, amount, CAST(1 AS INTEGER)
    FROM bill CROSS JOIN payment ON payment.bill = bill.id WHERE status = ${billStatus.saved} AND amount`,
  columns: { date: 'date', kind: 'kind', account: 'subject' },
  sequence: ['saved', 'id'],
  keepsReversed: true,
}

/** The running balance of the account. It includes all kinds of bills, also those that are not listed. */
function balanceThrough(asked: ReportQuery) {
  const [over, whole, sums] = [entries('account'), { ...asked, kind: undefined }, sumColumns('amount')]
  const start = select(over, whole, { where: [onAccounts, beforePeriod], withEarlier: true }).sums(sums)
  return runningBalances(whole, {
    over,
    scope: { where: [onAccounts, withoutOpenings], withReversed: true },
    sums,
    order: 'id',
    start,
  })
}

const movements = listing({
  menu,
  over: restrictedByBill(payments),
  scope: { withReversed: true },
  scopeOf: ({ data }) => ({
    where: [withoutOpenings, field.flag('隐藏未审核单据')(data.hideUnVerify) && 'NOT saved'],
    asks: { account: [field.found('账户', moneyAccounts)(data.bankId).id] },
  }),
  sums: sumColumns('amount'),
  balancesAfter({ asked }) {
    const upTo = balanceThrough(asked)
    return ({ date, saved, id }) => upTo(date, saved ? Number.MAX_SAFE_INTEGER : id)
  },
  row({ bill: id, saved, partner }, context) {
    const { own, balances } = context
    const ofPartner = aboutPartner(partner)
    return {
      ...ofPartner,
      hmxCompanyName: ofPartner.companyName,
      ...aboutBill(id, context),
      addCapital: amount(Math.max(own.amount, 0)),
      reduceCapital: amount(Math.max(-own.amount, 0)),
      initialBalance: amount(balances.amount - (saved ? 0 : own.amount)),
      balance: amount(balances.amount),
    }
  },
})

const path = '/financialstatements/cashBankStatistics/countCashBankStatistics'

export default {
  [`POST ${path}`]: balances.rows,
  [`POST ${path}Total`]: balances.totals,
  [`POST ${path}Detail`]: movements.rows,
} satisfies Routes as Routes
