/*
 * Stores what partners call the goods of the account book and prepares these codes for pages.
 * Saving checks for an outdated page, reads the fields, verifies that the unit belongs to the
 * goods and refuses a second code for the same partner and goods. Showing goes the other way:
 * names and units are taken fresh from the partner and goods records, so a renamed goods appears
 * under its new name.
 */
import { Refusal } from '../core/api'
import { collection } from '../core/collection'
import { field, read } from '../core/input'
import { goods, type StoredGoods } from './goods'
import { refuseOutdated, withNextRevision, type Version } from './masters'
import { partners } from './partners'
import { registerUnits } from './recordsInUse'

/** The codes and names that partners use for goods (物料编码): one record for each partner and goods. */

const fields = {
  companyId: field.required(field.id('往来单位', partners), '往来单位名称不能为空'),
  outerGoodsName: field.required(field.text('外部商品名称'), '外部商品名称不能为空'),
  outerGoodsNumber: field.text('外部商品编码'),
  outerGoodsSpecs: field.text('外部商品规格'),
  outerGoodsUnit: field.text('外部单位'),
  goodsId: field.required(field.id('商品', goods), '商品名称不能为空'),
  goodsUnitId: field.text('商品单位'),
}

/**
 * The field table gives the keys, so a field added there is read, typed and stored without a
 * change here.
 */
type PartnerCode = Record<keyof typeof fields, string> & Version

export const partnerCodes = collection<PartnerCode>(
  'partner_code',
  ['companyId,goodsId', 'goodsId'],
  ['outerGoodsName', 'outerGoodsNumber', 'outerGoodsSpecs'],
)

// Reports which units of a goods its codes refer to. A code without a chosen unit contributes an
// empty entry.
registerUnits('物料编码', (goodsId) => partnerCodes.find({ goodsId }).map(({ goodsUnitId }) => goodsUnitId))

/** Adds a code, or replaces the one with this id. */
export function savePartnerCode(sent: Record<string, unknown>, id?: string) {
  const stored = id ? partnerCodes.get(id) : undefined
  // Comes before anything is read or compared, so an outdated page gets this refusal rather than
  // one about its fields.
  if (stored) refuseOutdated(stored, sent)
  const code = read(fields, sent)
  const { goodsManyNorms } = goods.get(code.goodsId) as StoredGoods
  // The unit is optional, but one that is given must be a row of this very goods. After a change
  // of goods, the old unit's id is therefore refused unless the new goods has it too.
  if (code.goodsUnitId && !goodsManyNorms.some((row) => row.id === code.goodsUnitId))
    throw new Refusal('商品单位不正确')
  const duplicate = partnerCodes.first({ companyId: code.companyId, goodsId: code.goodsId })
  // An edit may find its own record, but may not take over the partner and goods of another code.
  if (duplicate && duplicate.id !== id) throw new Refusal('该往来单位已有此商品的物料编码，请从列表打开修改')
  // The request is passed on as well as the fields read from it, because `code` holds neither
  // revision nor draft.
  return stored ? partnerCodes.change(stored.id, withNextRevision(stored, code, sent)) : partnerCodes.add(code)
}

/** A code as pages read it, with the names of its partner and goods. */
export function shownPartnerCode(code: PartnerCode) {
  // The partner must exist here. Removing a partner also removes his codes, which keeps this true.
  const { companyName, companyNumber } = partners.get(code.companyId)!
  const { goodsName, goodsNumber, goodsManyNorms } = goods.get(code.goodsId) as StoredGoods
  // If no unit was chosen, or the goods no longer has it, the first unit is shown. Its id also
  // replaces the stored one in the answer, so that id, name and specs belong together.
  const unit = goodsManyNorms.find(({ id }) => id === code.goodsUnitId) ?? goodsManyNorms[0]
  return {
    revision: 0,
    ...code,
    draft: undefined,
    companyName,
    companyNumber,
    goodsName,
    goodsNumber,
    goodsManyNorms,
    goodsUnitId: unit.id,
    goodsUnit: unit.unit,
    goodsSpecs: unit.specs,
  }
}
