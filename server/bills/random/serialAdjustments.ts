/*
 * Makes bills of one line that replace a serial number in a random warehouse, and states no
 * effects for them.
 */
import { serialAdjustment, type SerialAdjustment } from '../families/serialAdjustments'
import type { RandomFamily } from '../randomFamily'

export default {
  kinds: [serialAdjustment],
  make(_, chance) {
    const hmxStorehouseId = chance.warehouse()
    // Few draws may carry a stored serial number. If none of the 20 does, no bill is made.
    const tried = Array.from({ length: 20 }, () => chance.line('out', hmxStorehouseId))
    const line = tried.find(({ serialNumberList }) => serialNumberList[0]?.id)
    if (!line) return
    const before = {
      serialNumberId: line.serialNumberList[0].id!,
      beforeSerialNumberOne: '',
      beforeSerialNumberTwo: '',
    }
    const after = { afterSerialNumberOne: `S${chance.roll(500)}`, afterSerialNumberTwo: '' }
    return { hmxStorehouseId, lines: [{ ...line, ...before, ...after }] }
  },
  effects: () => ({}),
} satisfies RandomFamily<SerialAdjustment>
