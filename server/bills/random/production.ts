import { nature } from '@rules/goods/choices'
import { billTypes } from '@rules/bill/numbers'
import type { BillLine, Side, TradeBill } from '@rules/bill/types'
import { accMul, round } from '@rules/exact'
import type { Chance, RandomFamily } from '../randomFamily'
import { openLines } from '../randomCalls'
import { lineRowWithId } from '../store'
import type { ProductionBill } from '../manufacturing'

const { disassembly, plan, picking, materialReturn, finishedGoods: receipt } = billTypes

const plain = (line: BillLine) => ({ ...line, isGive: false, taxRate: 0, taxUnitPrice: line.discountUnitPrice })

const someLines = (chance: Chance, side: Side, warehouse: string) =>
  Array.from({ length: 1 + chance.roll(2) }, () => plain(chance.line(side, warehouse)))

/** Calls in the lines of a random audited bill, each whole or by half. Unless it is a plan, only its outgoing lines. */
export function calledLines(chance: Chance, kind: number, side: Side): BillLine[] {
  const lines = chance.audited<TradeBill>(kind)?.lines ?? []
  return lines
    .filter((line) => kind === plan || line.side === 'out')
    .map((line) => {
      const number = line.specialFunctionType || chance.roll(2) ? line.number : line.number / 2
      return { ...line, id: '', side, number, isGive: false, callDocumentId: line.id, callDocumentType: String(kind) }
    })
}

function openPlanLines(chance: Chance): BillLine[] {
  const source = chance.audited<TradeBill>(plan)
  return source ? openLines(source, 'in', chance) : []
}

const lineMakers: Record<number, (chance: Chance, into: string, from: string) => BillLine[]> = {
  [disassembly]: (chance, into, from) => [...someLines(chance, 'in', into), ...someLines(chance, 'out', from)],
  [picking]: (chance, from) => [...calledLines(chance, plan, 'none'), ...someLines(chance, 'out', from)],
  [materialReturn]: (chance, into) =>
    chance.roll(3) ? calledLines(chance, picking, 'in') : someLines(chance, 'in', into),
  [receipt]: (chance, into) => (chance.roll(3) ? openPlanLines(chance) : someLines(chance, 'in', into)),
}

export default {
  kinds: [disassembly, picking, materialReturn, receipt],

  make(kind, chance) {
    const [hmxStorehouseId, hmxOutStorehouseId] = [chance.warehouse(), chance.warehouse()]
    return { hmxStorehouseId, hmxOutStorehouseId, lines: lineMakers[kind](chance, hmxStorehouseId, hmxOutStorehouseId) }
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
