/*
 * Makes random other receipts and issues, where a receipt may call in the lines of an audited
 * issue, and expects a value only for receipts.
 */
import { accMul, round } from '@rules/exact'
import { otherIn, otherOut, type OtherMove } from '../../stock/otherMoves'
import type { RandomFamily } from '../randomFamily'
import { moveOf, someLines, stockedLines } from './differences'
import { calledLines } from './production'

export default {
  kinds: [otherIn, otherOut],
  make(kind, random) {
    const [hmxStorehouseId, side] = [random.warehouse(), kind === otherIn ? 'in' : 'out'] as const
    // This stays empty if no audited issue with outgoing lines is found; make then falls back to
    // fresh lines.
    const lines = kind === otherIn && random.roll(2) ? calledLines(random, otherOut, side) : []
    return {
      hmxCompanyId: random.partner(),
      hmxStorehouseId,
      typeId: '',
      departmentId: '',
      discountRate: 100,
      lines: lines.length ? lines : someLines(random, side, random.warehouse()),
    }
  },
  // Moves go by the warehouse of each line, which can differ from that of the head. The value is
  // price times the unscaled number, and gifts count as 0.
  effects: ({ kind, lines }) => ({
    moved: stockedLines(lines).map((line) => ({
      ...moveOf(line, line.hmxStorehouseId),
      // Called-in goods without a typed cost come back at the value with which they left.
      ...(kind === otherIn &&
        !(line.unpriced && line.callDocumentId) && {
          value: line.isGive ? 0 : round(accMul(line.salePrice, line.number), 2),
        }),
    })),
  }),
} satisfies RandomFamily<OtherMove>
