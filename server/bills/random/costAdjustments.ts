/*
 * Makes one-line cost adjustments for a random warehouse, each with an old price of 0, and states
 * no effects for them.
 */
import { costAdjustment, type CostAdjustment } from '../families/costAdjustments'
import type { RandomFamily } from '../randomFamily'

export default {
  kinds: [costAdjustment],
  make(_, chance) {
    const hmxStorehouseId = chance.warehouse()
    return { hmxStorehouseId, lines: [{ ...chance.line('none', hmxStorehouseId), oldPrice: 0 }] }
  },
  effects: () => ({}),
} satisfies RandomFamily<CostAdjustment>
