/*
 * Writes a purchase every third day and two to four sales each day, then moves most of them on to
 * a later status. All draws come from one random sequence, so their order decides the resulting
 * bills. The purchase is written first, at 9, before the day's sales.
 */
import { billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import { accSubMoreParam } from '@rules/exact'
import { changeStatus } from '../../bills/bill/commands'
import type { SampleBills } from '../days'
import { seededRandom } from '../seededRandom'
import { randomLogistics, customerPayment, dealMaker, ownPayment, suppliers, writeTrade, type Deal } from '../trading'

/** Purchases of goods that have run low, and sales from the stock. */

const { receipt, delivery } = billTypes
const { audited, voided, reversed } = billStatus

export default ((call) => {
  const random = seededRandom(7)
  const { roll, pick } = random
  const { supply, sale } = dealMaker(random)
  const supplierNames = Object.keys(suppliers)

  // Pays in full in two cases of four, nothing in one, and otherwise about half in whole
  // thousands: 5300 gives 2000, and less than 2000 gives 0.
  const buying: Deal['terms'] = (due) => ({ accounts: ownPayment(pick([due, due, Math.floor(due / 2000) * 1000, 0])) })
  const selling: Deal['terms'] = (due) => {
    const logistics = roll(8) ? null : randomLogistics(random, due)
    return { logistics, accounts: customerPayment(random, accSubMoreParam([due, logistics?.expressPayPrice])) }
  }

  /** Writes a bill. Most are audited at once, and a few are voided or reversed; some of the last days stay saved. */
  function trade(kind: number, deal: Deal, time: string, staysSaved = false): void {
    if (!deal.lines.length) return
    const { id } = writeTrade(call, random, kind, deal, time)
    // One bill in 40 is voided instead of audited; of the audited ones, one in 40 is then
    // reversed.
    const codes = roll(40) ? [audited, ...(roll(40) ? [] : [reversed])] : [voided]
    if (!staysSaved) codes.forEach((code) => changeStatus(call, id, code, {}, time))
  }

  return ({ date, number, daysLeft, timeAt }) => {
    // Days 0, 3, 6 and so on take the suppliers in turn, starting again after the last.
    if (number % 3 === 0)
      trade(receipt, { ...supply(supplierNames[(number / 3) % supplierNames.length], date), terms: buying }, timeAt(9))
    // The gap is 2 to 6 hours. On the last four days, about half of the sales stay saved.
    for (let hour = 10; hour < 18; hour += 2 + roll(5))
      trade(delivery, { ...sale(), terms: selling }, timeAt(hour), daysLeft < 4 && !roll(2))
  }
}) satisfies SampleBills
