import { Refusal } from '../core/api'
import { changeBookState, type Book } from '../access/books'
import type { Stored } from '../core/collection'
import { toUnits } from '../ledger/figures'
import { type Entry } from '../ledger/entries'
import { eraseOpenings, hasAuditedBills, postOpening } from '../ledger/postings'
import { carrierOpenings, carriers } from './carriers'
import type { Master } from './masters'
import { discardOpeningStock, openingBills, openingStockFigures } from './openingStock'
import { moneyAccounts } from './moneyAccounts'
import { openingDebts, partners } from './partners'

/** What was entered before the first bill becomes true when the account book is opened. */

const openingBalance = ({ id, initialBalance }: Master & Stored): Entry => ({
  ledger: 'account',
  subject: id,
  reason: 'bill',
  amount: toUnits(Number(initialBalance ?? 0)),
})

const debtsOf = (hmxAccountBookId: string) => partners.find({ hmxAccountBookId }).flatMap(openingDebts)
const balancesOf = (hmxAccountBookId: string) => moneyAccounts.find({ hmxAccountBookId }).map(openingBalance)

export function openBook({ id, opened }: Book, openingWay: Book['openingWay'], enableDate: string): Book {
  if (opened) throw new Refusal('账套已经开账')
  const entries = [...debtsOf(id), ...balancesOf(id), ...carriers.find().flatMap(carrierOpenings)]
  postOpening(enableDate, { ...openingStockFigures(id), entries })
  return changeBookState({ opened: true, openingWay, enableDate })
}

export function takeOpeningBack({ opened }: Book): void {
  if (!opened) throw new Refusal('账套还没有开账')
  if (hasAuditedBills()) throw new Refusal('当前账套存在已审批的单据，系统无法反开账。')
  eraseOpenings()
  changeBookState({ opened: false, openingWay: undefined, enableDate: undefined })
}

const isEntered = ({ amount }: Entry) => amount !== 0

/** Which parts of the opening data hold something, by the names of their steps. */
export const enteredParts = (hmxAccountBookId: string): Record<string, boolean> => ({
  enter_opening_inventory: Boolean(openingBills.first({ hmxAccountBookId })),
  enter_opening_collection_and_pay: debtsOf(hmxAccountBookId).some(isEntered),
  enter_opening_bank_balance: balancesOf(hmxAccountBookId).some(isEntered),
})

export function discardOpening(hmxAccountBookId: string): void {
  discardOpeningStock(hmxAccountBookId)
  for (const { id } of partners.find({ hmxAccountBookId }))
    partners.change(id, { beginReceivable: '0', beginPayable: '0' })
  for (const { id } of moneyAccounts.find({ hmxAccountBookId })) moneyAccounts.change(id, { initialBalance: 0 })
}
