/*
 * Serves the item codes that partners use for goods: a searchable list, single records, changes,
 * and a lookup for bills. The list first collects ids, sorts and pages them, and only then loads
 * the records of that page with the names of partner and goods. Adding and editing share one
 * function, in which a missing id means a new code. Requests need the matching right for the menu,
 * except the lookup for bills, which is open to any member.
 */
import { noteOperation } from '../access/operations'
import { anyMember, list, needs, pageOf, Success, text, type Call, type Routes } from '../core/api'
import { field } from '../core/input'
import { goods } from './goods'
import { partnerCodes, savePartnerCode, shownPartnerCode } from './partnerCodes'
import { partners } from './partners'

const menu = '客户物料编码'
const path = '/hmxCustomerMaterialCode/hmxCustomerMaterialCode'
const existing = field.found('物料编码', partnerCodes)

/** A filter for the codes of the requested partner. */
function partnerFilter({ companyId, companyName }: Call['data']) {
  // An id wins over a name if both are sent. Without either, the empty filter matches the codes of
  // all partners.
  if (companyId) return { companyId: text(companyId) }
  return companyName ? { companyId: partners.ids({ match: { companyName: text(companyName) } }) } : {}
}

/** Lists the codes. The keyword is searched in the names that the partner uses and in those of the account book. */
function listCodes({ data }: Call) {
  const [match, search] = [partnerFilter(data), text(data.keyword).trim()]
  // The goods' own names are not stored in a code, so goods are searched first and their ids
  // become a filter. Without a keyword this is skipped, since the other query then already returns
  // every match.
  const byGoods = search ? partnerCodes.ids({ match: { ...match, goodsId: goods.ids({ search }) } }) : []
  // A code can match by the partner's name and by the goods' name. The set keeps it from appearing
  // twice.
  const ids = [...new Set([...partnerCodes.ids({ match, search }), ...byGoods])]
  // Ids are strings, so they are compared as numbers: 10 comes before 9, while a text comparison
  // would put 9 first.
  const page = pageOf(
    ids.sort((first, second) => Number(second) - Number(first)),
    data,
  )
  return { ...page, records: page.records.map((id) => shownPartnerCode(existing(id))) }
}

function save(call: Call, id?: string) {
  const code = savePartnerCode(call.data, id)
  noteOperation(call, { subject: code.outerGoodsName })
  return new Success('保存成功', code.id)
}

function remove(call: Call) {
  const { id, outerGoodsName } = existing(call.data.id)
  partnerCodes.remove({ id })
  noteOperation(call, { subject: outerGoodsName })
  return new Success('删除成功')
}

export default {
  [`GET ${path}/list`]: needs(menu, 'view', listCodes),
  [`GET ${path}/queryById`]: needs(menu, 'view', ({ data }) => shownPartnerCode(existing(data.id))),
  [`POST ${path}/add`]: needs(menu, 'enter', (call) => save(call)),
  [`PUT ${path}/edit`]: needs(menu, 'edit', (call) => save(call, existing(call.data.id).id)),
  [`DELETE ${path}/delete`]: needs(menu, 'delete', remove),
  [`GET ${path}/getCustomerMaterialCodeByGroup`]: anyMember(({ data }) =>
    partnerCodes.find({ companyId: text(data.companyId), goodsId: list(data.goodIds) }),
  ),
} satisfies Routes
