import { list, needs, paging, Refusal, Said, text, type Call, type Routes } from '../core/api'
import {
  addGoods,
  basePrices,
  changeGoods,
  goods,
  goodsCategories,
  isUsed,
  shownGoods,
  units,
  withBarCode,
  type KeptGoods,
} from './goods'
import { categoryRoutes, inBook, moveRoute, revised, withBelow } from './masters'

/** Goods, their units and their categories. */

const menu = '商品信息'
const path = '/hmxGoods/hmxGoods'

const one = (call: Call, id: unknown) => inBook(goods, call, id) as KeptGoods

function match({ data, book }: Call) {
  const category = text(data.hmxGoodsTypeId)
  return {
    hmxAccountBookId: book.id,
    ...(text(data.status) === '2' ? {} : { disabledStatus: '1' }),
    ...(category && category !== '0' ? { hmxGoodsTypeId: withBelow(goodsCategories, 'pid', category) } : {}),
    ...(data.goodsNatureId ? { goodsNatureId: text(data.goodsNatureId) } : {}),
    ...(text(data.onlySerialNumbers) === '1' ? { specialFunctionType: '2' } : {}),
    ...(text(data.specialFunctionType) === '1' ? { specialFunctionType: '1' } : {}),
  }
}

/** The records of a batch, each with the fields that it changes. */
const entries = (value: unknown) => (Array.isArray(value) ? value : []) as Record<string, unknown>[]

function changePrices(call: Call) {
  for (const entry of entries(call.data.goodsManyNorms)) {
    const record = one(call, entry.goodsId)
    const prices = Object.fromEntries(
      basePrices.filter((price) => price in entry).map((price) => [price, entry[price]]),
    )
    if (!Object.values(prices).every((price) => Number(price) >= 0)) throw new Refusal('价格和折扣不能小于0')
    const [base, ...others] = record.goodsManyNorms
    goods.change(record.id, revised(record, { goodsManyNorms: [{ ...base, ...prices }, ...others] }))
  }
  return new Said('修改成功')
}

function changeExtensions(call: Call) {
  for (const { id, ...fields } of entries(call.data.extendFields)) {
    const extensions = Object.entries(fields).filter(([field]) => /^extendField[1-5]$/.test(field))
    const record = one(call, id)
    goods.change(record.id, revised(record, Object.fromEntries(extensions)))
  }
  return new Said('修改成功')
}

function remove(call: Call) {
  for (const id of list(call.data.id)) {
    const record = one(call, id)
    if (isUsed(record)) throw new Refusal(`“${record.goodsName}”已在单据中使用，不能删除`)
    goods.remove({ id })
  }
  return new Said('删除成功')
}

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
    const storehouse = text(data.storehouseId)
    return { ...page, records: page.records.map((record) => shownGoods(record as KeptGoods, member, storehouse)) }
  },
  [`GET ${path}/queryById`]: (call) => shownGoods(one(call, call.data.id), call.member),
  [`GET ${path}/queryByBarCode`]: ({ data, book, member }) => {
    const [found] = withBarCode(book.id, text(data.barCode))
    return found ? shownGoods(found, member, text(data.storehouseId)) : '没有找到该条形码的商品'
  },
  [`GET ${path}/getManyNormsById`]: (call) => one(call, call.data.goodsId).goodsManyNorms,

  [`POST ${path}/appAdd`]: needs(menu, 'enter', ({ data, book, user }) => {
    return new Said('保存成功', addGoods(data, book.id, user.phone))
  }),
  [`PUT ${path}/appEdit`]: needs(menu, 'edit', (call) => {
    const stored = one(call, call.data.id)
    changeGoods(stored, call.data)
    return new Said('保存成功', stored.id)
  }),
  [`ANY ${path}/delete`]: needs(menu, 'delete', remove),
  [`POST ${path}/updateGoodsStatus`]: needs(menu, 'edit', (call) => {
    const disabledStatus = text(call.data.disabledStatus) === '1' ? '1' : '2'
    list(call.data.id).forEach((id) => goods.change(one(call, id).id, { disabledStatus }))
    const message = disabledStatus === '1' ? '启用成功' : '停用成功'
    return new Said(message, message)
  }),
  [`POST ${path}/batchEditGoodsType`]: moveRoute({ menu, records: goods, category }, 'goodsIds', 'goodsTypeId'),
  [`POST ${path}/updatePriceInfoById`]: needs(menu, 'edit', changePrices),
  [`POST ${path}/batchUpdateExtendField`]: needs(menu, 'edit', changeExtensions),

  'GET /hmxUnit/hmxUnit/list': ({ book }) => units.find({ hmxAccountBookId: book.id }),

  ...categoryRoutes(categories),
  [`GET ${categories.path}/typeList`]: ({ book }) => goodsCategories.find({ hmxAccountBookId: book.id }),
} satisfies Routes
