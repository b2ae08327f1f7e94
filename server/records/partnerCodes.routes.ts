import { list, text, type Routes } from '../core/api'
import { partnerCodes } from './partnerCodes'

export default {
  'GET /hmxCustomerMaterialCode/hmxCustomerMaterialCode/getCustomerMaterialCodeByGroup': ({ data, book }) =>
    partnerCodes.find({ hmxAccountBookId: book.id, companyId: text(data.companyId), goodsId: list(data.goodIds) }),
} satisfies Routes
