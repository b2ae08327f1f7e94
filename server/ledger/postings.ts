import { layOut, sql } from '../core/database'
import { now } from '../core/time'
import { moveCells, reverseCells, type CellMove } from './cells'
import { moveSerials, reverseSerials, type SerialMove } from './serials'
import { moveStock, reverseStock, type Move } from './stock'
import { correctCosts, dropTurnover, enterTurnover, type TurnoverLine } from './turnover'

/** What a bill does to the books when it is audited, and how all of it is taken back. */

layOut(`
    CREATE TABLE IF NOT EXISTS posting (
      id INTEGER PRIMARY KEY, book TEXT NOT NULL, kind INTEGER NOT NULL, bill TEXT NOT NULL,
      date TEXT NOT NULL, time TEXT NOT NULL, reverses INTEGER
    );
    CREATE INDEX IF NOT EXISTS posting_bill ON posting (bill);
    CREATE INDEX IF NOT EXISTS posting_date ON posting (book, date);
    CREATE TABLE IF NOT EXISTS entry (
      id INTEGER PRIMARY KEY, posting INTEGER NOT NULL, book TEXT NOT NULL,
      ledger TEXT NOT NULL, subject TEXT NOT NULL, reason TEXT NOT NULL, amount INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS entry_posting ON entry (posting);
    CREATE INDEX IF NOT EXISTS entry_subject ON entry (book, ledger, subject, amount)`)

/** What partners owe and are owed, what accounts hold, and the same with carriers. */
export type Ledger = 'receivable' | 'payable' | 'account' | 'carrierReceivable' | 'carrierPayable'

export interface Entry {
  ledger: Ledger
  subject: string
  /** Why the balance changes: the bill itself, or money that moved with it. */
  reason: 'bill' | 'money' | 'carrier' | 'freight'
  amount: number
}

export interface Posting {
  moves: Move[]
  cells: CellMove[]
  serials: SerialMove[]
  entries: Entry[]
  turnover: TurnoverLine[]
}

export interface PostedBill {
  book: string
  kind: number
  bill: string
  date: string
  /** When it was audited, or taken back. */
  time?: string
}

function open({ book, kind, bill, date, time = now() }: PostedBill, reverses: number | null): number {
  const row = sql('INSERT INTO posting (book, kind, bill, date, time, reverses) VALUES (?, ?, ?, ?, ?, ?)')
  return Number(row.run(book, kind, bill, date, time, reverses).lastInsertRowid)
}

function enter(posting: number, book: string, entries: Entry[]): void {
  const insert = sql('INSERT INTO entry (posting, book, ledger, subject, reason, amount) VALUES (?, ?, ?, ?, ?, ?)')
  for (const { ledger, subject, reason, amount } of entries) {
    if (amount) insert.run(posting, book, ledger, subject, reason, amount)
  }
}

/** Writes what the bill does; answers the number under which it can be taken back. */
export function post(
  bill: PostedBill,
  { moves = [], cells = [], serials = [], entries = [], turnover = [] }: Partial<Posting>,
): number {
  const posting = open(bill, null)
  const { date, kind } = bill
  correctCosts(moves.flatMap((move) => moveStock({ posting, date, kind }, move)))
  moveCells(posting, cells)
  moveSerials(posting, serials)
  enter(posting, bill.book, entries)
  enterTurnover(posting, bill, turnover)
  return posting
}

/** Writes the opposite of an earlier posting, to the last figure. */
export function reverse(bill: PostedBill, posting: number): void {
  const opposite = open(bill, posting)
  const { date, kind } = bill
  dropTurnover(posting)
  correctCosts(reverseStock(posting, { posting: opposite, date, kind }))
  reverseCells(posting, opposite)
  reverseSerials(posting)
  const entries = sql('SELECT ledger, subject, reason, amount FROM entry WHERE posting = ?').all(posting) as Entry[]
  enter(
    opposite,
    bill.book,
    entries.map((entry) => ({ ...entry, amount: -entry.amount })),
  )
}

export const balance = (book: string, ledger: Ledger, subject: string): number => {
  const sum = sql('SELECT coalesce(sum(amount), 0) AS sum FROM entry WHERE book = ? AND ledger = ? AND subject = ?')
  return (sum.get(book, ledger, subject) as { sum: number }).sum
}

/** Whether a bill has ever changed the balance. */
export const hasEntries = (book: string, ledger: Ledger, subject: string): boolean =>
  Boolean(sql('SELECT 1 FROM entry WHERE book = ? AND ledger = ? AND subject = ? LIMIT 1').get(book, ledger, subject))

/** What the books hold before their first bill. Settlements know under this number what was owed at the start. */
export const opening = 17

export const postOpening = (book: string, date: string, figures: Partial<Posting>) =>
  post({ book, kind: opening, bill: '', date }, figures)

/** Takes back, the last one first, all that no bill has done: openings, and the costs that their goods were given later. */
export function reverseOpenings(book: string): void {
  const standing = sql(
    `SELECT id, book, kind, bill, date FROM posting
     WHERE book = ? AND bill = '' AND reverses IS NULL
       AND id NOT IN (SELECT reverses FROM posting WHERE book = ? AND reverses IS NOT NULL)
     ORDER BY id DESC`,
  ).all(book, book) as (PostedBill & { id: number })[]
  for (const { id, ...posted } of standing) reverse(posted, id)
}
