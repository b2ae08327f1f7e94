import { figure, text, type Wire } from '@/features/bill/wire'
import { assignToLine, setPieces } from '@/features/lines/billLine'
import { readLine } from '@/features/lines/wire'
import { randomKey } from '@/platform/randomKey'
import { basicUnitOf, unitFields, hasTwoDecimals, toBasicUnits, pricesInUnit } from '@rules/bill/lineQuantities'
import type { BillLine, Side } from '@rules/bill/types'
import { accAdd, accAddMoreParam, accMul } from '@rules/exact'
import type { ColorSizeRow } from '@rules/goods/goodsLine'
import { hasColorSize } from '@rules/goods/record'
import { priceInUnit } from '@rules/goods/units'
import { cellsInProportion, readTemplate, scaleOf, unitOf, writeItem } from './template'
import type { TemplateItem, Template } from './template'

/** Converts production templates into the lines of a bill, and the lines of a disassembly into a template. */

export const [takesApart, assembles] = ['1', '2']

/**
 * Sets the quantity of a line in basic units, and shares it among its colours and sizes in the proportion of `cells`. A
 * third of a red shirt in a template comes from whole shirts, so such goods are shared in whole pieces.
 */
function setQuantity(line: BillLine, pieces: number, cells: ColorSizeRow[]): void {
  setPieces(line, pieces)
  const places = cells.every(({ number }) => hasTwoDecimals(Number(number))) ? 2 : 0
  assignToLine(line, { attributeOrderInfoRequest: cellsInProportion(cells, line.number, places) })
}

/**
 * Creates the bill line of a template item if the template is used `runs` times. It has no serial numbers: the user
 * enters them on the bill.
 */
function lineFrom(item: TemplateItem, runs: number, side: Side, hmxStorehouseId: string): BillLine {
  const { goodsId, goodsName, goodsNumber, goodsNatureId, specialFunctionType, price, remark, useNumber } = item
  const unitScale = scaleOf(item)
  const fields = {
    goodsId,
    goodsName,
    goodsNumber,
    goodsNatureId,
    specialFunctionType,
    remark,
    hmxStorehouseId,
    useNumber,
    goodsCode: item.barCode,
    norms: item.goodsSpec,
    salePrice: price,
    unit: unitOf(item)?.unit ?? (item.goodsUnit || '个'),
    unitScale,
    goodsManyNorms: item.units,
    costPrice: price / unitScale,
  }
  const line = { ...readLine(fields, side), passthrough: undefined, isPriceTyped: false }
  setQuantity(line, accMul(piecesIn(item), runs), item.cells)
  return line
}

/** The quantity of a template item for one run, in basic units. */
const piecesIn = (item: TemplateItem) => toBasicUnits(item.count, scaleOf(item))

/** The quantity of a line in basic units. */
export const piecesOf = ({ number, unitScale }: BillLine) => accMul(number, unitScale)

/** The lines of the materials for `runs` runs of a template. From then on they follow these products, if there are any. */
function materialLines(
  { main, materials }: Pick<Template, 'main' | 'materials'>,
  runs: number,
  products: BillLine[],
  side: Side,
  storehouseId: string,
): BillLine[] {
  for (const product of products) product.productKey ||= randomKey()
  return materials.map((item) => {
    const pieces = piecesIn(item) / piecesIn(main)
    const neededFor = products.length ? products.map(({ productKey = '' }) => ({ productKey, pieces })) : undefined
    return { ...lineFrom(item, runs, side, storehouseId), neededFor }
  })
}

const isNeededFor = ({ neededFor = [] }: BillLine, products: BillLine[]) =>
  neededFor.some((need) => products.some(({ productKey }) => productKey === need.productKey))

/** Removes the materials whose products have been deleted, as far as a template brings the same again. */
function removeLeftOvers(lines: BillLine[], materials: TemplateItem[]): void {
  const isLeftOver = (line: BillLine) =>
    line.neededFor && !isNeededFor(line, lines) && materials.some(({ goodsId }) => goodsId === line.goodsId)
  for (const line of lines.filter(isLeftOver)) lines.splice(lines.indexOf(line), 1)
}

/**
 * The lines for a disassembly: the main goods of the template on one side, and the materials on the other. They name the
 * template, so that the server finds its prices if the user may not see them.
 */
export function disassemblyLines(chosen: Wire, storehouseOf: (side: Side) => string): BillLine[] {
  const template = readTemplate(chosen)
  const [whole, parts] = text(chosen.commitType) === takesApart ? (['out', 'in'] as const) : (['in', 'out'] as const)
  const runs = figure(chosen.quantity)
  const main = lineFrom(template.main, runs, whole, storehouseOf(whole))
  const materials = materialLines(template, runs, [main], parts, storehouseOf(parts))
  return [main, ...materials].map((line) => ({ ...line, templateId: template.id }))
}

/**
 * The lines that a chosen template adds to a picking: its materials, and its main goods if they are not among the products
 * yet. Who adds more for a product that is there counts its materials himself from then on: they no longer follow it. A
 * material without quantity counts as 1. The products name the template, by which the server knows their cost.
 */
