import type { AccountShare } from '@rules/bill/types'
import { Refusal } from '../core/api'
import { field } from '../core/input'
import type { Entry } from '../ledger/entries'
import { toUnits } from '../ledger/figures'
import { accountName, moneyAccounts } from '../records/moneyAccounts'
import { withDictText, nestedRecord, type Mask } from './head'

/** Reads and writes the account lines of a bill's payment. */

type Share = AccountShare & { remark?: string }

const shareFields = {
  bankId: field.id('账户', moneyAccounts),
  price: field.money('账户金额'),
  remark: field.optional(field.text('账户备注')),
}

/** The rows of a payment record that name an account. Their signs stay as sent. */
export function readAccountRows(moneyPart: unknown): Share[] {
  const rows = field.list(
    '账户',
    field.record('账户', shareFields),
    100,
  )(nestedRecord(moneyPart).hmxCollectionPayInfoList)
  if (rows.some(({ bankId, price }) => price && !bankId)) throw new Refusal('请选择账户')
  return rows.filter(({ bankId }) => bankId).map((share) => ({ ...share, bankName: accountName(share.bankId) }))
}

/** The rows of a payment record that name an account and an amount. */
export const readShares = (moneyPart: unknown) => readAccountRows(moneyPart).filter(({ price }) => price)

export const accountEntries = (shares: AccountShare[], sign: number, reason: Entry['reason'] = 'money'): Entry[] =>
  shares.map(({ bankId, price }) => ({ ledger: 'account', subject: bankId, reason, amount: sign * toUnits(price) }))

/** Writes the account rows of a payment. Their ids come from the bill, since they are not stored separately. */
export const sharesToReply = (
  shares: Share[],
  record: { id: string; orderId: string },
  mask: Mask = (price) => price,
) =>
  shares.map(({ bankId, price, remark }, index) => ({
    ...record,
    id: `${record.id}-${index + 1}`,
    ...withDictText('bankId', bankId, accountName(bankId)),
    bankName: accountName(bankId),
    price: mask(price),
    remark,
  }))
