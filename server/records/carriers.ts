import { collection } from '../core/collection'
import type { Master } from './masters'

/** The companies that carry goods, and collect money for the business. */

export const carriers = collection<Master>(
  'carrier',
  ['hmxAccountBookId,expressStatus', 'hmxAccountBookId,expressName'],
  ['expressName', 'expressAbbreviation', 'pinyinCode', 'expressAddress', 'userName'],
)
