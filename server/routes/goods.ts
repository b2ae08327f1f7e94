/*
 * Stores goods as single records that contain their units, and answers the routes that list, find
 * and change them. Writing goes from the request through arrange, which derives the searchable and
 * basic-unit fields, then through checkUnique, and only then into the collection. Reading goes
 * through shown, which adds names and current stock and masks the cost price. Handlers look
 * records up within the account book of the call.
 */
import { needs, paging, Refusal, Said, text, type Call, type Routes } from '../api'
import { isOn, may, type Member } from '../books'
import { collection } from '../collection'
import { stockOf } from '../ledger/stock'
import {
  categoryRoutes,
  inBook,
  moveRoute,
  now,
  refuseTwins,
  withBelow,
  withTexts,
  written,
  type Master,
} from '../masters'

/** Goods with their units and prices. */

/** One unit of a goods; the first is the basic unit, in which stock is counted. */
export interface UnitRow {
  /**
   * Stays the same once given: arrange numbers only the rows that come without one.
   */
  id: string
  unit: string
  scale: number | string
  unitType: string
  isDefault: string
  barCode?: string
  specs?: string
  retailPrice?: number | string
  presetPriceOne?: number | string
  presetPriceTwo?: number | string
  presetBidPrice?: number | string
  discountRatioOne?: string
  discountRatioTwo?: string
}

export interface Goods extends Master {
  goodsName: string
  goodsManyNorms: UnitRow[]
}

export const goodsCategories = collection<Master>('goods_category', ['hmxAccountBookId'])
export const units = collection<Master>('unit', ['hmxAccountBookId,unitName'])

export const goods = collection<Master>(
  'goods',
  [
    'hmxAccountBookId,disabledStatus',
    'hmxAccountBookId,goodsName',
    'hmxAccountBookId,goodsNumber',
    'hmxGoodsTypeId',
    'goodsNatureId',
    'specialFunctionType',
  ],
  ['goodsName', 'goodsNumber', 'pinyinCode', 'specs', 'barCodes'],
)

const menu = '商品信息'
const path = '/hmxGoods/hmxGoods'
const costs = '查看商品成本价及经营数据'

type Kept = Goods & { id: string }

/**
 * Names are looked up at each reading and not taken from the record, so a renamed category shows
 * at once. The result is undefined if the category or unit no longer exists, despite the cast.
 */
const texts = {
  hmxGoodsTypeId: (id: string) => goodsCategories.get(id)?.goodsTypeName as string,
  baseUnit: (id: string) => units.get(id)?.unitName as string,
}

/** The goods as a page reads it, with its stock; costs stay hidden from those who may not see them. */
function shown(record: Kept, member: Member, storehouse = '') {
  const stock = stockOf(record.id, storehouse)
  const figures = { ...stock, costPrice: may(member, costs, 'view') ? stock.costPrice : '******' }
  // figures must come after stock, or the real costPrice would overwrite the masked one.
  return { ...withTexts(record, texts), ...stock, ...figures, goodsInventoryVos: [figures] }
}

/**
 * Finds the unit by its name or creates it, so the same name gives the same id within a book.
 */
function unitId(hmxAccountBookId: string, unitName: string): string {
  const known = units.first({ hmxAccountBookId, unitName })
  return (known ?? units.add({ hmxAccountBookId, unitName })).id
}

/** Gives each unit an id of its own, and the goods what is looked up in its basic unit and its barcodes. */
function arrange(record: Record<string, unknown>, book: string): Goods {
  const rows = (Array.isArray(record.goodsManyNorms) ? record.goodsManyNorms : []) as UnitRow[]
  // The order of the rows matters: the first supplies baseUnit, barCode, specs and retailPrice of
  // the goods.
  const [base] = rows
  if (!text(record.goodsName).trim()) throw new Refusal('商品名称不能为空')
  if (!text(base?.unit).trim()) throw new Refusal('基本单位不能为空')
  // New ids start beyond the highest one in use. Rows with the ids 1, 3 and none give nextId 4,
  // and the third row, at index 2, becomes 6. Gaps are harmless, but a repeated id is not possible
  // among the new ones.
  const nextId = Math.max(0, ...rows.map((row) => Number(row.id) || 0)) + 1
  const goodsManyNorms = rows.map((row, index) => ({ ...row, id: row.id || String(nextId + index) }))
  return {
    ...record,
    hmxAccountBookId: book,
    goodsName: text(record.goodsName),
    goodsManyNorms,
    baseUnit: unitId(book, text(base.unit)),
    defaultUnit: text(record.defaultUnit) || base.unit,
    barCode: base.barCode ?? '',
    specs: base.specs ?? '',
    retailPrice: base.retailPrice ?? '',
    barCodes: rows
      .map((row) => row.barCode)
      .filter(Boolean)
      .join(' '),
  }
}

const unique = [
  { field: 'goodsName', label: '商品名称', unless: 'allow_goods_name_repeat' },
  { field: 'goodsNumber', label: '商品编码', unless: 'allow_goods_number_repeat' },
]

/** The goods of which a unit bears exactly this barcode. */
function withBarCode(book: string, barCode: string): Kept[] {
  // The search only narrows the choice, as it may also match part of a code or another field. The
  // comparison below then demands the whole barcode.
  const { records } = goods.page({ match: { hmxAccountBookId: book }, search: barCode, pageSize: 100 })
  return (records as Kept[]).filter((record) => record.goodsManyNorms.some((row) => row.barCode === barCode))
}

