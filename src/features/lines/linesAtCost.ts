import { getBasicUnitId } from '@rules/goods/goodsLine'
import { figure, withoutFields, text, type Wire } from '@/features/bill/wire'
import { priceLine } from '@/features/goods/pickedLine'
import type { BillLine, Side } from '@rules/bill/types'
import { accMul } from '@rules/exact'
import type { GoodsLine, GoodsUnit } from '@rules/goods/types'
import { roundUnitPrice } from '@rules/goods/units'
import { readLine, writeGoodsLine, type CellBillFields } from './wire'

/** Lines that are valued at cost, without discount and tax. */

/** The cost of a unit that holds `scale` basic units. `costPrice` is per basic unit. */
export const costOfUnit = ({ costPrice }: BillLine, scale: GoodsUnit['scale']) =>
  roundUnitPrice(accMul(costPrice, Number(scale) || 1), 2)

/** The cost of one of the line's unit. */
export const unitCost = (line: BillLine) => costOfUnit(line, line.unitScale)

export const atPrice = (salePrice: number, { number }: Pick<BillLine, 'number'>) =>
  priceLine({ salePrice, discountRate: 100, taxRate: 0 }, number)

export const atCost = (line: BillLine, { hmxGoodsTypeId }: GoodsLine): BillLine => ({
  ...line,
  ...atPrice(unitCost(line), line),
  passthrough: { goodsTypeId: hmxGoodsTypeId },
})

export const costInUnit = (line: BillLine, { scale }: GoodsUnit) => ({ salePrice: costOfUnit(line, scale) })

/** Reads a line. On the wire `costPrice` is per unit of the line, and `price` is the amount. */
export function readCostedLine(wireLine: Wire, side: Side): BillLine {
  const line = readLine(wireLine, side)
  const cost = figure(wireLine.costPrice)
  return {
    ...line,
    ...atPrice(cost, line),
    ...(wireLine.price != null && { allPrice: figure(wireLine.price) }),
    unit_id: line.unit_id || text(wireLine.unitId),
    costPrice: cost / line.unitScale,
  }
}

const tradeFields = [
  ...[
    'salePrice',
    'goodsPrice',
    'discountRate',
    'discountUnitPrice',
    'taxRate',
    'taxUnitPrice',
    'taxPrice',
    'allPrice',
  ],
  ...['isGive', 'unit_id', 'unitScale', 'inventoryNumber', 'formulaId', 'formulaName', 'formula', 'formulaList'],
]

/** Writes a line without its serial numbers. `storehouseId` is the warehouse of its colours and sizes. */
export function writeCostedLine(line: BillLine, billFields: CellBillFields & { storehouseId: string }): Wire {
  const costPrice = unitCost(line)
  const written = writeGoodsLine(
    { ...line, taxUnitPrice: costPrice, hmxStorehouseId: billFields.storehouseId },
    billFields,
  )
  const unusedCallFields = line.callDocumentId ? [] : ['callDocumentId', 'callDocumentType']
  return {
    ...withoutFields(written, ...tradeFields, ...unusedCallFields),
    costPrice,
    price: line.allPrice,
    hmxStorehouseId: line.hmxStorehouseId,
    unitId: line.unit_id,
    scale: line.unitScale,
    basicUnit: getBasicUnitId(line.goodsManyNorms) || text(line.passthrough?.basicUnit),
    zsNumber: accMul(line.number, line.unitScale),
  }
}
