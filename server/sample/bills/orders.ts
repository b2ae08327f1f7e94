import { billTypes } from '@rules/bill/numbers'
import { billStatus, execution, type TradeBill } from '@rules/bill/types'
import { changeStatus } from '../../bills/commands'
import type { StoredBill } from '../../bills/store'
import { daysAfter } from '../../core/time'
import { calling, canLeave, isPlain, partOf } from '../billLines'
import type { Day, SampleBills } from '../days'
import { dice } from '../dice'
import { collected, market, spent, suppliers, writeTrade, type Deal } from '../trading'

/** Orders in every state: carried out at once or in parts, ended by hand, taken back, and still waiting. */

const { purchaseOrder, receipt, salesOrder, delivery } = billTypes
const { audited, voided, reversed } = billStatus

/** What becomes of an order, on its own day and the following ones: a command by its code, or goods that move. */
type Step = number | 'half' | 'rest'
const fates: Step[][] = [
  [audited, 'rest'],
  [audited, 'half', 'rest'],
  [audited, 'half', execution.terminated],
  [voided],
  [audited, 'half', execution.completed],
  [audited, reversed],
]
/** Of the last days, by how many are left. */
const latest: Record<number, Step[]> = { 9: [audited, 'half'], 6: [audited], 3: [audited, 'half'], 2: [audited], 1: [] }

/** Not every supplier has something to fill up, and not every customer finds something. */
function worthOrdering(deal: () => Deal, tries = 10): Deal {
  const tried = deal()
  return tries && !tried.lines.some(isPlain) ? worthOrdering(deal, tries - 1) : tried
}

export default ((call) => {
  const chance = dice(15)
  const { supply, sale } = market(chance)
  let running: { order: StoredBill<TradeBill>; steps: Step[]; begun: boolean }[] = []
  const written = { [purchaseOrder]: 0, [salesOrder]: 0 }

  function order(kind: number, { partner, lines }: Deal, day: Day): void {
    const ordered = lines.filter(isPlain).slice(0, 4)
    if (!ordered.length) return
    const deposit = (due: number) => (chance.roll(2) ? Math.floor(due / 300) * 100 : 0)
    const terms = (due: number) => ({
      dueDate: daysAfter(day.date, 5),
      accounts: kind === salesOrder ? collected(chance, deposit(due)) : spent(deposit(due)),
    })
    const deal = { partner, lines: ordered.map((line) => partOf(line, 'none', Math.max(2, line.number))), terms }
    const steps = latest[day.left] ?? fates[written[kind]++ % fates.length]
    running.push({ order: writeTrade(call, chance, kind, deal, day.at(8)), steps: [...steps], begun: false })
  }

  function carryOut(
    { kind, hmxCompanyId, lines }: StoredBill<TradeBill>,
    part: (ordered: number) => number,
    time: string,
  ) {
    const sells = kind === salesOrder
    const called = lines
      .map((line) => calling(kind, line, sells ? 'out' : 'in', part(line.number)))
      .filter((line) => !sells || canLeave(line))
    if (!called.length) return
    const { id } = writeTrade(call, chance, sells ? delivery : receipt, { partner: hmxCompanyId, lines: called }, time)
    changeStatus(call, id, audited, {}, time)
  }

  function goOn(one: (typeof running)[number], time: string): void {
    const step = one.steps.shift()!
    if (typeof step === 'number') return void changeStatus(call, one.order.id, step, {}, time)
    const half = (ordered: number) => Math.floor(ordered / 2)
    carryOut(one.order, step === 'half' ? half : (ordered) => ordered - (one.begun ? half(ordered) : 0), time)
    one.begun = true
  }

  return (day) => {
    const isLate = day.left in latest
    if (isLate || day.number % 8 === 1) order(salesOrder, worthOrdering(sale), day)
    if (isLate || day.number % 12 === 2)
      order(
        purchaseOrder,
        worthOrdering(() => supply(chance.pick(Object.keys(suppliers)), day.date)),
        day,
      )
    running = running.filter(({ steps }) => steps.length)
    running.forEach((one) => goOn(one, day.at(9)))
  }
}) satisfies SampleBills
