import { nature } from '@rules/goods/choices'
import type { BillLine, Side } from '@rules/bill/types'
import { accMul, round } from '@rules/exact'
import { hasSerialNumbers as hasSerials } from '@rules/goods/record'
import type { UnitPrice } from '@rules/goods/types'
import { list, text } from '../core/api'
import type { StoredGoods } from '../records/goods'
import { usableCells } from '../ledger/cells'
import { fromUnits, toUnits } from '../ledger/figures'
import { serialsIn } from '../ledger/serials'
import { stockOf, usableStock } from '../ledger/stock'

/** Goods lines as the pages would send them. */

export interface Terms {
  price: UnitPrice
  discountRate: number
  taxRate: number
}

const hasSerialNumbers = ({ specialFunctionType }: StoredGoods) =>
  hasSerials({ specialFunctionType: text(specialFunctionType) })

/** The quantity in basic units, and which pieces these are. */
type Pieces = Pick<BillLine, 'number' | 'attributeOrderInfoRequest' | 'serialNumberList'>

const cellsOf = ({ id: goodsId, specialFunctionColorId, specialFunctionSizeId }: StoredGoods) =>
  list(specialFunctionColorId).flatMap((colorId) =>
    list(specialFunctionSizeId).map((sizeId) => ({ goodsId, colorId, sizeId })),
  )

/** As much of every colour and size, or as many new serial numbers. */
export function arriving(record: StoredGoods, number: number, date: string): Pieces {
  const cells = cellsOf(record)
  const each = Math.ceil(number / cells.length)
  const start = `${record.goodsNumber}${date.replaceAll('-', '')}`
  const serials = Array.from({ length: hasSerialNumbers(record) ? number : 0 }, (_, index) => ({
    hmxSerialNumber1: start + String(index + 1).padStart(2, '0'),
  }))
  return {
    number: cells.length ? each * cells.length : number,
    attributeOrderInfoRequest: cells.map((cell) => ({ ...cell, number: each })),
    serialNumberList: serials,
  }
}

/** At most half of what is there; of one colour and size, or by the oldest serial numbers. */
export function leaving(record: StoredGoods, wanted: number, place: string, choose: <T>(of: T[]) => T): Pieces {
  const cell = choose(cellsOf(record))
  const there = cell
    ? fromUnits(usableCells('')(record.id, place, cell.colorId, cell.sizeId))
    : stockOf(record.id, place).useNumber
  const number = record.goodsNatureId === nature.service ? wanted : Math.min(wanted, Math.floor(there / 2))
  const free = hasSerialNumbers(record) ? serialsIn(record.id, place).filter(({ holder }) => !holder) : []
  return {
    number,
    attributeOrderInfoRequest: cell ? [{ ...cell, number }] : [],
    serialNumberList: free.slice(0, number),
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

/** Counted in the largest unit of which the pieces fill one. */
export function lineOf(
  record: StoredGoods,
  side: Side,
  place: string,
  { number: pieces, ...which }: Pieces,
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
    hmxStorehouseId: place,
    useNumber: 0,
    isGive: false,
    remark: '',
    specialFunctionType: text(record.specialFunctionType),
    formulaId: '',
    formulaName: '',
    callDocumentId: '',
    callDocumentType: '',
    ...which,
    ...pricesOf(terms, Number(unit[terms.price]), number),
  }
}

/** For the bills that name no prices of trade. What such a line brought along would be shown to everybody. */
export const unpriced = (line: BillLine): BillLine => ({
  ...line,
  ...pricesOf({ discountRate: 100, taxRate: 0 }, 0, 0),
})

/** Goods without colours, sizes and serial numbers, of which any part can be called. */
export const isPlain = ({ specialFunctionType, goodsNatureId, isGive }: BillLine) =>
  !specialFunctionType && goodsNatureId === nature.goods && !isGive

export const canLeave = ({ goodsId, hmxStorehouseId, number, unitScale }: BillLine) =>
  usableStock('')(goodsId, hmxStorehouseId) >= toUnits(number * unitScale)

/** A new line for so much of the line of another bill, at its prices. */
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

export const calling = (kind: number, line: BillLine, side: Side, number: number): BillLine => ({
  ...partOf(line, side, number),
  callDocumentId: line.id,
  callDocumentType: String(kind),
})
