import { billAmounts, type BillAmounts } from '@rules/bill/amounts'
import { billKinds } from '@rules/bill/kinds'
import { billStatus, type TradeBill } from '@rules/bill/types'
import { summaryOf } from '@rules/bill/wire'
import { layOut, sql } from '../core/database'
import { toUnits } from '../ledger/figures'

/** Bills of every kind, with what the server works out from them. The lines lie apart: a list reads heads only. */

export interface StoredBill extends TradeBill {
  hmxAccountBookId: string
  kind: number
  total: number
  due: number
  owed: number
  closingStatus: BillAmounts['closingStatus']
  /** The number of the last line that the bill has given one; none is given twice. */
  lastLine: number
  /** What it did to the books, while it is audited. */
  posting?: number
}

export type KeptBill = StoredBill & { id: string }
export type BillHead = Omit<KeptBill, 'lines'> & { summary: string }

layOut(`
    CREATE TABLE IF NOT EXISTS counter (name TEXT PRIMARY KEY, last INTEGER NOT NULL) WITHOUT ROWID;
    CREATE TABLE IF NOT EXISTS bill (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      book TEXT NOT NULL, kind INTEGER NOT NULL, status INTEGER NOT NULL, execution INTEGER NOT NULL,
      closing TEXT NOT NULL, date TEXT NOT NULL, number TEXT NOT NULL,
      partner TEXT NOT NULL, storehouse TEXT NOT NULL, handler TEXT NOT NULL,
      total INTEGER NOT NULL, due INTEGER NOT NULL, owed INTEGER NOT NULL, search TEXT NOT NULL,
      posting INTEGER, draft TEXT NOT NULL, head TEXT NOT NULL, lines TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS bill_list ON bill (
      book, kind, date, status, execution, closing, partner, storehouse, handler, total, due, owed
    );
    CREATE UNIQUE INDEX IF NOT EXISTS bill_draft ON bill (book, draft) WHERE draft <> ''`)

type Unpriced = Omit<StoredBill, 'total' | 'due' | 'owed' | 'closingStatus'>

export function withAmounts(bill: Unpriced): StoredBill {
  const { total, due, owed, closingStatus } = billAmounts(bill)
  return { ...bill, total, due, owed, closingStatus }
}

/** Numbers run by kind and day: XSCKD20260131001. */
export function nextNumber(book: string, kind: number, date = new Date().toLocaleDateString('sv')): string {
  const start = billKinds[kind].abbr.toUpperCase() + date.replaceAll('-', '')
  const { last } = sql(
    `INSERT INTO counter (name, last) VALUES (?, 1)
     ON CONFLICT (name) DO UPDATE SET last = last + 1 RETURNING last`,
  ).get(`${book}:${start}`) as { last: number }
  return start + String(last).padStart(3, '0')
}

const names =
  'book kind status execution closing date number partner storehouse handler total due owed search posting draft head lines'.split(
    ' ',
  )

function written({ lines, ...bill }: StoredBill) {
  const summary = summaryOf(lines)
  return [
    bill.hmxAccountBookId,
    bill.kind,
    bill.status,
    bill.execution,
    bill.closingStatus,
    bill.date,
    bill.orderNumber,
    bill.hmxCompanyId,
    bill.hmxStorehouseId,
    bill.sysUserId,
    toUnits(bill.total),
    toUnits(bill.due),
    toUnits(bill.owed),
    [bill.orderNumber, bill.hmxCompanyName, summary, bill.remark].join('\n').toLowerCase(),
    bill.posting ?? null,
    bill.draft,
    JSON.stringify({ ...bill, id: undefined, summary }),
    JSON.stringify(lines),
  ]
}

interface Row {
  id: number
  head: string
  lines: string
}
const readHead = ({ id, head }: Row): BillHead => ({ ...JSON.parse(head), id: String(id) })
const read = (row: Row): KeptBill => ({ ...readHead(row), lines: JSON.parse(row.lines) })

/** What a list is narrowed by. Whatever is missing or empty leaves the list as it is. */
export interface BillFilter {
  hmxAccountBookId: string
  /** Every kind, unless some are named. */
  kinds?: number[]
  status?: number[]
  execution?: string
  closing?: string[]
  from?: string
  to?: string
  partner?: string
  storehouse?: string
  handler?: string
  /** A part of the number. */
  number?: string
  /** A text of the bill, or one of the partners that bear it in their names. */
  search?: string
  partners?: string[]
}

