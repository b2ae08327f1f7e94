import { inUse, partnerState } from '@rules/states'
import { billTypes } from '@rules/bill/numbers'
import { cashOf, settlementTypes, writtenOff } from '@rules/bill/settlement'
import { billStatus } from '@rules/bill/types'
import { accSubMoreParam, round } from '@rules/exact'
import { changeStatus } from '../../bills/commands'
import { openBills, settlementKinds } from '../../bills/openBills'
import { saveBill } from '../../bills/saving'
import type { SettlementBill } from '../../bills/settlementWire'
import { daysBetween } from '../../core/time'
import { carriers } from '../../records/carriers'
import { moneyAccounts } from '../../records/moneyAccounts'
import { partners } from '../../records/partners'
import type { Day, SampleBills } from '../days'
import { dice } from '../dice'
import { spent } from '../trading'

/** Old debts are settled in turn, so that those of the last weeks are still open; now and then somebody pays ahead. */

const rounds = [
  { kind: billTypes.collection, everyDays: 3 },
  { kind: billTypes.payment, everyDays: 9 },
  { kind: billTypes.carrierCollection, everyDays: 12 },
  { kind: billTypes.carrierPayment, everyDays: 16 },
  { kind: billTypes.freight, everyDays: 10 },
]

const openForDays = 10

type Terms = Pick<SettlementBill, 'hmxCompanyId' | 'settlementTypeId'> & Partial<SettlementBill>

export default ((call) => {
  const { roll, pick } = dice(31)
  const parties = { partner: partners.ids({ match: inUse(partnerState) }), carrier: carriers.ids({}) }
  const accounts = moneyAccounts.ids({})

  /** Nothing is paid that no account holds. Those of the last day still wait. */
  function write(kind: number, price: number, terms: Terms, { left, at }: Day): void {
    const [share] = cashOf(kind) > 0 ? [{ bankId: pick(accounts), bankName: '', price }] : spent(price)
    if (share?.price !== price) return
    const blank = { hmxCompanyName: '', discountPrice: 0, serviceCharge: 0, lines: [], sysUserId: call.member.userId }
    const { id } = saveBill<SettlementBill>(call, kind, { ...blank, accounts: [share], ...terms }, {}, at(17))
    if (left) changeStatus(call, id, billStatus.audited, {}, at(17))
  }

  /** Who has owed or waited longest. */
  function longestOpen(kind: number, date: string) {
    return parties[settlementKinds[kind].party]
      .map((party) => {
        const old = openBills(kind, party).filter(({ startTime }) => daysBetween(startTime, date) > openForDays)
        return { party, lines: old.slice(0, 4).map((open) => ({ ...open, id: '', thisPrice: open.surplusPrice })) }
      })
      .filter(({ lines }) => writtenOff(lines) >= 20)
      .sort((one, other) => one.lines[0].startTime.localeCompare(other.lines[0].startTime))
      .at(0)
  }

  function settle(kind: number, day: Day): void {
    const { usual, prepayment } = settlementTypes[kind]
    const { party: hmxCompanyId, lines } = longestOpen(kind, day.date) ?? {}
    if (!hmxCompanyId || !lines) return
    if (prepayment && !roll(9))
      return write(kind, 100 + 100 * roll(3), { hmxCompanyId, settlementTypeId: prepayment }, day)
    const last = lines.at(-1)!
    if (last.thisPrice > 500 && !roll(3)) last.thisPrice = Math.floor(last.thisPrice / 200) * 100
    const settled = writtenOff(lines)
    const discountPrice = roll(3) ? 0 : round(settled % 10, 2)
    const serviceCharge = settlementKinds[kind].party === 'carrier' ? 2 + roll(6) : 0
    const price = accSubMoreParam([settled, discountPrice, cashOf(kind) * serviceCharge])
    if (price > 0)
      write(kind, price, { hmxCompanyId, settlementTypeId: usual, discountPrice, serviceCharge, lines }, day)
  }

  return (day) => rounds.filter(({ everyDays }) => day.left % everyDays === 0).forEach(({ kind }) => settle(kind, day))
}) satisfies SampleBills
