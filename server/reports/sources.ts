import { billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import { layOut } from '../core/database'
import type { Among, Asked } from './asked'
// Its table has to stand before the index below.
import '../ledger/cells'

/** The tables that reports read. What a table has no column for is asked of its bill, or of the bill's lines. */

export interface Source {
  table: string
  /** SQL for the rows that go by that name, where they come from several tables; of several, the rows of all. */
  rows?: string | string[]
  /** The column that names the bill of a row. */
  bill?: string
  /** Where a row has two columns for one thing, either may match. */
  columns: Partial<Record<keyof Among | 'date' | 'number' | 'dueDate', string | string[]>>
  /** The columns that tell the rows of a day apart, in the order in which they came. */
  sequence: string[]
  /** Rows of red-reversed bills stay in the table, each with its opposite. */
  keepsReversed?: boolean
  /** A row is kept from those who do not work in the warehouses of its bill. */
  placedByBill?: boolean
  /** Fewer rows with the same sums, where what is asked allows it. */
  condensed?(asked: Asked): { rows: string; values: object } | undefined
}

const named = (names: string) => Object.fromEntries(names.split(' ').map((name) => [name, name]))

/** Every bill, whatever its status. */
export const billHeads: Source = {
  table: 'bill',
  bill: 'id',
  columns: {
    ...named('date kind status execution partner handler department carrier number dueDate'),
    storehouse: ['storehouse', 'outStorehouse'],
  },
  sequence: ['id'],
}

/** Their lines, without a sign. */
export const billLines: Source = {
  table: 'line',
  bill: 'bill',
  columns: named('date kind status execution partner handler goods storehouse'),
  sequence: ['bill', 'id'],
}

/** A sum over the movements of such a line, while its bill is audited. */
export const booked = (figure: string) => `(
  SELECT sum(${figure}) FROM posting JOIN movement ON movement.posting = posting.id
  WHERE posting.bill = line.bill AND posting.live AND movement.line = line.id)`

/** In or out; a transfer counts with what arrives. */
const valueMoved = `iif(movement.number >= 0, value, iif(movement.kind = ${billTypes.transfer}, 0, -value))`

/** What the books hold for it; until then what was entered. */
export const bookedValue = `coalesce(${booked(valueMoved)}, amount)`

/** The same for a whole bill. */
export const bookedTotal = `coalesce((
  SELECT sum(${valueMoved}) FROM posting JOIN movement ON movement.posting = posting.id
  WHERE posting.bill = bill.id AND posting.live), due)`

/** The lines of audited trade with what they are worth and what they cost; what comes back counts below zero. */
export const turnover: Source = {
  table: 'turnover',
  bill: 'bill',
  columns: named('date kind partner handler goods storehouse'),
  sequence: ['bill', 'line'],
}

export const stock: Source = { table: 'stock', columns: named('goods storehouse'), sequence: [] }

export const movements: Source = {
  table: 'movement',
  bill: 'bill',
  columns: named('date kind goods storehouse'),
  sequence: ['posting', 'id'],
  keepsReversed: true,
}

/** Movements by colour and size. */
export const cells: Source = { ...movements, table: 'cell', keepsReversed: false }

layOut('CREATE INDEX IF NOT EXISTS cell_date ON cell (kind, date, goods, storehouse, number)')

/** Money, debts, income and expense; `subject` is what the ledgers that are read keep their rows by. */
export const entries = (subject?: 'partner' | 'carrier' | 'account'): Source => ({
  table: 'entry',
  bill: 'bill',
  columns: { ...named('date kind partner handler'), ...(subject && { [subject]: 'subject' }) },
  sequence: ['id'],
  keepsReversed: true,
})

/** The same, read one subject after the other, of which a balance needs only its own. */
export const entriesBySubject = (subject: 'partner' | 'account'): Source => ({
  ...entries(subject),
  rows: 'SELECT * FROM entry INDEXED BY entry_subject',
})

/** Debts with what is left of them. */
export const items = (subject: 'partner' | 'carrier'): Source => ({
  table: 'item',
  bill: 'bill',
  columns: { ...named('date kind handler'), [subject]: 'subject' },
  sequence: ['id'],
  keepsReversed: true,
})

/** Rows of money lie in no warehouse, but their bills may: they are listed for those who find these bills. */
export const inBillsWarehouse = (source: Source): Source => ({ ...source, placedByBill: true })

/** The serial numbers that bills name, whatever their status, and those with which the account book began. */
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
