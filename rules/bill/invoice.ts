import type { BillKind } from './kinds'
import { accAddMoreParam, accSubMoreParam, round } from '../exact'
import { billTypes } from './numbers'

/** An invoice is in force once it is saved. It covers bills or single lines of them, and posts nothing. */

/** The `type` under which the server knows an invoice that came in, and one that went out. */
export const invoiceSides = { input: 0, output: 1 }

/** By that type. */
export const invoiceKinds: (Pick<BillKind, 'menu' | 'abbr' | 'page'> & { covers: number })[] = [
  { menu: '进项发票信息', abbr: 'jxfpxx', covers: billTypes.receipt, page: '/pages/invoice/InputInvoice' },
  { menu: '销项发票信息', abbr: 'xxfpxx', covers: billTypes.delivery, page: '/pages/invoice/outputInvoice' },
]

export const invoicePath = '/hmxInvoice/hmxInvoice'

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

/** The two parts add up to the total, however they are rounded. */
export function splitOf(total: unknown, tax: unknown, places: number): TaxSplit {
  const [priceTaxTotal, taxAmount] = [round(total, places), round(tax, places)]
  return { price: accSubMoreParam([priceTaxTotal, taxAmount]), taxAmount, priceTaxTotal }
}

/** What is invoiced of a line includes its tax. */
export function splitByRates(entries: { amount: number; taxRate: number }[], places: number): TaxSplit {
  const invoiced = entries.filter(({ amount }) => amount > 0)
  const tax = accAddMoreParam(invoiced.map(({ amount, taxRate }) => (amount * taxRate) / (100 + taxRate)))
  return splitOf(accAddMoreParam(invoiced.map(({ amount }) => amount)), tax, places)
}
