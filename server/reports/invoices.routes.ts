import type { Menu } from '@rules/menus'
import { invoiceKinds, invoicePath, invoiceWay } from '@rules/bill/invoice'
import { invoices, inWorkplace } from '../bills/invoices'
import { entryPrices, writeInvoiceHead } from '../bills/invoiceWire'
import { requireRight } from '../access/operations'
import type { Call, Routes } from '../core/api'
import { field, read } from '../core/input'
import { invoiceSide } from '../bills/invoicing'
import { withTotals } from './documents'
import { listing, views } from './report'
import { restrictedByBill, type Source } from './sources'
import { amount, sumColumns } from './formats'

/** The invoices, and how far the bills and lines that they cover have been invoiced. */

const columns = { date: 'date', partner: 'partner', handler: 'handler' }
const invoiceHeads: Source = { table: 'invoice', columns, sequence: ['id'] }
const invoiceEntries = restrictedByBill({
  table: 'invoice_entry',
  bill: 'bill',
  columns,
  sequence: ['invoice', 'place'],
})

const filters = {
  type: field.optional(invoiceSide),
  invoiceType: field.text('发票类型'),
  invoiceStatus: field.optional(field.oneOf('发票状态', [0, 1])),
}

function narrowed({ data }: Call, own: (string | false)[], more = {}) {
  const values = read(filters, data)
  const where = [
    values.type !== undefined && 'type = :type',
    Boolean(values.invoiceType) && 'invoiceType = :invoiceType',
    values.invoiceStatus !== undefined && 'voided = :invoiceStatus',
  ]
  return { where: [...where, ...own], values: { ...values, ...more } }
}

const register = listing({
  menu: invoiceKinds.map(({ menu }) => menu),
  over: invoiceHeads,
  scope: { where: [inWorkplace] },
  scopeOf(call, { status }) {
    requireRight(call, invoiceKinds[invoiceSide(call.data.type)].menu, 'view')
    const part = field.text('发票号码')(call.data.invoiceNumber).toLowerCase()
    // Invoices have no audit, so a filter for the status of a bill finds none.
    return narrowed(call, ['instr(lower(invoiceNumber), :part)', Boolean(status) && '0'], { part })
  },
  sums: { amount: 'iif(voided, 0, amount)' },
  row: ({ doc }) => writeInvoiceHead(JSON.parse(doc)),
  totals: (sums) => ({ invoicePrice: amount(sums.amount) }),
})

/** SQL conditions for fully (0) and partly (1) invoiced. A voided invoice is neither. */
const states = { 0: 'NOT voided AND open <= 0', 1: 'NOT voided AND open > 0' }
const state = field.optional(field.oneOf('开票状态', [0, 1]))

const entries = (menu: Menu, covers: string) =>
  listing({
    menu,
    over: invoiceEntries,
    scopeOf(call) {
      const wanted = state(call.data.orderInvoiceStatus)
      return narrowed(call, [covers, wanted !== undefined && states[wanted]])
    },
    sums: sumColumns('amount', 'whole', 'open'),
    row(found, { bill, own }) {
      const invoice = invoices.get(found.invoice)!
      const { about, taxAmount } = invoice.entries[found.place]
      const { orderStatus_dictText, remark: orderRemark } = bill(found.bill).head
      return {
        ...about,
        ...writeInvoiceHead(invoice),
        id: `${invoice.id}-${found.place}`,
        invoiceId: invoice.id,
        invoiceDate: invoice.invoiceTime,
        orderStatus_dictText,
        orderRemark,
        taxAmount,
        goodsId_dictText: about.goodsName,
        invoicableAmount: amount(own.whole),
        nowInvoiceAmount: amount(own.amount),
        uninvoicedAmount: invoice.voided ? 0 : amount(own.open),
      }
    },
    costsOf: ({ type }) => (type ? [] : [...entryPrices, 'taxAmount', 'invoicableAmount', 'uninvoicedAmount']),
  })

export default {
  ...withTotals(`${invoicePath}/list`, register),
  'GET /hmxInvoiceInfo/hmxInvoiceInfo/invoiceInfoQuery': views('invoiceWay', {
    [invoiceWay.goods]: entries('发票明细查询（按商品）', "line <> ''"),
    [invoiceWay.bills]: entries('发票明细查询（按单据）', "line = ''"),
  }).rows,
} satisfies Routes
