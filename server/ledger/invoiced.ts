import { defineSchema, sql } from '../core/database'
import { queryBillNumber, insert } from './rows'

/** The invoiced amounts of bills and their lines. Invoices write no posting, and void ones do not count. */

defineSchema(`
  CREATE TABLE IF NOT EXISTS invoiced (
    invoice INTEGER NOT NULL, number TEXT NOT NULL, bill INTEGER NOT NULL, line INTEGER, amount INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS invoiced_invoice ON invoiced (invoice);
  CREATE INDEX IF NOT EXISTS invoiced_bill ON invoiced (bill, line, amount)`)

interface Invoiced {
  bill: string
  /** Missing where the invoice covers the whole bill. */
  line?: string
  amount: number
}

/** Stores the amounts that an invoice covers, replacing its former ones. A void invoice is stored with none. */
export function storeInvoiced(invoice: string, number: string, parts: Invoiced[]): void {
  sql('DELETE FROM invoiced WHERE invoice = ?').run(invoice)
  parts.forEach(({ bill, line, amount }) => insert('invoiced', { invoice, number, bill, line: line ?? null, amount }))
}

/**
 * The invoiced amount of each line of a bill, and by how many invoices, leaving out one invoice. What covers the whole
 * bill has the key ''.
 */
export function invoicedByLine(bill: string, exceptInvoice = '') {
  const query = sql(`SELECT line, sum(amount) AS amount, sum(amount <> 0) AS invoices FROM invoiced
    WHERE bill = ? AND invoice <> ? GROUP BY line`)
  const rows = query.all(bill, exceptInvoice) as { line: number | null; amount: number; invoices: number }[]
  return new Map(rows.map(({ line, amount, invoices }) => [String(line ?? ''), { amount, invoices }]))
}

/** The number of an invoice that covers the posting's bill, if there is any. */
export const invoiceNumberOf = (posting: number) =>
  queryBillNumber('SELECT invoiced.number FROM posting JOIN invoiced USING (bill) WHERE posting.id = ?', posting)
