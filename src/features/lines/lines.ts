import { nature } from '@rules/goods/choices'
import { unkept } from '@/features/bill/held'
import { asUnitPrice, enterPrice, priceLine, type PriceField } from '@/features/goods/line'
import { getUpdateSpecialColorSize } from '@rules/goods/goodsLine'
import { hasSerialNumbers } from '@rules/goods/record'
import type { Formula, GoodsLine, GoodsUnit } from '@rules/goods/types'
import { accMul, delcommafy } from '@/common/utils/numbers'
import { updateResultByFormula } from '@/common/utils/formula'
import { countedAs, openPart, pricesInUnit, type PricesFor } from '@rules/bill/pieces'
import type { BillLine, Side } from '@rules/bill/types'
import { round } from '@rules/exact'

/** How the lines of a bill change. Every function changes the line that it is given. */

/** A line for goods with their quantity and prices, as the picker and a scan hand them over. */
export function lineOf(goods: GoodsLine & { formulaList?: Formula[] }, side: Side, hmxStorehouseId: string): BillLine {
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

/** The same for a line that came from the picker, which cuts the fractions of a cent off the price of the goods. */
export function pickedPricesInUnit(line: BillLine, unit: Pick<GoodsUnit, 'scale'>): Partial<BillLine> {
  const listed = delcommafy(line.goodsManyNorms.find(({ id }) => id === line.unit_id)?.retailPrice)
  const isCut = !line.callDocumentId && listed !== line.salePrice && asUnitPrice(listed) === line.salePrice
  return isCut ? { salePrice: pricesInUnit({ ...line, salePrice: listed }, unit).salePrice } : pricesInUnit(line, unit)
}

/** A called line keeps what was agreed on; any other costs what the goods does in that unit. */
export const usualPrices = (line: BillLine, unit: GoodsUnit): Partial<BillLine> =>
  line.callDocumentId ? pricesInUnit(line, unit) : { salePrice: asUnitPrice(unit.retailPrice) }

/** Counts the line to so many basic units, of which a page shows no more than two decimals. */
export function countPieces(line: BillLine, pieces: number, pricesFor?: PricesFor): void {
  const { number = 0, ...unit } = countedAs(line, pieces, pricesFor)
  const isBasic = (unit.unitScale ?? line.unitScale) === 1
  changeLine(line, { ...unit, number: isBasic ? round(number, 2) : number })
}

/** What the dialog of colours and sizes answers. */
export type ColorAnswer = Parameters<typeof getUpdateSpecialColorSize>[0] & { goodsIndex?: number; totalNumber: number }

const quantitiesIn = (cells: BillLine['attributeOrderInfoRequest']) =>
  JSON.stringify(
    cells
      .filter(({ number }) => Number(number))
      .map(({ colorId, sizeId, number }) => [colorId, sizeId, Number(number)])
      .sort(),
  )

/** The dialog also answers when nothing was changed in it. */
export function countCells(line: BillLine, answer: ColorAnswer): void {
  const attributeOrderInfoRequest = getUpdateSpecialColorSize(answer)
  if (quantitiesIn(attributeOrderInfoRequest) !== quantitiesIn(line.attributeOrderInfoRequest))
    changeLine(line, { number: answer.totalNumber, attributeOrderInfoRequest })
}

/** Services are never short, nor is a goods whose stock nobody has told. */
export const exceedsStock = ({ goodsNatureId, useNumber = Infinity }: BillLine, pieces: number) =>
  goodsNatureId === nature.goods && pieces > useNumber

/** Leaves the line what can be used of its goods; answers whether it wanted more. */
export function keepToStock(line: BillLine, pricesFor?: PricesFor): boolean {
  const isShort = exceedsStock(line, accMul(line.number, line.unitScale))
  // Half a hundredth would go up, over what there is.
  if (isShort) countPieces(line, Math.floor(Math.max(line.useNumber ?? 0, 0) * 100 + 1e-6) / 100, pricesFor)
  return isShort
}

/**
 * The line as one of another bill, in a list that takes serial numbers or not: nothing of its own past comes along,
 * and a serial number moves only once. A given quantity is what is open of it, in its unit.
 */
export function freshLine<Line extends BillLine>(line: Line, takesSerials: boolean, given: Partial<Line> = {}): Line {
  const past = { id: '', callDocumentId: '', callDocumentType: '', executed: 0, terminated: 0, serialNumberList: [] }
  const part = given.number === undefined ? {} : openPart(line, given.number)
  const copiedId = given.callDocumentId ? undefined : line.id
  const fresh = { ...unkept(line), ...past, copiedId, ...given, ...part }
  if (takesSerials && hasSerialNumbers(fresh)) Object.assign(fresh, { number: 0, attributeOrderInfoRequest: [] })
  fresh.attributeOrderInfoRequest = fresh.attributeOrderInfoRequest
    .filter(({ number }) => Number(number) > 0)
    .map((cell) => ({ ...cell, id: '', openNumber: undefined }))
  changeLine(fresh, {})
  return fresh
}
