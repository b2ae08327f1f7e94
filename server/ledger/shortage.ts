import { cellStock, holdCells, releaseCells, usableCells, type CellMove } from './cells'
import { holdSerials, releaseSerials, type SerialMove } from './serials'
import { holdStock, inStock, releaseStock, usableStock, type Quantity } from './stock'

/** Whether goods are there to be taken. They run short in each warehouse on their own, and so does every colour and size. */

interface Taking {
  moves?: Quantity[]
  cells?: CellMove[]
  serials?: SerialMove[]
}

function missing<M extends Quantity>(moves: M[], placeOf: (move: M) => string[], available: (move: M) => number) {
  const needs = new Map<string, { move: M; taken: number }>()
  for (const move of moves) {
    const key = placeOf(move).join('/')
    needs.set(key, { move, taken: (needs.get(key)?.taken ?? 0) - move.number })
  }
  const short = [...needs.values()].filter(({ move, taken }) => taken > 0 && taken > available(move))
  return short.map(({ move }) => move.goods)
}

const shortOf = ({ moves = [], cells = [] }: Taking, stock: typeof inStock, stockOfCell: typeof cellStock) => [
  ...new Set([
    ...missing(
      moves,
      ({ goods, storehouse }) => [goods, storehouse],
      ({ goods, storehouse }) => stock(goods, storehouse),
    ),
    ...missing(
      cells,
      ({ goods, storehouse, color, size }) => [goods, storehouse, color, size],
      ({ goods, storehouse, color, size }) => stockOfCell(goods, storehouse, color, size),
    ),
  ]),
]

/** The goods of which less is there than is taken. */
export const shortInStock = (taking: Taking) => shortOf(taking, inStock, cellStock)

/** The same, counting as gone what other saved bills have been promised. */
export const shortOfUsable = (bill: string, taking: Taking) => shortOf(taking, usableStock(bill), usableCells(bill))

/** What a saved bill is about to take is promised to no other. */
export function promise(bill: string, { moves = [], cells = [], serials = [] }: Taking): void {
  holdStock(bill, moves)
  holdCells(bill, cells)
  holdSerials(bill, serials)
}

export function release(bill: string): void {
  releaseStock(bill)
  releaseCells(bill)
  releaseSerials(bill)
}