/**
 * When goods are edited, id is their own, so that their stored barcodes do not count as taken. New
 * goods have none yet.
 */
function checkUnique(record: Goods, id?: string): void {
  const book = record.hmxAccountBookId
  refuseTwins(goods, unique, record, id)
  if (isOn(book, 'allow_goods_bar_code_repeat')) return
  const barCodes = record.goodsManyNorms.flatMap((row) => row.barCode || [])
  // Finds a code that occurs twice within the goods: in A, B, A the last A has index 2, but
  // indexOf gives 0. Such a code is reported before the other goods are searched.
  const double = barCodes.find((code, index) => barCodes.indexOf(code) !== index)
  const taken = double ?? barCodes.find((code) => withBarCode(book, code).some((other) => other.id !== id))
  if (taken) throw new Refusal(`条形码“${taken}”已存在`)
}

/**
 * Handlers that change or delete goods take the id from this result instead of using the one in
 * the request directly.
 */
const one = (call: Call, id: unknown) => inBook(goods, call, id) as Kept

/**
 * Disabled goods are left out unless status is '2', which lists both. An empty category or '0'
 * means all categories; another one includes those below it.
 */
function match({ data, book }: Call) {
  const category = text(data.hmxGoodsTypeId)
  return {
    hmxAccountBookId: book.id,
    ...(text(data.status) === '2' ? {} : { disabledStatus: '1' }),
    ...(category && category !== '0' ? { hmxGoodsTypeId: withBelow(goodsCategories, 'pid', category, book.id) } : {}),
    ...(data.goodsNatureId ? { goodsNatureId: text(data.goodsNatureId) } : {}),
    ...(text(data.onlySerialNumbers) === '1' ? { specialFunctionType: ['2', '1,2'] } : {}),
  }
}

/**
 * A text such as '3,,5' gives 3 and 5, and an empty one gives no ids, so nothing is changed.
 */
const ids = (value: unknown) => text(value).split(',').filter(Boolean)

const category = { field: 'hmxGoodsTypeId', records: goodsCategories, parent: 'pid' }
const categories = {
  menu,
  path: '/hmxGoodsType/hmxGoodsType',
  records: goodsCategories,
  parent: 'pid',
  name: 'goodsTypeName',
  holds: { records: goods, field: 'hmxGoodsTypeId' },
}

export default {
  [`GET ${path}/listYouHua`]: (call) => {
    const { data, member } = call
    const page = goods.page({ match: match(call), search: text(data.queryParam).trim(), ...paging(data) })
    return { ...page, records: page.records.map((record) => shown(record as Kept, member, text(data.storehouseId))) }
  },
  [`GET ${path}/queryById`]: (call) => shown(one(call, call.data.id), call.member),
  [`GET ${path}/queryByBarCode`]: ({ data, book, member }) => {
    const [found] = withBarCode(book.id, text(data.barCode))
    // An unknown barcode is answered with a text instead of an object, so callers must tell the
    // two apart.
    return found ? shown(found, member, text(data.storehouseId)) : '没有找到该条形码的商品'
  },
  [`GET ${path}/getManyNormsById`]: (call) => one(call, call.data.goodsId).goodsManyNorms,

  [`POST ${path}/appAdd`]: needs(menu, 'enter', ({ data, book, user }) => {
    const usual = { disabledStatus: '1', createBy: user.phone, createTime: now() }
    const record = arrange({ ...usual, ...written(data) }, book.id)
    checkUnique(record)
    return new Said('保存成功', goods.add(record).id)
  }),
  [`PUT ${path}/appEdit`]: needs(menu, 'edit', (call) => {
    const stored = one(call, call.data.id)
    // Starts from the stored goods, so fields missing in the request survive, while arrange
    // derives the others again from the merged units. It sets the book last, which keeps the goods
    // in the book of the call.
    const record = arrange({ ...stored, ...written(call.data) }, call.book.id)
    checkUnique(record, stored.id)
    goods.change(stored.id, record)
    return new Said('保存成功', stored.id)
  }),
  [`ANY ${path}/delete`]: needs(menu, 'delete', (call) => {
    ids(call.data.id).forEach((id) => goods.remove({ id: one(call, id).id }))
    return new Said('删除成功')
  }),
  [`POST ${path}/updateGoodsStatus`]: needs(menu, 'edit', (call) => {
    // Any value but '1' disables the goods, even a missing one.
    const disabledStatus = text(call.data.disabledStatus) === '1' ? '1' : '2'
    ids(call.data.id).forEach((id) => goods.change(one(call, id).id, { disabledStatus }))
    const message = disabledStatus === '1' ? '启用成功' : '停用成功'
    return new Said(message, message)
  }),
  [`POST ${path}/batchEditGoodsType`]: moveRoute({ menu, records: goods, category }, 'goodsIds', 'goodsTypeId'),

  'GET /hmxUnit/hmxUnit/list': ({ book }) => units.find({ hmxAccountBookId: book.id }),

  ...categoryRoutes(categories),
  [`GET ${categories.path}/typeList`]: ({ book }) => goodsCategories.find({ hmxAccountBookId: book.id }),
} satisfies Routes
