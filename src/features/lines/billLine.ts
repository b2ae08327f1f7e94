import { nature } from '@rules/goods/choices'
import { withoutPassthrough } from '@/features/bill/state'
import { enterPrice, listPrice, priceLine, type PriceField } from '@/features/goods/pickedLine'
import { getUpdateSpecialColorSize } from '@rules/goods/goodsLine'
import { hasSerialNumbers } from '@rules/goods/record'
import type { Formula, GoodsLine, GoodsUnit } from '@rules/goods/types'
import { getTime } from '@/common/utils/dateFormatter'
import { accMul, delcommafy } from '@/common/utils/numbers'
import { updateResultByFormula } from '@rules/goods/formula'
import { changesForQuantity, openPart, pricesInUnit } from '@rules/bill/lineQuantities'
import type { BillLine, Side } from '@rules/bill/types'
import { round } from '@rules/exact'

/** Functions that create and change goods lines. Most of them change the line in place. */

/** Creates a line from goods that were picked or scanned. */
export function newBillLine(
  goods: GoodsLine & { formulaList?: Formula[] },
  side: Side,
  hmxStorehouseId: string,
): BillLine {
  const { number, unit, unit_id, unitScale, norms, goodsCode, ...record } = { ...goods, number: goods.selectNumber }
  const extensions = Object.entries(record).filter(([key]) => /^(extendField|orderInfoExtendField)\d$/.test(key))
  const stock = goods.useNumber ?? goods.number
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
    useNumber: stock == null ? undefined : delcommafy(stock) || 0,
    costPrice: delcommafy(goods.costPrice) || 0,
    baseUnit: goods.baseUnit,
    baseUnit_dictText: goods.baseUnit_dictText,
    salePrice: goods.salePrice,
    discountRate: goods.discountRate,
    discountUnitPrice: goods.discountUnitPrice,
    taxRate: goods.taxRate,
    taxUnitPrice: goods.taxUnitPrice,
    taxPrice: goods.taxPrice,
    allPrice: goods.isGive ? 0 : goods.allPrice,
    isGive: goods.isGive ?? false,
    remark: goods.goodsRemark ?? '',
    specialFunctionType: goods.specialFunctionType ?? '',
    attributeOrderInfoRequest: goods.attributeOrderInfoRequest ?? [],
    serialNumberList: goods.serialNumberList ?? [],
    formulaId: '',
    formulaName: '',
    formulaList: goods.formulaList ?? [],
    callDocumentId: '',
    callDocumentType: '',
    isPriceTyped: goods.isPriceTyped,
  }
  return line
}

/** Assigns values without recomputing prices and amounts, and updates the formula result. */
export function assignToLine<Line extends BillLine>(line: Line, values: Partial<Line>): void {
  Object.assign(line, values)
  if (line.isGive) line.allPrice = 0
  updateResultByFormula(line)
}

const terms = ['salePrice', 'discountRate', 'taxRate'] as const
const quantityFields = ['number', 'attributeOrderInfoRequest', 'serialNumberList'] as const

/**
 * Assigns values and recomputes the amounts. Typed unit prices stay, unless price, discount or tax has changed. A material
 * whose quantity changes no longer follows its products. On a stock count, `since` tells when the user has begun to count the
 * new quantity.
 */
export function changeLine<Line extends BillLine>(line: Line, changes: Partial<Line>, since = getTime()): void {
  const changed = { ...line, ...changes }
  if (line.neededFor && changed.number !== line.number) line.neededFor = undefined
  if (line.countedTime && quantityFields.some((field) => changed[field] !== line[field])) line.countedTime = since
  const fixedPrices = terms.some((term) => changed[term] !== line[term]) ? changes : changed
  assignToLine(line, { ...changes, ...priceLine(changed, changed.number, fixedPrices) })
}

/**
 * Changes a line to which something was only added. What was counted before may have been sold since, so its time stays. An
 * empty line has not been counted yet.
 */
export const addToLine = (line: BillLine, changes: Partial<BillLine>, since?: string) =>
  changeLine(line, changes, line.number ? line.countedTime : since)

export const changePrice = (line: BillLine, field: PriceField, typed: string) =>
  assignToLine<BillLine>(line, enterPrice(line, line.number, field, typed))

/** The prices in another unit. A line with an agreed price converts it, any other takes the price of the unit. */
export const defaultPricesInUnit = (
  line: BillLine,
  unit: GoodsUnit,
  isAgreed = Boolean(line.callDocumentId),
): Partial<BillLine> =>
  isAgreed ? pricesInUnit(line, unit) : { salePrice: listPrice(line.goodsManyNorms, unit), isPriceTyped: false }

