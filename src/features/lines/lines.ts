import { nature } from '@rules/goods/choices'
import { unkept } from '@/features/bill/held'
import { asUnitPrice, enterPrice, priceLine, type PriceField } from '@/features/goods/line'
import { getUpdateSpecialColorSize } from '@rules/goods/goodsLine'
import { hasSerialNumbers } from '@rules/goods/record'
import type { Formula, GoodsLine, GoodsUnit } from '@rules/goods/types'
import { accMul, accSubMoreParam, delcommafy, formatNumber } from '@/common/utils/numbers'
import { updateResultByFormula } from '@/common/utils/formula'
import type { BillLine, Side } from '@rules/bill/types'
import { round } from '@rules/exact'
import { priceInUnit } from '@rules/goods/units'

/** How the lines of a bill change. Every function changes the line that it is given. */

/** A line for goods with their quantity and prices, as the picker and a scan hand them over. */
export function lineOf(goods: GoodsLine & { formulaList?: Formula[] }, side: Side, hmxStorehouseId: string): BillLine {
  const { number, unit, unit_id, unitScale, norms, goodsCode, ...record } = { ...goods, number: goods.selectNumber }
  const extensions = Object.entries(record).filter(([key]) => /^(extendField|orderInfoExtendField)\d$/.test(key))
  const line: BillLine = {
    ...Object.fromEntries(extensions),
    id: '',
    side,
    goodsId: goods.id,
    goodsName: goods.goodsName,
    goodsNumber: goods.goodsNumber ?? '',
    goodsCode,
    goodsNatureId: goods.goodsNatureId ?? nature.goods,
    norms,
    number,
    unit,
    unit_id,
    unitScale: Number(unitScale) || 1,
    goodsManyNorms: goods.goodsManyNorms ?? [],
    hmxStorehouseId: goods.hmxStorehouseId || hmxStorehouseId,
    useNumber: delcommafy(goods.useNumber ?? goods.number) || 0,
    costPrice: delcommafy(goods.costPrice) || 0,
    baseUnit: goods.baseUnit,
    baseUnit_dictText: goods.baseUnit_dictText,
    salePrice: goods.salePrice,
    discountRate: goods.discountRate,
    discountUnitPrice: goods.discountUnitPrice,
    taxRate: goods.taxRate,
    taxUnitPrice: goods.taxUnitPrice,
    taxPrice: goods.taxPrice,
    allPrice: goods.allPrice,
    isGive: false,
    remark: goods.goodsRemark ?? '',
    specialFunctionType: goods.specialFunctionType ?? '',
    attributeOrderInfoRequest: goods.attributeOrderInfoRequest ?? [],
    serialNumberList: goods.serialNumberList ?? [],
    formulaId: '',
    formulaName: '',
    formulaList: goods.formulaList ?? [],
    callDocumentId: '',
    callDocumentType: '',
  }
  return line
}

/** Takes the values as they are; what follows from the whole line is worked out again. */
export function writeLine<Line extends BillLine>(line: Line, values: Partial<Line>): void {
  Object.assign(line, values)
  if (line.isGive) line.allPrice = 0
  updateResultByFormula(line)
}

const terms = ['salePrice', 'discountRate', 'taxRate'] as const

/** Works the amounts out again. Unit prices stay as the user typed them until something changes that they follow from. */
export function changeLine<Line extends BillLine>(line: Line, changes: Partial<Line>): void {
  const changed = { ...line, ...changes }
  const given = terms.some((term) => changed[term] !== line[term]) ? changes : changed
  writeLine(line, { ...changes, ...priceLine(changed, changed.number, given) })
}

export const changePrice = (line: BillLine, field: PriceField, typed: string) =>
  writeLine<BillLine>(line, enterPrice(line, line.number, field, typed))

export const inUnit = ({ id, unit, scale, specs = '', barCode = '' }: GoodsUnit) => ({
  ...{ unit_id: id, unit, unitScale: Number(scale) || 1 },
  ...{ norms: specs, goodsCode: barCode },
})

type UnitSize = Pick<GoodsUnit, 'scale'>

