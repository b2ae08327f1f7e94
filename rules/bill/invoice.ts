import type { BillKind } from './kinds'
import { accAddMoreParam, accSubMoreParam, round } from '../exact'
import { billTypes } from './numbers'

/** Tax invoices, which cover whole bills or single lines. They need no audit, and change neither stock nor money. */

/** Codes in the field `type` of an invoice: received from a supplier, or issued to a customer. */
export const invoiceSides = { input: 0, output: 1 }

/** Menu, page and covered type of bill for each of the two `invoiceSides`. */
export const invoiceKinds: (Pick<BillKind, 'menu' | 'abbr' | 'page'> & { covers: number })[] = [
  { menu: '进项发票信息', abbr: 'jxfpxx', covers: billTypes.receipt, page: '/pages/invoice/InputInvoice' },
  { menu: '销项发票信息', abbr: 'xxfpxx', covers: billTypes.delivery, page: '/pages/invoice/outputInvoice' },
]

export const invoicePath = '/hmxInvoice/hmxInvoice'

/** Codes for what an invoice covers: single goods lines, whole bills, or nothing in particular. */
export const invoiceWay = { goods: '0', bills: '1', none: '2' }
export const invoiceWayTexts: Record<string, string> = { 0: '按商品', 1: '按单据', 2: '不标记明细' }
export const invoiceTypes = { ordinary: '1', special: '2' }
export const invoiceTypeTexts: Record<string, string> = {
  [invoiceTypes.ordinary]: '普通发票',
  [invoiceTypes.special]: '增值税专票',
}

export interface TaxSplit {
  price: number
  taxAmount: number
  priceTaxTotal: number
}

/** Splits a total into net amount and tax. The net amount is not rounded by itself, so that both add up. */
export function splitOf(total: unknown, tax: unknown, places: number): TaxSplit {
  const [priceTaxTotal, taxAmount] = [round(total, places), round(tax, places)]
  return { price: accSubMoreParam([priceTaxTotal, taxAmount]), taxAmount, priceTaxTotal }
}

/** The tax in an amount that includes it. */
export const taxWithin = (amount: number, taxRate: number) => (amount * taxRate) / (100 + taxRate)

/** Splits invoiced line amounts, which include tax, into net amount and tax by the tax rate of each line. */
export function splitByRates(entries: { amount: number; taxRate: number }[], places: number): TaxSplit {
  const invoiced = entries.filter(({ amount }) => amount > 0)
  const tax = accAddMoreParam(invoiced.map(({ amount, taxRate }) => taxWithin(amount, taxRate)))
  return splitOf(accAddMoreParam(invoiced.map(({ amount }) => amount)), tax, places)
}
