import { layOut, sql } from '../core/database'
import { billNumber, insert } from './rows'

/** What the invoices that are not void cover of bills and their lines. They post nothing. */

layOut(`
  CREATE TABLE IF NOT EXISTS invoiced (
    invoice INTEGER NOT NULL, number TEXT NOT NULL, bill INTEGER NOT NULL, line INTEGER, amount INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS invoiced_invoice ON invoiced (invoice);
  CREATE INDEX IF NOT EXISTS invoiced_bill ON invoiced (bill, line, amount)`)

interface Invoiced {
  bill: string
  /** None where the bill is invoiced as a whole. */
  line?: string
  amount: number
}

/** Replaces what the invoice covered before; a void one covers nothing. */
export function enterInvoiced(invoice: string, number: string, parts: Invoiced[]): void {
  sql('DELETE FROM invoiced WHERE invoice = ?').run(invoice)
  parts.forEach(({ bill, line, amount }) => insert('invoiced', { invoice, number, bill, line: line ?? null, amount }))
}

/** What the invoices, but for one, cover of each line of a bill; of the bill as a whole under no name. */
export function invoicedByLine(bill: string, without = ''): Map<string, number> {
  const rows = sql('SELECT line, sum(amount) AS amount FROM invoiced WHERE bill = ? AND invoice <> ? GROUP BY line')
  const sums = rows.all(bill, without) as { line: number | null; amount: number }[]
  return new Map(sums.map(({ line, amount }) => [String(line ?? ''), amount]))
}

export const invoiceOf = (posting: number) =>
  billNumber('SELECT invoiced.number FROM posting JOIN invoiced USING (bill) WHERE posting.id = ?', posting)
