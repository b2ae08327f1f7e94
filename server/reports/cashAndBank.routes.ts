/*
 * Serves three routes over the money accounts: one row per account, the totals of those rows, and
 * the movements of a single account with the balance after each. The movement list merges two
 * kinds of rows in one source, while its running balance is computed from ledger entries alone and
 * joined to each row by date and id.
 */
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
import { aboutBill, filtersForBalances, runningBalances } from './statements'
import { amount, sumColumns } from './formats'

/** The balances of the money accounts, and their incoming and outgoing amounts. */

defineSchema(`CREATE INDEX IF NOT EXISTS bill_saved ON bill (date) WHERE status = ${billStatus.saved}`)

const menu = '现金银行统计表'
const onAccounts = "ledger = 'account'"

/**
 * withEarlier lets entries from before the period into the sums, so balance is the one at the end
 * of the period. The iif terms keep these entries out of incoming and outgoing.
 */
const accountBalances = summary({
  menu,
  // Ordered by account, so that SQLite need not sort the entries.
  source: entriesBySubject('account'),
  scope: { where: [onAccounts], withEarlier: true },
  by: byAccount,
  includeEmpty: true,
  sums: {
    balance: 'amount',
    incoming: `iif(${beforePeriod}, 0, max(amount, 0))`,
    outgoing: `iif(${beforePeriod}, 0, max(-amount, 0))`,
  },
  sortBy: { sum: 'balance', field: 'balance' },
  // The opening balance is calculated backwards. With 100 from earlier entries, 30 received and 20
  // paid, balance is 110, and 110 - 30 + 20 gives 100.
  figures: ({ balance, incoming, outgoing }) => ({
    beforeBalance: amount(balance - incoming + outgoing),
    balance: amount(balance),
    addCapital: amount(incoming),
    reduceCapital: amount(outgoing),
  }),
})

/** The entries of the accounts, and the payments of saved bills. These come last on their day and change no balance. */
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

/** Returns a function for the running balance of the account. It includes all bills, also those not listed. */
function runningBalance(query: ReportQuery) {
  // The entries before the period give the opening sums, from which runningBalances goes on.
  const [source, all, sums] = [entries('account'), filtersForBalances(query, 'account'), sumColumns('amount')]
  const openingBalances = select(source, all, { where: [onAccounts, beforePeriod], withEarlier: true }).sums(sums)
  return runningBalances(all, {
    source,
    scope: { where: [onAccounts, withoutOpenings], withReversed: true },
    sums,
    order: 'id',
    openingBalances,
  })
}

const movements = listing({
  menu,
  source: restrictedByBill(payments),
  scope: { withReversed: true },
  scopeOf: ({ data }) => ({
    where: [withoutOpenings, field.flag('隐藏未审核单据')(data.hideUnVerify) && 'NOT saved'],
    filters: { account: [field.found('账户', moneyAccounts)(data.bankId).id] },
  }),
  sums: sumColumns('amount'),
  // Ids of saved payments come from another table and cannot be compared with those of entries.
  // The largest integer stands for the end of the day, so such a row shows the balance after the
  // day's last entry.
  balancesAfter({ query }) {
    const balanceAfter = runningBalance(query)
    return ({ date, saved, id }) => balanceAfter(date, saved ? Number.MAX_SAFE_INTEGER : id)
  },
  // An entry of -20 that leaves 80 shows 100 before it, 80 after it and 20 as outgoing. A saved
  // payment has changed nothing, so its initial balance equals its balance.
  row({ bill: id, saved, partner }, context) {
    const { figures, balances } = context
    const partnerFields = aboutPartner(partner)
    return {
      ...partnerFields,
      hmxCompanyName: partnerFields.companyName,
      ...aboutBill(id, context),
      addCapital: amount(Math.max(figures.amount, 0)),
      reduceCapital: amount(Math.max(-figures.amount, 0)),
      initialBalance: amount(balances.amount - (saved ? 0 : figures.amount)),
      balance: amount(balances.amount),
    }
  },
})

const path = '/financialstatements/cashBankStatistics/countCashBankStatistics'

export default {
  [`POST ${path}`]: accountBalances.rows,
  [`POST ${path}Total`]: accountBalances.totals,
  [`POST ${path}Detail`]: movements.rows,
} satisfies Routes as Routes
