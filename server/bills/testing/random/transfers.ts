/*
 * Makes random transfers between warehouses and predicts that each stocked line leaves one and
 * enters the other.
 */
import { accMul, round } from '@rules/exact'
import { changedPrice, samePrice, transfer, type Transfer } from '../../stock/transfers'
import type { RandomFamily } from '../randomFamily'
import { moveOf, someLines, stockedLines } from './differences'

export default {
  kinds: [transfer],
  make(_, random) {
    // The two picks are independent, so both can be the same warehouse.
    const [hmxOutStorehouseId, hmxStorehouseId] = [random.warehouse(), random.warehouse()]
    const lines = someLines(random, 'out', hmxOutStorehouseId)
    return {
      hmxOutStorehouseId,
      hmxStorehouseId,
      commitType: random.pick([samePrice, samePrice, changedPrice]),
      lines: lines.map((line) => ({ ...line, allotPrice: random.amount(50) })),
    }
  },
  // Only a changed price fixes the incoming value: 3 at an `allotPrice` of 12.50 come in at 37.50.
  effects: ({ lines, hmxOutStorehouseId, hmxStorehouseId, commitType }) => ({
    moved: stockedLines(lines).flatMap((line) => [
      moveOf(line, hmxOutStorehouseId),
      {
        ...moveOf({ ...line, side: 'in' }, hmxStorehouseId),
        value: commitType === changedPrice ? round(accMul(line.allotPrice, line.number), 2) : undefined,
      },
    ]),
  }),
} satisfies RandomFamily<Transfer>
