import { billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import { accSubMoreParam } from '@rules/exact'
import { changeStatus } from '../../bills/commands'
import type { SampleBills } from '../days'
import { dice } from '../dice'
import { carriage, collected, market, spent, suppliers, writeTrade, type Deal } from '../trading'

/** Suppliers fill up what has run low, and customers buy of what is there. */

const { receipt, delivery } = billTypes
const { audited, voided, reversed } = billStatus

export default ((call) => {
  const chance = dice(7)
  const { roll, pick } = chance
  const { supply, sale } = market(chance)
  const visits = Object.keys(suppliers)

  const buying: Deal['terms'] = (due) => ({ accounts: spent(pick([due, due, Math.floor(due / 2000) * 1000, 0])) })
  const selling: Deal['terms'] = (due) => {
    const logistics = roll(8) ? null : carriage(chance, due)
    return { logistics, accounts: collected(chance, accSubMoreParam([due, logistics?.expressPayPrice])) }
  }

  /** Most bills are audited at once; a few are voided or taken back, and the last ones still wait. */
  function trade(kind: number, deal: Deal, time: string, waits = false): void {
    if (!deal.lines.length) return
    const { id } = writeTrade(call, chance, kind, deal, time)
    const codes = roll(40) ? [audited, ...(roll(40) ? [] : [reversed])] : [voided]
    if (!waits) codes.forEach((code) => changeStatus(call, id, code, {}, time))
  }

  return ({ date, number, left, at }) => {
    if (number % 3 === 0)
      trade(receipt, { ...supply(visits[(number / 3) % visits.length], date), terms: buying }, at(9))
    for (let hour = 10; hour < 18; hour += 2 + roll(5))
      trade(delivery, { ...sale(), terms: selling }, at(hour), left < 4 && !roll(2))
  }
}) satisfies SampleBills
