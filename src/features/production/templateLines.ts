import { figure, text, type Wire } from '@/features/bill/wire'
import { changeLine, setPieces } from '@/features/lines/billLine'
import { readLine } from '@/features/lines/wire'
import { basicUnitOf, unitFields, hasTwoDecimals, toBasicUnits, pricesInUnit } from '@rules/bill/lineQuantities'
import type { BillLine, Side } from '@rules/bill/types'
import { accAdd, accAddMoreParam, accMul, round } from '@rules/exact'
import type { ColorSizeRow } from '@rules/goods/goodsLine'
import { hasColorSize } from '@rules/goods/record'
import { priceInUnit } from '@rules/goods/units'
import { cellsInProportion, readTemplate, scaleOf, unitOf, writeItem } from './template'
import type { TemplateItem, Template } from './template'

/** Converts production templates into the lines of a bill, and the lines of a disassembly into a template. */

export const [takesApart, assembles] = ['1', '2']

/**
 * Multiplies the colours and sizes of a template. They keep up to two decimals, as for cloth; if one would need more,
 * all are shared in whole pieces.
 */
function multipliedCells(cells: ColorSizeRow[], quantity: number): ColorSizeRow[] {
  const factor = quantity / accAddMoreParam(cells.map(({ number }) => number))
  // The template has six decimals, whose rounding is multiplied, too.
  const roundingError = Math.min(1e-6 * factor, 1e-3) + 1e-9
  const isExact = cells.every(({ number }) => {
    const multiplied = Number(number) * factor
    return Math.abs(multiplied - round(multiplied, 2)) <= roundingError
  })
  return isExact
    ? cellsInProportion(cells, round(quantity, 2), 2)
    : cellsInProportion(cells, Math.max(1, Math.round(quantity)), 0)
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
  const line = { ...readLine(fields, side), passthrough: undefined }
  const pieces = accMul(toBasicUnits(item.count, unitScale), runs)
  setPieces(line, pieces)
  const cells = multipliedCells(item.cells, pieces / line.unitScale)
  if (cells.length)
    changeLine(line, { number: accAddMoreParam(cells.map(({ number }) => number)), attributeOrderInfoRequest: cells })
  return line
}

/**
 * The lines for a disassembly: the main goods of the template on one side, and the materials on the other. They name the
 * template, so that the server finds its prices if the user may not see them.
 */
export function disassemblyLines(chosen: Wire, storehouseOf: (side: Side) => string): BillLine[] {
  const { id: templateId, main, materials } = readTemplate(chosen)
  const [whole, parts] = text(chosen.commitType) === takesApart ? (['out', 'in'] as const) : (['in', 'out'] as const)
  const on = (side: Side) => (one: TemplateItem) => ({
    ...lineFrom(one, figure(chosen.quantity), side, storehouseOf(side)),
    templateId,
    isPriceTyped: false,
  })
  return [on(whole)(main), ...materials.map(on(parts))]
}

/**
 * The lines for a picking: the main goods as product, and the materials. A material without quantity counts as 1. The
 * product names the template, by which the server knows its cost.
 */
export function pickingLines(chosen: Wire, storehouseId: string): BillLine[] {
  const { id: templateId, main, materials } = readTemplate(chosen)
  const runs = figure(chosen.operationQuantity) || 1
  const materialLines = materials.map((one) => lineFrom({ ...one, count: one.count || 1 }, runs, 'out', storehouseId))
  const product = { ...lineFrom(main, runs, 'none', storehouseId), templateId }
  return main.goodsId ? [product, ...materialLines] : materialLines
}

const inBasicUnits = ({ number, unitScale }: BillLine) => accMul(number, unitScale)

/**
 * Whether materials for the products are on the bill already: some that their templates need, and no other products. So it
 * is after somebody has entered the materials by hand, and then calls in the plan because he was asked to.
 */
export function hasMaterialsFor(lines: BillLine[], products: BillLine[], templates: Template[]): boolean {
  const needed = templates.flatMap(({ materials }) => materials.map(({ goodsId }) => goodsId))
  const [materials, listed] = [true, false].map((leaves) => lines.filter(({ side }) => (side === 'out') === leaves))
  const isAdded = ({ goodsId }: BillLine) => products.some((product) => product.goodsId === goodsId)
  return materials.some(({ goodsId }) => needed.includes(goodsId)) && listed.every(isAdded)
}

/** Adds the materials for the products, according to their templates. Increases those already on the bill. */
export function addMaterials(lines: BillLine[], products: BillLine[], templates: Template[], storehouseId: string) {
  for (const { main, materials } of templates) {
    const quantity = accAddMoreParam(products.filter(({ goodsId }) => goodsId === main.goodsId).map(inBasicUnits))
    // Products that are counted by colour and size may have no quantity yet.
    const runs = quantity / accMul(main.count, scaleOf(main)) || 1
    for (const material of materials) {
      const needed = lineFrom(material, runs, 'out', storehouseId)
      const existing = lines.find(({ side, goodsId }) => side === 'out' && goodsId === needed.goodsId)
      if (!existing || hasColorSize(material)) lines.push(needed)
      else setPieces(existing, accAdd(inBasicUnits(existing), inBasicUnits(needed)))
    }
  }
}

/** A product whose materials are on the same bill, with its quantity in basic units. */
export interface Product {
  goodsId: string
  side: Side
  pieces: number
  /** The template that was chosen for this line. Some goods have several. */
  templateId: string
}

