import { nature } from '@rules/goods/choices'
import { getAccountBookId } from '@/common/utils/session'
import { figure, withoutFields, records, text, type Wire } from '@/features/bill/wire'
import type { ColorEntry } from '@/features/goods/colorSizes'
import { readCells } from '@/features/lines/wire'
import { accAddMoreParam, accMul, accSubMoreParam, fixed, round } from '@rules/exact'
import type { ColorSizeRow } from '@rules/goods/goodsLine'
import { hasColorSize } from '@rules/goods/record'
import { priceInUnit } from '@rules/goods/units'
import type { Goods, GoodsLine, GoodsUnit } from '@rules/goods/types'

/** The production template: a main goods, and the materials that it is made of or can be taken apart into. */

export const templatePath = '/hmxProductionTemplate/hmxProductionTemplate'

/** The main goods of a template, or one of its materials. `count` and `price` refer to `goodsUnit`. */
export interface TemplateItem {
  goodsId: string
  goodsName: string
  goodsNumber: string
  goodsNatureId: string
  barCode: string
  goodsSpec: string
  goodsUnit: string
  units: GoodsUnit[]
  /** The quantity for one run of the template. */
  count: number
  price: number
  /** The usable stock, if it is known. */
  useNumber?: number
  remark: string
  specialFunctionType: string
  cells: ColorSizeRow[]
  /** Other fields of the server, which are sent back when the template is saved. */
  passthrough: Wire
}

export interface Template {
  id: string
  templateName: string
  templateCategoryId: string
  categoryName: string
  templateRemark: string
  main: TemplateItem
  materials: TemplateItem[]
}

function readItem(row: Wire, count: number): TemplateItem {
  const units = records<GoodsUnit>(row.goodsManyNorms ?? row.manyNormsList)
  const defaultUnit = units.find(({ isDefault }) => isDefault === '1') ?? units.at(0)
  const stock = row.availableStock ?? row.useNumber
  const storedCells = records<ColorSizeRow>(row.attributeOrderInfoRequest)
  return {
    goodsId: text(row.goodsId),
    goodsName: text(row.goodsName || row.goodsId_dictText),
    goodsNumber: text(row.goodsNumber),
    goodsNatureId: text(row.goodsNatureId || nature.goods),
    barCode: text(row.barCode),
    goodsSpec: text(row.goodsSpec || row.specs || row.norms),
    goodsUnit: text(row.goodsUnit || row.goodsUnitId_dictText || row.unit || defaultUnit?.unit),
    units,
    count,
    price: figure(row.price),
    useNumber: stock == null ? undefined : figure(stock),
    remark: text(row.materialRemark || row.goodsRemark),
    specialFunctionType: text(row.specialFunctionType),
    cells: storedCells.length ? storedCells : readCells(row),
    passthrough: withoutFields(
      row,
      'hmxProductionMaterialList',
      'goodsManyNorms',
      'manyNormsList',
      'attributeGoodsResponse',
    ),
  }
}

export const readTemplate = (reply: Wire): Template => ({
  id: text(reply.id),
  templateName: text(reply.templateName),
  templateCategoryId: text(reply.templateCategoryId),
  categoryName: text(reply.templateCategoryName ?? reply.templateCategoryId_dictText),
  templateRemark: text(reply.templateRemark),
  main: readItem(reply, figure(reply.count) || 1),
  materials: records(reply.hmxProductionMaterialList).map((row) => readItem(row, figure(row.count))),
})

export const unitOf = ({ units, goodsUnit }: TemplateItem) => units.find(({ unit }) => unit === goodsUnit)
export const scaleOf = (item: TemplateItem) => figure(unitOf(item)?.scale) || 1
export const amountOf = ({ count, price }: TemplateItem) => round(accMul(count, price), 2)
export const totalOf = ({ materials }: Template) => accAddMoreParam(materials.map(amountOf))

/** Scales colours and sizes to a new total quantity. Rounding differences are spread, so the sum is exact. */
export function cellsInProportion(cells: ColorSizeRow[], quantity: number, places: number): ColorSizeRow[] {
  let [left, weight] = [quantity, accAddMoreParam(cells.map(({ number }) => number))]
  return cells.flatMap((cell) => {
    const isLast = weight === Number(cell.number)
    const number = weight && (isLast ? left : round(accMul(left, cell.number) / weight, places))
    left = accSubMoreParam([left, number])
    weight = accSubMoreParam([weight, cell.number])
    return number ? { ...cell, id: '', number } : []
  })
}

