import { cellStock, reserveCells, releaseCells, usableCells, type CellMove } from './cells'
import { reserveSerials, releaseSerials, type SerialMove } from './serials'
import { reserveStock, inStock, releaseStock, usableStock, type Quantity } from './stock'

/** Checks whether stock suffices, separately for each warehouse, colour and size; and reserves it for saved bills. */

interface StockChanges {
  moves?: Quantity[]
  cells?: CellMove[]
  serials?: SerialMove[]
}

function findShort<M extends Quantity>(moves: M[], placeOf: (move: M) => string[], available: (move: M) => number) {
  const needs = new Map<string, { move: M; taken: number }>()
  for (const move of moves) {
    const key = placeOf(move).join('/')
    needs.set(key, { move, taken: (needs.get(key)?.taken ?? 0) - move.number })
  }
  const short = [...needs.values()].filter(({ move, taken }) => taken > 0 && taken > available(move))
  return short.map(({ move }) => move.goods)
}

const findAllShort = (
  { moves = [], cells = [] }: StockChanges,
  stock: typeof inStock,
  stockOfCell: typeof cellStock,
) => [
  ...new Set([
    ...findShort(
      moves,
      ({ goods, storehouse }) => [goods, storehouse],
      ({ goods, storehouse }) => stock(goods, storehouse),
    ),
    ...findShort(
      cells,
      ({ goods, storehouse, color, size }) => [goods, storehouse, color, size],
      ({ goods, storehouse, color, size }) => stockOfCell(goods, storehouse, color, size),
    ),
  ]),
]

/** Returns the goods whose stock does not suffice. */
export const shortInStock = (taking: StockChanges) => findAllShort(taking, inStock, cellStock)

/** Returns the goods whose stock does not suffice once the reservations of other saved bills are deducted. */
export const shortInUsableStock = (bill: string, taking: StockChanges) =>
  findAllShort(taking, usableStock(bill), usableCells(bill))

/** Reserves stock, colours and sizes, and serial numbers for a saved bill, until it is audited or voided. */
export function reserve(bill: string, { moves = [], cells = [], serials = [] }: StockChanges): void {
  reserveStock(bill, moves)
  reserveCells(bill, cells)
  reserveSerials(bill, serials)
}

export function releaseReservation(bill: string): void {
  releaseStock(bill)
  releaseCells(bill)
  releaseSerials(bill)
}