const templateOf = ({ templateId, passthrough }: BillLine) => templateId || text(passthrough?.templateId)

export const asProducts = (lines: BillLine[]): Product[] =>
  lines.map((line) => ({
    goodsId: line.goodsId,
    side: line.side,
    pieces: line.number ? inBasicUnits(line) : 0,
    templateId: templateOf(line),
  }))

/** How much of each material some products need by templates, in basic units. */
function neededBy(products: Product[], templates: Template[]): Map<string, number> {
  const needed = new Map<string, number>()
  const isFor = ({ goodsId, templateId }: Product, { id, main }: Template) =>
    goodsId === main.goodsId &&
    (templateId ? templateId === id : templates.filter((one) => one.main.goodsId === goodsId).length === 1)
  for (const template of templates) {
    const { main, materials } = template
    const own = products.filter((product) => isFor(product, template))
    const runs = accAddMoreParam(own.map(({ pieces }) => pieces)) / accMul(main.count, scaleOf(main))
    if (own.length)
      for (const one of materials)
        needed.set(one.goodsId, (needed.get(one.goodsId) ?? 0) + runs * accMul(one.count, scaleOf(one)))
  }
  return needed
}

/**
 * Lets the materials that came from templates follow a product of which fewer or more are made today. A material can have
 * one line for all products, or one for each. A quantity that somebody has typed stays. Returns whether all materials of
 * the product have followed.
 */
export function followProducts(
  materials: BillLine[],
  templates: Template[],
  before: Product[],
  after: Product[],
): boolean {
  const isSame = (one: number, other = 0) => Math.abs(one - other) < 0.01
  function follow(product: Product, index: number): boolean {
    if (product.pieces === before[index].pieces) return true
    const besides = (products: Product[]) => products.filter(({ side }) => side === product.side)
    const [allBefore, allAfter] = [before, after].map((products) => neededBy(besides(products), templates))
    const [ownBefore, ownAfter] = [before[index], product].map((one) => neededBy([one], templates))
    const haveFollowed = [...ownBefore].map(([goodsId, need]) => {
      const isMaterial = (one: BillLine) => one.goodsId === goodsId && one.side !== product.side && !hasColorSize(one)
      const found = materials.filter(isMaterial)
      const common = found.find((one) => isSame(inBasicUnits(one), allBefore.get(goodsId)))
      const line = common ?? found.find((one) => isSame(inBasicUnits(one), need))
      if (line) setPieces(line, (common ? allAfter : ownAfter).get(goodsId)!)
      return Boolean(line)
    })
    return haveFollowed.length > 0 && haveFollowed.every(Boolean)
  }
  return after.map(follow).every(Boolean)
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
  const count = inBasicUnits(billLine) / unitScale / runs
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

/** The goods that a disassembly assembles or takes apart, and its parts: one side has a single line, the other several. */
export function wholeAndParts(lines: BillLine[]): { main?: BillLine; materials: BillLine[] } {
  const sides = ['in', 'out'].map((side) => lines.filter((line) => line.side === side))
  const materials = sides.find(({ length }) => length > 1) ?? []
  return { main: materials.length ? sides.find(({ length }) => length === 1)?.[0] : undefined, materials }
}

/**
 * What a disassembly assembles or takes apart by templates, and the other goods. Lines that were entered by hand have no
 * template.
 */
export function disassembledContent(lines: BillLine[], templates: Template[]) {
  // Goods that are only repaired are their own material.
  const isMain = (line: BillLine) =>
    templates.some(
      ({ id, main, materials }) =>
        id === templateOf(line) &&
        main.goodsId === line.goodsId &&
        materials.every(({ goodsId }) => goodsId !== main.goodsId),
    )
  // A saved bill no longer has its templates. If it doesn't show either what the whole was, any line may be it.
  const isKnown = (line: BillLine) => templates.some(({ id }) => id === templateOf(line))
  const saved = lines.filter((line) => templateOf(line) && !isKnown(line))
  const { main } = wholeAndParts(saved)
  const wholes = [...lines.filter(isMain), ...(main ? [main] : saved)]
  const namesFor = (side?: Side): [string, string] =>
    side === 'in' ? ['拆后商品', '拆前明细'] : ['拆前商品', '拆后明细']
  return { products: asProducts(wholes), materials: wholes.length ? lines : [], namesFor }
}

/** Makes a template from the lines of a disassembly. */
export function templateFrom(lines: BillLine[], accountBookId?: string) {
  const { main, materials } = wholeAndParts(lines)
  if (!main || !(main.number > 0)) return
  const hmxProductionMaterialList = materials.map((line) => {
    const item = itemPerRun(line, main.number)
    return { accountBookId, count: item.count, ...writeItem(item) }
  })
  const templateName = `${main.goodsName}拆装模板`
  const whole = writeItem(itemPerRun(main, main.number))
  // Who may not see costs gets the prices of the template from which the lines have come.
  const copiedId = materials.find(({ passthrough }) => passthrough?.templateId)?.passthrough?.templateId
  // Goods that are only repaired are their own material.
  const isAssembled = main.side === 'in' && !materials.some(({ goodsId }) => goodsId === main.goodsId)
  const [{ hmxStorehouseId }] = materials
  const head = { templateName, templateRemark: '', accountBookId, copiedId, isAssembled, hmxStorehouseId }
  return { ...head, ...whole, hmxProductionMaterialList }
}
