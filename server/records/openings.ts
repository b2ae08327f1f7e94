import { Refusal } from '../core/api'
import { changeBookState, currentBook, type Book } from '../access/books'
import type { Stored } from '../core/collection'
import { toUnits } from '../ledger/units'
import type { Entry } from '../ledger/entries'
import { eraseOpenings, hasAuditedBills, postOpening, restateOpening } from '../ledger/postings'
import { carrierOpenings, carriers } from './carriers'
import { discardOpeningStock, openingBills, openingStockFigures } from './openingStock'
import { moneyAccounts, type MoneyAccount } from './moneyAccounts'
import { openingDebts, partners } from './partners'

/** Opens an account book (开账), which posts the opening stock, debts and balances, and closes it again (反开账). */

/** The ledger entry for the opening balance of a money account. */
export const openingBalance = ({ id, initialBalance = 0 }: MoneyAccount & Stored): Entry => ({
  ledger: 'account',
  subject: id,
  reason: 'bill',
  amount: toUnits(initialBalance),
})

const allDebts = () => partners.find().flatMap(openingDebts)
const allBalances = () => moneyAccounts.find().map(openingBalance)

export function openBook({ opened }: Book, openingWay: Book['openingWay'], enableDate: string): Book {
  if (opened) throw new Refusal('账套已经开账')
  const entries = [...allDebts(), ...allBalances(), ...carriers.find().flatMap(carrierOpenings)]
  postOpening(enableDate, { ...openingStockFigures(), entries })
  return changeBookState({ opened: true, openingWay, enableDate })
}

export function takeOpeningBack({ opened }: Book): void {
  if (!opened) throw new Refusal('账套还没有开账')
  if (hasAuditedBills()) throw new Refusal('当前账套存在已审批的单据，系统无法反开账。')
  eraseOpenings()
  changeBookState({ opened: false, openingWay: undefined, enableDate: undefined })
}

const isNotZero = ({ amount }: Entry) => amount !== 0

/**
 * Posts the opening balances of a partner or account that is added to an open account book. Those of an existing one
 * (`before`) cannot change any more.
 */
export function saveOpeningBalances(entries: Entry[], before?: Entry[]): void {
  if (!currentBook().opened) return
  if (before?.some(({ amount }, index) => amount !== entries[index].amount))
    throw new Refusal('期初开单后不可修改，后期可以通过调整单修改')
  if (!before) restateOpening(entries)
}

/** Whether each part of the opening data has been entered, by the name of its step on the page. */
export const enteredParts = (): Record<string, boolean> => ({
  enter_opening_inventory: Boolean(openingBills.first()),
  enter_opening_collection_and_pay: allDebts().some(isNotZero),
  enter_opening_bank_balance: allBalances().some(isNotZero),
})

/** Deletes all opening data that have been entered. */
export function discardOpening(): void {
  discardOpeningStock()
  for (const { id } of partners.find()) partners.change(id, { beginReceivable: 0, beginPayable: 0 })
  for (const { id } of moneyAccounts.find()) moneyAccounts.change(id, { initialBalance: 0 })
  for (const { id } of carriers.find()) carriers.change(id, { startCollectPrice: 0, startPayPrice: 0 })
}
