import { nature } from '@rules/goods/choices'
import type { BillLine, Side } from '@rules/bill/types'
import { accMul, round } from '@rules/exact'
import { hasSerialNumbers as hasSerials } from '@rules/goods/record'
import type { UnitPrice } from '@rules/goods/types'
import { list, text } from '../core/api'
import type { StoredGoods } from '../records/goods'
import { usableCells } from '../ledger/cells'
import { fromUnits, toUnits } from '../ledger/units'
import { serialsIn } from '../ledger/serials'
import { stockOf, usableStock } from '../ledger/stock'

/** Creates the goods lines of sample bills, with the same fields as those that the pages send. */

/** Which price of the goods applies, with discount and tax in per cent. */
export interface Terms {
  price: UnitPrice
  discountRate: number
  taxRate: number
}

const hasSerialNumbers = ({ specialFunctionType }: StoredGoods) =>
  hasSerials({ specialFunctionType: text(specialFunctionType) })

/** A quantity in basic units, with its colours and sizes or serial numbers. */
type Pieces = Pick<BillLine, 'number' | 'attributeOrderInfoRequest' | 'serialNumberList'>

const cellsOf = ({ id: goodsId, specialFunctionColorId, specialFunctionSizeId }: StoredGoods) =>
  list(specialFunctionColorId).flatMap((colorId) =>
    list(specialFunctionSizeId).map((sizeId) => ({ goodsId, colorId, sizeId })),
  )

/** A quantity that comes in: equally many of every colour and size, or with new serial numbers. */
export function inboundPieces(record: StoredGoods, number: number, date: string): Pieces {
  const cells = cellsOf(record)
  const perCell = Math.ceil(number / cells.length)
  const start = `${record.goodsNumber}${date.replaceAll('-', '')}`
  const serialNumbers = Array.from({ length: hasSerialNumbers(record) ? number : 0 }, (_, index) => ({
    hmxSerialNumber1: start + String(index + 1).padStart(2, '0'),
  }))
  return {
    number: cells.length ? perCell * cells.length : number,
    attributeOrderInfoRequest: cells.map((cell) => ({ ...cell, number: perCell })),
    serialNumberList: serialNumbers,
  }
}

/**
 * A quantity that goes out: at most half of the usable stock, in one colour and size, or with the oldest serial
 * numbers.
 */
export function outboundPieces(record: StoredGoods, most: number, warehouse: string, pick: <T>(of: T[]) => T): Pieces {
  const cell = pick(cellsOf(record))
  const available = cell
    ? fromUnits(usableCells('')(record.id, warehouse, cell.colorId, cell.sizeId))
    : stockOf(record.id, warehouse).useNumber
  const number = record.goodsNatureId === nature.service ? most : Math.min(most, Math.floor(available / 2))
  const freeSerials = hasSerialNumbers(record) ? serialsIn(record.id, warehouse).filter(({ holder }) => !holder) : []
  return {
    number,
    attributeOrderInfoRequest: cell ? [{ ...cell, number }] : [],
    serialNumberList: freeSerials.slice(0, number),
  }
}

function pricesOf({ discountRate, taxRate }: Omit<Terms, 'price'>, salePrice: number, number: number) {
  const discountUnitPrice = round(accMul(salePrice, discountRate / 100), 2)
  const taxUnitPrice = round(accMul(discountUnitPrice, 1 + taxRate / 100), 2)
  return {
    salePrice,
    discountRate,
    discountUnitPrice,
    taxRate,
    taxUnitPrice,
    taxPrice: round(accMul(accMul(discountUnitPrice, taxRate / 100), number), 2),
    allPrice: round(accMul(taxUnitPrice, number), 2),
  }
}

/** A bill line. Its unit is the largest one of which the quantity fills at least one. */
export function lineOf(
  record: StoredGoods,
  side: Side,
  warehouse: string,
  { number: pieces, ...details }: Pieces,
  terms: Terms,
): BillLine {
  const { goodsManyNorms } = record
  const unit = goodsManyNorms.filter(({ scale }) => Number(scale) <= pieces).at(-1)!
  const unitScale = Number(unit.scale)
  const number = Math.floor(pieces / unitScale)
  return {
    id: '',
    side,
    goodsId: record.id,
    goodsName: record.goodsName,
    goodsNumber: text(record.goodsNumber),
    goodsCode: text(unit.barCode),
    goodsNatureId: text(record.goodsNatureId),
    norms: text(unit.specs),
    number,
    unit: unit.unit,
    unit_id: unit.id,
    unitScale,
    goodsManyNorms,
    hmxStorehouseId: warehouse,
    useNumber: 0,
    isGive: false,
    remark: '',
    specialFunctionType: text(record.specialFunctionType),
    formulaId: '',
    formulaName: '',
    callDocumentId: '',
    callDocumentType: '',
    ...details,
    ...pricesOf(terms, Number(unit[terms.price]), number),
  }
}

/**
 * Removes the prices from a line, for bills without prices. Left in, they would be visible to users who may not see
 * them.
 */
export const unpriced = (line: BillLine): BillLine => ({
  ...line,
  ...pricesOf({ discountRate: 100, taxRate: 0 }, 0, 0),
})

/** Whether a line is for goods without colours, sizes and serial numbers, so that any part of it can be called in. */
export const isSimple = ({ specialFunctionType, goodsNatureId, isGive }: BillLine) =>
  !specialFunctionType && goodsNatureId === nature.goods && !isGive

export const isInStock = ({ goodsId, hmxStorehouseId, number, unitScale }: BillLine) =>
  usableStock('')(goodsId, hmxStorehouseId) >= toUnits(number * unitScale)

/** A new line with a part of the quantity of another line, at the same prices. */
export const partOf = (line: BillLine, side: Side, number: number): BillLine => ({
  ...line,
  id: '',
  side,
  number,
  callDocumentId: '',
  callDocumentType: '',
  dueDate: undefined,
  ...pricesOf(line, line.salePrice, number),
})

/** A line that calls in a part of a line of another bill, and so executes it. */
export const calledInLine = (kind: number, line: BillLine, side: Side, number: number): BillLine => ({
  ...partOf(line, side, number),
  callDocumentId: line.id,
  callDocumentType: String(kind),
})
