import { nature } from '@rules/goods/choices'
import { billTypes } from '@rules/bill/numbers'
import type { BillLine, Side, TradeBill } from '@rules/bill/types'
import { billStatus } from '@rules/bill/types'
import { accMul, round } from '@rules/exact'
import { expect } from 'vitest'
import { bookedMoves } from '../../ledger/postings'
import { fromUnits } from '../../ledger/units'
import type { RandomChoices, RandomFamily } from '../randomFamily'
import { openLines } from '../randomExecution'
import { bills, lineRowWithId } from '../store'
import type { ProductionBill, ProductionLine } from '../productionLines'

const { disassembly, plan, picking, materialReturn, finishedGoods: receipt } = billTypes

/** Half of the lines have no price. */
function someLines(random: RandomChoices, side: Side, warehouse: string): BillLine[] {
  return Array.from({ length: 1 + random.roll(2) }, () => {
    const line = random.line(side, warehouse)
    const price = random.roll(2) ? line.discountUnitPrice : 0
    return { ...line, isGive: false, taxRate: 0, salePrice: price, discountUnitPrice: price, taxUnitPrice: price }
  })
}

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

/** Calls in the open lines of a plan, mostly of one for which materials were picked. */
function openPlanLines(random: RandomChoices): BillLine[] {
  const called = random.audited<ProductionBill>(picking)?.lines[0].callDocumentId ?? ''
  const picked = random.roll(4) ? bills.get<TradeBill>(lineRowWithId(called)?.bill) : undefined
  const source = picked?.status === billStatus.audited ? picked : random.audited<TradeBill>(plan)
  return source ? openLines(source, 'in', random) : []
}

const lineMakers: Record<number, (random: RandomChoices, into: string, from: string) => BillLine[]> = {
  [disassembly]: (random, into, from) => [...someLines(random, 'in', into), ...someLines(random, 'out', from)],
  // Some also take materials for a second plan, or for products without one.
  [picking]: (random, from) => [
    ...calledLines(random, plan, 'none'),
    ...(random.roll(4) ? [] : calledLines(random, plan, 'none')),
    ...(random.roll(4) ? [] : someLines(random, 'none', from)),
    ...someLines(random, 'out', from),
  ],
  [materialReturn]: (random, into) =>
    random.roll(3) ? calledLines(random, picking, 'in') : someLines(random, 'in', into),
  [receipt]: (random, into) => (random.roll(3) ? openPlanLines(random) : someLines(random, 'in', into)),
}

const pieces = ({ number, unitScale }: BillLine) => number * unitScale
const sum = (figures: number[]) => figures.reduce((total, one) => total + one, 0)
const valuesIn = (bill: string) => new Map(bookedMoves(bill).map(({ line, value }) => [line, fromUnits(value)]))

/** Assembling creates no value: goods without a typed price take what the typed ones leave. */
function checkDisassembly({ id, lines }: ProductionBill): void {
  const goodsOn = (side: Side) => lines.filter((line) => line.side === side).map(({ goodsId }) => goodsId)
  const moved = valuesIn(id)
  const incoming = lines.filter((line) => line.side === 'in' && moved.has(line.id))
  const typed = sum(incoming.filter(({ unpriced }) => !unpriced).map((line) => moved.get(line.id)!))
  // Goods that come in can reprice the same goods that have left.
  if (!incoming.some(({ unpriced }) => unpriced) || goodsOn('in').some((one) => goodsOn('out').includes(one))) return
  const left = 0 - sum([...moved.values()].filter((value) => value < 0))
  expect(sum(incoming.map((line) => moved.get(line.id)!))).toBeCloseTo(Math.max(left, typed), 2)
}

/** All audited lines of a kind that call a line of another bill, each with its bill. */
const callers = (kind: number, source: string) =>
  bills
    .find<ProductionBill>({ kinds: [kind], status: [billStatus.audited] })
    .flatMap((bill) => bill.lines.filter((line) => line.callDocumentId === source).map((line) => ({ bill, line })))

/** What materials were picked for a product, less those that came back. */
function pickedFor({ bill, line }: { bill: ProductionBill; line: ProductionLine }): number {
  const returned = bill.lines.flatMap((one) => callers(materialReturn, one.id))
  const back = sum(returned.map((one) => valuesIn(one.bill.id).get(one.line.id) ?? 0))
  const weights = bill.lines.filter(({ side }) => side === 'none').map(({ weight = 1 }) => weight)
  return ((0 - sum([...valuesIn(bill.id).values()]) - back) * (line.weight ?? 1)) / sum(weights)
}

/** For how many pieces of its product a picking still has some of each material. */
function piecesPicked({ bill, line }: { bill: ProductionBill; line: ProductionLine }): number {
  const parts = bill.lines
    .filter((one) => valuesIn(bill.id).has(one.id))
    .map((one) => 1 - sum(callers(materialReturn, one.id).map((back) => pieces(back.line))) / pieces(one))
  return round(pieces(line) * Math.max(0, ...parts), 6)
}

/** If a receipt brings the last pieces for which materials were picked, nothing of these is left in production. */
function checkReceipt({ id, lines }: ProductionBill): void {
  for (const line of lines.filter(({ unpriced, goodsNatureId }) => unpriced && goodsNatureId !== nature.service)) {
    const planned = lineRowWithId(line.callDocumentId)
    if (planned?.kind !== plan || lines.filter((one) => one.callDocumentId === planned.id).length > 1) continue
    const pickings = callers(picking, planned.id).filter(piecesPicked)
    const receipts = callers(receipt, planned.id)
    const [picked, received] = [pickings.map(piecesPicked), receipts.map((one) => pieces(one.line))]
    const expected = Math.min(sum(picked), Math.max(fromUnits(planned.number), ...picked))
    if (Math.abs(sum(received) - expected) > 1e-6) continue
    const taken = receipts.map((one) => valuesIn(one.bill.id).get(one.line.id) ?? 0)
    const rest = sum(pickings.map(pickedFor)) - sum(taken)
    expect(rest).toBeLessThan(0.05)
    // Typed costs and late corrections may have taken more than was picked. The last pieces then cost nothing.
    if (valuesIn(id).get(line.id)) expect(rest).toBeGreaterThan(-0.05)
  }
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

  checkAudited(bill) {
    if (bill.kind === disassembly) checkDisassembly(bill)
    if (bill.kind === receipt) checkReceipt(bill)
  },
} satisfies RandomFamily<ProductionBill>
