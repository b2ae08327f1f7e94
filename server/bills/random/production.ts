import { nature } from '@rules/goods/choices'
import { billTypes } from '@rules/bill/numbers'
import type { BillLine, Side, TradeBill } from '@rules/bill/types'
import { accMul, round } from '@rules/exact'
import type { RandomChoices, RandomFamily } from '../randomFamily'
import { openLines } from '../randomExecution'
import { lineRowWithId } from '../store'
import type { ProductionBill } from '../productionLines'

const { disassembly, plan, picking, materialReturn, finishedGoods: receipt } = billTypes

const plain = (line: BillLine) => ({ ...line, isGive: false, taxRate: 0, taxUnitPrice: line.discountUnitPrice })

const someLines = (random: RandomChoices, side: Side, warehouse: string) =>
  Array.from({ length: 1 + random.roll(2) }, () => plain(random.line(side, warehouse)))

/**
 * Calls in the lines of a random audited bill, each as a whole or half of it. Only outgoing lines, unless it is a plan.
 */
export function calledLines(random: RandomChoices, kind: number, side: Side): BillLine[] {
  const lines = random.audited<TradeBill>(kind)?.lines ?? []
  return lines
    .filter((line) => kind === plan || line.side === 'out')
    .map((line) => {
      const number = line.specialFunctionType || random.roll(2) ? line.number : line.number / 2
      return { ...line, id: '', side, number, isGive: false, callDocumentId: line.id, callDocumentType: String(kind) }
    })
}

function openPlanLines(random: RandomChoices): BillLine[] {
  const source = random.audited<TradeBill>(plan)
  return source ? openLines(source, 'in', random) : []
}

const lineMakers: Record<number, (random: RandomChoices, into: string, from: string) => BillLine[]> = {
  [disassembly]: (random, into, from) => [...someLines(random, 'in', into), ...someLines(random, 'out', from)],
  [picking]: (random, from) => [...calledLines(random, plan, 'none'), ...someLines(random, 'out', from)],
  [materialReturn]: (random, into) =>
    random.roll(3) ? calledLines(random, picking, 'in') : someLines(random, 'in', into),
  [receipt]: (random, into) => (random.roll(3) ? openPlanLines(random) : someLines(random, 'in', into)),
}

export default {
  kinds: [disassembly, picking, materialReturn, receipt],

  make(kind, random) {
    const [hmxStorehouseId, hmxOutStorehouseId] = [random.warehouse(), random.warehouse()]
    return { hmxStorehouseId, hmxOutStorehouseId, lines: lineMakers[kind](random, hmxStorehouseId, hmxOutStorehouseId) }
  },

  effects: ({ kind, lines }) => ({
    moved: lines
      .filter(({ side, goodsNatureId }) => side !== 'none' && goodsNatureId !== nature.service)
      .map(({ id, side, goodsId, hmxStorehouseId, number, unitScale, discountUnitPrice }) => ({
        line: id,
        goods: goodsId,
        storehouse: hmxStorehouseId,
        number: (side === 'in' ? number : -number) * unitScale,
        value: side === 'in' && kind !== materialReturn ? round(accMul(discountUnitPrice, number), 2) : undefined,
      })),
    executes: lines
      .filter(({ callDocumentId }) => kind === receipt && lineRowWithId(callDocumentId)?.kind === plan)
      .map(({ callDocumentId, number, unitScale }) => [callDocumentId, number * unitScale]),
  }),
} satisfies RandomFamily<ProductionBill>
