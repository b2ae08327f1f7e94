import { figure, text, type Wire } from '@/features/bill/wire'
import { countPieces } from '@/features/lines/lines'
import { readLine } from '@/features/lines/wire'
import { basicUnitOf, inUnit, isEven, piecesIn, pricesInUnit } from '@rules/bill/pieces'
import type { BillLine, Side } from '@rules/bill/types'
import { accAdd, accAddMoreParam, accMul } from '@rules/exact'
import { hasColorSize } from '@rules/goods/record'
import { priceInUnit } from '@rules/goods/units'
import { cellsInProportion, readTemplate, scaleOf, unitOf, writeIngredient } from './template'
import type { Ingredient, Template } from './template'

/** Converts production templates into the lines of a bill, and the lines of a disassembly into a template. */

export const [takesApart, assembles] = ['1', '2']

/** Creates the line for a number of runs. Serial numbers must be entered on the bill. */
function lineFrom(ingredient: Ingredient, runs: number, side: Side, hmxStorehouseId: string): BillLine {
  const { goodsId, goodsName, goodsNumber, goodsNatureId, specialFunctionType, price, remark, useNumber } = ingredient
  const unitScale = scaleOf(ingredient)
  const given = {
    goodsId,
    goodsName,
    goodsNumber,
    goodsNatureId,
    specialFunctionType,
    remark,
    hmxStorehouseId,
    useNumber,
    goodsCode: ingredient.barCode,
    norms: ingredient.goodsSpec,
    salePrice: price,
    unit: unitOf(ingredient)?.unit ?? (ingredient.goodsUnit || '个'),
    unitScale,
    goodsManyNorms: ingredient.units,
    costPrice: price / unitScale,
  }
  const line = { ...readLine(given, side), passthrough: undefined }
  countPieces(line, accMul(piecesIn(ingredient.count, unitScale), runs))
  return { ...line, attributeOrderInfoRequest: cellsInProportion(ingredient.cells, line.number, 0) }
}

/** The lines for a disassembly: the main goods of the template on one side, and the materials on the other. */
export function disassemblyLines(chosen: Wire, storehouseOf: (side: Side) => string): BillLine[] {
  const { main, materials } = readTemplate(chosen)
  const [whole, parts] = text(chosen.commitType) === takesApart ? (['out', 'in'] as const) : (['in', 'out'] as const)
  const on = (side: Side) => (one: Ingredient) => lineFrom(one, figure(chosen.quantity), side, storehouseOf(side))
  return [on(whole)(main), ...materials.map(on(parts))]
}

/** The lines for a picking: the main goods as product, and the materials. A material without quantity counts as 1. */
export function pickingLines(chosen: Wire, storehouseId: string): BillLine[] {
  const { main, materials } = readTemplate(chosen)
  const runs = figure(chosen.operationQuantity) || 1
  const taken = materials.map((one) => lineFrom({ ...one, count: one.count || 1 }, runs, 'out', storehouseId))
  return main.goodsId ? [lineFrom(main, runs, 'none', storehouseId), ...taken] : taken
}

const inBasicUnits = ({ number, unitScale }: BillLine) => accMul(number, unitScale)

/** Adds the materials that the products need by their templates. Materials already on the bill get a larger quantity. */
export function addMaterials(lines: BillLine[], products: BillLine[], templates: Template[], storehouseId: string) {
  for (const { main, materials } of templates) {
    const made = accAddMoreParam(products.filter(({ goodsId }) => goodsId === main.goodsId).map(inBasicUnits))
    // Products that are counted by colour and size may have no quantity yet.
    const runs = made / accMul(main.count, scaleOf(main)) || 1
    for (const material of materials) {
      const needed = lineFrom(material, runs, 'out', storehouseId)
      const known = lines.find(({ side, goodsId }) => side === 'out' && goodsId === needed.goodsId)
      if (!known || hasColorSize(material)) lines.push(needed)
      else countPieces(known, accAdd(inBasicUnits(known), inBasicUnits(needed)))
    }
  }
}

/** The quantity for one run, in the unit of the line. If that needs more than two decimals, in the basic unit. */
function shareOf(given: BillLine, runs: number): Ingredient {
  const basic = isEven(given.number / runs) ? undefined : basicUnitOf(given)
  const line = basic ? { ...given, ...inUnit(basic), ...pricesInUnit(given, basic) } : given
  const { goodsId, goodsName, goodsNumber, goodsNatureId, specialFunctionType, costPrice = 0, unitScale } = line
  const count = inBasicUnits(given) / unitScale / runs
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
    cells: cellsInProportion(line.attributeOrderInfoRequest, count, 6),
  }
}

/** Makes a template of a disassembly with one goods on one side and several on the other. Others give none. */
export function templateFrom(lines: BillLine[], accountBookId?: string) {
  const sides = ['in', 'out'].map((side) => lines.filter((line) => line.side === side))
  const [[main], materials] = [sides.find(({ length }) => length === 1) ?? [], sides.find(({ length }) => length > 1)]
  if (!materials || !(main?.number > 0)) return
  const hmxProductionMaterialList = materials.map((line) => {
    const share = shareOf(line, main.number)
    return { accountBookId, count: share.count, ...writeIngredient(share) }
  })
  const templateName = `${main.goodsName}拆装模板`
  const whole = writeIngredient(shareOf(main, main.number))
  return { templateName, templateRemark: '', accountBookId, ...whole, hmxProductionMaterialList }
}
