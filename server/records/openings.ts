import { openingWays } from '@rules/openingStates'
import { Refusal } from '../core/api'
import { changeBookState, currentBook, setParameter, type Book } from '../access/books'
import type { Collection, Stored } from '../core/collection'
import { toUnits } from '../ledger/units'
import type { Entry } from '../ledger/entries'
import { eraseOpenings, hasAuditedBills, postOpening, restateOpening } from '../ledger/postings'
import { carrierOpenings, carriers } from './carriers'
import { goods } from './goods'
import { discardOpeningStock, openingBills, openingLines, openingStockFigures, type OpeningLine } from './openingStock'
import { withNextRevision, type Master } from './masters'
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

/** Who opens the book without opening data sells goods before the book knows their stock. */
export function openBook({ opened }: Book, openingWay: Book['openingWay'], enableDate: string): Book {
  if (opened) throw new Refusal('账套已经开账')
  const entries = [...allDebts(), ...allBalances(), ...carriers.find().flatMap(carrierOpenings)]
  postOpening(enableDate, { ...openingStockFigures(), entries })
  if (openingWay === openingWays.atOnce) setParameter('allow_negative_inventory', '1')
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

/** The page of a goods shows and saves its opening stock, too. So the goods counts as changed with its lines. */
export function markChangedGoods(before: (OpeningLine & Stored)[], after: (OpeningLine & Stored)[]): void {
  const [textsBefore, textsAfter] = [before, after].map(
    (lines) => new Map(lines.map((line) => [JSON.stringify(line), line])),
  )
  const changed = [
    ...[...textsBefore].filter(([text]) => !textsAfter.has(text)),
    ...[...textsAfter].filter(([text]) => !textsBefore.has(text)),
  ]
  for (const id of new Set(changed.map(([, { goodsId }]) => goodsId))) {
    const record = goods.get(id)
    if (record) goods.change(id, withNextRevision(record, {}))
  }
}

/** Sets these figures to 0 in all records. Open editors of the records that had any must not bring them back. */
function clearFigures<T extends Master>(records: Collection<T>, ...figures: (keyof T)[]): void {
  const zeros = Object.fromEntries(figures.map((name) => [name, 0])) as Partial<T>
  for (const record of records.find())
    if (figures.some((name) => Number(record[name]))) records.change(record.id, withNextRevision(record, zeros))
}

/** Deletes all opening data that have been entered. */
export function discardOpening(): void {
  markChangedGoods(openingLines.find(), [])
  discardOpeningStock()
  clearFigures(partners, 'beginReceivable', 'beginPayable')
  clearFigures(moneyAccounts, 'initialBalance')
  clearFigures(carriers, 'startCollectPrice', 'startPayPrice')
}
