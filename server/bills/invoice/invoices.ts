import type { TaxSplit } from '@rules/bill/invoice'
import { defineSchema, sql } from '../../core/database'
import { toUnits } from '../../ledger/units'
import { storeInvoiced } from '../../ledger/invoiced'
import { queryNumber, insert } from '../../ledger/rows'
import { registerUse, type UsedRecord } from '../../records/recordsInUse'
import { invoiceableOf, uninvoicedAmount } from './invoiceable'
import { bills } from '../bill/store'
import type { Trade } from '../trade/tradeWire'

/** Stores invoices as documents, with separate columns for lists and reports. */

const listColumns = `date TEXT NOT NULL, partner TEXT NOT NULL, handler TEXT NOT NULL, type INTEGER NOT NULL,
  invoiceType TEXT NOT NULL, voided INTEGER NOT NULL, amount INTEGER NOT NULL`

defineSchema(`
  CREATE TABLE IF NOT EXISTS invoice (
    id INTEGER PRIMARY KEY, ${listColumns}, invoiceNumber TEXT NOT NULL, draft TEXT NOT NULL, doc TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS invoice_date ON invoice (type, date);
  CREATE INDEX IF NOT EXISTS invoice_draft ON invoice (draft);
  CREATE TABLE IF NOT EXISTS invoice_entry (
    invoice INTEGER NOT NULL, place INTEGER NOT NULL, ${listColumns}, bill INTEGER NOT NULL, line TEXT NOT NULL,
    whole INTEGER NOT NULL DEFAULT 0, open INTEGER NOT NULL DEFAULT 0, PRIMARY KEY (invoice, place)
  );
  CREATE INDEX IF NOT EXISTS invoice_entry_date ON invoice_entry (date);
  CREATE INDEX IF NOT EXISTS invoice_entry_bill ON invoice_entry (bill, line)`)

export interface InvoiceEntry {
  bill: string
  /** Empty if the whole bill is invoiced. */
  line: string
  amount: number
  taxAmount: number
  /** A copy of the bill's data when it was invoiced. The bill can change after the invoice has been voided. */
  about: { taxRate?: number; [field: string]: unknown }
}

export interface Invoice extends TaxSplit {
  id: string
  draft: string
  revision: number
  type: number
  voided: boolean
  invoiceTime: string
  invoiceNumber: string
  invoiceType: string
  invoiceWay: string
  hmxCompanyId: string
  departId: string
  sysUserId: string
  remark: string
  createName: string
  createOrderDate: string
  entries: InvoiceEntry[]
}

/** Updates the amounts of a bill that are stored in its invoice entries. */
function updateOpenAmounts(id: string): void {
  const partOf = invoiceableOf(bills.get<Trade>(id)!)
  const invoicedLines = sql('SELECT DISTINCT line FROM invoice_entry WHERE bill = ?').all(id) as { line: string }[]
  const update = sql('UPDATE invoice_entry SET whole = ?, open = ? WHERE bill = ? AND line = ?')
  for (const { line } of invoicedLines) update.run(partOf(line).whole, uninvoicedAmount(partOf(line)), id, line)
}

function insertRows(invoice: Invoice): void {
  const { id, type, invoiceType, invoiceNumber, entries } = invoice
  const { draft = invoice.draft } = (sql('SELECT draft FROM invoice WHERE id = ?').get(id) ?? {}) as { draft?: string }
  const parties = { partner: invoice.hmxCompanyId, handler: invoice.sysUserId }
  const head = { date: invoice.invoiceTime, ...parties, type, invoiceType, voided: Number(invoice.voided) }
  sql('DELETE FROM invoice WHERE id = ?').run(id)
  sql('DELETE FROM invoice_entry WHERE invoice = ?').run(id)
  const doc = JSON.stringify(invoice)
  insert('invoice', { id, ...head, amount: toUnits(invoice.priceTaxTotal), invoiceNumber, draft, doc })
  entries.forEach(({ bill, line, amount }, place) =>
    insert('invoice_entry', { invoice: id, place, ...head, bill, line, amount: toUnits(amount) }),
  )
}

/**
 * SQL condition for the invoices that a user may see. If he is restricted, all their bills must be in his warehouses,
 * with all their lines.
 */
export const inWorkplace = `:workplace IS NULL OR NOT EXISTS (
  SELECT 1 FROM invoice_entry CROSS JOIN bill ON bill.id = invoice_entry.bill
  WHERE invoice_entry.invoice = invoice.id AND (
    bill.storehouse NOT IN (SELECT value FROM json_each(:workplace)) OR EXISTS (
      SELECT 1 FROM line WHERE kind = bill.kind AND date = bill.date AND bill = bill.id
      AND line.storehouse NOT IN (SELECT '' UNION ALL SELECT value FROM json_each(:workplace)))))`

export const invoices = {
  get(id: unknown): Invoice | undefined {
    const row = sql('SELECT doc FROM invoice WHERE id = ?').get(String(id)) as { doc: string } | undefined
    return row && JSON.parse(row.doc)
  },

  /** Finds an invoice by the draft name that the phone gave it when it was new, to recognise a repeated request. */
  drafted: (draft: string): Invoice | undefined =>
    invoices.get(queryNumber("SELECT id FROM invoice WHERE draft = ? AND draft <> ''", draft)),

  /** The ids in the order of creation. */
  ids(type: number, workplace?: string[]): number[] {
    const query = sql(`SELECT json_group_array(id) AS ids FROM (
      SELECT id FROM invoice WHERE type = :type AND (${inWorkplace}) ORDER BY id)`)
    return JSON.parse(
      (query.get({ type, workplace: workplace ? JSON.stringify(workplace) : null }) as { ids: string }).ids,
    )
  },

  /** Whether a user who is restricted to these warehouses may see the whole invoice. */
  isWithin: (id: string, workplace?: string[]): boolean =>
    !workplace ||
    Boolean(
      sql(`SELECT 1 FROM invoice WHERE id = :id AND (${inWorkplace})`).get({
        id,
        workplace: JSON.stringify(workplace),
      }),
    ),

  put(invoice: Invoice): Invoice {
    const { id, invoiceNumber, voided, entries } = invoice
    const billIds = [...(invoices.get(id)?.entries ?? []), ...entries].map(({ bill }) => bill)
    const covered = entries.map(({ bill, line, amount }) => ({
      bill,
      line: line || undefined,
      amount: toUnits(amount),
    }))
    insertRows(invoice)
    storeInvoiced(id, invoiceNumber, voided ? [] : covered)
    new Set(billIds).forEach(updateOpenAmounts)
    return invoice
  },
}

const usageColumns = { partner: 'partner', handler: 'handler', department: "doc ->> 'departId'" }
for (const [kind, column] of Object.entries(usageColumns))
  registerUse(kind as UsedRecord, '发票', (id) => Boolean(queryNumber(`SELECT 1 FROM invoice WHERE ${column} = ?`, id)))
