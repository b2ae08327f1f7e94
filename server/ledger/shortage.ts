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

/** Adds up the moves with the same key, and returns one for each of which more is needed than available. */
function findShort<M extends Quantity>(moves: M[], keyOf: (move: M) => string[], available: (move: M) => number) {
  const needs = new Map<string, { move: M; needed: number }>()
  for (const move of moves) {
    const key = keyOf(move).join('/')
    needs.set(key, { move, needed: (needs.get(key)?.needed ?? 0) - move.number })
  }
  const short = [...needs.values()].filter(({ move, needed }) => needed > 0 && needed > available(move))
  return short.map(({ move }) => move)
}

const findShortCells = (cells: CellMove[], stockOfCell: typeof cellStock) =>
  findShort(
    cells,
    ({ goods, storehouse, color, size }) => [goods, storehouse, color, size],
    ({ goods, storehouse, color, size }) => stockOfCell(goods, storehouse, color, size),
  )

const findAllShort = (
  { moves = [], cells = [] }: StockChanges,
  stock: typeof quantityInStock,
  stockOfCell: typeof cellStock,
) => {
  const short = findShort(
    moves,
    ({ goods, storehouse }) => [goods, storehouse],
    ({ goods, storehouse }) => stock(goods, storehouse),
  )
  return [...new Set([...short, ...findShortCells(cells, stockOfCell)].map(({ goods }) => goods))]
}

/** The goods of which there is not enough stock. */
export const shortInStock = (changes: StockChanges) => findAllShort(changes, quantityInStock, cellStock)

/** The colours and sizes of which there is not enough stock. */
export const shortCellsInStock = ({ cells = [] }: StockChanges) => findShortCells(cells, cellStock)

/** The goods of which there is not enough stock once the reservations of other saved bills are deducted. */
export const shortInUsableStock = (bill: string, changes: StockChanges) =>
  findAllShort(changes, usableStock(bill), usableCells(bill))

/** The colours and sizes of which there is not enough stock once the reservations of other saved bills are deducted. */
export const shortInUsableCells = (bill: string, { cells = [] }: StockChanges) =>
  findShortCells(cells, usableCells(bill))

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
