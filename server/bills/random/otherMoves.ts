import { accMul, round } from '@rules/exact'
import { otherIn, otherOut, type OtherMove } from '../families/otherMoves'
import type { RandomFamily } from '../randomFamily'
import { moveOf, someLines, stocked } from './differences'

export default {
  kinds: [otherIn, otherOut],
  make(kind, chance) {
    const hmxStorehouseId = chance.warehouse()
    return {
      ...{ hmxCompanyId: chance.partner(), hmxStorehouseId, typeId: '', departmentId: '', discountRate: 100 },
      lines: someLines(chance, kind === otherIn ? 'in' : 'out', chance.warehouse()),
    }
  },
  effects: ({ kind, lines }) => ({
    moved: stocked(lines).map((line) => ({
      ...moveOf(line, line.hmxStorehouseId),
      ...(kind === otherIn && { value: line.isGive ? 0 : round(accMul(line.salePrice, line.number), 2) }),
    })),
  }),
} satisfies RandomFamily<OtherMove>
