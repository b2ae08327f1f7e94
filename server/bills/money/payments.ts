import type { AccountShare } from '@rules/bill/types'
import { Refusal } from '../../core/api'
import { field } from '../../core/input'
import type { Entry } from '../../ledger/entries'
import { toUnits } from '../../ledger/units'
import { accountName, moneyAccounts } from '../../records/moneyAccounts'
import { withDictText, nestedRecord, type Mask } from '../bill/head'

/** The payment of a bill: the amounts that are paid into or from each money account. */

type Share = AccountShare & { remark?: string }

const shareFields = {
  bankId: field.id('账户', moneyAccounts),
  price: field.money('账户金额'),
  remark: field.optional(field.text('账户备注')),
}

/** Reads the rows of a payment that name an account. Their amounts keep the sign that the page sent. */
export function readAccountRows(moneyPart: unknown): Share[] {
  const rows = field.list(
    '账户',
    field.record('账户', shareFields),
    100,
  )(nestedRecord(moneyPart).hmxCollectionPayInfoList)
  if (rows.some(({ bankId, price }) => price && !bankId)) throw new Refusal('请选择账户')
  return rows.filter(({ bankId }) => bankId).map((share) => ({ ...share, bankName: accountName(share.bankId) }))
}

/** Reads the rows of a payment that name an account and have an amount. */
export const readShares = (moneyPart: unknown) => readAccountRows(moneyPart).filter(({ price }) => price)

export const accountEntries = (shares: AccountShare[], sign: number, reason: Entry['reason'] = 'money'): Entry[] =>
  shares.map(({ bankId, price }) => ({ ledger: 'account', subject: bankId, reason, amount: sign * toUnits(price) }))

/**
 * Converts the rows of a payment for a reply. They are not stored with ids, so each gets one made of the payment's id.
 */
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
