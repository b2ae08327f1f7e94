import { enterPrice, priceLine, type PriceField } from '@/common/goods/line'
import type { GoodsLine } from '@/common/goods/types'
import { accMul, formatNumber } from '@/common/utils/numbers'
import { updateResultByFormula } from '@/common/utils/formula'
import type { BillLine, Side } from './types'

/** How the lines of a bill change. Every function changes the line that it is given. */

export const hasColors = ({ specialFunctionType }: BillLine) => specialFunctionType.includes('1')
export const hasSerials = ({ specialFunctionType }: BillLine) => specialFunctionType.includes('2')

/** A line for goods with their quantity and prices, as the picker and a scan hand them over. */
export function lineOf(goods: GoodsLine, side: Side, hmxStorehouseId: string): BillLine {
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
    goodsNatureId: goods.goodsNatureId ?? '1',
    norms,
    number,
    unit,
    unit_id,
    unitScale: Number(unitScale) || 1,
    goodsManyNorms: goods.goodsManyNorms,
    hmxStorehouseId: goods.hmxStorehouseId || hmxStorehouseId,
    useNumber: goods.useNumber ?? 0,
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
    callDocumentId: '',
    callDocumentType: '',
  }
  return line
}

/** Takes the prices, as they follow from its terms unless others are given, and works the formula out again. */
export function reprice(line: BillLine, prices: Partial<BillLine> = priceLine(line, line.number)): void {
  Object.assign(line, prices)
  if (line.isGive) line.allPrice = 0
  updateResultByFormula(line)
}

export const changeLine = (line: BillLine, changes: Partial<BillLine>) => reprice(Object.assign(line, changes))

export const changePrice = (line: BillLine, field: PriceField, typed: string) =>
  reprice(line, enterPrice(line, line.number, field, typed))

/** The quantity that the usable stock allows, in the unit of the line; services are never short. */
export function withinStock(line: BillLine): number {
  const { goodsNatureId, number, unitScale, useNumber } = line
  if (goodsNatureId !== '1' || accMul(number, unitScale) <= useNumber) return number
  const most = Math.floor((Math.max(useNumber, 0) / unitScale) * 100 + 1e-6) / 100
  return Number(formatNumber(most))
}
