/*
 * Makes random settlements with partners and carriers, either prepayments without lines or
 * payments on open bills, and works out the changes of the account and the debts. Both halves read
 * the direction of the money and the ledger from the same table, so their signs agree.
 */
import { billTypes, carrierItems } from '@rules/bill/numbers'
import { settlementTypes } from '@rules/bill/settlement'
import { accAddMoreParam, accSubMoreParam, round } from '@rules/exact'
import type { Ledger } from '../../../ledger/entries'
import { audit, voidBill, redReverse } from '../../bill/commands'
import { openBills } from '../../money/openBills'
import type { Effects, RandomFamily } from '../randomFamily'
import type { SettlementBill } from '../../money/settlementWire'

/** For each kind of settlement: 1 if money comes in and -1 if it goes out, and the ledger of the settled debt. */
const kinds: Record<number, { cash: number; debt: Ledger }> = {
  [billTypes.collection]: { cash: 1, debt: 'receivable' },
  [billTypes.payment]: { cash: -1, debt: 'payable' },
  [billTypes.carrierCollection]: { cash: 1, debt: 'carrierReceivable' },
  [billTypes.carrierPayment]: { cash: -1, debt: 'carrierPayable' },
  [billTypes.freight]: { cash: -1, debt: 'carrierPayable' },
}

/**
 * Carrier settlements can mix lines of both ledgers; other order types fall back to the ledger of
 * the settlement's kind.
 */
const carrierDebts: Record<number, Ledger> = {
  [carrierItems.collects]: 'carrierReceivable',
  [carrierItems.pays]: 'carrierPayable',
}

export default {
  kinds: Object.keys(kinds).map(Number),
  commands: [audit, audit, audit, voidBill, redReverse],

  make(kind, { roll, amount, partner, carrier, account }) {
    const { cash, debt } = kinds[kind]
    const { usual, prepayment, refund } = settlementTypes[kind]
    const withCarrier = debt.startsWith('carrier')
    const party = withCarrier ? carrier : partner
    const payment = (price: number) => [{ bankId: account(), bankName: '', price }]
    if (prepayment && !roll(5)) {
      const unused = { hmxCompanyName: '', discountPrice: 0, serviceCharge: 0, lines: [] }
      return { ...unused, hmxCompanyId: party(), settlementTypeId: prepayment, accounts: payment(amount(50)) }
    }
    const hasDebts = (id: string) => openBills(kind, id).some(({ surplusPrice }) => surplusPrice > 0)
    // Up to five parties are tried for one with a positive open amount, since a settlement without
    // open bills would have no lines.
    const head = { hmxCompanyId: Array.from({ length: 5 }, party).find(hasDebts) ?? party(), hmxCompanyName: '' }
    // Some bills with a zero or negative surplus stay in, so the settled sum can fall below zero.
    // The rest is paid in part: 100 divided by 3 gives 33.33.
    const lines = openBills(kind, head.hmxCompanyId)
      .filter(({ surplusPrice }) => surplusPrice > 0 || !roll(3))
      .slice(0, 3)
      .map((open) => ({ ...open, id: '', thisPrice: round(open.surplusPrice / (1 + roll(4)), 2) }))
    const [discountPrice, serviceCharge] = [roll(3) ? 0 : amount(0.1), withCarrier && roll(2) ? amount(0.1) : 0]
    const settled = accAddMoreParam(lines.map(({ thisPrice }) => thisPrice))
    // The service charge lowers money coming in and raises money going out: 100 settled with a
    // discount of 2 and a charge of 3 gives 95 or 101.
    const money = accSubMoreParam([settled, discountPrice, cash * serviceCharge])
    // A negative sum becomes a refund where the kind has such a type, and otherwise keeps the
    // usual one.
    const settlementTypeId = (money < 0 && refund) || usual
    return { ...head, settlementTypeId, discountPrice, serviceCharge, lines, accounts: payment(money) }
  },

  effects({ kind, hmxCompanyId, lines, accounts: [{ bankId, price }] }) {
    const { cash, debt } = kinds[kind]
    const balances: Effects['balances'] = [['account', bankId, cash * price]]
    // Without lines there is no bill to settle, so the whole price counts against the debt.
    if (!lines.length) balances.push([debt, hmxCompanyId, -price])
    for (const { orderType, thisPrice } of lines) {
      const ledger = carrierDebts[orderType] ?? debt
      // A line in the settlement's own ledger lowers it by thisPrice; in the carrier's other
      // ledger thisPrice is added, so -10 there lowers it by 10.
      balances.push([ledger, hmxCompanyId, ledger === debt ? -thisPrice : thisPrice])
    }
    return { balances }
  },
} satisfies RandomFamily<SettlementBill>
