import { text, type Routes } from '../core/api'
import { collection } from '../core/collection'
import { list, type Master } from './masters'

/** What partners call the goods of the business. */

export const partnerCodes = collection<Master>('partner_code', ['hmxAccountBookId,companyId,goodsId'])

export default {
  'GET /hmxCustomerMaterialCode/hmxCustomerMaterialCode/getCustomerMaterialCodeByGroup': ({ data, book }) =>
    partnerCodes.find({ hmxAccountBookId: book.id, companyId: text(data.companyId), goodsId: list(data.goodIds) }),
} satisfies Routes
