import { collection } from '../core/collection'
import type { Master } from './masters'

/** The cash and bank accounts of a business with their types. */

export const accountTypes = collection<Master>('money_account_type', ['hmxAccountBookId'])

export const moneyAccounts = collection<Master>(
  'money_account',
  ['hmxAccountBookId,status', 'hmxAccountBookId,defaultFlag', 'bankType'],
  ['bankName', 'helpCode'],
)
