import type { Menu } from '@rules/menus'
import { templateState } from '@rules/states'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { accAddMoreParam, round } from '@rules/exact'
import { priceInUnit } from '@rules/goods/units'
import { may, seesCosts } from '../access/books'
import { noteOperation } from '../access/operations'
import {
  allowedIf,
  needs,
  pageOf,
  paging,
  Refusal,
  Success,
  text,
  type Answer,
  type Call,
  type Routes,
} from '../core/api'
import { field, read } from '../core/input'
import { costOf } from '../ledger/stock'
import { attributes } from './attributes'
import { inCategory } from './categories'
import { goods, stockSeenBy, type StoredGoods } from './goods'
import {
  chosenRecords,
  createdBy,
  recordCategoryRoutes,
  refuseOutdated,
  withNextRevision,
  stateRoute,
  textFields,
} from './masters'
import { amountOf, categoryNameOf, goodsIn, templateCategories, templateConverter } from './productionTemplates'
import { scaleOf, templateOf, templates, unitOf, type Material, type Template } from './productionTemplates'
import { defaultWarehouse, isOwnWarehouse, usableWarehouse } from './warehouses'

const path = '/hmxProductionTemplate/hmxProductionTemplate'
const menu: Menu = '生产模板'
const [disassembly, picking] = [billKinds[billTypes.disassembly], billKinds[billTypes.picking]]
const category = { field: 'templateCategoryId', records: templateCategories }
const kind = { title: '模板', menu, path, records: templates, name: 'templateName', state: templateState }

const cellFields = {
  colorId: field.id('颜色', attributes),
  sizeId: field.id('尺码', attributes),
  number: field.figure('颜色尺码数量', { places: 6 }),
}

const ingredientFields = {
  goodsId: field.required(field.id('商品', goods), '请选择商品'),
  goodsUnitId: field.text('单位'),
  goodsUnit: field.text('单位'),
  price: field.figure('单价', { places: 6 }),
  attributeOrderInfoRequest: field.list('颜色尺码', field.record('颜色尺码', cellFields)),
}

const materialFields = {
  ...ingredientFields,
  count: field.required(field.figure('子件数量', { places: 6 }), '子件数量必须大于0！'),
  materialRemark: field.text('物料备注'),
}

const templateFields = {
  templateName: field.required(field.text('模板名称'), '请输入模板名称'),
  ...ingredientFields,
  templateCategoryId: field.id('模板类别', templateCategories),
  templateRemark: field.text('模板备注'),
  hmxProductionMaterialList: field.required(
    field.list('子件', field.record('子件', materialFields), 500),
    '请添加子件信息',
  ),
}

/** Finds the unit of a goods by its name or, if it was renamed, by its id. */
function withUnit<One extends Pick<Template, 'goodsId' | 'goodsUnitId' | 'goodsUnit'>>(ingredient: One): One {
  const { goodsId, goodsUnitId, goodsUnit } = ingredient
  const { goodsName, goodsManyNorms: rows } = goods.get(goodsId) as StoredGoods
  const found = rows.find(({ unit }) => unit === goodsUnit) ?? rows.find(({ id }) => id === goodsUnitId)
  if (goodsUnit && !found) throw new Refusal(`${goodsName}没有单位“${goodsUnit}”`)
  const { id, unit } = found ?? rows[0]
  return { ...ingredient, goodsUnitId: id, goodsUnit: unit }
}

/**
 * Sets the prices for members who may not see costs: stored materials keep theirs, new ones get their present cost in the
 * warehouse of the bill from which the template is saved, else in the default one, else in the others. A material without a
 * cost keeps its selling price, as the page proposes it to everybody.
 */
function withStoredPrices(call: Call, materials: Material[], before?: Template) {
  const storehouse = usableWarehouse(call)(call.data.hmxStorehouseId) || (defaultWarehouse()?.id ?? '')
  const priced = materials.map((material) => {
    const { goodsId, goodsUnitId } = material
    const stored = before?.materials.find((one) => one.goodsId === goodsId && unitOf(one).id === goodsUnitId)
    const known = costOf(goodsId, storehouse) || stockSeenBy(call.member, goodsId).costPrice
    const cost = round(priceInUnit(known, 1, scaleOf(material)), 6)
    return { ...material, price: stored?.price ?? (cost || material.price) }
  })
  return { materials: priced, price: accAddMoreParam(priced.map(amountOf)) }
}

