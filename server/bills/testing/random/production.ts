/*
 * Makes random disassemblies, pickings, material returns and finished goods receipts, and checks
 * how cost flows through them. Pickings and receipts call in lines of plans, and returns call in
 * lines of pickings, so later bills build on those already audited. Besides the effects that can
 * be read off a single bill, audited disassemblies and receipts are checked by comparing the
 * values booked for what went in with those for what came out.
 */
import { nature } from '@rules/goods/choices'
import { billTypes } from '@rules/bill/numbers'
import type { BillLine, Side, TradeBill } from '@rules/bill/types'
import { billStatus, execution } from '@rules/bill/types'
import { accMul, round } from '@rules/exact'
import { expect } from 'vitest'
import { batchOfPlan } from '../../../ledger/made'
import { bookedMoves } from '../../../ledger/postings'
import { queryNumber } from '../../../ledger/rows'
import { fromUnits } from '../../../ledger/units'
import type { RandomChoices, RandomFamily } from '../randomFamily'
import { openLines } from '../randomExecution'
import { bills, lineRowWithId } from '../../bill/store'
import type { ProductionBill, ProductionLine } from '../../production/productionLines'

const { disassembly, plan, picking, materialReturn, finishedGoods: receipt } = billTypes

/** Half of the lines have no price. */
function someLines(random: RandomChoices, side: Side, warehouse: string): BillLine[] {
  return Array.from({ length: 1 + random.roll(2) }, () => {
    const line = random.line(side, warehouse)
    // The zero goes into all three price fields, so that no other price remains on a line meant to
    // have none.
    const price = random.roll(2) ? line.discountUnitPrice : 0
    return { ...line, isGive: false, taxRate: 0, salePrice: price, discountUnitPrice: price, taxUnitPrice: price }
  })
}

/**
 * Calls in the lines of a random audited bill, each as a whole or half of it. Only outgoing lines, unless it is a plan.
 */
export function calledLines(random: RandomChoices, kind: number, side: Side): BillLine[] {
  // The list is empty if no bill of the kind is audited, so callers must cope with getting no
  // lines.
  const lines = random.audited<TradeBill>(kind)?.lines ?? []
  return lines
    .filter((line) => kind === plan || line.side === 'out')
    .map((line) => {
      // Lines with a specialFunctionType are taken whole; of others half may be called, so 5 can
      // become 2.5.
      const number = line.specialFunctionType || random.roll(2) ? line.number : line.number / 2
      // The copy drops its own id and keeps that of its source in callDocumentId, by which callers
      // and lineRowWithId find the way back.
      return { ...line, id: '', side, number, isGive: false, callDocumentId: line.id, callDocumentType: String(kind) }
    })
}

/** Calls in the open lines of a plan, mostly of one for which materials were picked. */
function openPlanLines(random: RandomChoices): BillLine[] {
  // The picking maker puts called plan lines first, so the first line leads to the plan if the
  // picking has one.
  const called = random.audited<ProductionBill>(picking)?.lines[0].callDocumentId ?? ''
  const picked = random.roll(4) ? bills.get<TradeBill>(lineRowWithId(called)?.bill) : undefined
  // The plan may have lost its audited status since materials were picked for it; another audited
  // plan then takes its place.
  const source = picked?.status === billStatus.audited ? picked : random.audited<TradeBill>(plan)
  return source ? openLines(source, 'in', random) : []
}

/**
 * The makers get the head's two warehouses in the same order. A disassembly brings goods into the
 * first and takes them from the second, while a picking takes its materials from the first and
 * ignores the second.
 */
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

const sum = (figures: number[]) => figures.reduce((total, one) => total + one, 0)
/**
 * Values are signed, negative for what leaves. Lines without a booked move are missing from the
 * map, so readers test with has or fall back to 0.
 */
const valuesIn = (bill: string) => new Map(bookedMoves(bill).map(({ line, value }) => [line, fromUnits(value)]))

/** Assembling creates no value: goods without a typed price take what the typed ones leave. */
function checkDisassembly({ id, lines }: ProductionBill): void {
  const goodsOn = (side: Side) => lines.filter((line) => line.side === side).map(({ goodsId }) => goodsId)
  const moved = valuesIn(id)
  const incoming = lines.filter((line) => line.side === 'in' && moved.has(line.id))
  const typed = sum(incoming.filter(({ unpriced }) => !unpriced).map((line) => moved.get(line.id)!))
  // Goods that come in can reprice the same goods that have left.
  if (!incoming.some(({ unpriced }) => unpriced) || goodsOn('in').some((one) => goodsOn('out').includes(one))) return
  // Outgoing values are negative; subtracting their sum from 0 gives what the incoming goods have
  // to share.
  const left = 0 - sum([...moved.values()].filter((value) => value < 0))
  // If 100 left and typed goods take 30, the others must take 70 to reach 100. If typed goods take
  // 120, the total is 120 and nothing is left for the others.
  expect(sum(incoming.map((line) => moved.get(line.id)!))).toBeCloseTo(Math.max(left, typed), 2)
}

