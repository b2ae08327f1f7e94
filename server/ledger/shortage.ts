import { cellStock, reserveCells, releaseCells, usableCells, type CellMove } from './cells'
import { reserveSerials, releaseSerials, type SerialMove } from './serials'
import { reserveStock, quantityInStock, releaseStock, usableStock, type Quantity } from './stock'

/** Checks whether there is enough stock, for each warehouse, colour and size; and reserves stock for saved bills. */

/** The rows of a posting that change the stock. */
interface StockChanges {
  moves?: Quantity[]
  cells?: CellMove[]
  serials?: SerialMove[]
}

/** Adds up the moves with the same key, and returns the goods of which more is needed than available. */
function findShort<M extends Quantity>(moves: M[], keyOf: (move: M) => string[], available: (move: M) => number) {
  const needs = new Map<string, { move: M; needed: number }>()
  for (const move of moves) {
    const key = keyOf(move).join('/')
    needs.set(key, { move, needed: (needs.get(key)?.needed ?? 0) - move.number })
  }
  const short = [...needs.values()].filter(({ move, needed }) => needed > 0 && needed > available(move))
  return short.map(({ move }) => move.goods)
}

const findAllShort = (
  { moves = [], cells = [] }: StockChanges,
  stock: typeof quantityInStock,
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

/** The goods of which there is not enough stock. */
export const shortInStock = (changes: StockChanges) => findAllShort(changes, quantityInStock, cellStock)

/** The goods of which there is not enough stock once the reservations of other saved bills are deducted. */
export const shortInUsableStock = (bill: string, changes: StockChanges) =>
  findAllShort(changes, usableStock(bill), usableCells(bill))

/**
 * Reserves stock, colours and sizes, and serial numbers for a saved bill, until it is audited or voided. If it
 * `takesOver`, it also gets serial numbers that another bill has reserved.
 */
export function reserve(
  bill: string,
  { moves = [], cells = [], serials = [] }: StockChanges,
  { takesOver = false } = {},
): void {
  reserveStock(bill, moves)
  reserveCells(bill, cells)
  reserveSerials(bill, serials, takesOver)
}

export function releaseReservation(bill: string): void {
  releaseStock(bill)
  releaseCells(bill)
  releaseSerials(bill)
}
