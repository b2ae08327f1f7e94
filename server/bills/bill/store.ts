import type { BillAmounts } from '@rules/bill/amounts'
import { billKinds } from '@rules/bill/kinds'
import { billGroups } from '@rules/bill/numbers'
import { execution, type Bill, type Side } from '@rules/bill/types'
import { defineSchema, onceInTransaction, sql } from '../../core/database'
import { countOnAfterReset } from '../../core/reset'
import type { Entry } from '../../ledger/entries'
import { toUnits } from '../../ledger/units'
import { queryNumber, insert } from '../../ledger/rows'
import { registerUnits, registerUse, type UsedRecord } from '../../records/recordsInUse'

/**
 * Stores bills of all kinds as JSON documents: the head in `bill_head`, the lines in `bill_lines`. The tables `bill`
 * and `line` repeat some fields as columns, for lists and reports. Their amounts and quantities are in ledger units.
 */

defineSchema(`
  CREATE TABLE IF NOT EXISTS counter (name TEXT PRIMARY KEY, last INTEGER NOT NULL) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS bill (
    id INTEGER PRIMARY KEY, kind INTEGER NOT NULL, number TEXT NOT NULL,
    status INTEGER NOT NULL, execution INTEGER NOT NULL, closing TEXT NOT NULL,
    date TEXT NOT NULL, time TEXT NOT NULL, dueDate TEXT NOT NULL, finished TEXT NOT NULL,
    partner TEXT NOT NULL, carrier TEXT NOT NULL, storehouse TEXT NOT NULL, outStorehouse TEXT NOT NULL,
    handler TEXT NOT NULL, department TEXT NOT NULL, category TEXT NOT NULL,
    total INTEGER NOT NULL, rebate INTEGER NOT NULL, due INTEGER NOT NULL, paid INTEGER NOT NULL, owed INTEGER NOT NULL,
    search TEXT NOT NULL, draft TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS bill_list ON bill (
    kind, date, status, execution, closing, partner, storehouse, outStorehouse, handler, total, due, owed
  );
  CREATE INDEX IF NOT EXISTS bill_kind ON bill (kind);
  CREATE INDEX IF NOT EXISTS bill_number ON bill (number, kind);
  CREATE INDEX IF NOT EXISTS bill_place ON bill (id, storehouse, outStorehouse);
  CREATE INDEX IF NOT EXISTS bill_draft ON bill (draft) WHERE draft <> '';
  CREATE TABLE IF NOT EXISTS bill_head (id INTEGER PRIMARY KEY, doc TEXT NOT NULL);
  CREATE TABLE IF NOT EXISTS bill_lines (id INTEGER PRIMARY KEY, doc TEXT NOT NULL);
  CREATE TABLE IF NOT EXISTS line (
    kind INTEGER NOT NULL, date TEXT NOT NULL, bill INTEGER NOT NULL, id INTEGER NOT NULL,
    status INTEGER NOT NULL, execution INTEGER NOT NULL, partner TEXT NOT NULL, handler TEXT NOT NULL,
    side TEXT NOT NULL, goods TEXT NOT NULL, storehouse TEXT NOT NULL, subject TEXT NOT NULL,
    number INTEGER NOT NULL, list INTEGER NOT NULL, tax INTEGER NOT NULL, amount INTEGER NOT NULL,
    gift INTEGER NOT NULL, source INTEGER NOT NULL, executed INTEGER NOT NULL DEFAULT 0,
    unit TEXT NOT NULL DEFAULT '',
    PRIMARY KEY (kind, date, bill, id)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS line_id ON line (id);
  CREATE INDEX IF NOT EXISTS line_goods ON line (goods);
  CREATE INDEX IF NOT EXISTS line_place ON line (bill, storehouse);
  CREATE INDEX IF NOT EXISTS line_source ON line (source) WHERE source > 0;
  CREATE TABLE IF NOT EXISTS payment (bill INTEGER NOT NULL, account TEXT NOT NULL, amount INTEGER NOT NULL);
  CREATE INDEX IF NOT EXISTS payment_bill ON payment (bill);
  CREATE INDEX IF NOT EXISTS payment_account ON payment (account)`)

