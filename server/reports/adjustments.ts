import { billKinds } from '@rules/bill/kinds'
import { billGroups } from '@rules/bill/numbers'
import { text } from '../core/api'
import { sql } from '../core/database'
import { accountName } from '../records/moneyAccounts'
import type { BillReader } from './billRows'

/** Row fields of money bills and balance adjustments, for lists. */

/** The names of the accounts that a bill moves, saved or audited. */
export function accountsOf(bill: unknown): string {
  const rows = sql('SELECT DISTINCT account FROM payment WHERE bill = ?').all(bill) as { account: string }[]
  return rows.map(({ account }) => accountName(account)).join(';')
}

/** SQL condition: the bill in the column `bill` uses one of the accounts in the parameter `accounts`. */
export const usesAccount = (bill: string, accounts = 'account') =>
  `${bill} IN (SELECT bill FROM payment WHERE account IN (SELECT value FROM json_each(:${accounts})))`

interface Change {
  name: string
  amount: unknown
  remark: unknown
}

/** An amount of a balance adjustment, under the names that the pages for accounts and for partners use. */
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

/** The same fields for a whole balance adjustment. Other kinds of bills do not have them. */
export function wholeAdjustment(kind: number, bill: ReturnType<BillReader>) {
  if (![...billGroups.funds, ...billGroups.debts].includes(kind)) return {}
  const name = bill.lines().map(nameOf).join(';')
  return changeRow(kind, bill, { name, amount: bill.head.billAccount, remark: bill.head.summary })
}
