import { figure, type Wire } from '@/features/bill/wire'
import { amountPlaces } from '@/features/money/moneyBill'
import { invoiceWay, splitByRates, splitOf, type TaxSplit } from '@rules/bill/invoice'
import type { Bill, WithPartner } from '@rules/bill/types'
import { accAddMoreParam, accSubMoreParam, round } from '@rules/exact'

/** The invoice on the page, and the computation of its amounts from its entries. */

/**
 * A bill, or a line of a bill, that the invoice covers, with all fields from the server. `check` only selects it for
 * deletion: entries without it count in all sums, too.
 */
export type Entry = Wire & { check: boolean; nowInvoiceAmount: number }

/** Until it is voided, an invoice has the status "saved" and can be changed. */
export interface Invoice extends Bill, WithPartner, TaxSplit {
  invoiceNumber: string
  departId: string
  invoiceType: string
  invoiceWay: string
  /** The text that the user has typed, or a computed number. */
  invoicePrice: number | string
  entries: Entry[]
}

export const noAmounts = () => ({ invoicePrice: 0, price: 0, taxAmount: 0, priceTaxTotal: 0, entries: [] })

export const entryOf = (row: Wire): Entry => ({
  ...row,
  check: true,
  nowInvoiceAmount: figure(row.nowInvoiceAmount),
})

export const sumOfEntries = (entries: Entry[]) =>
  round(accAddMoreParam(entries.map(({ nowInvoiceAmount }) => nowInvoiceAmount)), 2)

/**
 * The amounts of an invoice that follow from its entries. If it covers whole bills, their full tax counts, even if only
 * a part of a bill is invoiced. If it covers neither bills nor lines, the user types all amounts.
 */
export function amountsOf({ invoiceWay: way, entries }: Pick<Invoice, 'invoiceWay' | 'entries'>): Partial<Invoice> {
  if (way === invoiceWay.none) return {}
  const invoicePrice = sumOfEntries(entries)
  const rated = entries.map((entry) => ({ amount: entry.nowInvoiceAmount, taxRate: figure(entry.taxRate) }))
  const taxOfBills = accAddMoreParam(entries.map(({ taxAmount }) => taxAmount))
  const places = amountPlaces()
  return {
    invoicePrice,
    ...(way === invoiceWay.goods ? splitByRates(rated, places) : splitOf(invoicePrice, taxOfBills, places)),
  }
}

export const openAmount = (entry: Wire) => entry.invoicableOrderAmount || entry.invoicableAmount

/**
 * Allocates an amount to the entries, in their order and each up to its open amount. Entries without an open amount
 * stay as they are.
 */
export function allocated(entries: Entry[], amount: number): Entry[] {
  let left = amount
  return entries.map((entry) => {
    const open = figure(openAmount(entry))
    if (open <= 0) return entry
    const share = Math.min(open, left)
    left = accSubMoreParam([left, share])
    return { ...entry, nowInvoiceAmount: round(share, amountPlaces()), check: share > 0 }
  })
}
