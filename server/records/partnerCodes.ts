import { collection } from '../core/collection'
import type { Master } from './masters'

/** What partners call the goods of the business. */

export const partnerCodes = collection<Master>('partner_code', ['companyId,goodsId'])