countOnAfterReset('counter')

/** A bill of any kind. Its lines are goods, amounts or settled debts. */
export type AnyBill = Bill & { lines: { id: string }[] }

/**
 * The columns of a bill line for lists and reports, with amounts in yuan and quantities in basic units. Quantities are
 * positive for outgoing goods, too.
 */
export interface LineColumns {
  id: string
  side?: Side
  goods?: string
  storehouse?: string
  /** The id of the unit in which the goods are counted on the line. */
  unit?: string
  /** The id of the expense name or the account, on a line without goods. */
  subject?: string
  number?: number
  /** The amount at the price before discount. */
  list?: number
  tax?: number
  amount?: number
  gift?: boolean
  /** The id of the line of another bill from which this one was called in (调单). */
  source?: string
}

/** The columns of a bill for lists and reports, with amounts in yuan. The checks at save and audit use them, too. */
export interface BillColumns {
  partner?: string
  carrier?: string
  storehouse?: string
  /** The warehouse that goods leave, if the bill has two. */
  outStorehouse?: string
  department?: string
  /** A subtype, such as the settlement type or the transfer type. */
  category?: string
  dueDate?: string
  total: number
  rebate?: number
  /** The amount due; by default the total. */
  due?: number
  paid?: number
  /** The amount that is still to be paid. Later settlements lower it. */
  owed?: number
  summary: string
  lines: LineColumns[]
}

/** The fields of a stored bill that the server computes. */
interface State extends Pick<BillAmounts, 'total' | 'due' | 'owed' | 'closingStatus'> {
  kind: number
  summary: string
  execution: number
  /** The day on which the order was completed or terminated. */
  finished: string
  /** The user has completed the order by hand, so it stays completed even if not all of it has been executed. */
  completedByHand?: boolean
  /** The user has accepted that the bill exceeds the credit limit. */
  creditAccepted?: boolean
  auditName?: string
  auditTime?: string
  /**
   * Terminated orders that this bill had executed before it was un-audited. It may execute them again. Undefined if it
   * never was un-audited.
   */
  endedOrders?: string[]
}

export type StoredBill<B extends AnyBill = AnyBill> = B & State
export type Head<B extends AnyBill = AnyBill> = Omit<B, 'lines'> & Bill & State

/** Whether a user has completed or terminated an order, so that it stays ended even if not all of it has been executed. */
export const wasEndedByHand = ({ completedByHand, execution: state }: Pick<Head, 'completedByHand' | 'execution'>) =>
  Boolean(completedByHand) || state === execution.terminated

/** Increases a counter and returns its new value. */
export function increaseCounter(name: string, by = 1): number {
  const next = sql(
    'INSERT INTO counter (name, last) VALUES (?, ?) ON CONFLICT (name) DO UPDATE SET last = last + ? RETURNING last',
  )
  return (next.get(name, by, by) as { last: number }).last
}

/** The next bill number of a kind and day, such as XSCKD20260131001. */
export function nextNumber(kind: number, date: string): string {
  const start = billKinds[kind].abbr.toUpperCase() + date.replaceAll('-', '')
  return start + String(increaseCounter(start)).padStart(3, '0')
}

const isLineOfBill = '(line.kind, line.date, line.bill) = (SELECT kind, date, id FROM bill WHERE id = ?)'

function insertLines(
  { id: bill, kind, date, status, execution, sysUserId: handler }: StoredBill,
  columns: BillColumns,
): void {
  const head = { kind, date, bill, status, execution, partner: columns.partner ?? '', handler }
  for (const line of columns.lines) {
    const { id, side = 'none', goods = '', storehouse = '', unit = '', subject = '', gift, source } = line
    const [number, list, tax, amount] = [line.number, line.list, line.tax, line.amount].map((figure) =>
      toUnits(figure ?? 0),
    )
    const references = { gift: gift ? 1 : 0, source: Number(source) || 0 }
    insert('line', { ...head, id, side, goods, storehouse, unit, subject, number, list, tax, amount, ...references })
  }
}

