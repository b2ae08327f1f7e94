import { anyMember, list, text, type Routes } from '../core/api'
import { partnerCodes } from './partnerCodes'

export default {
  'GET /hmxCustomerMaterialCode/hmxCustomerMaterialCode/getCustomerMaterialCodeByGroup': anyMember(({ data }) =>
    partnerCodes.find({ companyId: text(data.companyId), goodsId: list(data.goodIds) }),
  ),
} satisfies Routes
