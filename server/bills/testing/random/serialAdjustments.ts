/*
 * Makes random serial adjustments that give one serial number a new text, with no effects declared
 * for them.
 */
import { serialAdjustment, type SerialAdjustment } from '../../stock/serialAdjustments'
import type { RandomFamily } from '../randomFamily'

export default {
  kinds: [serialAdjustment],
  make(_, random) {
    const hmxStorehouseId = random.warehouse()
    // Not every random line carries a serial number with an id, so up to twenty are searched; if
    // none does, make returns no bill.
    const tried = Array.from({ length: 20 }, () => random.line('out', hmxStorehouseId))
    const line = tried.find(({ serialNumberList }) => serialNumberList[0]?.id)
    if (!line) return
    const before = {
      serialNumberId: line.serialNumberList[0].id!,
      beforeSerialNumberOne: '',
      beforeSerialNumberTwo: '',
    }
    const after = { afterSerialNumberOne: `S${random.roll(500)}`, afterSerialNumberTwo: '' }
    return { hmxStorehouseId, lines: [{ ...line, ...before, ...after }] }
  },
  effects: () => ({}),
} satisfies RandomFamily<SerialAdjustment>
