import { accAdd } from '@rules/exact'
import { collection, type Stored } from '../core/collection'
import { toUnits } from '../ledger/figures'
import type { Entry, Ledger } from '../ledger/entries'
import type { Master } from './masters'

/** Customers and suppliers with their categories. */

export const partnerCategories = collection<Master>('partner_category', ['hmxAccountBookId'])

export const partners = collection<Master>(
  'partner',
  [
    'hmxAccountBookId,status',
    'hmxAccountBookId,companyName',
    'hmxAccountBookId,companyNumber',
    'hmxCompanyNatureId',
    'hmxCompanyTypeId',
  ],
  [
    'companyName',
    'companyPinyinCode',
    'companyNumber',
    'companyUserName',
    'companyPhone',
    'companyLandline',
    'address',
  ],
)

export const ledgers: Ledger[] = ['receivable', 'payable']

/** What a partner owed and was owed before the first bill. */
export const openingDebts = ({ id, beginReceivable, beginPayable }: Master & Stored): Entry[] =>
  [beginReceivable, beginPayable].map((amount, index) => ({
    ledger: ledgers[index],
    subject: id,
    reason: 'bill',
    amount: toUnits(accAdd(amount, 0)),
  }))
