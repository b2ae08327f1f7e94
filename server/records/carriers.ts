import { accAdd } from '@rules/exact'
import { collection, type Stored } from '../core/collection'
import type { Entry, Ledger } from '../ledger/entries'
import { toUnits } from '../ledger/figures'
import type { Master } from './masters'

/** The companies that carry goods, and collect money for the business. */

export const carriers = collection<Master>(
  'carrier',
  ['hmxAccountBookId,expressStatus', 'hmxAccountBookId,expressName'],
  ['expressName', 'expressAbbreviation', 'pinyinCode', 'expressAddress', 'userName'],
)

export const carrierLedgers: Ledger[] = ['carrierReceivable', 'carrierPayable']

/** What a carrier owed and was owed before the first bill. */
export const carrierOpenings = ({ id, startCollectPrice, startPayPrice }: Master & Stored): Entry[] =>
  [startCollectPrice, startPayPrice].map((amount, index) => ({
    ledger: carrierLedgers[index],
    subject: id,
    reason: 'bill',
    amount: toUnits(accAdd(amount, 0)),
  }))
