import { withoutMinusZero } from '@rules/exact'
import { billTypes, carrierItems } from '@rules/bill/numbers'
import type { WriteOff } from '@rules/bill/settlement'
import { accounts, type Account, type Ledger } from '../../ledger/entries'
import { fromUnits } from '../../ledger/units'
import { findItem, openItems, type Item } from '../../ledger/items'

/** Lists the open items of a partner or carrier that each kind of settlement can settle. */

interface SettlementKind {
  party: 'partner' | 'carrier'
  discount: Account
  /**
   * The ledgers and types of the items that it settles. `sign` is that of their amounts in the list. Prepayments are
   * booked in the first ledger.
   */
  debts: { ledger: Ledger; type?: number; sign: number }[]
}

const { discountGiven, discountReceived } = accounts
const collected = { ledger: 'carrierReceivable', type: carrierItems.collects } as const
const advanced = { ledger: 'carrierPayable', type: carrierItems.pays } as const

export const settlementKinds: Record<number, SettlementKind> = {
  [billTypes.collection]: {
    party: 'partner',
    discount: discountGiven,
    debts: [{ ledger: 'receivable', sign: 1 }],
  },
  [billTypes.payment]: {
    party: 'partner',
    discount: discountReceived,
    debts: [{ ledger: 'payable', sign: 1 }],
  },
  [billTypes.carrierCollection]: {
    party: 'carrier',
    discount: discountGiven,
    debts: [
      { ...collected, sign: 1 },
      { ...advanced, sign: -1 },
    ],
  },
  [billTypes.carrierPayment]: {
    party: 'carrier',
    discount: discountReceived,
    debts: [
      { ...advanced, sign: 1 },
      { ...collected, sign: -1 },
    ],
  },
  [billTypes.freight]: {
    party: 'carrier',
    discount: discountReceived,
    debts: [{ ledger: 'carrierPayable', type: carrierItems.freight, sign: 1 }],
  },
}

type Debt = SettlementKind['debts'][number]

export type OpenBill = Omit<WriteOff, 'id' | 'thisPrice'> & { sysUserId: string }

const matchesType = ({ type }: Debt, itemType: number) => !type || type === itemType

/** The entry of `debts` for an item type, or undefined if this kind of settlement does not settle such items. */
export const debtFor = (kind: number, itemType: number) =>
  settlementKinds[kind].debts.find((debt) => matchesType(debt, itemType))

const openingName = ({ ledger }: Debt) =>
  ledger === 'receivable' || ledger === 'carrierReceivable' ? '期初应收' : '期初应付'

const toOpenBill = ({ bill, type, number, date, handler, originalAmount, rest }: Item, debt: Debt): OpenBill => ({
  documentOrderId: bill,
  orderType: type,
  settlementOrderNumber: number || openingName(debt),
  startTime: date,
  sysUserId: handler,
  allPrice: fromUnits(withoutMinusZero(debt.sign * originalAmount)),
  offPrice: fromUnits(withoutMinusZero(debt.sign * (originalAmount - rest))),
  surplusPrice: fromUnits(withoutMinusZero(debt.sign * rest)),
})

/** The open items of a partner or carrier, oldest first. Items without a handler are listed for every handler. */
export const openBills = (kind: number, party: string, handler = ''): OpenBill[] =>
  settlementKinds[kind].debts
    .flatMap((debt) => openItems(debt.ledger, party).map((item) => ({ item, debt })))
    .filter(({ item, debt }) => matchesType(debt, item.type) && (!handler || !item.handler || item.handler === handler))
    .sort(({ item: one }, { item: other }) => one.date.localeCompare(other.date) || one.id - other.id)
    .map(({ item, debt }) => toOpenBill(item, debt))

/** Finds one item of a partner or carrier, even if it is fully settled. */
export function findOpenBill(kind: number, party: string, line: Pick<WriteOff, 'documentOrderId' | 'orderType'>) {
  const debt = debtFor(kind, line.orderType)
  const item = debt && findItem(debt.ledger, party, { bill: line.documentOrderId, type: line.orderType })
  return item && toOpenBill(item, debt)
}