function insertRow(bill: StoredBill, columns: BillColumns, draft: string): void {
  const { id, kind, orderNumber, status, execution, closingStatus, date, finished, summary, remark } = bill
  const { partner = '', carrier = '', storehouse = '', outStorehouse = '', department = '', category = '' } = columns
  const amounts = [bill.total, columns.rebate, bill.due, columns.paid, bill.owed]
  const [total, rebate, due, paid, owed] = amounts.map((amount) => toUnits(amount ?? 0))
  insert('bill', {
    id,
    kind,
    number: orderNumber,
    status,
    execution,
    closing: closingStatus,
    draft,
    date,
    time: bill.createOrderDate,
    dueDate: columns.dueDate ?? '',
    finished,
    partner,
    carrier,
    storehouse,
    outStorehouse,
    handler: bill.sysUserId,
    department,
    category,
    total,
    rebate,
    due,
    paid,
    owed,
    search: [orderNumber, summary, remark].join('\n').toLowerCase(),
  })
}

const storeDocument = (table: string, id: string, doc: object) =>
  sql(`INSERT OR REPLACE INTO ${table} (id, doc) VALUES (?, ?)`).run(id, JSON.stringify(doc))

function readDocument(table: string, id: unknown) {
  const row = sql(`SELECT doc FROM ${table} WHERE id = ?`).get(String(id ?? '')) as { doc: string } | undefined
  return row && JSON.parse(row.doc)
}

/** The parsed lines by bill and line id, since a request often reads many single lines. */
const lineCache = onceInTransaction(() => new Map<string, Map<string, { id: string }>>())

function cachedLines(bill: string) {
  const cache = lineCache()
  const forget = () => void cache.delete(bill)
  const read = () => new Map((readDocument('bill_lines', bill) as { id: string }[]).map((line) => [line.id, line]))
  return { forget, lines: () => cache.get(bill) ?? cache.set(bill, read()).get(bill)! }
}

/** The filters of a list. Missing or empty ones match everything. */
interface BillFilter {
  /** The kinds of bills; by default all. */
  kinds?: number[]
  status?: number[]
  from?: string
  partner?: string
  /** The warehouses to which the user is restricted. */
  workplace?: string[]
}

type ColumnTest = (column: string) => string

/**
 * SQL condition for the bills with a warehouse that passes a test, in the head or in a line. Where the head names none, no
 * line does. With a +, SQLite reads the few lines of a bill, which is faster than a search for each warehouse.
 */
export const namesWarehouse = (test: ColumnTest) => `(
  ${test('bill.storehouse')} OR ${test('bill.outStorehouse')} OR bill.storehouse <> '' AND EXISTS (
    SELECT 1 FROM line INDEXED BY line_place WHERE line.bill = bill.id AND ${test('+line.storehouse')}))`

/**
 * SQL condition for the bills that a user may view who is restricted to some warehouses: those that name one of his, and
 * those without goods, since all others name one in their head. `isOwn` tests for his warehouses.
 */
export const isInWorkplace = (isOwn: ColumnTest) => `(bill.storehouse = '' OR ${namesWarehouse(isOwn)})`

/** The SQL condition for a filter, and the values of its parameters. */
function where({ kinds, status, from, partner, workplace }: BillFilter) {
  const conditions = [
    // Codes are written into the statement, not bound, so that SQLite can use the order of the index.
    kinds && `kind IN (${kinds})`,
    status?.length && `status IN (${status})`,
    from && 'date >= :from',
    partner && 'partner = :partner',
    workplace && isInWorkplace((column) => `${column} IN (SELECT value FROM json_each(:workplace))`),
  ]
  return {
    condition: conditions.filter(Boolean).join(' AND ') || '1',
    values: { from, partner, workplace: JSON.stringify(workplace) },
  }
}

