import type { BillLine } from '@rules/bill/types'
import { priceInUnit } from '@rules/goods/units'
import { bookedMoves } from '../../ledger/postings'
import { fromUnits } from '../../ledger/units'

/** What the goods of an audited bill are worth in the books. It can change later, with the costs before it. */

/** Returns a lookup for the booked value of each line in yuan; undefined for bills that are not audited. */
export function bookedValues(bill: string) {
  const moves = new Map(bookedMoves(bill).map(({ line, number, value }) => [`${line}/${number < 0}`, value]))
  return ({ id, side }: Pick<BillLine, 'id' | 'side'>): number | undefined => {
    const value = moves.get(`${id}/${side === 'out'}`)
    return value === undefined ? undefined : fromUnits(side === 'out' ? 0 - value : value)
  }
}

type BookedLine = Pick<BillLine, 'id' | 'side' | 'number' | 'salePrice' | 'allPrice'>

/** The lines of a bill. If it is audited, their costs and amounts are the booked ones. */
export function atBookedValue<Line extends BookedLine>({ id, lines }: { id: string; lines: Line[] }): Line[] {
  const valueOf = bookedValues(id)
  return lines.map((line) => {
    const allPrice = valueOf(line)
    return allPrice === undefined ? line : { ...line, allPrice, salePrice: priceInUnit(allPrice, line.number, 1) }
  })
}
