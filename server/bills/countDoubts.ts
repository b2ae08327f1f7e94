import type { Posting } from '../ledger/postings'

export type Quantities = Record<string, number>

/**
 * How much a bill brings (above 0) or takes (below 0), in ledger units: by goods and warehouse, and also by colour and size.
 */
export function quantitiesMoved({ moves = [], cells = [] }: Pick<Posting, 'moves' | 'cells'>): Quantities {
  const quantities: Quantities = {}
  const add = (number: number, ...place: string[]) =>
    (quantities[place.join('/')] = (quantities[place.join('/')] ?? 0) + number)
  for (const { goods, storehouse, number } of moves) add(number, goods, storehouse)
  for (const { goods, storehouse, color, size, number } of cells) add(number, goods, storehouse, color, size)
  return quantities
}

export const doubtsAboutCounted = (..._: unknown[]): string[] => []
