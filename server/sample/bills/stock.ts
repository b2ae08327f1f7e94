import type { BillLine, Side } from '@rules/bill/types'
import { round } from '@rules/exact'
import { nature } from '@rules/goods/choices'
import { hasSerialNumbers } from '@rules/goods/record'
import { inUse, partnerState } from '@rules/states'
import { departments } from '../../access/staff'
import { audit, carryOut, type Command } from '../../bills/commands'
import { costAdjustment, type CostAdjustment } from '../../bills/families/costAdjustments'
import { confirm, count, generate, preAudit, type Count } from '../../bills/families/counts'
import { loss, overflow, type Difference } from '../../bills/families/differences'
import { otherIn, otherOut, type OtherMove } from '../../bills/families/otherMoves'
import { serialAdjustment, type SerialAdjustment } from '../../bills/families/serialAdjustments'
import { changedPrice, samePrice, transfer, type Transfer } from '../../bills/families/transfers'
import type { Entered } from '../../bills/family'
import { saveBill } from '../../bills/saving'
import { unitCostOf } from '../../bills/stockBills'
import type { AnyBill, StoredBill } from '../../bills/store'
import type { Call } from '../../core/api'
import { serialsIn } from '../../ledger/serials'
import { stockOf } from '../../ledger/stock'
import { goods, type StoredGoods } from '../../records/goods'
import { otherTypes } from '../../records/otherTypes'
import { partners } from '../../records/partners'
import { warehouses } from '../../records/warehouses'
import { leaving, lineOf, unpriced } from '../billLines'
import type { Day, SampleBills } from '../days'
import { dice } from '../dice'

/** The work in the warehouses: goods are moved, counted, lost and found, given away and revalued. */

const reasons = { [otherIn]: ['供应商赠送', '借出归还'], [otherOut]: ['样品', '内部领用', '借出'] }
const reasonsOf = (kind: number, type: number) =>
  reasons[kind].map((description) => otherTypes.add({ description, type }))

/** Who works in the warehouses, and what he finds there. */
function keeperOf(call: Call) {
  const [main, ...others] = warehouses.find({}).map(({ id }) => id)
  const wares = goods.find({ goodsNatureId: nature.goods }) as StoredGoods[]
  const plain = wares.filter(({ specialFunctionType }) => !specialFunctionType)
  const numbered = wares.filter(hasSerialNumbers)
  const types = { [otherIn]: reasonsOf(otherIn, 1), [otherOut]: reasonsOf(otherOut, 2) }
  return { ...dice(31), call, main, others, wares, plain, numbered, types }
}

/** The keeper on one of his days. */
type Shift = ReturnType<typeof keeperOf> & { day: Day }

const termsOf = (side: Side) =>
  ({ price: side === 'in' ? 'presetBidPrice' : 'retailPrice', discountRate: 100, taxRate: 0 }) as const
const atCost = (line: BillLine) => ({ ...unpriced(line), salePrice: unitCostOf(line) })
const few = ({ pick }: Shift, of: StoredGoods[], tries: number) => [
  ...new Set(Array.from({ length: tries }, () => pick(of))),
]

/** No more of each than could leave the main warehouse. */
function some(shift: Shift, side: Side, most: number, of = shift.plain) {
  const { roll, pick, main } = shift
  return few(shift, of, 2 + roll(3)).flatMap((record) => {
    const pieces = leaving(record, 1 + roll(most), main, pick)
    return pieces.number > 0 ? lineOf(record, side, main, pieces, termsOf(side)) : []
  })
}

/** Those of the last day still wait. */
function write<B extends AnyBill>(
  { call, day }: Shift,
  kind: number,
  bill: Entered<B> & Pick<B, 'lines'>,
  steps: Command[] = [audit],
) {
  if (!bill.lines.length) return
  const context = { call, consent: {}, time: day.at(17) }
  let stored: StoredBill = saveBill<B>(call, kind, { ...bill, sysUserId: call.member.userId }, {}, context.time)
  for (const step of day.left ? steps : []) stored = carryOut(step, stored, context)
}

