/*
 * Makes random cost adjustments of one line on goods of a random warehouse, and declares no
 * effects for them.
 */
import { costAdjustment, type CostAdjustment } from '../../stock/costAdjustments'
import type { RandomFamily } from '../randomFamily'

export default {
  kinds: [costAdjustment],
  make(_, random) {
    const hmxStorehouseId = random.warehouse()
    return { hmxStorehouseId, lines: [{ ...random.line('none', hmxStorehouseId), oldPrice: 0 }] }
  },
  effects: () => ({}),
} satisfies RandomFamily<CostAdjustment>
