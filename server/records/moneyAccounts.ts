/*
 * Defines the stored accounts and their types, and how the fields of a request are read. The types
 * come first because `bankType` refers to them.
 */
import { text } from '../core/api'
import { collection } from '../core/collection'
import { dictionaryField } from '../core/dictionaries'
import { field } from '../core/input'
import { textFields, type RecordWith, type Master } from './masters'

/** The cash and bank accounts of a business with their types. */

export const accountTypes = collection<Master & { typeName: string }>('money_account_type')

export const accountFields = {
  ...textFields({ bankName: '账户名称', helpCode: '拼音码', openBank: '开户银行', openMan: '开户名', account: '账号' }),
  bankType: field.id('账户类别', accountTypes),
  moneyType: dictionaryField('币种', 'currency_type'),
  defaultFlag: field.bit('默认账户'),
}

/** The opening balance of an account. */
export const accountOpening = { initialBalance: field.money('期初余额') }

/**
 * Only `bankName` is sure to be present, so readers must allow for an account without a
 * `defaultFlag`.
 */
export type MoneyAccount = RecordWith<typeof accountFields & typeof accountOpening, 'bankName'>

/**
 * Saving a default account finds the others by `defaultFlag`, and `bankType` tells whether a type
 * still holds accounts.
 */
export const moneyAccounts = collection<MoneyAccount>(
  'money_account',
  ['status', 'defaultFlag', 'bankType'],
  ['bankName', 'helpCode'],
)

export const accountName = (id: unknown) => text(moneyAccounts.get(id)?.bankName)