function move(shift: Shift): void {
  const { roll, pick, main, others, wares } = shift
  const taken = some(shift, 'out', 12, wares)
  const commitType = roll(4) ? samePrice : changedPrice
  const lines = taken.map((line) => ({
    ...atCost(line),
    allotPrice: commitType === samePrice ? line.salePrice : round(unitCostOf(line) * 1.05, 2),
  }))
  write<Transfer>(shift, transfer, { hmxOutStorehouseId: main, hmxStorehouseId: pick(others), commitType, lines })
}

const differ = (kind: number, side: Side, remark: string) => (shift: Shift) =>
  write<Difference>(shift, kind, { hmxStorehouseId: shift.main, remark, lines: some(shift, side, 3).map(atCost) })

function takeStock(shift: Shift): void {
  const { pick, main, plain } = shift
  const lines = few(shift, plain, 12).flatMap((record) => {
    const { number, useNumber } = stockOf(record.id, main)
    const found = { number: number + pick([0, 0, 0, -2, -1, 1]), attributeOrderInfoRequest: [], serialNumberList: [] }
    const inPieces = { ...record, goodsManyNorms: record.goodsManyNorms.slice(0, 1) }
    return useNumber > 5 ? atCost(lineOf(inPieces, 'in', main, found, termsOf('in'))) : []
  })
  const steps = [preAudit, generate, confirm] as Command[]
  write<Count>(shift, count, { hmxStorehouseId: main, remark: '月度抽盘', lines }, steps)
}

function revalue(shift: Shift): void {
  const lines = some(shift, 'none', 1)
    .map((line) => ({ ...unpriced(line), oldPrice: 0, salePrice: round(unitCostOf(line) * 0.98, 2) }))
    .filter(({ salePrice }) => salePrice)
  write<CostAdjustment>(shift, costAdjustment, { hmxStorehouseId: shift.main, remark: '供应商返利', lines })
}

const other = (kind: number, side: Side, unfit: string) => (shift: Shift) => {
  const { pick, main, types } = shift
  const fit = partners.find(inUse(partnerState)).filter(({ hmxCompanyNatureId }) => hmxCompanyNatureId !== unfit)
  write<OtherMove>(shift, kind, {
    hmxStorehouseId: main,
    hmxCompanyId: pick(fit).id,
    typeId: pick(types[kind]).id,
    departmentId: pick(departments.find({}))?.id ?? '',
    discountRate: 100,
    lines: some(shift, side, 4),
  })
}

function rename(shift: Shift): void {
  const { main, numbered } = shift
  const lines = some(shift, 'none', 1, numbered).map((line) => {
    const { id, hmxSerialNumber1 } = serialsIn(line.goodsId, main).find(({ holder }) => !holder)!
    const before = { serialNumberId: id, beforeSerialNumberOne: '', beforeSerialNumberTwo: '' }
    return { ...unpriced(line), ...before, afterSerialNumberOne: `${hmxSerialNumber1}A`, afterSerialNumberTwo: '' }
  })
  write<SerialAdjustment>(shift, serialAdjustment, { hmxStorehouseId: main, remark: '厂家换标', lines })
}

const work: [everyDays: number, (shift: Shift) => void][] = [
  [8, move],
  [19, differ(loss, 'out', '搬运破损')],
  [31, differ(overflow, 'in', '整理货架时找到')],
  [27, takeStock],
  [43, revalue],
  [21, other(otherIn, 'in', '2')],
  [13, other(otherOut, 'out', '1')],
  [47, rename],
]

export default ((call) => {
  const keeper = keeperOf(call)
  return (day) => work.forEach(([everyDays, run]) => day.left % everyDays === 0 && run({ ...keeper, day }))
}) satisfies SampleBills
