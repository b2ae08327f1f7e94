import { accAddMoreParam, accMul, hiddenFigure, round } from '@rules/exact'
import { templateState } from '@rules/states'
import { seesCosts } from '../access/books'
import { text, type Call } from '../core/api'
import { collection, type Stored } from '../core/collection'
import { onceInTransaction } from '../core/database'
import { stockOf } from '../ledger/stock'
import { attributeName } from './attributes'
import { goods, type StoredGoods } from './goods'
import type { Master } from './masters'
import { registerUse } from './recordsInUse'

/** Production templates: the materials from which a goods is made, or into which it can be disassembled. */

/** The main goods of a template, or one of its materials. */
interface Ingredient {
  goodsId: string
  goodsUnitId?: string
  goodsUnit: string
  /** The price of one unit. */
  price: number
  attributeOrderInfoRequest: { colorId: string; sizeId: string; number: number }[]
}

export interface Material extends Ingredient {
  /** The quantity for one unit of the main goods. */
  count: number
  materialRemark: string
}

export interface Template extends Master, Ingredient {
  templateName: string
  templateCategoryId: string
  templateRemark: string
  status: string
  materials: Material[]
}

export const templateCategories = collection<Master>('production_template_category')
export const templates = collection<Template>('production_template', [
  'status',
  'templateCategoryId',
  'goodsId',
  'templateName',
])

/** The ids of the main goods of a template and of its materials. */
export const goodsIn = ({ goodsId, materials }: Template) => [goodsId, ...materials.map((one) => one.goodsId)]
/** The main goods and the materials of all templates. */
const allIngredients = onceInTransaction(() =>
  templates.find().flatMap((template) => [template, ...template.materials] as Ingredient[]),
)
const goodsOfTemplates = onceInTransaction(() => new Set(allIngredients().map(({ goodsId }) => goodsId)))
registerUse('goods', '生产模板', (id) => goodsOfTemplates().has(id))
registerUse('unit', '生产模板', (unit, goods) =>
  allIngredients().some((one) => one.goodsId === goods && unitOf(one).id === unit),
)

export const categoryNameOf = (template: Template) =>
  text(templateCategories.get(template.templateCategoryId)?.categoryName)

export const amountOf = ({ count, price }: Material) => round(accMul(count, price), 2)

/** The unit of an ingredient. Older templates only have its name. */
export function unitOf({ goodsId, goodsUnitId, goodsUnit }: Pick<Ingredient, 'goodsId' | 'goodsUnitId' | 'goodsUnit'>) {
  const { goodsManyNorms } = goods.get(goodsId) as StoredGoods
  return (
    goodsManyNorms.find(({ id }) => id === goodsUnitId) ??
    goodsManyNorms.find(({ unit }) => unit === goodsUnit) ??
    goodsManyNorms[0]
  )
}

/** Whether a template was saved from a disassembly bill, which gives it such a name. */
const isFromDisassembly = ({ templateName }: Template) => templateName.endsWith('拆装模板')

/**
 * The template for a goods. If it has several, this is the newest that was entered as a template or, without one, the
 * newest that was saved from a disassembly bill.
 */
export function templateOf(goodsId: string) {
  const enabled = templates.find({ goodsId, status: templateState.on })
  return enabled.filter((template) => !isFromDisassembly(template)).at(-1) ?? enabled.at(-1)
}

export const scaleOf = (ingredient: Ingredient) => Number(unitOf(ingredient).scale)

/** The present cost of the materials for one basic unit of a goods, by its template; 0 if it has none. */
export function costToMake(goodsId: string): number {
  const template = templateOf(goodsId)
  if (!template) return 0
  const priceOf = (material: Material) => stockOf(material.goodsId).costPrice * scaleOf(material) || material.price
  return accAddMoreParam(template.materials.map((one) => accMul(one.count, priceOf(one)))) / scaleOf(template)
}

/** The quantities by colour and size, in one field for the template editor and in another for bills. */
function colorSizeFields({ goodsId, attributeOrderInfoRequest }: Ingredient) {
  const cells = attributeOrderInfoRequest.map((cell) => ({
    ...cell,
    id: '',
    goodsId,
    colorName: attributeName(cell.colorId),
    sizeName: attributeName(cell.sizeId),
  }))
  const attributeList = cells.map((cell) => ({ colorId: cell.colorId, colorName: cell.colorName, sizeList: [cell] }))
  return { attributeOrderInfoRequest: cells, attributeGoodsResponse: [{ id: goodsId, attributeList }] }
}

/** The fields for the goods of a template or of a material. */
function goodsFields(ingredient: Ingredient) {
  const record = goods.get(ingredient.goodsId) as StoredGoods
  const { id: goodsId, goodsName, goodsNumber, goodsNatureId, specialFunctionType, goodsManyNorms } = record
  const { id: goodsUnitId, unit: goodsUnit, specs: goodsSpec, barCode } = unitOf(ingredient)
  return {
    goodsId,
    goodsId_dictText: goodsName,
    goodsName,
    goodsNumber,
    goodsNatureId,
    specialFunctionType,
    goodsUnitId,
    goodsUnit,
    goodsSpec,
    barCode,
    goodsManyNorms,
    manyNormsList: goodsManyNorms,
    ...colorSizeFields(ingredient),
  }
}

/** A template as pages read it. With `storehouse`, it includes the usable stock of each material there. */
export function shownTemplate(template: Template & Stored, { member }: Call, storehouse?: string) {
  const { id, templateName, templateCategoryId, templateRemark, status, createTime, revision = 0 } = template
  const showsCosts = seesCosts(member)
  const cost = (figure: number) => (showsCosts ? figure : hiddenFigure)
  const category = categoryNameOf(template)
  return {
    id,
    revision,
    templateName,
    templateRemark,
    createTime,
    status: Number(status),
    templateCategoryId,
    templateCategoryId_dictText: category,
    templateCategoryName: category,
    ...goodsFields(template),
    price: cost(template.price),
    hmxProductionMaterialList: template.materials.map((material, index) => {
      const useNumber = storehouse && stockOf(material.goodsId, storehouse).useNumber
      return {
        id: `${id}-${index + 1}`,
        productionTemplateId: id,
        useNumber,
        availableStock: useNumber,
        ...goodsFields(material),
        count: material.count,
        materialRemark: material.materialRemark,
        price: cost(material.price),
        allPrice: cost(amountOf(material)),
      }
    }),
  }
}