const idsOf = (rows: unknown[]) => (rows as { id: number }[]).map(({ id }) => id)

export const bills = {
  head: <B extends AnyBill = AnyBill>(id: unknown): Head<B> | undefined => readDocument('bill_head', id),

  get<B extends AnyBill = AnyBill>(id: unknown): StoredBill<B> | undefined {
    const head = readDocument('bill_head', id)
    return head && bills.withLines<B>(head)
  },

  /** The whole bill of a head. */
  withLines: <B extends AnyBill = AnyBill>(head: Head<B>) =>
    ({ ...head, lines: readDocument('bill_lines', head.id) }) as StoredBill<B>,

  line: <Line extends { id: string }>(bill: string | number, id: string) =>
    cachedLines(String(bill)).lines().get(id) as Line | undefined,

  /** The number of lines that these bills have in total. */
  countLines: (ids: string[]) =>
    queryNumber(
      `SELECT count(*) FROM bill JOIN line ON line.kind = bill.kind AND line.date = bill.date AND line.bill = bill.id
       WHERE bill.id IN (SELECT value FROM json_each(?))`,
      JSON.stringify(ids),
    ),

  idOfNumber: (kind: number, number: string) =>
    String(queryNumber('SELECT id FROM bill WHERE kind = ? AND number = ?', kind, number)),

  /** The warehouses of a bill and its lines, one in each row. */
  warehousesOf: (id: string) =>
    sql(
      `SELECT storehouse FROM bill WHERE id = ? UNION SELECT outStorehouse FROM bill WHERE id = ?
       UNION SELECT storehouse FROM line WHERE ${isLineOfBill}`,
    ).all(id, id, id) as Pick<LineColumns, 'storehouse'>[],

  /**
   * Finds a bill by the draft name that the phone gave it when it was new, to recognise a repeated request. The bill
   * itself has the draft name of the phone that saved it last.
   */
  findDraft: (kind: number, draft: string): StoredBill | undefined =>
    bills.get(
      queryNumber(
        "SELECT id FROM bill INDEXED BY bill_draft WHERE draft = ? AND draft <> '' AND kind = ?",
        draft,
        kind,
      ),
    ),

  /** The bill at an index, counted from 0 in the order of creation. */
  at(filter: BillFilter, index: number): StoredBill | undefined {
    const { condition, values } = where(filter)
    const query = sql(`SELECT id FROM bill WHERE ${condition} ORDER BY id LIMIT 1 OFFSET :index`)
    return bills.get(idsOf(query.all({ ...values, index }))[0])
  },

  /** Inserts a bill, or replaces it if the id exists. */
  put(bill: StoredBill, columns: BillColumns, entries: Entry[]): void {
    const { lines, ...head } = bill
    const { draft = bill.draft } = (sql('SELECT draft FROM bill WHERE id = ?').get(bill.id) ?? {}) as { draft?: string }
    sql(`DELETE FROM line WHERE ${isLineOfBill}`).run(bill.id)
    sql('DELETE FROM payment WHERE bill = ?').run(bill.id)
    sql('DELETE FROM bill WHERE id = ?').run(bill.id)
    insertRow(bill, columns, draft)
    insertLines(bill, columns)
    for (const { ledger, subject, amount } of entries)
      if (ledger === 'account') insert('payment', { bill: bill.id, account: subject, amount })
    storeDocument('bill_head', bill.id, head)
    storeDocument('bill_lines', bill.id, lines)
    cachedLines(bill.id).forget()
  },

  /** Changes the state or the open amount of a bill, or fields of its head that lists and reports do not show. */
  change<B extends AnyBill = AnyBill>(id: string, changes: Partial<Head<B>>): void {
    const before = bills.head(id)!
    const head: Head = { ...before, ...changes }
    const { status, execution, closingStatus, finished, owed } = head
    storeDocument('bill_head', id, head)
    const row = sql('UPDATE bill SET status = ?, execution = ?, closing = ?, finished = ?, owed = ? WHERE id = ?')
    row.run(status, execution, closingStatus, finished, toUnits(owed), id)
    if (status !== before.status || execution !== before.execution)
      sql(`UPDATE line SET status = ?, execution = ? WHERE ${isLineOfBill}`).run(status, execution, id)
  },

  /** Finds whole bills, oldest first. */
  find<B extends AnyBill = AnyBill>(filter: BillFilter): StoredBill<B>[] {
    const { condition, values } = where(filter)
    return idsOf(sql(`SELECT id FROM bill WHERE ${condition} ORDER BY id`).all(values)).map((id) => bills.get<B>(id)!)
  },

  /** Returns a page of heads, newest first. */
  page<B extends AnyBill = AnyBill>(filter: BillFilter, { pageNo, pageSize }: { pageNo: number; pageSize: number }) {
    const { condition, values } = where(filter)
    const { total } = bills.sums(filter)
    const query = sql(
      `SELECT id FROM bill WHERE ${condition} ORDER BY date DESC, id DESC LIMIT :pageSize OFFSET :skipped`,
    )
    const ids = idsOf(query.all({ ...values, pageSize, skipped: (pageNo - 1) * pageSize }))
    return { records: ids.map((id) => bills.head<B>(id)!), total, pages: Math.ceil(total / pageSize) }
  },

  /** The number of bills in a list (`total`), and the sums of their totals and amounts due, in ledger units. */
  sums(filter: BillFilter) {
    const { condition, values } = where(filter)
    return sql(
      `SELECT count(*) AS total, coalesce(sum(total), 0) AS amount, coalesce(sum(due), 0) AS due
       FROM bill WHERE ${condition}`,
    ).get(values) as { total: number; amount: number; due: number }
  },
}

