import type { AccountShare } from '@rules/bill/types'
import { Refusal } from '../core/api'
import { field } from '../core/input'
import type { Entry } from '../ledger/entries'
import { toUnits } from '../ledger/figures'
import { accountName, moneyAccounts } from '../records/moneyAccounts'
import { coded, part, type Mask } from './head'

/** The accounts through which the money of a bill goes. */

type Share = AccountShare & { remark?: string }

const shareFields = {
  bankId: field.id('账户', moneyAccounts),
  price: field.money('账户金额'),
  remark: field.optional(field.text('账户备注')),
}

/** The rows of a money part that name an account, with the sign that they were sent with. */
export function readAccountRows(moneyPart: unknown): Share[] {
  const rows = field.list('账户', field.record('账户', shareFields), 100)(part(moneyPart).hmxCollectionPayInfoList)
  if (rows.some(({ bankId, price }) => price && !bankId)) throw new Refusal('请选择账户')
  return rows.filter(({ bankId }) => bankId).map((share) => ({ ...share, bankName: accountName(share.bankId) }))
}

/** Those of them that hold an amount. */
export const readShares = (moneyPart: unknown) => readAccountRows(moneyPart).filter(({ price }) => price)

export const accountEntries = (shares: AccountShare[], sign: number, reason: Entry['reason'] = 'money'): Entry[] =>
  shares.map(({ bankId, price }) => ({ ledger: 'account', subject: bankId, reason, amount: sign * toUnits(price) }))

/** The rows of a money part. Its records are parts of the bill here, and have their ids from it. */
export const shownShares = (shares: Share[], record: { id: string; orderId: string }, mask: Mask = (price) => price) =>
  shares.map(({ bankId, price, remark }, index) => ({
    ...record,
    id: `${record.id}-${index + 1}`,
    ...coded('bankId', bankId, accountName(bankId)),
    bankName: accountName(bankId),
    price: mask(price),
    remark,
  }))
