import { figure, type Wire } from '@/features/bill/wire'
import { amountPlaces } from '@/features/money/moneyBill'
import { invoiceWay, splitByRates, splitOf, type TaxSplit } from '@rules/bill/invoice'
import type { Bill, WithPartner } from '@rules/bill/types'
import { accAddMoreParam, accSubMoreParam, round } from '@rules/exact'

/** An invoice on the page, and how its amounts follow from its entries. */

/** A bill or a line of one, whole as it was picked or read. Its tick is for deleting, and excludes it from no sum. */
export type Entry = Wire & { check: boolean; nowInvoiceAmount: number }

/** One that is in force can be changed, as a saved bill can. */
export interface Invoice extends Bill, WithPartner, TaxSplit {
  invoiceNumber: string
  departId: string
  invoiceType: string
  invoiceWay: string
  /** As it was typed. */
  invoicePrice: number | string
  entries: Entry[]
}

export const noAmounts = () => ({ invoicePrice: 0, price: 0, taxAmount: 0, priceTaxTotal: 0, entries: [] })

export const entryOf = (given: Wire): Entry => ({
  ...given,
  check: true,
  nowInvoiceAmount: figure(given.nowInvoiceAmount),
})

export const sumOfEntries = (entries: Entry[]) =>
  round(accAddMoreParam(entries.map(({ nowInvoiceAmount }) => nowInvoiceAmount)), 2)

/** A bill brings its whole tax, however little of it is invoiced. Without entries everything is typed. */
export function derived({ invoiceWay: way, entries }: Pick<Invoice, 'invoiceWay' | 'entries'>): Partial<Invoice> {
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

/** The entries take what is open of them, in their order, as far as the amount goes. Those with nothing open stay. */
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