export function pickingLines(chosen: Wire, lines: BillLine[], storehouseId: string): BillLine[] {
  const { id: templateId, main, ...template } = readTemplate(chosen)
  const runs = figure(chosen.operationQuantity) || 1
  const materials = template.materials.map((one) => ({ ...one, count: one.count || 1 }))
  const present = lines.filter(({ side, goodsId }) => side === 'none' && goodsId === main.goodsId)
  const added = present.length || !main.goodsId ? [] : [lineFrom(main, runs, 'none', storehouseId)]
  for (const product of [...present, ...added]) product.templateId = templateId
  for (const line of lines) if (isNeededFor(line, present)) line.neededFor = undefined
  removeLeftOvers(lines, materials)
  return [...added, ...materialLines({ main, materials }, runs, added, 'out', storehouseId)]
}

/** Adds the materials for the products, according to their templates. Increases those already on the bill. */
export function addMaterials(lines: BillLine[], products: BillLine[], templates: Template[], storehouseId: string) {
  removeLeftOvers(
    lines,
    templates.flatMap(({ materials }) => materials),
  )
  for (const template of templates) {
    const own = products.filter(({ goodsId }) => goodsId === template.main.goodsId)
    // Products that are counted by colour and size may have no quantity yet.
    const runs = accAddMoreParam(own.map(piecesOf)) / piecesIn(template.main) || 1
    for (const needed of materialLines(template, runs, own, 'out', storehouseId)) {
      const existing = lines.find(({ side, goodsId }) => side === 'out' && goodsId === needed.goodsId)
      if (!existing || hasColorSize(needed)) lines.push(needed)
      else {
        // A quantity that somebody has typed does not follow.
        const neededFor = existing.neededFor && [...existing.neededFor, ...needed.neededFor!]
        setPieces(existing, accAdd(piecesOf(existing), piecesOf(needed)))
        existing.neededFor = neededFor
      }
    }
  }
}

/** Sets the quantity of a material by that of its products. If there is nothing left to make, it stays. */
export function followProducts(line: BillLine, productPieces: Map<string, number>): void {
  const { neededFor = [], attributeOrderInfoRequest } = line
  const needed = neededFor.map(({ productKey, pieces }) => accMul(pieces, productPieces.get(productKey)))
  const sum = accAddMoreParam(needed)
  if (!sum) return
  setQuantity(line, sum, attributeOrderInfoRequest)
  line.neededFor = neededFor
}

/**
 * The colours and sizes for one run. If they differ from run to run, as when one of two bicycles is red, there are none,
 * and the user chooses them on each bill. Their share in one run would be half a red bicycle.
 */
function cellsPerRun(cells: ColorSizeRow[], count: number, runs: number): ColorSizeRow[] {
  const shares = cellsInProportion(cells, count, 6)
  const areSame = runs === 1 || shares.length === 1 || shares.every(({ number }) => Number.isInteger(number))
  return areSame ? shares : []
}

/**
 * The template item of a bill line whose quantity was for `runs` runs. It keeps the unit of the line, unless the
 * quantity for one run would need more than two decimals: then it uses the basic unit.
 */
function itemPerRun(billLine: BillLine, runs: number): TemplateItem {
  const basic = hasTwoDecimals(billLine.number / runs) ? undefined : basicUnitOf(billLine)
  const line = basic ? { ...billLine, ...unitFields(basic), ...pricesInUnit(billLine, basic) } : billLine
  const { goodsId, goodsName, goodsNumber, goodsNatureId, specialFunctionType, costPrice = 0, unitScale } = line
  const count = piecesOf(billLine) / unitScale / runs
  return {
    goodsId,
    goodsName,
    goodsNumber,
    goodsNatureId,
    specialFunctionType,
    count,
    remark: '',
    passthrough: {},
    barCode: line.goodsCode,
    goodsSpec: line.norms,
    goodsUnit: line.unit,
    units: [],
    // Goods that are assembled for the first time have no cost yet.
    price: priceInUnit(costPrice, 1, unitScale) || line.salePrice,
    cells: cellsPerRun(line.attributeOrderInfoRequest, count, runs),
  }
}

/** Makes a template from the lines of a disassembly. */
export function templateFrom(lines: BillLine[], accountBookId?: string) {
  const sides = ['in', 'out'].map((side) => lines.filter((line) => line.side === side))
  const [[main], materials] = [sides.find(({ length }) => length === 1) ?? [], sides.find(({ length }) => length > 1)]
  if (!materials || !(main?.number > 0)) return
  const hmxProductionMaterialList = materials.map((line) => {
    const item = itemPerRun(line, main.number)
    return { accountBookId, count: item.count, ...writeItem(item) }
  })
  const templateName = `${main.goodsName}拆装模板`
  const whole = writeItem(itemPerRun(main, main.number))
  // Who may not see costs gets the prices of the template from which the lines have come.
  const copiedId = materials.find(({ templateId }) => templateId)?.templateId
  const [{ hmxStorehouseId }] = materials
  const head = { templateName, templateRemark: '', accountBookId, copiedId, hmxStorehouseId }
  return { ...head, ...whole, hmxProductionMaterialList }
}
