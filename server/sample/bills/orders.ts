import { billTypes } from '@rules/bill/numbers'
import { billStatus, execution, type TradeBill } from '@rules/bill/types'
import { changeStatus } from '../../bills/bill/commands'
import type { StoredBill } from '../../bills/bill/store'
import type { Call } from '../../core/api'
import { daysAfter } from '../../core/time'
import { calledInLine, isInStock, isSimple, partOf } from '../billLines'
import type { Day, SampleBills } from '../days'
import { seededRandom, type Random } from '../seededRandom'
import { customerPayment, dealMaker, ownPayment, suppliers, writeTrade, type Deal } from '../trading'

/**
 * Purchase and sales orders in every state: executed at once or in parts, completed or terminated by hand, reversed,
 * open.
 */

const { purchaseOrder, receipt, salesOrder, delivery } = billTypes
const { audited, voided, reversed } = billStatus

/**
 * What happens to an order on one day: a command, by its code, or the execution of half of the order or of the rest.
 */
type Step = number | 'half' | 'rest'
/** The steps of older orders, which take turns. Each order takes one step a day, beginning on its own day. */
const histories: Step[][] = [
  [audited, 'rest'],
  [audited, 'half', 'rest'],
  [audited, 'half', execution.terminated],
  [voided],
  [audited, 'half', execution.completed],
  [audited, reversed],
]
/** The steps of the orders of the last days, by the number of days until today. */
const recentHistories: Record<number, Step[]> = {
  9: [audited, 'half'],
  6: [audited],
  3: [audited, 'half'],
  2: [audited],
  1: [],
}

/** Tries to create a deal with goods that can be ordered. There are none if a supplier's goods are all in stock. */
function usableDeal(deal: () => Deal, tries = 10): Deal {
  const tried = deal()
  return tries && !tried.lines.some(isSimple) ? usableDeal(deal, tries - 1) : tried
}

/** Writes and audits the delivery or receipt of a part of an order. */
function execute(
  call: Call,
  random: Random,
  { kind, hmxCompanyId, lines }: StoredBill<TradeBill>,
  part: (ordered: number) => number,
  time: string,
) {
  const isSale = kind === salesOrder
  const calledLines = lines
    .map((line) => calledInLine(kind, line, isSale ? 'out' : 'in', part(line.number)))
    .filter((line) => !isSale || isInStock(line))
  if (!calledLines.length) return
  const deal = { partner: hmxCompanyId, lines: calledLines }
  const { id } = writeTrade(call, random, isSale ? delivery : receipt, deal, time)
  changeStatus(call, id, audited, {}, time)
}

export default ((call) => {
  const random = seededRandom(15)
  const { supply, sale } = dealMaker(random)
  let ordersInProgress: { order: StoredBill<TradeBill>; steps: Step[]; isHalfExecuted: boolean }[] = []
  const orderCounts = { [purchaseOrder]: 0, [salesOrder]: 0 }

  function order(kind: number, { partner, lines }: Deal, day: Day): void {
    const ordered = lines.filter(isSimple).slice(0, 4)
    if (!ordered.length) return
    const deposit = (due: number) => (random.roll(2) ? Math.floor(due / 300) * 100 : 0)
    const terms = (due: number) => ({
      dueDate: daysAfter(day.date, 5),
      accounts: kind === salesOrder ? customerPayment(random, deposit(due)) : ownPayment(deposit(due)),
    })
    const deal = { partner, lines: ordered.map((line) => partOf(line, 'none', Math.max(2, line.number))), terms }
    const steps = recentHistories[day.daysLeft] ?? histories[orderCounts[kind]++ % histories.length]
    ordersInProgress.push({
      order: writeTrade(call, random, kind, deal, day.timeAt(8)),
      steps: [...steps],
      isHalfExecuted: false,
    })
  }

  function nextStep(entry: (typeof ordersInProgress)[number], time: string): void {
    const step = entry.steps.shift()!
    if (typeof step === 'number') return void changeStatus(call, entry.order.id, step, {}, time)
    const half = (ordered: number) => Math.floor(ordered / 2)
    execute(
      call,
      random,
      entry.order,
      step === 'half' ? half : (ordered) => ordered - (entry.isHalfExecuted ? half(ordered) : 0),
      time,
    )
    entry.isHalfExecuted = true
  }

  return (day) => {
    const isRecent = day.daysLeft in recentHistories
    if (isRecent || day.number % 8 === 1) order(salesOrder, usableDeal(sale), day)
    if (isRecent || day.number % 12 === 2)
      order(
        purchaseOrder,
        usableDeal(() => supply(random.pick(Object.keys(suppliers)), day.date)),
        day,
      )
    ordersInProgress = ordersInProgress.filter(({ steps }) => steps.length)
    ordersInProgress.forEach((entry) => nextStep(entry, day.timeAt(9)))
  }
}) satisfies SampleBills