/** What was typed or agreed on for one unit holds for the same goods in any other, with its discount and its tax. */
export function pricesInUnit(line: BillLine, { scale }: UnitSize) {
  const scaled = (price: number) => priceInUnit(price, line.unitScale, Number(scale) || 1)
  return {
    salePrice: scaled(line.salePrice),
    discountUnitPrice: scaled(line.discountUnitPrice),
    taxUnitPrice: scaled(line.taxUnitPrice),
  }
}

/** The same for a line that came from the picker, which cuts the fractions of a cent off the price of the goods. */
export function pickedPricesInUnit(line: BillLine, unit: UnitSize): Partial<BillLine> {
  const listed = delcommafy(line.goodsManyNorms.find(({ id }) => id === line.unit_id)?.retailPrice)
  const isCut = !line.callDocumentId && listed !== line.salePrice && asUnitPrice(listed) === line.salePrice
  return isCut ? { salePrice: pricesInUnit({ ...line, salePrice: listed }, unit).salePrice } : pricesInUnit(line, unit)
}

/** A called line keeps what was agreed on; any other costs what the goods does in that unit. */
export const usualPrices = (line: BillLine, unit: GoodsUnit): Partial<BillLine> =>
  line.callDocumentId ? pricesInUnit(line, unit) : { salePrice: asUnitPrice(unit.retailPrice) }

export const basicUnitOf = ({ goodsManyNorms }: Pick<BillLine, 'goodsManyNorms'>): GoodsUnit | undefined =>
  goodsManyNorms.find(({ scale }) => Number(scale) === 1)

/** Two decimals can say it; nobody can type more. */
export const isEven = (quantity: number) => round(quantity, 6) === round(quantity, 2)

/**
 * Counts the line to so many basic units: in its own unit where two decimals can say it, else in the basic one.
 * Five pieces are no 0.42 of a box of 12, which would take 5.04 of them.
 */
export function countPieces(line: BillLine, pieces: number): void {
  const number = round(pieces / line.unitScale, 6)
  const basic = basicUnitOf(line)
  if (isEven(number) || (!basic && line.unitScale !== 1)) changeLine(line, { number })
  else changeLine(line, { ...(basic && { ...inUnit(basic), ...pricesInUnit(line, basic) }), number: round(pieces, 2) })
}

/** What the dialog of colours and sizes answers. */
export type ColorAnswer = Parameters<typeof getUpdateSpecialColorSize>[0] & { goodsIndex?: number; totalNumber: number }

export const countCells = (line: BillLine, answer: ColorAnswer) =>
  changeLine(line, { number: answer.totalNumber, attributeOrderInfoRequest: getUpdateSpecialColorSize(answer) })

/** The quantity that the usable stock allows, in the unit of the line; services are never short. */
export function withinStock(line: BillLine): number {
  const { goodsNatureId, number, unitScale, useNumber } = line
  if (goodsNatureId !== nature.goods || accMul(number, unitScale) <= useNumber) return number
  const most = Math.floor((Math.max(useNumber, 0) / unitScale) * 100 + 1e-6) / 100
  return Number(formatNumber(most))
}

/** Colours and sizes for a quantity that may be a part of theirs: the first ones stay whole. */
function cellsFor(quantity: number, cells: BillLine['attributeOrderInfoRequest']) {
  let rest = quantity
  return cells.flatMap((cell) => {
    const number = Math.min(Number(cell.number) || 0, rest)
    rest = accSubMoreParam([rest, number])
    return number > 0 ? { ...cell, id: '', number } : []
  })
}

/**
 * The line as one of another bill, in a list that takes serial numbers or not:
 * nothing of its own past comes along, and a serial number moves only once.
 */
export function freshLine<Line extends BillLine>(line: Line, takesSerials: boolean, given: Partial<Line> = {}): Line {
  const past = { id: '', callDocumentId: '', callDocumentType: '', executed: 0, terminated: 0, serialNumberList: [] }
  const fresh = { ...unkept(line), ...past, ...given }
  if (takesSerials && hasSerialNumbers(fresh)) fresh.number = 0
  fresh.attributeOrderInfoRequest = cellsFor(fresh.number, fresh.attributeOrderInfoRequest)
  changeLine(fresh, {})
  return fresh
}
