import { billKinds } from '@rules/bill/kinds'
import { billGroups } from '@rules/bill/numbers'
import { text } from '../core/api'
import { sql } from '../core/database'
import { accountName } from '../records/moneyAccounts'
import type { BillReader } from './billRows'

/** The fields of balance adjustments and of the accounts of a bill, for lists. */

/** The names of the money accounts of a bill, whether it is audited or not. */
export function accountsOf(bill: unknown): string {
  const rows = sql('SELECT DISTINCT account FROM payment WHERE bill = ?').all(bill) as { account: string }[]
  return rows.map(({ account }) => accountName(account)).join(';')
}

/** SQL condition: the bill in this column uses one of the money accounts in this parameter. */
export const usesAccount = (billColumn: string, parameter = 'account') =>
  `${billColumn} IN (SELECT bill FROM payment WHERE account IN (SELECT value FROM json_each(:${parameter})))`

interface Change {
  name: string
  amount: unknown
  remark: unknown
}

/** The fields for one amount of a balance adjustment, both those of the pages for accounts and for partners. */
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

/** What a line of a balance adjustment is for. */
export const nameOf = (line: object): string => text((line as { name?: string }).name)

/** The fields of `changeRow` for a whole balance adjustment. Other kinds of bills have none of them. */
export function wholeAdjustment(kind: number, bill: ReturnType<BillReader>) {
  if (![...billGroups.funds, ...billGroups.debts].includes(kind)) return {}
  const name = bill.lines().map(nameOf).join(';')
  return changeRow(kind, bill, { name, amount: bill.head.billAccount, remark: bill.head.summary })
}
