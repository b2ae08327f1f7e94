import { accMul, hiddenFigure, round } from '@rules/exact'
import { nature } from '@rules/goods/choices'
import { templateState } from '@rules/states'
import { seesCosts } from '../access/books'
import { Refusal, text, type Call } from '../core/api'
import { collection, type Stored } from '../core/collection'
import { onceInTransaction } from '../core/database'
import { memoize } from '../core/memo'
import { knownCostOf } from '../ledger/movements'
import { stockOf } from '../ledger/stock'
import { attributeName } from './attributes'
import { goods, type StoredGoods } from './goods'
import type { Master } from './masters'
import { registerUnits, registerUse } from './recordsInUse'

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

type UnitNames = Pick<Ingredient, 'goodsUnitId' | 'goodsUnit'>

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
registerUnits('生产模板', (goodsId) => {
  const uses = allIngredients().filter((one) => one.goodsId === goodsId)
  const record = goods.get(goodsId) as StoredGoods
  return uses.map((one) => unitAmong(record, one).id)
})

export const categoryNameOf = (template: Template) =>
  text(templateCategories.get(template.templateCategoryId)?.categoryName)

export const amountOf = ({ count, price }: Material) => round(accMul(count, price), 2)

/** The unit of an ingredient, from the record of its goods. Older templates only have its name. */
const unitAmong = ({ goodsManyNorms }: StoredGoods, { goodsUnitId, goodsUnit }: UnitNames) =>
  goodsManyNorms.find(({ id }) => id === goodsUnitId) ??
  goodsManyNorms.find(({ unit }) => unit === goodsUnit) ??
  goodsManyNorms[0]

export const unitOf = (ingredient: UnitNames & Pick<Ingredient, 'goodsId'>) =>
  unitAmong(goods.get(ingredient.goodsId) as StoredGoods, ingredient)

/** The template of a goods: the chosen one or, if that is not active, the newest that is. */
export function templateOf(goodsId: string, chosenId = '') {
  const active = templates.find({ goodsId, status: templateState.on })
  return active.find(({ id }) => id === chosenId) ?? active.at(-1)
}

export const scaleOf = (ingredient: Ingredient) => Number(unitOf(ingredient).scale)

/**
 * What the materials of one basic unit of a goods cost by its template; undefined if it has none, or if the cost of a
 * material is not known. Services are an expense already.
 */
export function costOfMaterials(goodsId: string, chosenId?: string): number | undefined {
  const template = templateOf(goodsId, chosenId)
  if (!template) return undefined
  let sum = 0
  for (const material of template.materials) {
    if (goods.get(material.goodsId)?.goodsNatureId !== nature.goods) continue
    const cost = knownCostOf(material.goodsId)
    if (cost === undefined) return undefined
    sum += cost * accMul(material.count, scaleOf(material))
  }
  return sum / scaleOf(template)
}

/** A reply with more than this takes no further template. One alone is always shown. */
const mostMegabytes = 10

/**
 * Returns a function for the fields that tell the goods of a template or of a material. `unitsField` is the name under which
 * the page expects the units of a goods.
 */
function goodsFieldsReader(unitsField: string) {
  const recordOf = memoize((id) => goods.get(id) as StoredGoods)
  const nameOfAttribute = memoize((id) => attributeName(id))

  /** The quantities by colour and size, in one field for the template editor and in another for bills. */
  function colorSizeFields({ goodsId, attributeOrderInfoRequest }: Ingredient) {
    const cells = attributeOrderInfoRequest.map((cell) => ({
      ...cell,
      id: '',
      goodsId,
      colorName: nameOfAttribute(cell.colorId),
      sizeName: nameOfAttribute(cell.sizeId),
    }))
    const attributeList = cells.map((cell) => ({ colorId: cell.colorId, colorName: cell.colorName, sizeList: [cell] }))
    return { attributeOrderInfoRequest: cells, attributeGoodsResponse: [{ id: goodsId, attributeList }] }
  }

  return (ingredient: Ingredient) => {
    const record = recordOf(ingredient.goodsId)
    const { id: goodsId, goodsName, goodsNumber, goodsNatureId, specialFunctionType, goodsManyNorms } = record
    const { id: goodsUnitId, unit: goodsUnit, specs: goodsSpec, barCode } = unitAmong(record, ingredient)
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
      [unitsField]: goodsManyNorms,
      ...colorSizeFields(ingredient),
    }
  }
}

/**
 * Returns functions that convert templates for a reply, with or without their materials. With `storehouse`, materials
 * have their usable stock there.
 */
export function templateConverter(
  { member }: Call,
  { storehouse = '', unitsField = 'goodsManyNorms' }: { storehouse?: string; unitsField?: string } = {},
) {
  const showsCosts = seesCosts(member)
  const cost = (figure: number) => (showsCosts ? figure : hiddenFigure)
  const goodsFields = goodsFieldsReader(unitsField)
  const usableStockOf = memoize((id) => (storehouse ? stockOf(id, storehouse).useNumber : undefined))
  let size = 0

  function withoutMaterials(template: Template & Stored) {
    const { id, templateName, templateCategoryId, templateRemark, status, createTime, revision = 0 } = template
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
    }
  }

  function withMaterials(template: Template & Stored) {
    if (size > mostMegabytes * 2 ** 20)
      throw new Refusal(`这些生产模板的子件过多，一次不能超过${mostMegabytes}MB，请减少商品或用搜索缩小范围`)
    const hmxProductionMaterialList = template.materials.map((material, index) => {
      const useNumber = usableStockOf(material.goodsId)
      return {
        id: `${template.id}-${index + 1}`,
        productionTemplateId: template.id,
        useNumber,
        availableStock: useNumber,
        ...goodsFields(material),
        count: material.count,
        materialRemark: material.materialRemark,
        price: cost(material.price),
        allPrice: cost(amountOf(material)),
      }
    })
    size += Buffer.byteLength(JSON.stringify(hmxProductionMaterialList))
    return { ...withoutMaterials(template), hmxProductionMaterialList }
  }

  return { withMaterials, withoutMaterials }
}
