/*
 * Writes the stock bills of the sample business at fixed intervals of days. The default export
 * loads the records once and then, for each day, runs the writers in `schedule` whose interval
 * divides the days left. A writer draws goods and quantities, builds its lines and hands them to
 * `write`, which saves the bill and runs its commands. All writers share one random sequence, so
 * an added or moved draw changes the bills written after it.
 */
import type { BillLine, Side } from '@rules/bill/types'
import { round } from '@rules/exact'
import { nature } from '@rules/goods/choices'
import { hasSerialNumbers } from '@rules/goods/record'
import { inUse, partnerState } from '@rules/states'
import { departments } from '../../access/departments'
import { audit, runCommand, type Command } from '../../bills/bill/commands'
import { costAdjustment, type CostAdjustment } from '../../bills/stock/costAdjustments'
import { confirm, count, generate, preAudit, type Count } from '../../bills/stock/counts'
import { loss, overflow, type Difference } from '../../bills/stock/differences'
import { otherIn, otherOut, type OtherMove } from '../../bills/stock/otherMoves'
import { serialAdjustment, type SerialAdjustment } from '../../bills/stock/serialAdjustments'
import { changedPrice, samePrice, transfer, type Transfer } from '../../bills/stock/transfers'
import type { Entered } from '../../bills/bill/family'
import { saveBill } from '../../bills/bill/saving'
import { unitCostOf } from '../../bills/stock/stockBills'
import type { AnyBill, StoredBill } from '../../bills/bill/store'
import type { Call } from '../../core/api'
import { serialsIn } from '../../ledger/serials'
import { stockOf } from '../../ledger/stock'
import { goods, type StoredGoods } from '../../records/goods'
import { otherTypes } from '../../records/otherTypes'
import { partners } from '../../records/partners'
import { warehouses } from '../../records/warehouses'
import { outboundPieces, lineOf, unpriced } from '../billLines'
import type { Day, SampleBills } from '../days'
import { seededRandom } from '../seededRandom'

/**
 * Stock bills: transfers, stock counts, losses and overflows, other inbound and outbound bills, and adjustments of costs
 * and serial numbers.
 */

const reasons = { [otherIn]: ['供应商赠送', '借出归还'], [otherOut]: ['样品', '内部领用', '借出'] }
/**
 * Adds new records on each call, which is why `recordsOf` runs once and not for each day.
 */
const reasonsOf = (kind: number, type: number) =>
  reasons[kind].map((description) => otherTypes.add({ description, type }))

/** What all stock bills need: the warehouses, and the goods by their special functions. */
function recordsOf(call: Call) {
  // The first warehouse is used by all these bills, the others just as the target of transfers, so
  // `move` needs at least two.
  const [main, ...others] = warehouses.find({}).map(({ id }) => id)
  const allGoods = goods.find({ goodsNatureId: nature.goods }) as StoredGoods[]
  const simpleGoods = allGoods.filter(({ specialFunctionType }) => !specialFunctionType)
  const goodsWithSerials = allGoods.filter(hasSerialNumbers)
  const types = { [otherIn]: reasonsOf(otherIn, 1), [otherOut]: reasonsOf(otherOut, 2) }
  return { ...seededRandom(31), call, main, others, allGoods, simpleGoods, goodsWithSerials, types }
}

/** The same with the day on which the bill is written. */
type Task = ReturnType<typeof recordsOf> & { day: Day }

const termsOf = (side: Side) =>
  ({ price: side === 'in' ? 'presetBidPrice' : 'retailPrice', discountRate: 100, taxRate: 0 }) as const
const atCost = (line: BillLine) => ({ ...unpriced(line), salePrice: unitCostOf(line) })
/**
 * Repeated draws are dropped, so there may be fewer goods than tries: A, B, A, C gives three.
 */
const pickSeveral = ({ pick }: Task, of: StoredGoods[], tries: number) => [
  ...new Set(Array.from({ length: tries }, () => pick(of))),
]

/** Lines with random goods, none with more than the main warehouse could issue. */
function randomLines(task: Task, side: Side, most: number, of = task.simpleGoods) {
  const { roll, pick, main } = task
  // Draws two to four times and asks for 1 to `most` pieces of each goods. Goods with no piece to
  // issue are left out, so the list may be empty. Inbound lines are limited by the stock in the
  // same way.
  return pickSeveral(task, of, 2 + roll(3)).flatMap((record) => {
    const pieces = outboundPieces(record, 1 + roll(most), main, pick)
    return pieces.number > 0 ? lineOf(record, side, main, pieces, termsOf(side)) : []
  })
}

/** Saves a bill and takes the given steps, such as the audit. On the last day the bill stays saved. */
function write<B extends AnyBill>(
  { call, day }: Task,
  kind: number,
  bill: Entered<B> & Pick<B, 'lines'>,
  steps: Command[] = [audit],
) {
  // Happens when none of the drawn goods gave a line.
  if (!bill.lines.length) return
  const context = { call, consent: {}, time: day.timeAt(17) }
  let stored: StoredBill = saveBill<B>(call, kind, { ...bill, sysUserId: call.member.userId }, {}, context.time)
  // Each command gets the bill as the previous one returned it, so the order of `steps` counts.
  for (const step of day.daysLeft ? steps : []) stored = runCommand(step, stored, context)
}

