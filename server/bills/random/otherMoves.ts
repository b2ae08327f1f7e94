/*
 * Makes random incoming and outgoing bills and derives their expected stock moves line by line.
 * Incoming moves mostly carry a value as well, outgoing ones never do.
 */
import { accMul, round } from '@rules/exact'
import { otherIn, otherOut, type OtherMove } from '../families/otherMoves'
import type { RandomFamily } from '../randomFamily'
import { moveOf, someLines, stocked } from './differences'
import { called } from './production'

export default {
  kinds: [otherIn, otherOut],
  make(kind, chance) {
    const [hmxStorehouseId, side] = [chance.warehouse(), kind === otherIn ? 'in' : 'out'] as const
    // If this stays empty, fresh lines are drawn instead, in a warehouse of their own. The moves
    // therefore go by the warehouse of the line.
    const lines = kind === otherIn && chance.roll(2) ? called(chance, otherOut, side) : []
    return {
      hmxCompanyId: chance.partner(),
      hmxStorehouseId,
      typeId: '',
      departmentId: '',
      discountRate: 100,
      lines: lines.length ? lines : someLines(chance, side, chance.warehouse()),
    }
  },
  // An incoming line of 4 at 2.50 is worth 10.00, as a gift 0.
  effects: ({ kind, lines }) => ({
    moved: stocked(lines).map((line) => ({
      ...moveOf(line, line.hmxStorehouseId),
      // What comes back at the price that was called in with it is worth what it cost when it left.
      ...(kind === otherIn &&
        !(line.unpriced && line.callDocumentId) && {
          value: line.isGive ? 0 : round(accMul(line.salePrice, line.number), 2),
        }),
    })),
  }),
} satisfies RandomFamily<OtherMove>