function where(filter: BillFilter): [string, (string | number)[]] {
  const among = (column: string) => `${column} IN (SELECT value FROM json_each(?))`
  const conditions = ['book = ?']
  const values: (string | number)[] = [filter.hmxAccountBookId]
  const add = (condition: string, ...given: (string | number)[]) => {
    conditions.push(condition)
    values.push(...given)
  }
  const { kinds } = filter
  // A list of one kind comes in its order from the index.
  if (kinds?.length === 1) add('kind = ?', kinds[0])
  else if (kinds) add(among('kind'), JSON.stringify(kinds))
  const { status = [], closing = [], partners = [], from, to, number, search } = filter
  if (status.length) add(among('status'), JSON.stringify(status))
  if (closing.length) add(among('closing'), JSON.stringify(closing))
  if (from) add('date >= ?', from)
  if (to) add('date <= ?', to)
  for (const field of ['execution', 'partner', 'storehouse', 'handler'] as const) {
    const value = filter[field]
    if (value) add(`${field} = ?`, value)
  }
  if (number) add('instr(number, ?)', number.toUpperCase())
  if (search) {
    add(`(instr(search, ?) OR ${among('partner')})`, search.toLowerCase(), JSON.stringify(partners))
  }
  return [conditions.join(' AND '), values]
}

export const bills = {
  get(id: unknown): KeptBill | undefined {
    const row = sql('SELECT id, head, lines FROM bill WHERE id = ?').get(String(id ?? '')) as Row | undefined
    return row && read(row)
  },

  /** The bill that the phone has sent under this name before. */
  drafted(book: string, draft: string): KeptBill | undefined {
    const found = sql("SELECT id, head, lines FROM bill WHERE book = ? AND draft = ? AND draft <> ''")
    const row = found.get(book, draft) as Row | undefined
    return row && read(row)
  },

  add(bill: StoredBill): KeptBill {
    const insert = sql(`INSERT INTO bill (${names}) VALUES (${names.map(() => '?')})`)
    return { ...bill, id: String(insert.run(...written(bill)).lastInsertRowid) }
  },

  /** Changes the named fields and leaves the others. */
  change(id: string, changes: Partial<StoredBill>): KeptBill {
    const changed = { ...bills.get(id)!, ...changes, id }
    sql(`UPDATE bill SET ${names.map((name) => `${name} = ?`)} WHERE id = ?`).run(...written(changed), id)
    return changed
  },

  /** Whole bills, oldest first. */
  find(filter: BillFilter): KeptBill[] {
    const [condition, values] = where(filter)
    const rows = sql(`SELECT id, head, lines FROM bill WHERE ${condition} ORDER BY id`).all(...values)
    return (rows as Row[]).map(read)
  },

  /** The heads of a list, newest first. */
  page(filter: BillFilter, { pageNo, pageSize }: { pageNo: number; pageSize: number }) {
    const [condition, values] = where(filter)
    const { total } = bills.sums(filter)
    const found = `SELECT id FROM bill WHERE ${condition} ORDER BY date DESC, id DESC LIMIT ? OFFSET ?`
    const rows = sql(`SELECT id, head FROM bill WHERE id IN (${found}) ORDER BY date DESC, id DESC`)
    return {
      records: (rows.all(...values, pageSize, (pageNo - 1) * pageSize) as Row[]).map(readHead),
      total,
      pages: Math.ceil(total / pageSize),
    }
  },

  /** How many bills a list holds, and what they come to, in units of the ledger. */
  sums(filter: BillFilter) {
    const [condition, values] = where(filter)
    return sql(
      `SELECT count(*) AS total, coalesce(sum(total), 0) AS amount, coalesce(sum(due), 0) AS due
       FROM bill WHERE ${condition}`,
    ).get(...values) as { total: number; amount: number; due: number }
  },
}

export const warehousesOf = ({ hmxStorehouseId, hmxOutStorehouseId, lines }: StoredBill) => [
  hmxStorehouseId,
  hmxOutStorehouseId,
  ...lines.map((line) => line.hmxStorehouseId),
]

/** What a saved bill names has to stay until the bill is audited or voided. */
export function isAwaited(id: string, hmxAccountBookId: string, named: (bill: KeptBill) => (string | undefined)[]) {
  return bills.find({ hmxAccountBookId, status: [billStatus.saved] }).some((bill) => named(bill).includes(id))
}
