import { billTypes } from '@rules/bill/numbers'
import { Refusal } from '../core/api'
import { defineSchema, sql } from '../core/database'
import { now, today } from '../core/time'
import { moveCells, type CellMove } from './cells'
import {
  accounts,
  withCounterEntry,
  insertEntry,
  entriesOf,
  updateCounterEntries,
  balanceWithoutBill,
  signedSum,
  type Entry,
} from './entries'
import { sumUnits } from './units'
import { changeRest, isOpeningSettled } from './items'
import { insertLinks, type Link } from './links'
import { insertMade, type Made } from './made'
import { movementsOf, revalueMovements, moveStock, valuesOnLeaving, withdrawMovements, type Move } from './movements'
import { queryNumber, insert, type PostingHead } from './rows'
import { moveSerials, reverseSerials, type SerialMove } from './serials'
import { quantityInStock, type Quantity } from './stock'
import { deleteTurnover, insertTurnover, updateTurnoverCosts, profitOfBill, type TurnoverLine } from './turnover'

/** A posting is all ledger rows that the audit of a bill writes. It is written, erased and reversed as a whole. */

defineSchema(`
  CREATE TABLE IF NOT EXISTS posting (
    id INTEGER PRIMARY KEY AUTOINCREMENT, kind INTEGER NOT NULL, bill INTEGER NOT NULL,
    number TEXT NOT NULL DEFAULT '', date TEXT NOT NULL, time TEXT NOT NULL,
    partner TEXT NOT NULL DEFAULT '', handler TEXT NOT NULL DEFAULT '',
    reverses INTEGER, live INTEGER NOT NULL DEFAULT 1
  );
  CREATE INDEX IF NOT EXISTS posting_bill ON posting (bill);
  -- The posting that a bill had before it was un-audited.
  CREATE TABLE IF NOT EXISTS former_posting (bill INTEGER PRIMARY KEY, posting INTEGER NOT NULL)`)

/** The ledger rows of a posting that is to be written. */
export interface Posting {
  moves?: Move[]
  cells?: CellMove[]
  serials?: SerialMove[]
  entries?: Entry[]
  turnover?: TurnoverLine[]
  links?: Link[]
  made?: Made[]
}

interface PostedBill extends Omit<PostingHead, 'posting'> {
  number: string
  /** The time of the audit. */
  time: string
}

/** Updates the counter-entries and the turnover costs of movements whose value has changed. */
function updateDependentValues(movements: number[]): void {
  if (!movements.length) return
  // In the order in which they lie in the database, they are updated in half the time.
  const ids = JSON.stringify(movements.sort((a, b) => a - b))
  updateTurnoverCosts(ids)
  updateCounterEntries(ids)
}

/** Writes the stock movements, and one counter-entry for each account that they name. */
function moveGoods(head: PostingHead, moves: Move[]): number[] {
  const counterEntries = new Map<string, number>()
  function counterEntryOf({ counterAccount }: Move): number | null {
    if (!counterAccount) return null
    const key = `${counterAccount.ledger}/${counterAccount.subject}`
    if (!counterEntries.has(key))
      counterEntries.set(key, insertEntry(head, { ...counterAccount, reason: 'bill', amount: 0 }))
    return counterEntries.get(key)!
  }
  const movesWithEntries = moves.map((move) => ({ ...move, entry: counterEntryOf(move) }))
  const revalued = moveStock(head, movesWithEntries)
  updateDependentValues(revalued)
  return revalued
}

function refuseUnbalanced(head: PostingHead): void {
  const stock = sumUnits(movementsOf(head.posting), ({ value }) => value)
  if (stock + signedSum(entriesOf(head.posting)) !== profitOfBill(head)) throw new Refusal('单据的金额不平衡，不能记账')
}

const formerPlaceOf = (bill: string) => queryNumber('SELECT posting FROM former_posting WHERE bill = ?', Number(bill))

/** Whether the bill was un-audited, and would get its old place back. */
export const wasAudited = (bill: string) => Boolean(formerPlaceOf(bill))

/** The values with which goods would leave the warehouses if the bill were audited now. */
export const valuesAtAudit = (bill: string, moves: Quantity[]) =>
  valuesOnLeaving(formerPlaceOf(bill) || Number.MAX_SAFE_INTEGER, moves)

/**
 * Costs are computed in the order of posting ids. A bill that is un-audited and audited again gets its old id back,
 * unless it now calls in a bill that was audited later.
 */
function takeFormerPlace(bill: string, links: Link[]): { id?: number } {
  const id = formerPlaceOf(bill)
  if (!id) return {}
  sql('DELETE FROM former_posting WHERE bill = ?').run(Number(bill))
  return links.some(({ sourceBill }) => postingOf(sourceBill) > id) ? {} : { id }
}

/**
 * The stock that an audit of the bill would start from. It is the current stock or, for a bill that was un-audited, the
 * stock at its old place in the order of costs.
 */
export const stockAtAudit = (bill: string, goods: string, storehouse: string): number =>
  quantityInStock(goods, storehouse) -
  queryNumber(
    `SELECT sum(number) FROM former_posting AS former JOIN movement INDEXED BY movement_order ON movement.posting > former.posting
     WHERE former.bill = ? AND goods = ? AND storehouse = ? AND live = 1`,
    bill,
    goods,
    storehouse,
  )

/**
 * Writes all ledger rows of a bill. Must run in a transaction, which a refusal rolls back. Returns the id of the posting, and those
 * of the movements that have got another value.
 */
