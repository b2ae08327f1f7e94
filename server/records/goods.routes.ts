/*
 * Answers the requests for goods: lists, single goods, barcode scans, saving, batch changes and
 * deletion. Lists, single reads and scans pass through `shownGoods` with the member, and the
 * writes need a right to the goods menu. Batch changes start from lists that may be old, so they
 * write just what the user typed, each with the next revision. `kind` describes goods to the
 * shared helpers for states, categories and chosen records.
 */
import type { Menu } from '@rules/menus'
import { specialFunction } from '@rules/goods/choices'
import { goodsState, inUse, isOffered } from '@rules/states'
import { seesCosts } from '../access/books'
import { noteOperation } from '../access/operations'
import { refuseStoppedGoods } from '../bills/bill/stopped'
import { anyMember, needs, paging, Refusal, Success, text, type Call, type Routes } from '../core/api'
import { changedSince, field, onlyTyped, type Field } from '../core/input'
import { goodsOfSerial } from '../ledger/serials'
import { inCategory } from './categories'
import { goods, goodsCategories, isUsed, shownGoods, units, goodsWithBarCode, type StoredGoods } from './goods'
import { goodsExtensions, priceFields } from './goodsInput'
import { addGoods, changeGoods } from './goodsSaving'
import { chosenRecords, recordCategoryRoutes, withNextRevision, stateRoute, textFields } from './masters'
import { partnerCodes } from './partnerCodes'
import { isInUse } from './recordsInUse'

/** Requests for goods, their units and their categories. */

const menu: Menu = '商品信息'
const path = '/hmxGoods/hmxGoods'

const kind = {
  title: '商品',
  menu,
  path,
  records: goods,
  name: 'goodsName',
  category: { field: 'hmxGoodsTypeId', records: goodsCategories },
  state: goodsState,
}

const existing = field.found('商品', goods) as Field<StoredGoods>

const { colorSize, serialNumbers } = specialFunction

/**
 * Each part adds a condition or nothing. Asking for status off drops the condition on the state,
 * so it does not narrow the list to stopped goods. If both special functions are asked for, the
 * later one, `colorSize`, replaces the earlier.
 */
const match = (data: Call['data']) => ({
  ...(text(data.status) === goodsState.off ? {} : inUse(goodsState)),
  ...inCategory(kind.category, data.hmxGoodsTypeId),
  ...(data.goodsNatureId ? { goodsNatureId: text(data.goodsNatureId) } : {}),
  ...(text(data.onlySerialNumbers) === '1' ? { specialFunctionType: serialNumbers } : {}),
  ...(text(data.specialFunctionType) === colorSize ? { specialFunctionType: colorSize } : {}),
})

/** Pages are short, because the stock and the opening stock of each goods are looked up. */
const largestPage = 200

function listGoods({ data, member }: Call) {
  const page = goods.page({ match: match(data), search: text(data.queryParam).trim(), ...paging(data, largestPage) })
  const storehouse = text(data.storehouseId)
  return { ...page, records: page.records.map((record) => shownGoods(record as StoredGoods, member, storehouse)) }
}

/** Notes a saved goods in the log, and writes the reply. */
function replyFor(call: Call, { id, goodsName }: StoredGoods) {
  noteOperation(call, { subject: goodsName })
  return new Success('保存成功', id)
}

const newPrices = field.list(
  '价格',
  field.changes('价格', {
    goodsId: field.text('商品'),
    /** The names of the prices to change. The page sends the others as it has read them, maybe long ago. */
    typedFigures: field.typed,
    /** The figures that the user saw when he changed them, or from which the page has computed the new ones. */
    shownFigures: field.optional(field.changes('价格', priceFields)),
    ...priceFields,
  }),
)

/**
 * Changes the prices of the basic unit, which is the first row; the further units are written back
 * as they were. The whole list is read before the loop, so a figure that is not allowed in the
 * last row is refused before the first goods changes.
 */
function changePrices({ data, member }: Call) {
  for (const { goodsId, typedFigures, shownFigures, ...sent } of newPrices(data.goodsManyNorms)) {
    const record = existing(goodsId)
    const [base, ...others] = record.goodsManyNorms
    // The figures the user saw are compared with the stored ones. If the retail price was 30 on
    // the page and is 60 now, a price computed from the 30 would be wrong, so the request is
    // refused.
    if (changedSince(shownFigures, base).length)
      throw new Refusal(`“${record.goodsName}”的价格或折扣已被他人修改，请返回后重新选择商品`)
    const prices = onlyTyped(sent, typedFigures)
    // A member who may not see costs cannot know the purchase price, so whatever the page sends
    // for it is dropped and the stored one stays.
    if (!seesCosts(member)) delete prices.presetBidPrice
    goods.change(record.id, withNextRevision(record, { goodsManyNorms: [{ ...base, ...prices }, ...others] }))
  }
  return new Success('修改成功')
}

