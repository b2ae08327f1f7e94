import { nature } from '@rules/goods/choices'
import { unkept } from '@/features/bill/held'
import { enterPrice, priceLine, type PriceField } from '@/features/goods/line'
import { getUpdateSpecialColorSize } from '@rules/goods/goodsLine'
import { hasSerialNumbers } from '@rules/goods/record'
import type { Formula, GoodsLine, GoodsUnit } from '@rules/goods/types'
import { accMul, accSubMoreParam, delcommafy, formatNumber } from '@/common/utils/numbers'
import { updateResultByFormula } from '@/common/utils/formula'
import type { BillLine, Side } from '@rules/bill/types'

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

const terms = ['salePrice', 'discountRate', 'taxRate']

/** Works the amounts out again. Unit prices stay as the user typed them until something changes that they follow from. */
export function changeLine<Line extends BillLine>(line: Line, changes: Partial<Line>): void {
  const changed = { ...line, ...changes }
  const typed = terms.some((term) => term in changes) ? {} : line
  writeLine(line, { ...changes, ...priceLine(changed, changed.number, typed) })
}

export const changePrice = (line: BillLine, field: PriceField, typed: string) =>
  writeLine<BillLine>(line, enterPrice(line, line.number, field, typed))

export const inUnit = ({ id, unit, scale, specs = '', barCode = '' }: GoodsUnit) => ({
  ...{ unit_id: id, unit, unitScale: Number(scale) || 1 },
  ...{ norms: specs, goodsCode: barCode },
})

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

/** What is said of one of the line's units, said of one of the other. */
export const rescaled = (price: number, { unitScale }: BillLine, { scale }: GoodsUnit) =>
  accMul(price, Number(scale) || 1) / unitScale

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