export function post(bill: PostedBill, rows: Posting): { posting: number; revalued: number[] } {
  const { moves = [], cells = [], serials = [], entries = [], turnover = [], links = [], made = [] } = rows
  const { number, time, ...shared } = bill
  const row = { ...takeFormerPlace(bill.bill, links), ...shared, bill: Number(bill.bill), number, time }
  const head = { ...shared, posting: insert('posting', row) }
  insertTurnover(head, turnover)
  const revalued = moveGoods(head, moves)
  moveCells(head, cells)
  moveSerials(head.posting, serials)
  entries.filter(({ amount }) => amount).forEach((entry) => insertEntry(head, entry))
  insertLinks(head, links)
  insertMade(head, made)
  refuseUnbalanced(head)
  return { posting: head.posting, revalued }
}

/** Gives movements other values. Later costs follow. Returns the ids of all movements whose value has changed. */
export function revalue(values: Map<number, number>): number[] {
  const revalued = revalueMovements(values)
  updateDependentValues(revalued)
  return revalued
}

/** The posting id of an audited bill, 0 for any other bill. */
export const postingOf = (bill: string): number => queryNumber('SELECT id FROM posting WHERE bill = ? AND live', bill)

/**
 * Undoes the effect of a posting on stock, open items, turnover and links. Its movements and entries stay. Returns the other
 * movements that have got another value.
 */
function withdraw(posting: number): number[] {
  deleteTurnover(posting)
  const revalued = withdrawMovements(posting)
  updateDependentValues(revalued)
  reverseSerials(posting)
  for (const { item, amount } of entriesOf(posting)) if (item) changeRest(item, -amount)
  for (const table of ['cell', 'link', 'made']) sql(`DELETE FROM ${table} WHERE posting = ?`).run(posting)
  return revalued
}

/** Deletes a posting with all its rows, for un-auditing. Only its place in the order of costs is remembered. */
export function erase(posting: number): number[] {
  const revalued = withdraw(posting)
  sql('INSERT OR REPLACE INTO former_posting (bill, posting) SELECT bill, id FROM posting WHERE id = ?').run(posting)
  for (const table of ['movement', 'entry', 'item']) sql(`DELETE FROM ${table} WHERE posting = ?`).run(posting)
  sql('DELETE FROM posting WHERE id = ?').run(posting)
  return revalued
}

/** Cancels a posting by writing its opposite, for red-reversal. Both stay readable, and neither counts any more. */
export function reverse(posting: number, time: string): number[] {
  const revalued = withdraw(posting)
  for (const table of ['entry', 'item']) sql(`UPDATE ${table} SET live = 0 WHERE posting = ?`).run(posting)
  sql('UPDATE posting SET live = 0 WHERE id = ?').run(posting)

  const columns = 'kind, bill, number, date, partner, handler, live'
  const opposite = sql(
    `INSERT INTO posting (${columns}, time, reverses) SELECT ${columns}, ?, id FROM posting WHERE id = ?`,
  )
  const id = Number(opposite.run(time, posting).lastInsertRowid)
  const insertOpposite = (table: string, same: string, negated: string[]) =>
    sql(
      `INSERT INTO ${table} (posting, ${same}, ${negated})
       SELECT ?, ${same}, ${negated.map((column) => `-${column}`)} FROM ${table} WHERE posting = ? ORDER BY id`,
    ).run(id, posting)
  insertOpposite('movement', 'kind, bill, line, date, goods, storehouse, live', ['number', 'value'])
  insertOpposite('entry', 'kind, bill, date, partner, handler, ledger, subject, reason, item, live', ['amount'])
  return revalued
}

/** The kind of opening postings. The open items of partners from before the first bill have it as their type. */
export const { opening } = billTypes

/** Writes a posting that belongs to no bill: opening balances, and costs that the user has entered. */
export const postWithoutBill = (kind: number, date: string, rows: Posting) =>
  post({ kind, date, time: now(), bill: '', number: '', partner: '', handler: '' }, rows)

/** Posts opening balances. The counter-entries of stock and money are booked as capital. */
export const postOpening = (date: string, { moves = [], entries = [], ...others }: Posting) =>
  postWithoutBill(opening, date, {
    ...others,
    moves: moves.map((move) => ({ ...move, counterAccount: accounts.opening })),
    entries: withCounterEntry(accounts.opening, entries),
  })

/**
 * Sets the opening balances of a partner, carrier or account in a book that is already in use, when the record is new
 * or its balance was wrong. It posts the difference, and refuses if the old opening balance has been settled.
 */
export function restateOpening(balances: Entry[]): void {
  const entries = balances
    .map((entry) => ({ ...entry, amount: entry.amount - balanceWithoutBill(entry) }))
    .filter(({ amount }) => amount)
  if (entries.some(isOpeningSettled)) throw new Refusal('期初金额已有结算，不能修改')
  if (entries.length) postOpening(today(), { entries })
}

export const hasAuditedBills = () => Boolean(queryNumber('SELECT 1 FROM posting WHERE bill > 0 AND live'))

/**
 * Deletes all postings that belong to no bill, the latest first: openings, and costs that were entered later.
 * The next opening takes the place of the first one in the order of costs.
 */
export function eraseOpenings(): void {
  const openings = sql('SELECT id FROM posting WHERE bill = 0 ORDER BY id DESC').all() as { id: number }[]
  openings.forEach(({ id }) => erase(id))
}

/** The movements of an audited bill with their current values. */
export const bookedMoves = (bill: string) => movementsOf(postingOf(bill))
