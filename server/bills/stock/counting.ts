import { accAddMoreParam, accMul, accSubMoreParam } from '@rules/exact'
import { hasColorSize, hasSerialNumbers } from '@rules/goods/record'
import type { SerialNumber } from '@rules/goods/types'
import { list, text } from '../../core/api'
import { stockedCells, type CellStock } from '../../ledger/cells'
import { fromUnits, sumUnits, basicUnits } from '../../ledger/units'
import { findSerialInStock, serialsIn } from '../../ledger/serials'
import { costOf, quantityInStock } from '../../ledger/stock'
import { goods, type StoredGoods } from '../../records/goods'
import { countDetails, refuseManyDetails, type GoodsLine } from '../lines/goodsLines'
import { costOnArrival } from '../lines/moves'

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
    attributeOrderInfoRequest.map(({ colorId: color, sizeId: size, number }) => ({
      color,
      size,
      number: basicUnits({ number: Number(number), unitScale }),
    })),
  )
  const inStock = stockedCells(goodsId, lines[0].hmxStorehouseId).map((cell) => ({ ...cell, number: 0 - cell.number }))
  const differences = new Map<string, CellStock>()
  for (const cell of [...counted, ...inStock]) {
    const key = `${cell.color}/${cell.size}`
    differences.set(key, { ...cell, number: cell.number + (differences.get(key)?.number ?? 0) })
  }
  const order = new Map([specialFunctionColorId, specialFunctionSizeId].flatMap(list).map((id, index) => [id, index]))
  const sorted = [...differences.values()].sort(
    (one, other) => order.get(one.color)! - order.get(other.color)! || order.get(one.size)! - order.get(other.size)!,
  )
  function cellsWithSign(sign: number): Pieces {
    const cells = sorted.filter(({ number }) => sign * number > 0)
    return {
      ...withoutDetails(fromUnits(sumUnits(cells, ({ number }) => sign * number))),
      attributeOrderInfoRequest: cells.map(({ color, size, number }) => ({
        goodsId,
        colorId: color,
        sizeId: size,
        number: fromUnits(sign * number),
      })),
    }
  }
  return { missing: cellsWithSign(-1), surplus: cellsWithSign(1) }
}

const withSerials = (serialNumberList: SerialNumber[]): Pieces => ({
  ...withoutDetails(serialNumberList.length),
  serialNumberList,
})

/** Counted serial numbers, each with the piece in stock that has it as its first or its second one. */
const withPieces = (goodsId: string, counted: SerialNumber[]) =>
  counted.map((serial) => {
    const [first, second] = [text(serial.hmxSerialNumber1), text(serial.hmxSerialNumber2)]
    return { serial, piece: findSerialInStock(goodsId, first) ?? findSerialInStock(goodsId, second) }
  })

function bySerials(lines: GoodsLine[]) {
  const [{ goodsId, hmxStorehouseId }] = lines
  const counted = lines.flatMap(({ serialNumberList }) => withPieces(goodsId, serialNumberList))
  const found = new Set(counted.map(({ piece }) => piece?.id))
  const surplus = counted.filter(({ piece }) => piece?.storehouse !== hmxStorehouseId)
  return {
    missing: withSerials(serialsIn(goodsId, hmxStorehouseId).filter(({ id }) => !found.has(id))),
    surplus: withSerials(surplus.map(({ serial }) => serial)),
  }
}

/** A finding without differences, since another count decides about its goods. */
export const withoutDifference = (finding: Finding): Finding => ({
  ...finding,
  missing: withoutDetails(0),
  surplus: withoutDetails(0),
})

/**
 * The finding without serial numbers that have left or come in since the pre-audit, or have become a number of a missing
 * piece. Those are right already.
 */
export function presentFinding(finding: Finding, { goodsId, hmxStorehouseId }: GoodsLine): Finding {
  const surplus = withPieces(goodsId, finding.surplus.serialNumberList)
  const found = new Set(surplus.map(({ piece }) => piece?.id))
  const missing = finding.missing.serialNumberList.filter(({ hmxSerialNumber1 }) => {
    const piece = findSerialInStock(goodsId, text(hmxSerialNumber1))
    return piece?.storehouse === hmxStorehouseId && !found.has(piece.id)
  })
  return {
    ...finding,
    missing: withSerials(missing),
    surplus: withSerials(surplus.filter(({ piece }) => !piece).map(({ serial }) => serial)),
  }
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
  const cost = surplus.number > missing.number ? costOnArrival(lines[0]) : costOf(goodsId, hmxStorehouseId)
  return { book, cost, missing, surplus }
}

/**
 * The differences by goods id. All lines of the same goods are counted together. Refuses more differences than the loss
 * and overflow bills could hold: a count that leaves out the colours, sizes or serial numbers misses all of them.
 */
export function findingsOf(lines: GoodsLine[]): Record<string, Finding> {
  const linesByGoods: Record<string, GoodsLine[]> = {}
  for (const line of lines) (linesByGoods[line.goodsId] ??= []).push(line)
  let details = 0
  return Object.fromEntries(
    Object.entries(linesByGoods).map(([goodsId, goodsLines]) => {
      const finding = findingOf(goodsLines)
      details += countDetails([finding.missing, finding.surplus])
      refuseManyDetails(details, '盘点差异')
      return [goodsId, finding]
    }),
  )
}