function move(task: Task): void {
  const { roll, pick, main, others, allGoods } = task
  const movedLines = randomLines(task, 'out', 12, allGoods)
  // Three transfers in four keep the cost as their price. The fourth adds 5%, so that a cost of
  // 12.40 becomes 13.02.
  const commitType = roll(4) ? samePrice : changedPrice
  const lines = movedLines.map((line) => ({
    ...atCost(line),
    allotPrice: commitType === samePrice ? line.salePrice : round(unitCostOf(line) * 1.05, 2),
  }))
  write<Transfer>(task, transfer, { hmxOutStorehouseId: main, hmxStorehouseId: pick(others), commitType, lines })
}

const writeDifference = (kind: number, side: Side, remark: string) => (task: Task) =>
  write<Difference>(task, kind, { hmxStorehouseId: task.main, remark, lines: randomLines(task, side, 3).map(atCost) })

function countStock(task: Task): void {
  const { pick, main, simpleGoods } = task
  const lines = pickSeveral(task, simpleGoods, 12).flatMap((record) => {
    const { number, useNumber } = stockOf(record.id, main)
    // Three of the six choices are 0, so about half of the counts match the books. A stock of 40
    // with a pick of -2 is found as 38.
    const found = { number: number + pick([0, 0, 0, -2, -1, 1]), attributeOrderInfoRequest: [], serialNumberList: [] }
    // A copy with just the first unit, so the line is counted in the basic unit and the goods
    // record keeps its larger ones.
    const inPieces = { ...record, goodsManyNorms: record.goodsManyNorms.slice(0, 1) }
    return useNumber > 5 ? atCost(lineOf(inPieces, 'in', main, found, termsOf('in'))) : []
  })
  const steps = [preAudit, generate, confirm] as Command[]
  write<Count>(task, count, { hmxStorehouseId: main, remark: '月度抽盘', lines }, steps)
}

function revalue(task: Task): void {
  // With `most` at 1, each line has one piece. The cost falls by 2%, as from 12.50 to 12.25, and a
  // line whose new cost rounds to 0 is dropped.
  const lines = randomLines(task, 'none', 1)
    .map((line) => ({ ...unpriced(line), oldPrice: 0, salePrice: round(unitCostOf(line) * 0.98, 2) }))
    .filter(({ salePrice }) => salePrice)
  write<CostAdjustment>(task, costAdjustment, { hmxStorehouseId: task.main, remark: '供应商返利', lines })
}

/**
 * Returns a writer for `schedule`. `kind` also selects the reasons in `types`, so it must be
 * `otherIn` or `otherOut`. At least one partner in use must remain after the filter, as its id is
 * read without a check; a missing department just gives ''.
 */
const otherMove = (kind: number, side: Side, excludedNature: string) => (task: Task) => {
  const { pick, main, types } = task
  const suitablePartners = partners
    .find(inUse(partnerState))
    .filter(({ hmxCompanyNatureId }) => hmxCompanyNatureId !== excludedNature)
  write<OtherMove>(task, kind, {
    hmxStorehouseId: main,
    hmxCompanyId: pick(suitablePartners).id,
    typeId: pick(types[kind]).id,
    departmentId: pick(departments.find({}))?.id ?? '',
    discountRate: 100,
    lines: randomLines(task, side, 4),
  })
}

function changeSerialNumber(task: Task): void {
  const { main, goodsWithSerials } = task
  const lines = randomLines(task, 'none', 1, goodsWithSerials).map((line) => {
    // Takes the first serial number without a holder, and relies on there being one. Two lines
    // never take the same number, because `randomLines` returns no goods twice.
    const { id, hmxSerialNumber1 } = serialsIn(line.goodsId, main).find(({ holder }) => !holder)!
    const before = { serialNumberId: id, beforeSerialNumberOne: '', beforeSerialNumberTwo: '' }
    return { ...unpriced(line), ...before, afterSerialNumberOne: `${hmxSerialNumber1}A`, afterSerialNumberTwo: '' }
  })
  write<SerialAdjustment>(task, serialAdjustment, { hmxStorehouseId: main, remark: '厂家换标', lines })
}

/**
 * The intervals count back from today: 8 means 176, 168 and so on down to 0 days left. As 0 is
 * divisible by each interval, all the writers run today, and their bills stay saved.
 */
const schedule: [everyDays: number, (task: Task) => void][] = [
  [8, move],
  [19, writeDifference(loss, 'out', '搬运破损')],
  [31, writeDifference(overflow, 'in', '整理货架时找到')],
  [27, countStock],
  [43, revalue],
  [21, otherMove(otherIn, 'in', '2')],
  [13, otherMove(otherOut, 'out', '1')],
  [47, changeSerialNumber],
]

export default ((call) => {
  const records = recordsOf(call)
  return (day) => schedule.forEach(([everyDays, run]) => day.daysLeft % everyDays === 0 && run({ ...records, day }))
}) satisfies SampleBills