/** Sets the quantity of a line in basic units. If its unit would need more than two decimals, the unit changes. */
export function setPieces(line: BillLine, pieces: number): void {
  const { number = 0, ...unit } = changesForQuantity(line, pieces)
  const isBasic = (unit.unitScale ?? line.unitScale) === 1
  changeLine(line, { ...unit, number: isBasic ? round(number, 2) : number })
}

/** Each colour and size with its quantity, and each serial number. */
const piecesOf = ({ attributeOrderInfoRequest, serialNumberList }: BillLine) => [
  ...attributeOrderInfoRequest
    .filter(({ number }) => Number(number))
    .map(({ colorId, sizeId, number }) => [colorId, sizeId, Number(number)].join()),
  ...serialNumberList.map(({ hmxSerialNumber1 }) => hmxSerialNumber1),
]

/** Applies colours and sizes, or serial numbers. If all former ones are still there, something was only added. */
export function enterPieces(line: BillLine, changes: Partial<BillLine>, since?: string): void {
  const present = new Set(piecesOf({ ...line, ...changes }))
  const change = piecesOf(line).every((piece) => present.has(piece)) ? addToLine : changeLine
  change(line, changes, since)
}

/** The answer of the dialog for colours and sizes. */
export type ColorAnswer = Parameters<typeof getUpdateSpecialColorSize>[0] & {
  goodsIndex?: number
  totalNumber: number
  since?: string
}

/** Applies the quantities by colour and size from the dialog, if they have changed. */
export function applyColorSizes(line: BillLine, answer: ColorAnswer): void {
  const changes = { number: answer.totalNumber, attributeOrderInfoRequest: getUpdateSpecialColorSize(answer) }
  const [former, present] = [line, { ...line, ...changes }].map((one) => piecesOf(one).sort().join(' '))
  if (former !== present) enterPieces(line, changes, answer.since)
}

/** Whether a quantity exceeds the usable stock. Never for services, or if the stock is unknown. */
export const exceedsStock = ({ goodsNatureId, useNumber = Infinity }: BillLine, pieces: number) =>
  goodsNatureId === nature.goods && pieces > useNumber

/**
 * Reduces the quantity of a line to the usable stock, in its own unit: of 67 bottles, 5 boxes of 12 can be sold. Returns true
 * if it was reduced.
 */
export function reduceToStock(line: BillLine): boolean {
  const isShort = exceedsStock(line, accMul(line.number, line.unitScale))
  const steps = line.unitScale === 1 ? 100 : 1
  // Rounds down, since rounding to the nearest could exceed the stock.
  const usable = Math.floor((Math.max(line.useNumber ?? 0, 0) / line.unitScale) * steps + 1e-6) / steps
  // Which of several colours and sizes are missing, the user has to tell.
  const [cell, ...others] = line.attributeOrderInfoRequest
  const cells = cell && !others.length && { attributeOrderInfoRequest: [{ ...cell, number: usable }] }
  if (isShort) changeLine(line, { number: usable, ...cells })
  return isShort
}

/**
 * A copy of a line for another bill, without ids and progress. If the list takes serial numbers, they must be chosen
 * again. `changes` replaces fields, for example with the open quantity.
 */
export function copyLine<Line extends BillLine>(line: Line, takesSerials: boolean, changes: Partial<Line> = {}): Line {
  const cleared = {
    id: '',
    callDocumentId: '',
    callDocumentId_dictText: undefined,
    callDocumentType: '',
    calledRebate: undefined,
    executed: 0,
    terminated: 0,
    serialNumberList: [],
    isPriceTyped: false,
  }
  const openFields = changes.number === undefined ? {} : openPart(line, changes.number)
  const origin = changes.callDocumentId
    ? { copiedId: undefined, calledIn: line.passthrough?.calledIn as BillLine['calledIn'] }
    : { copiedId: line.id }
  const copy = { ...withoutPassthrough(line), ...cleared, ...origin, ...changes, ...openFields }
  if (takesSerials && hasSerialNumbers(copy)) Object.assign(copy, { number: 0, attributeOrderInfoRequest: [] })
  copy.attributeOrderInfoRequest = copy.attributeOrderInfoRequest
    .filter(({ number }) => Number(number) > 0)
    .map((cell) => ({ ...cell, id: '', openNumber: undefined }))
  changeLine(copy, {})
  return copy
}
