/*
 * Makes random loss and overflow bills and works out the stock moves expected of them. A loss
 * takes its lines out of one warehouse, an overflow brings them in.
 */
import { nature } from '@rules/goods/choices'
import { loss, overflow, type Difference } from '../families/differences'
import type { GoodsLine } from '../goodsLines'
import type { Chance, RandomFamily } from '../randomFamily'

export const someLines = (chance: Chance, side: GoodsLine['side'], warehouse: string) =>
  Array.from({ length: 1 + chance.roll(3) }, () => chance.line(side, warehouse))

/**
 * Services are left out, since no stock move is expected of them.
 */
export const stockedLines = <Line extends GoodsLine>(lines: Line[]) =>
  lines.filter((line) => line.goodsNatureId !== nature.service)

/**
 * Counts in basic units, below zero for what leaves: 3 out in a unit of 12 gives -36.
 */
export const moveOf = ({ id, side, goodsId, number, unitScale }: GoodsLine, storehouse: string) => ({
  line: id,
  goods: goodsId,
  storehouse,
  number: (side === 'out' ? -1 : 1) * number * unitScale,
})

export default {
  kinds: [loss, overflow],
  make(kind, chance) {
    const hmxStorehouseId = chance.warehouse()
    return { hmxStorehouseId, lines: someLines(chance, kind === loss ? 'out' : 'in', hmxStorehouseId) }
  },
  effects: ({ lines, hmxStorehouseId }) => ({
    moved: stockedLines(lines).map((line) => moveOf(line, hmxStorehouseId)),
  }),
} satisfies RandomFamily<Difference>
