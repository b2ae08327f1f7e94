/*
 * Settles old open items for several kinds of settlement, each at its own interval. For each kind
 * that is due, settle asks longestOpen for one party and its open lines, decides on a prepayment
 * or a normal settlement, works out the price and lets write choose an account, save and audit.
 * Kinds are handled in schedule order, so a later one sees the items and balances that earlier
 * ones left. With 0 days left all of them are due.
 */
import { inUse, partnerState } from '@rules/states'
import { billTypes } from '@rules/bill/numbers'
import { cashDirection, settlementTypes, writtenOff } from '@rules/bill/settlement'
import { billStatus } from '@rules/bill/types'
import { accSubMoreParam, round } from '@rules/exact'
import { changeStatus } from '../../bills/bill/commands'
import { openBills, settlementKinds } from '../../bills/money/openBills'
import { saveBill } from '../../bills/bill/saving'
import type { SettlementBill } from '../../bills/money/settlementWire'
import { daysBetween } from '../../core/time'
import { carriers } from '../../records/carriers'
import { moneyAccounts } from '../../records/moneyAccounts'
import { partners } from '../../records/partners'
import type { Day, SampleBills } from '../days'
import { seededRandom } from '../seededRandom'
import { ownPayment } from '../trading'

/** Settlements of old debts; recent ones stay open. Sometimes there is a prepayment instead. */

const schedule = [
  { kind: billTypes.collection, everyDays: 3 },
  { kind: billTypes.payment, everyDays: 9 },
  { kind: billTypes.carrierCollection, everyDays: 12 },
  { kind: billTypes.carrierPayment, everyDays: 16 },
  { kind: billTypes.freight, everyDays: 10 },
]

const minimumDaysOpen = 10

type SettlementFields = Pick<SettlementBill, 'hmxCompanyId' | 'settlementTypeId'> & Partial<SettlementBill>

export default ((call) => {
  const { roll, pick } = seededRandom(31)
  // Read once at the start; only partners in use take part.
  const parties = { partner: partners.ids({ match: inUse(partnerState) }), carrier: carriers.ids({}) }
  const accounts = moneyAccounts.ids({})

  /** Writes a settlement, unless no account has enough money for it. On the last day it is not audited. */
  function write(kind: number, price: number, fields: SettlementFields, { daysLeft, timeAt }: Day): void {
    const [share] = cashDirection(kind) > 0 ? [{ bankId: pick(accounts), bankName: '', price }] : ownPayment(price)
    // The whole price must come from a single account, so a missing share or one for a smaller
    // amount ends the attempt before anything is saved.
    if (share?.price !== price) return
    const blank = { hmxCompanyName: '', discountPrice: 0, serviceCharge: 0, lines: [], sysUserId: call.member.userId }
    // The given fields come last so that they replace the blanks; a prepayment passes no lines and
    // keeps the empty list.
    const { id } = saveBill<SettlementBill>(call, kind, { ...blank, accounts: [share], ...fields }, {}, timeAt(17))
    if (daysLeft) changeStatus(call, id, billStatus.audited, {}, timeAt(17))
  }

  /** The partner or carrier with the oldest open items, and a line for each of up to four of them. */
  function longestOpen(kind: number, date: string) {
    return parties[settlementKinds[kind].party]
      .map((party) => {
        // The comparison is strict: an item open for exactly 10 days is still recent.
        const old = openBills(kind, party).filter(({ startTime }) => daysBetween(startTime, date) > minimumDaysOpen)
        // Each line is a copy of the open item, so settle can lower thisPrice without changing the
        // item itself.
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
    const lastLine = lines.at(-1)!
    // Sometimes pays only about half of a large last item, in whole hundreds: 730 becomes 300.
    // This must happen before the lines are added up.
    if (lastLine.thisPrice > 500 && !roll(3)) lastLine.thisPrice = Math.floor(lastLine.thisPrice / 200) * 100
    const settled = writtenOff(lines)
    // A discount rounds the sum down to a multiple of ten: 1234.56 gets 4.56 off.
    const discountPrice = roll(3) ? 0 : round(settled % 10, 2)
    const serviceCharge = settlementKinds[kind].party === 'carrier' ? 2 + roll(6) : 0
    // The carrier's charge lowers money received and raises money paid. From 1230 after discount,
    // a charge of 3 gives 1227 for direction 1 and 1233 for direction -1.
    const price = accSubMoreParam([settled, discountPrice, cashDirection(kind) * serviceCharge])
    if (price > 0)
      write(kind, price, { hmxCompanyId, settlementTypeId: usual, discountPrice, serviceCharge, lines }, day)
  }

  return (day) =>
    schedule.filter(({ everyDays }) => day.daysLeft % everyDays === 0).forEach(({ kind }) => settle(kind, day))
}) satisfies SampleBills