/** The columns of a stored line, in ledger units. */
export interface LineRow {
  id: string
  bill: string
  kind: number
  side: Side
  goods: string
  number: number
  executed: number
}

const lineRows = `SELECT CAST(id AS TEXT) AS id, CAST(bill AS TEXT) AS bill, kind, side, goods, number, executed FROM line`

export const lineRowWithId = (id: string) => sql(`${lineRows} WHERE line.id = ?`).get(id) as LineRow | undefined
export const lineRowsOf = (bill: string) => sql(`${lineRows} WHERE ${isLineOfBill}`).all(bill) as LineRow[]

export function setExecuted(line: string, executed: number): void {
  sql('UPDATE line SET executed = ? WHERE id = ?').run(executed, line)
}

/** For each kind of record, a query for the ids of those that bills use. */
const usageQueries = {
  partner: 'SELECT partner AS id FROM bill',
  carrier: 'SELECT carrier AS id FROM bill',
  handler: 'SELECT handler AS id FROM bill',
  otherType: `SELECT category AS id FROM bill WHERE kind IN (${billGroups.otherMoves})`,
  department: 'SELECT department AS id FROM bill',
  account: 'SELECT account AS id FROM payment',
  warehouse: `SELECT storehouse AS id FROM line UNION ALL SELECT storehouse FROM bill
    UNION ALL SELECT outStorehouse FROM bill`,
}

// Records that a bill uses cannot be deleted. A request may delete thousands, so it reads the bills of a book only once.
for (const [kind, query] of Object.entries(usageQueries)) {
  const usedIds = onceInTransaction(() => {
    const rows = sql(`SELECT DISTINCT id FROM (${query})`).all() as { id: string }[]
    return new Set(rows.map(({ id }) => id))
  })
  registerUse(kind as UsedRecord, '单据', (id) => usedIds().has(id))
}

registerUnits('单据', (goods) => {
  const units = sql(
    `SELECT DISTINCT one.value ->> 'unit_id' AS id FROM bill_lines, json_each(doc) AS one
     WHERE bill_lines.id IN (SELECT bill FROM line WHERE goods = ?1) AND one.value ->> 'goodsId' = ?1`,
  ).all(goods) as { id: string }[]
  return units.map(({ id }) => id)
})
