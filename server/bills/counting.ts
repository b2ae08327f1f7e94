import { accAddMoreParam, accMul, accSubMoreParam } from '@rules/exact'
import { hasColorSize, hasSerialNumbers } from '@rules/goods/record'
import { list } from '../core/api'
import { cellStock } from '../ledger/cells'
import { fromUnits } from '../ledger/units'
import { serialsIn } from '../ledger/serials'
import { costOf, quantityInStock } from '../ledger/stock'
import { goods, type StoredGoods } from '../records/goods'
import type { GoodsLine } from './goodsLines'
import { knownCost } from './prices'
import { renamedTo } from './serials'

/** Compares the counted quantity of a goods with its book quantity, also by colour and size and by serial number. */

/** A quantity in basic units, with its colours and sizes or its serial numbers. */
type Pieces = Pick<GoodsLine, 'number' | 'attributeOrderInfoRequest' | 'serialNumberList'>

/**
 * The differences of one goods. Some pieces can be missing, while others of another colour or serial number are
 * surplus.
 */
export interface Finding {
  /** The quantity according to the books. */
  book: number
  /** The cost per basic unit at the pre-audit. */
  cost: number
  missing: Pieces
  surplus: Pieces
}

const withoutDetails = (number: number): Pieces => ({ number, attributeOrderInfoRequest: [], serialNumberList: [] })

function byQuantity(lines: GoodsLine[], book: number) {
  const counted = accAddMoreParam(lines.map(({ number, unitScale }) => accMul(number, unitScale)))
  const difference = accSubMoreParam([counted, book])
  return { missing: withoutDetails(Math.max(0, -difference)), surplus: withoutDetails(Math.max(0, difference)) }
}

function byCells(lines: GoodsLine[], { id: goodsId, specialFunctionColorId, specialFunctionSizeId }: StoredGoods) {
  const counted = lines.flatMap(({ attributeOrderInfoRequest, unitScale }) =>
    attributeOrderInfoRequest.map((cell) => ({ ...cell, number: accMul(cell.number, unitScale) })),
  )
  const differences = list(specialFunctionColorId).flatMap((colorId) =>
    list(specialFunctionSizeId).map((sizeId) => {
      const same = counted.filter((cell) => cell.colorId === colorId && cell.sizeId === sizeId)
      const book = fromUnits(cellStock(goodsId, lines[0].hmxStorehouseId, colorId, sizeId))
      return { goodsId, colorId, sizeId, number: accAddMoreParam([-book, ...same.map(({ number }) => number)]) }
    }),
  )
  function cellsWithSign(sign: number): Pieces {
    const cells = differences
      .map((cell) => ({ ...cell, number: sign * cell.number }))
      .filter(({ number }) => number > 0)
    return { ...withoutDetails(accAddMoreParam(cells.map(({ number }) => number))), attributeOrderInfoRequest: cells }
  }
  return { missing: cellsWithSign(-1), surplus: cellsWithSign(1) }
}

function bySerials(lines: GoodsLine[]) {
  const counted = lines.flatMap(({ serialNumberList }) => serialNumberList)
  const inStock = serialsIn(lines[0].goodsId, lines[0].hmxStorehouseId)
  function without(serials: Pieces['serialNumberList'], others: Pieces['serialNumberList']): Pieces {
    const excluded = new Set(others.map(({ hmxSerialNumber1 }) => hmxSerialNumber1))
    const serialNumberList = serials.filter(({ hmxSerialNumber1 }) => !excluded.has(hmxSerialNumber1))
    return { ...withoutDetails(serialNumberList.length), serialNumberList }
  }
  return { missing: without(inStock, counted), surplus: without(counted, inStock) }
}

/**
 * The differences in serial numbers that still exist, since other bills may have corrected some after the pre-audit.
 * Missing serial numbers that have been adjusted since then are looked up by their new number.
 */
export function remainingDifferences(finding: Finding, { goodsId, hmxStorehouseId }: GoodsLine): Finding {
  const inStock = new Map(serialsIn(goodsId, hmxStorehouseId).map((serial) => [serial.hmxSerialNumber1, serial]))
  const surplusNumbers = new Set(finding.surplus.serialNumberList.map(({ hmxSerialNumber1 }) => hmxSerialNumber1))
  function findInStock(oldNumber: string) {
    const tried = new Set<string>()
    for (let first: string | undefined = oldNumber; first && !tried.has(first); first = renamedTo(goodsId, first)) {
      if (inStock.has(first)) return inStock.get(first)
      tried.add(first)
    }
  }
  const missing = finding.missing.serialNumberList
    .flatMap(({ hmxSerialNumber1: first = '' }) => findInStock(first) ?? [])
    .filter(({ hmxSerialNumber1 }) => !surplusNumbers.has(hmxSerialNumber1))
  const surplus = finding.surplus.serialNumberList.filter(({ hmxSerialNumber1: first = '' }) => !inStock.has(first))
  const piecesWith = (serialNumberList: Pieces['serialNumberList']) => ({
    ...withoutDetails(serialNumberList.length),
    serialNumberList,
  })
  return { ...finding, missing: piecesWith(missing), surplus: piecesWith(surplus) }
}

function findingOf(lines: GoodsLine[]): Finding {
  const [{ goodsId, hmxStorehouseId }] = lines
  const record = goods.get(goodsId) as StoredGoods
  const book = fromUnits(quantityInStock(goodsId, hmxStorehouseId))
  const { missing, surplus } = hasColorSize(record)
    ? byCells(lines, record)
    : hasSerialNumbers(record)
      ? bySerials(lines)
      : byQuantity(lines, book)
  const cost = surplus.number > missing.number ? knownCost(lines[0]) : costOf(goodsId, hmxStorehouseId)
  return { book, cost, missing, surplus }
}

/** The differences by goods id. All lines of the same goods are counted together. */
export function findingsOf(lines: GoodsLine[]): Record<string, Finding> {
  const linesByGoods: Record<string, GoodsLine[]> = {}
  for (const line of lines) (linesByGoods[line.goodsId] ??= []).push(line)
  return Object.fromEntries(
    Object.entries(linesByGoods).map(([goodsId, goodsLines]) => [goodsId, findingOf(goodsLines)]),
  )
}
