import { billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import { defineSchema } from '../core/database'
import type { Filters, ReportQuery } from './query'
// Creates the table of the index below.
import '../ledger/cells'

/** The tables that reports read, with the columns for the filters. A missing column is taken from the bill. */

export interface Source {
  table: string
  /** SQL for the rows, if they come from several tables. Several statements are combined by UNION ALL. */
  rows?: string | string[]
  /** The column with the id of the bill. */
  bill?: string
  /** The columns for each filter. If there are two, either may match. */
  columns: Partial<Record<keyof Filters | 'date' | 'number' | 'dueDate', string | string[]>>
  /** The columns that order the rows of one day. */
  sequence: string[]
  /** Whether the table keeps the rows of red-reversed bills, each with its opposite. */
  keepsReversed?: boolean
  /** Whether a user who is restricted to some warehouses sees all rows of the bills that he may view, and no others. */
  placedByBill?: boolean
  /** A smaller table with the same sums, if the filters allow it. */
  condensed?(query: ReportQuery): { rows: string; values: object } | undefined
}

/** Columns that have the same name as their filter. */
const named = (names: string) => Object.fromEntries(names.split(' ').map((name) => [name, name]))

/** All bills, whatever their status. */
export const billHeads: Source = {
  table: 'bill',
  bill: 'id',
  columns: {
    ...named('date kind status execution partner handler department carrier number dueDate'),
    storehouse: ['storehouse', 'outStorehouse'],
  },
  sequence: ['id'],
}

/** The lines of all bills, with positive quantities and amounts. */
export const billLines: Source = {
  table: 'line',
  bill: 'bill',
  columns: named('date kind status execution partner handler goods storehouse'),
  sequence: ['bill', 'id'],
}

/** SQL for a sum over the movements of a line; NULL unless its bill is audited. */
export const bookedSum = (figure: string) => `(
  SELECT sum(${figure}) FROM posting JOIN movement ON movement.posting = posting.id
  WHERE posting.bill = line.bill AND posting.live AND movement.line = line.id)`

/** The value of a movement without a sign. Bills of these kinds have two sides, and count with the incoming one. */
const valueMoved = (...kinds: number[]) =>
  `iif(movement.number >= 0, value, iif(movement.kind IN (${kinds}), 0, -value))`

/** SQL for the booked value of a line or, before the audit, the entered amount. */
export const bookedValue = `coalesce(${bookedSum(valueMoved(billTypes.transfer))}, amount)`

/** SQL for the booked value of a bill or, before the audit, its amount due. */
export const bookedTotal = `coalesce((
  SELECT sum(${valueMoved(billTypes.transfer, billTypes.disassembly)}) FROM posting JOIN movement ON movement.posting = posting.id
  WHERE posting.bill = bill.id AND posting.live), due)`

/** The lines of audited purchases and sales with revenue and cost. Returns are negative. */
export const turnover: Source = {
  table: 'turnover',
  bill: 'bill',
  columns: named('date kind partner handler goods storehouse'),
  sequence: ['bill', 'line'],
}

/** The present stock of each goods in each warehouse. */
export const stock: Source = { table: 'stock', columns: named('goods storehouse'), sequence: [] }

/** The same for goods with colours and sizes. It is much smaller than their movements. */
export const coloredStock: Source = {
  ...stock,
  rows: `SELECT * FROM stock WHERE EXISTS (
    SELECT 1 FROM cell WHERE cell.goods = stock.goods AND cell.storehouse = stock.storehouse)`,
}

/** The stock movements of all bills. */
export const movements: Source = {
  table: 'movement',
  bill: 'bill',
  columns: named('date kind goods storehouse'),
  sequence: ['posting', 'id'],
  keepsReversed: true,
}

/** The stock movements by colour and size. */
export const cells: Source = { ...movements, table: 'cell', keepsReversed: false }

defineSchema('CREATE INDEX IF NOT EXISTS cell_date ON cell (kind, date, goods, storehouse, number)')

/** The entries of the money ledgers. `subject` says what the column `subject` means in the ledgers that are read. */
export const entries = (subject?: 'partner' | 'carrier' | 'account'): Source => ({
  table: 'entry',
  bill: 'bill',
  columns: { ...named('date kind partner handler'), ...(subject && { [subject]: 'subject' }) },
  sequence: ['id'],
  keepsReversed: true,
})

/** The entries of the money ledgers, read in the order of their subjects, for balances. */
export const entriesBySubject = (subject: 'partner' | 'account'): Source => ({
  ...entries(subject),
  rows: 'SELECT * FROM entry INDEXED BY entry_subject',
})

/** The open items of partners or carriers, with the rest of each that is not settled yet. */
export const items = (subject: 'partner' | 'carrier'): Source => ({
  table: 'item',
  bill: 'bill',
  columns: { ...named('date kind handler'), [subject]: 'subject' },
  sequence: ['id'],
  keepsReversed: true,
})

/** For rows that stand for their bill: restricted users see them if they may view the bill. */
export const restrictedByBill = (source: Source): Source => ({ ...source, placedByBill: true })

/** The serial numbers in the lines of bills of any status, and those of the opening stock. */
export const namedSerials: Source = {
  table: 'serial_line',
  rows: `SELECT named_serial.*, date, kind, status, partner, number
    FROM named_serial CROSS JOIN bill ON bill.id = named_serial.bill
    UNION ALL SELECT serial.id, 0, 0, goods, storehouse, 0, first, second, remark, date, kind, ${billStatus.audited}, '', ''
    FROM posting CROSS JOIN serial ON serial.came = posting.id WHERE posting.bill = 0`,
  bill: 'bill',
  columns: named('date kind status partner goods storehouse number'),
  sequence: ['bill', 'id'],
}
