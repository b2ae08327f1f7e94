import { billStatus } from '@rules/bill/types'
import type { Routes } from '../core/api'
import { defineSchema } from '../core/database'
import { field } from '../core/input'
import { moneyAccounts } from '../records/moneyAccounts'
import type { ReportQuery } from './query'
import { aboutPartner, byAccount } from './groupings'
import { listing, summary } from './report'
import { beforeTime, ifAsked, select, sinceBeginning } from './selection'
import { entries, entriesBySubject, inBillsWarehouse, type Source } from './sources'
import { aboutBill, following } from './statements'
import { amount, summed } from './formats'

/** What the money accounts hold, and what came in and went out. */

defineSchema(`CREATE INDEX IF NOT EXISTS bill_saved ON bill (date) WHERE status = ${billStatus.saved}`)

const menu = '现金银行统计表'
const onAccounts = "ledger = 'account'"

const balances = summary({
  menu,
  // Account by account, so that nothing has to be sorted.
  over: entriesBySubject('account'),
  scope: { where: [onAccounts], withEarlier: true },
  by: byAccount,
  withIdle: true,
  sums: {
    balance: 'amount',
    came: `iif(${beforeTime}, 0, max(amount, 0))`,
    went: `iif(${beforeTime}, 0, max(-amount, 0))`,
  },
  largest: { sum: 'balance', shownAs: 'balance' },
  figures: ({ balance, came, went }) => ({
    beforeBalance: amount(balance - came + went),
    balance: amount(balance),
    addCapital: amount(came),
    reduceCapital: amount(went),
  }),
})

/** A bill that is only saved stands behind the entries of its day, and moves no balance. */
const payments: Source = {
  table: 'payments',
  rows: `SELECT date, 0 AS saved, id, kind, bill, partner, subject, amount, live
    FROM entry WHERE ${onAccounts} AND ${ifAsked('account', '+subject')}
    UNION ALL SELECT date, 1, payment.rowid, kind, bill, partner, account, amount, CAST(1 AS INTEGER)
    FROM bill CROSS JOIN payment ON payment.bill = bill.id WHERE status = ${billStatus.saved} AND amount`,
  columns: { date: 'date', kind: 'kind', account: 'subject' },
  sequence: ['saved', 'id'],
  keepsReversed: true,
}

/** The balance is that of the account, whichever bills are listed. */
function balanceThrough(asked: ReportQuery) {
  const [over, whole, sums] = [entries('account'), { ...asked, kind: undefined }, summed('amount')]
  const start = select(over, whole, { where: [onAccounts, beforeTime], withEarlier: true }).sums(sums)
  return following(whole, {
    over,
    scope: { where: [onAccounts, sinceBeginning], withReversed: true },
    sums,
    order: 'id',
    start,
  })
}

const movements = listing({
  menu,
  over: inBillsWarehouse(payments),
  scope: { withReversed: true },
  scopeOf: ({ data }) => ({
    where: [sinceBeginning, field.flag('隐藏未审核单据')(data.hideUnVerify) && 'NOT saved'],
    asks: { account: [field.found('账户', moneyAccounts)(data.bankId).id] },
  }),
  sums: summed('amount'),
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