/** All audited lines of a kind that call a line of another bill, each with its bill. */
const callers = (kind: number, source: string) =>
  bills
    .find<ProductionBill>({ kinds: [kind], status: [billStatus.audited] })
    .flatMap((bill) => bill.lines.filter((line) => line.callDocumentId === source).map((line) => ({ bill, line })))

const callsPlan = ({ callDocumentId }: ProductionLine, id: string) => lineRowWithId(callDocumentId)?.bill === id

/** Goods that are made of themselves may never come to rest. */
const isRestless = (batch: string) => Boolean(queryNumber('SELECT count(*) FROM restless WHERE name = ?', batch))

/** All products of an ended plan cost what was picked for it, if its pickings name no others. */
function checkPlan(id: string): void {
  if (isRestless(batchOfPlan(id))) return
  const { execution: state, lines: planned } = bills.get<TradeBill>(id)!
  // Each pair joins a bill with one calling line, so a picking that calls two lines of the plan
  // appears twice here.
  const [pickings, receipts] = [picking, receipt].map((kind) => planned.flatMap((line) => callers(kind, line.id)))
  // Received services are left out of the comparison of stock values.
  const received = receipts.filter(({ line }) => line.goodsNatureId !== nature.service)
  const products = pickings.flatMap(({ bill }) => bill.lines.filter(({ side }) => side === 'none'))
  // A picking that also serves another plan, a product without a plan or a service does not show
  // how much of its materials belongs to this plan.
  const isMixed = products.some((line) => !callsPlan(line, id) || line.goodsNatureId === nature.service)
  // An open plan is not yet settled, and without an unpriced receipt nothing would take up the
  // remaining cost.
  if (state === execution.open || isMixed || !received.some(({ line }) => line.unpriced)) return
  // Keyed by bill id, so that the materials of a picking that calls several plan lines count once.
  const materials = new Map(pickings.map(({ bill }) => [bill.id, bill]))
  const picked = [...materials.values()].map((bill) => {
    const returned = bill.lines.flatMap((one) => callers(materialReturn, one.id))
    const back = sum(returned.map((one) => valuesIn(one.bill.id).get(one.line.id) ?? 0))
    // Materials booked at -100 of which 20 came back leave a cost of 80.
    return 0 - sum([...valuesIn(bill.id).values()]) - back
  })
  if (sum(picked) <= 0) return
  const valueOf = ({ bill, line }: (typeof received)[number]) => valuesIn(bill.id).get(line.id) ?? 0
  const typed = sum(received.filter(({ line }) => !line.unpriced).map(valueOf))
  // With 80 picked and typed receipts of 30, unpriced ones must bring 50. Typed receipts of 90
  // exceed the cost, so the total is 90.
  expect(sum(received.map(valueOf))).toBeCloseTo(Math.max(sum(picked), typed), 2)
}

export default {
  kinds: [disassembly, picking, materialReturn, receipt],

  make(kind, random) {
    const [hmxStorehouseId, hmxOutStorehouseId] = [random.warehouse(), random.warehouse()]
    return { hmxStorehouseId, hmxOutStorehouseId, lines: lineMakers[kind](random, hmxStorehouseId, hmxOutStorehouseId) }
  },

  // Lines of side 'none' only name products and move nothing. Numbers are scaled but prices belong
  // to the line's unit: 3 at a scale of 12 and a price of 5 give a number of 36 and a value of 15.
  // The value stays undefined where it follows from other bookings, and only receipts execute plan
  // lines.
  effects: ({ kind, lines }) => ({
    moved: lines
      .filter(({ side, goodsNatureId }) => side !== 'none' && goodsNatureId !== nature.service)
      .map(({ id, side, goodsId, hmxStorehouseId, number, unitScale, discountUnitPrice, unpriced }) => ({
        line: id,
        goods: goodsId,
        storehouse: hmxStorehouseId,
        number: (side === 'in' ? number : -number) * unitScale,
        value:
          side === 'in' && kind !== materialReturn && !unpriced
            ? round(accMul(discountUnitPrice, number), 2)
            : undefined,
      })),
    executes: lines
      .filter(({ callDocumentId }) => kind === receipt && lineRowWithId(callDocumentId)?.kind === plan)
      .map(({ callDocumentId, number, unitScale }) => [callDocumentId, number * unitScale]),
  }),

  checkAudited(bill) {
    if (bill.kind === disassembly) checkDisassembly(bill)
    if (bill.kind !== receipt) return
    // Each receipt line leads back to the bill it calls; lines that call nothing, or something
    // other than a plan, are skipped below.
    const plans = bill.lines.map(({ callDocumentId }) => lineRowWithId(callDocumentId))
    for (const planned of plans) if (planned?.kind === plan) checkPlan(planned.bill)
  },
} satisfies RandomFamily<ProductionBill>