/** Reads a template from a request. `before` is the stored one, or the one that was copied. */
function readTemplate(call: Call, before?: Template) {
  const { hmxProductionMaterialList, ...sent } = read(templateFields, call.data)
  noteOperation(call, { subject: sent.templateName })
  const [head, materials] = [withUnit(sent), hmxProductionMaterialList.map(withUnit)]
  return { ...head, materials, ...(!seesCosts(call.member) && withStoredPrices(call, materials, before)) }
}

function add(call: Call) {
  const copied = templates.get(text(call.data.copiedId))
  const { id } = templates.add({ ...readTemplate(call, copied), status: templateState.on, ...createdBy(call) })
  return new Success('添加成功！', id)
}

function edit(call: Call) {
  const before = field.found('模板', templates)(call.data.id)
  refuseOutdated(before, call.data)
  templates.change(before.id, withNextRevision(before, readTemplate(call, before), call.data))
  return new Success('编辑成功！', before.id)
}

const remove = needs(menu, 'delete', (call) => {
  templates.remove({ id: chosenRecords(call, kind, call.data.ids ?? call.data.id).map(({ id }) => id) })
  return new Success('删除成功')
})

/** Searches templates by their name, their category and their goods. */
function matchesSearch(search: string): (template: Template) => boolean {
  const found = new Set(goods.ids({ search }))
  return (template) =>
    goodsIn(template).some((id) => found.has(id)) ||
    [template.templateName, categoryNameOf(template)].some((name) => name.toLowerCase().includes(search.toLowerCase()))
}

/** Pages are short, because a template can have hundreds of materials. */
const largestPage = 20

/**
 * Lists templates for two pages. The one where a bill chooses a template takes the materials from here. The list of all
 * templates, which also sends the name of the chosen category, shows none.
 */
function list(call: Call) {
  const { data } = call
  const status = field.oneOf('状态', [templateState.on, templateState.off], '')(data.status)
  const match = { ...(status && { status }), ...inCategory(category, data.templateCategoryId) }
  const name = field.text('模板名称')(data.name)
  const page = name
    ? pageOf(templates.find(match).filter(matchesSearch(name)).reverse(), data, largestPage)
    : templates.page({ match, ...paging(data, largestPage) })
  const { withMaterials, withoutMaterials } = templateConverter(call)
  return { ...page, records: page.records.map(data.categoryName === undefined ? withMaterials : withoutMaterials) }
}

/** One template, for its own page and for the editor. */
function load(call: Call) {
  const id = defaultWarehouse()?.id
  const storehouse = id && isOwnWarehouse(call)(id) ? id : undefined
  const { withMaterials } = templateConverter(call, { storehouse, unitsField: 'manyNormsList' })
  return withMaterials(field.found('模板', templates)(call.data.id))
}

/** The templates for several goods. */
function templatesForGoods(call: Call) {
  const goodsIds = new Set(field.list('商品', field.text('商品'))(call.data.goodsIds))
  const storehouse = usableWarehouse(call)(call.data.hmxStorehouseId)
  const { withMaterials } = templateConverter(call, { storehouse })
  return [...goodsIds].flatMap((id) => {
    const template = templateOf(id)
    return template ? withMaterials(template) : []
  })
}

/** Allows a request to members who may view templates, or the bills that are written from them. */
const forReaders = (answer: Answer) =>
  allowedIf(({ member }) => [menu, disassembly.menu, picking.menu].some((one) => may(member, one, 'view')), answer)

export default {
  [`GET ${path}/list`]: forReaders(list),
  [`GET ${path}/queryById`]: forReaders(load),
  [`POST ${path}/add`]: needs(menu, 'enter', add),
  [`PUT ${path}/edit`]: needs(menu, 'edit', edit),
  [`DELETE ${path}/delete`]: remove,
  [`DELETE ${path}/deleteBatch`]: remove,
  [`POST ${path}/updateBatchStatus`]: stateRoute(kind),
  [`GET ${picking.path}/queryTemplateByGoodsId`]: forReaders(templatesForGoods),
  [`GET ${disassembly.path}/queryTemplateByName`]: forReaders(({ data }) =>
    Boolean(templates.first({ templateName: text(data.name) })),
  ),
  ...recordCategoryRoutes(kind, {
    ...category,
    path: '/hmxProductionTemplateCategory/hmxProductionTemplateCategory',
    name: 'categoryName',
    sort: 'indexCode',
    fields: textFields({ categoryCode: '类别编码', pinYinCode: '拼音码', indexCode: '排序码' }),
    move: ['batchChangeTemplateCategory', 'ids', 'templateCategoryId'],
  }),
} satisfies Routes
