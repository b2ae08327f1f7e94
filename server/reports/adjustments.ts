import { billKinds } from '@rules/bill/kinds'
import { billGroups } from '@rules/bill/numbers'
import { text } from '../core/api'
import { sql } from '../core/database'
import { accountName } from '../records/moneyAccounts'
import type { BillReader } from './billRows'

/** What the lists tell of the bills with which money moves or a balance is set by hand. */

/** The names of the accounts that a bill moves, saved or audited. */
export function accountsOf(bill: unknown): string {
  const rows = sql('SELECT DISTINCT account FROM payment WHERE bill = ?').all(bill) as { account: string }[]
  return rows.map(({ account }) => accountName(account)).join(';')
}

/** `bill` is the column that names the bill, `accounts` the value that holds their ids. */
export const throughAccount = (bill: string, accounts = 'account') =>
  `${bill} IN (SELECT bill FROM payment WHERE account IN (SELECT value FROM json_each(:${accounts})))`

interface Change {
  name: string
  amount: unknown
  remark: unknown
}

/** One amount of such a bill, under the names of both the funds and the debts. */
export function changeRow(kind: number, { head }: ReturnType<BillReader>, { name, amount, remark }: Change) {
  return {
    changeTypeName: name,
    feeTypeName: name,
    changeMoney: amount,
    feeMoney: amount,
    billAccount: amount,
    infoRemark: remark,
    remark,
    mainRemark: head.remark,
    changeRemark: head.remark,
    billTypeText: billKinds[kind].name,
    billStatusText: head.billStatus_dictText,
    sysUserName: head.sysUserId_dictText,
    accountId_dictText: accountsOf(head.id),
    commitTime: head.createOrderDate,
    createTime: head.createOrderDate,
  }
}

export const nameOf = (line: object): string => text((line as { name?: string }).name)

/** A whole bill reads like one of its lines; other kinds have nothing to add. */
export function wholeAdjustment(kind: number, bill: ReturnType<BillReader>) {
  if (![...billGroups.funds, ...billGroups.debts].includes(kind)) return {}
  const name = bill.lines().map(nameOf).join(';')
  return changeRow(kind, bill, { name, amount: bill.head.billAccount, remark: bill.head.summary })
}
