import { defineSchema, sql } from '../core/database'
import { sumUnits } from './units'
import { queryNumber, insert, type PostingHead } from './rows'
import { changeRest, itemIdFor, type ItemName } from './items'

/** All ledgers that are kept in money only: accounts, debts, income, expenses. Positive amounts raise the balance. */

defineSchema(`
  CREATE TABLE IF NOT EXISTS entry (
    id INTEGER PRIMARY KEY, posting INTEGER NOT NULL, kind INTEGER NOT NULL, bill INTEGER NOT NULL,
    date TEXT NOT NULL, partner TEXT NOT NULL, handler TEXT NOT NULL,
    ledger TEXT NOT NULL, subject TEXT NOT NULL, reason TEXT NOT NULL, item INTEGER, amount INTEGER NOT NULL,
    live INTEGER NOT NULL DEFAULT 1
  );
  CREATE INDEX IF NOT EXISTS entry_posting ON entry (posting);
  CREATE INDEX IF NOT EXISTS entry_item ON entry (item) WHERE item IS NOT NULL;
  CREATE INDEX IF NOT EXISTS entry_date ON entry (ledger, date);
  CREATE INDEX IF NOT EXISTS entry_subject ON entry (
    ledger, subject, date, live, reason, kind, partner, handler, amount
  )`)

/** The sign of each ledger in the balance equation: 1 on the same side as the stock, -1 on the other side. */
const signs = {
  account: 1,
  receivable: 1,
  carrierReceivable: 1,
  production: 1,
  expense: 1,
  payable: -1,
  carrierPayable: -1,
  tax: -1,
  capital: -1,
  income: -1,
}

export type Ledger = keyof typeof signs

const debtLedgers: Ledger[] = ['receivable', 'payable', 'carrierReceivable', 'carrierPayable']

/** A ledger and the subject in it: a partner, a carrier, a money account, or the name of an income or expense. */
export interface Account {
  ledger: Ledger
  subject: string
}

/** The subjects that exist in every account book. */
export const accounts = {
  overflow: { ledger: 'income', subject: 'overflow' },
  discountReceived: { ledger: 'income', subject: 'discountReceived' },
  loss: { ledger: 'expense', subject: 'loss' },
  discountGiven: { ledger: 'expense', subject: 'discountGiven' },
  freight: { ledger: 'expense', subject: 'freight' },
  fee: { ledger: 'expense', subject: 'fee' },
  costDifference: { ledger: 'expense', subject: 'costDifference' },
  opening: { ledger: 'capital', subject: 'opening' },
  adjustment: { ledger: 'capital', subject: 'adjustment' },
  production: { ledger: 'production', subject: '' },
  tax: { ledger: 'tax', subject: '' },
} satisfies Record<string, Account>

export interface Entry extends Account {
  /**
   * `bill` books a debt, any other reason settles one. On a money account, `bill` is an opening balance or
   * an amount that was set by hand, and `transfer` an amount that moved between two accounts.
   */
  reason: 'bill' | 'money' | 'carrier' | 'freight' | 'fee' | 'transfer'
  amount: number
  /** The debt that the entry books or settles, unless it is the bill's own debt of the usual type. */
  item?: ItemName
}

/** What the entries contribute to the balance equation: their sum, each with the sign of its ledger. */
export const signedSum = (entries: Pick<Entry, 'ledger' | 'amount'>[]) =>
  sumUnits(entries, ({ ledger, amount }) => signs[ledger] * amount)

/** Adds an entry on the given account that balances the others. */
export const withCounterEntry = (account: Account, entries: Entry[]): Entry[] => [
  ...entries,
  { ...account, reason: 'bill', amount: -signs[account.ledger] * signedSum(entries) },
]

/** Writes an entry. For a debt, it also updates the open item, which it creates if the posting has none yet. */
export function insertEntry(head: PostingHead, entry: Entry): number {
  const { ledger, subject, reason, amount } = entry
  const item = debtLedgers.includes(ledger) ? itemIdFor(head, entry) : null
  if (item) changeRest(item, amount, reason === 'bill' ? amount : 0)
  return insert('entry', { ...head, bill: Number(head.bill), ledger, subject, reason, item, amount })
}

export const entriesOf = (posting: number) =>
  sql('SELECT ledger, item, amount FROM entry WHERE posting = ?').all(posting) as (Pick<Entry, 'ledger' | 'amount'> & {
    item: number | null
  })[]

/** The ledgers with the sign -1, as a list for SQL. */
const negativeLedgers = Object.keys(signs).flatMap((ledger) => (signs[ledger as Ledger] < 0 ? `'${ledger}'` : []))

/** Sets the counter-entries of these stock movements (a JSON list of ids) to the movements' new values. */
export function updateCounterEntries(movements: string): void {
  sql(
    `UPDATE entry SET amount = iif(ledger IN (${negativeLedgers}), 1, -1) *
       (SELECT sum(value) FROM movement WHERE movement.posting = entry.posting AND movement.entry = entry.id)
     WHERE id IN (SELECT entry FROM json_each(?) AS moved CROSS JOIN movement ON movement.id = moved.value)`,
  ).run(movements)
}

export const balance = (ledger: Ledger, subject: string): number =>
  queryNumber('SELECT sum(amount) FROM entry WHERE ledger = ? AND subject = ?', ledger, subject)

/** Whether the subject has any entries in a ledger, including those of red-reversed bills. */
export const hasEntries = (ledger: Ledger, subject: string): boolean =>
  Boolean(queryNumber('SELECT 1 FROM entry WHERE ledger = ? AND subject = ?', ledger, subject))

/** The part of a balance that belongs to no bill: the opening balance and its corrections. */
export const balanceWithoutBill = ({ ledger, subject }: Account): number =>
  queryNumber('SELECT sum(amount) FROM entry WHERE ledger = ? AND subject = ? AND bill = 0', ledger, subject)
