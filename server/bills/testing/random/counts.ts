import { voidBill } from '../../bill/commands'
import { confirm, count, generate, preAudit, type Count } from '../../stock/counts'
import type { RandomFamily } from '../randomFamily'
import { someLines } from './differences'

export default {
  kinds: [count],
  commands: [preAudit, preAudit, preAudit, generate, confirm, confirm, confirm, voidBill],
  make(_, random) {
    const hmxStorehouseId = random.warehouse()
    return { hmxStorehouseId, lines: someLines(random, 'in', hmxStorehouseId) }
  },
  // The stock is changed by the loss and overflow bills that the count generates.
  effects: () => ({}),
} satisfies RandomFamily<Count>
