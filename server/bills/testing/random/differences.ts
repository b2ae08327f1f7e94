/*
 * Makes random loss and overflow bills, whose lines leave or enter the warehouse of the head, and
 * lends its helpers for lines and moves to other families.
 */
import { nature } from '@rules/goods/choices'
import { loss, overflow, type Difference } from '../../stock/differences'
import type { GoodsLine } from '../../lines/goodsLines'
import type { RandomChoices, RandomFamily } from '../randomFamily'

export const someLines = (random: RandomChoices, side: GoodsLine['side'], warehouse: string) =>
  Array.from({ length: 1 + random.roll(3) }, () => random.line(side, warehouse))

/**
 * Services are dropped because no stock move is expected for them.
 */
export const stockedLines = <Line extends GoodsLine>(lines: Line[]) =>
  lines.filter((line) => line.goodsNatureId !== nature.service)

/**
 * The number is signed and scaled by the unit: 2 going out at a unitScale of 12 give -24.
 */
export const moveOf = ({ id, side, goodsId, number, unitScale }: GoodsLine, storehouse: string) => ({
  line: id,
  goods: goodsId,
  storehouse,
  number: (side === 'out' ? -1 : 1) * number * unitScale,
})

export default {
  kinds: [loss, overflow],
  make(kind, random) {
    const hmxStorehouseId = random.warehouse()
    return { hmxStorehouseId, lines: someLines(random, kind === loss ? 'out' : 'in', hmxStorehouseId) }
  },
  effects: ({ lines, hmxStorehouseId }) => ({
    moved: stockedLines(lines).map((line) => moveOf(line, hmxStorehouseId)),
  }),
} satisfies RandomFamily<Difference>
