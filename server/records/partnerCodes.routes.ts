import { noteOperation } from '../access/operations'
import { anyMember, list, needs, pageOf, Success, text, type Call, type Routes } from '../core/api'
import { field } from '../core/input'
import { goods } from './goods'
import { partnerCodes, savePartnerCode, shownPartnerCode } from './partnerCodes'
import { partners } from './partners'

const menu = '客户物料编码'
const path = '/hmxCustomerMaterialCode/hmxCustomerMaterialCode'
const one = field.found('物料编码', partnerCodes)

function ofPartner({ companyId, companyName }: Call['data']) {
  if (companyId) return { companyId: text(companyId) }
  return companyName ? { companyId: partners.ids({ match: { companyName: text(companyName) } }) } : {}
}

/** Lists the codes. The keyword is searched both in the partner's names and in those of the business. */
function listed({ data }: Call) {
  const [match, search] = [ofPartner(data), text(data.keyword).trim()]
  const byGoods = search ? partnerCodes.ids({ match: { ...match, goodsId: goods.ids({ search }) } }) : []
  const ids = [...new Set([...partnerCodes.ids({ match, search }), ...byGoods])]
  const page = pageOf(
    ids.sort((first, second) => Number(second) - Number(first)),
    data,
  )
  return { ...page, records: page.records.map((id) => shownPartnerCode(one(id))) }
}

function save(call: Call, id?: string) {
  const saved = savePartnerCode(call.data, id)
  noteOperation(call, { subject: saved.outerGoodsName })
  return new Success('保存成功', saved.id)
}

function remove(call: Call) {
  const { id, outerGoodsName } = one(call.data.id)
  partnerCodes.remove({ id })
  noteOperation(call, { subject: outerGoodsName })
  return new Success('删除成功')
}

export default {
  [`GET ${path}/list`]: needs(menu, 'view', listed),
  [`GET ${path}/queryById`]: needs(menu, 'view', ({ data }) => shownPartnerCode(one(data.id))),
  [`POST ${path}/add`]: needs(menu, 'enter', (call) => save(call)),
  [`PUT ${path}/edit`]: needs(menu, 'edit', (call) => save(call, one(call.data.id).id)),
  [`DELETE ${path}/delete`]: needs(menu, 'delete', remove),
  [`GET ${path}/getCustomerMaterialCodeByGroup`]: anyMember(({ data }) =>
    partnerCodes.find({ companyId: text(data.companyId), goodsId: list(data.goodIds) }),
  ),
} satisfies Routes