/** Converts the answer of the dialog for colours and sizes, keeping the names of both. */
export const namedCells = (goodsId: string, colors: ColorEntry[]): ColorSizeRow[] =>
  colors.flatMap(({ colorId, colorName, sizeList }) =>
    sizeList
      .filter(({ number }) => number > 0)
      .map(({ id = '', sizeId, sizeName, number, useNumber = 0 }) => ({
        id,
        goodsId,
        colorId,
        colorName,
        sizeId,
        sizeName,
        number,
        useNumber,
      })),
  )

/** Creates a template item with the quantity 1 from goods, in their basic unit. */
function itemOf(goods: Goods, passthrough: Wire): TemplateItem {
  const { id: goodsId, baseUnit = '', specs, barCode, goodsManyNorms } = goods
  const goodsUnit = goods.baseUnit_dictText || goods.defaultUnit
  const { specsall } = goods as { specsall?: string }
  const row = { ...goods, goodsId, goodsUnit, goodsSpec: specs || specsall, barCode, goodsManyNorms }
  return { ...readItem(row, 1), passthrough: { baseUnit, goodsUnitId: baseUnit, ...passthrough } }
}

export function mainGoodsOf(goods: Goods & { goodsNatureName?: string; hmxGoodsTypeName?: string }): TemplateItem {
  const { goodsNatureName = '', hmxGoodsTypeId = '', hmxGoodsTypeName = '', costCalculation = '1' } = goods
  const defaultUnit = goods.defaultUnit || goods.baseUnit_dictText || ''
  return itemOf(goods, { goodsNatureName, hmxGoodsTypeId, hmxGoodsTypeName, costCalculation, defaultUnit })
}

/** Creates a material from picked goods. Its price is the cost, or the selling price if there is no cost. */
export function materialOf(line: GoodsLine): TemplateItem {
  const scale = figure(line.unitScale) || 1
  const [count, costPrice, useNumber] = [
    accMul(line.selectNumber || 1, scale),
    figure(line.costPrice),
    figure(line.number),
  ]
  const basic = line.goodsManyNorms.find((unit) => figure(unit.scale) === 1)
  const material = itemOf({ ...line, specs: basic?.specs ?? line.specs }, { costPrice, inventoryNumber: useNumber })
  const price = costPrice || priceInUnit(line.salePrice, scale, 1) || figure(line.retailPrice)
  return { ...material, count, price, useNumber, cells: cellsInProportion(material.cells, count, 6) }
}

/** The fields that are sent for the main goods as well as for materials. */
export const writeItem = (item: TemplateItem): Wire => {
  const { goodsId, goodsNumber, goodsSpec, goodsUnit, barCode, price, specialFunctionType, cells } = item
  return {
    goodsId,
    goodsNumber,
    goodsSpec,
    goodsUnit,
    barCode,
    price,
    specialFunctionType,
    specialColorSize: hasColorSize(item),
    attributeOrderInfoRequest: cells,
  }
}

function writeMaterial(material: TemplateItem, productionTemplateId: string, storehouseId: string): Wire {
  const { goodsName, barCode, goodsSpec, goodsUnit, count, price, remark, useNumber = 0, passthrough } = material
  const [unitId, amount] = [passthrough.goodsUnitId || unitOf(material)?.id, amountOf(material)]
  return {
    hmxStorehouseId: storehouseId,
    baseUnit: unitId ?? '',
    hmxAccountBookId: getAccountBookId(),
    ...passthrough,
    ...writeItem(material),
    id: productionTemplateId ? passthrough.id : undefined,
    productionTemplateId,
    goodsName,
    goodsCode: barCode,
    norms: goodsSpec,
    materialRemark: remark,
    useNumber,
    isGive: false,
    goodsUnitId: unitId,
    unit_id: unitId,
    goodsUnitName: goodsUnit,
    unit: goodsUnit,
    unitScale: scaleOf(material),
    count,
    number: count,
    numberShow: count,
    salePrice: price,
    salePriceShow: price,
    allPrice: amount,
    allPriceShow: amount,
  }
}

/** Writes the save request. The price of a template is the total of its materials. */
export function writeTemplate(template: Template, storehouseId: string): Wire {
  const { main, materials, ...head } = template
  const price = fixed(totalOf(template), 2)
  return {
    ...main.passthrough,
    ...writeItem(main),
    ...head,
    goodsName: main.goodsName,
    goodsNatureId: main.goodsNatureId,
    specs: main.goodsSpec,
    goodsUnitName: main.goodsUnit,
    price,
    goodsPrice: price,
    hmxProductionMaterialList: materials.map((material) => writeMaterial(material, template.id, storehouseId)),
  }
}