const newExtensions = field.list(
  '扩展属性',
  field.changes('扩展属性', {
    id: field.text('商品'),
    /** The names of the fields to change, as `typedFigures` above. */
    typedTexts: field.typed,
    ...goodsExtensions,
  }),
)

/**
 * Unlike `changePrices`, this compares no earlier values: a typed text replaces the stored one,
 * and the fields not named in `typedTexts` keep what others have written.
 */
function changeExtensions({ data }: Call) {
  for (const { id, typedTexts, ...sent } of newExtensions(data.extendFields)) {
    const record = existing(id)
    goods.change(record.id, withNextRevision(record, onlyTyped(sent, typedTexts)))
  }
  return new Success('修改成功')
}

function remove(call: Call) {
  for (const record of chosenRecords(call, kind, call.data.id) as StoredGoods[]) {
    // Use in bills and use in production templates are looked up separately, and either one
    // prevents the deletion, since those records refer to the goods by its id.
    if (isUsed(record)) throw new Refusal(`“${record.goodsName}”已在单据中使用，不能删除`)
    if (isInUse('goods', record.id)) throw new Refusal(`“${record.goodsName}”已在生产模板中使用，不能删除`)
    goods.remove({ id: record.id })
    // The partners' codes for this goods would otherwise point to an id that no longer exists.
    partnerCodes.remove({ goodsId: record.id })
  }
  return new Success('删除成功')
}

export default {
  [`GET ${path}/list`]: anyMember(listGoods),
  [`GET ${path}/listYouHua`]: anyMember(listGoods),
  [`GET ${path}/queryById`]: anyMember(({ data, member }) => shownGoods(existing(data.id), member)),
  [`GET ${path}/queryByBarCode`]: anyMember(({ data, member }) => {
    // Goods that replace stopped ones can have their barcode.
    const code = text(data.barCode)
    const all = goodsWithBarCode(code)
    // Goods on offer are preferred. A stopped one is taken if no other has the code, so that the
    // check below can name it in its refusal.
    const found = all.find((one) => isOffered(goodsState, one)) ?? all.at(0)
    // Serial numbers are looked up just when no goods has the code, so a barcode wins over an
    // equal serial number. The refusal then tells the user which goods the number belongs to.
    const numbered = found ? undefined : goods.get(goodsOfSerial(code))
    if (numbered) throw new Refusal(`${code}是${text(numbered.goodsName)}的序列号`)
    // Whether stopped goods are allowed depends on the kind of bill. A scan without a bill type
    // finds them as well.
    if (found && data.billType) refuseStoppedGoods(found.id, Number(text(data.billType)))
    // A code that nothing matches is no error: the reply is a text in place of a goods, and
    // callers must tell the two apart.
    return found ? shownGoods(found, member, text(data.storehouseId)) : '没有找到该条形码的商品'
  }),
  [`GET ${path}/getManyNormsById`]: anyMember(({ data }) => existing(data.goodsId).goodsManyNorms),

  [`POST ${path}/appAdd`]: needs(menu, 'enter', (call) => replyFor(call, addGoods(call))),
  [`PUT ${path}/appEdit`]: needs(menu, 'edit', (call) => replyFor(call, changeGoods(existing(call.data.id), call))),
  [`ANY ${path}/delete`]: needs(menu, 'delete', remove),
  [`POST ${path}/updateGoodsStatus`]: stateRoute(kind),
  [`POST ${path}/updatePriceInfoById`]: needs(menu, 'edit', changePrices),
  [`POST ${path}/batchUpdateExtendField`]: needs(menu, 'edit', changeExtensions),

  'GET /hmxUnit/hmxUnit/list': anyMember(() => units.find()),

  ...recordCategoryRoutes(kind, {
    ...kind.category,
    path: '/hmxGoodsType/hmxGoodsType',
    list: 'typeList',
    name: 'goodsTypeName',
    sort: 'indexCode',
    fields: textFields({ typeCode: '类别编码', pinYinCode: '拼音码', indexCode: '排序码' }),
    move: ['batchEditGoodsType', 'goodsIds', 'goodsTypeId'],
  }),
} satisfies Routes
