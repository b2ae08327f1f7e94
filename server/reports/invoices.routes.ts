import { hiddenFigure } from '@rules/exact'
import type { Menu } from '@rules/menus'
import { invoiceKinds, invoicePath, invoiceWay } from '@rules/bill/invoice'
import { invoices, inWorkplace } from '../bills/invoice/invoices'
import { entryPriceFields, invoiceHeadToReply } from '../bills/invoice/invoiceWire'
import { requireRight } from '../access/operations'
import type { Call, Routes } from '../core/api'
import { field, read } from '../core/input'
import { invoiceSide } from '../bills/invoice/invoicing'
import { withTotals } from './billList'
import { listing, views } from './report'
import { restrictedByBill, type Source } from './sources'
import { amount, amountText, sumColumns } from './formats'

/** The list of invoices, and the bills and lines that they cover, each with what is left to invoice. */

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

/** The filters of both lists, with further SQL conditions and their parameters. */
function filtered({ data }: Call, conditions: (string | false)[], parameters = {}) {
  const values = read(filters, data)
  const where = [
    values.type !== undefined && 'type = :type',
    Boolean(values.invoiceType) && 'invoiceType = :invoiceType',
    values.invoiceStatus !== undefined && 'voided = :invoiceStatus',
  ]
  return { where: [...where, ...conditions], values: { ...values, ...parameters } }
}

const register = listing({
  menu: invoiceKinds.map(({ menu }) => menu),
  source: invoiceHeads,
  scope: { where: [inWorkplace] },
  scopeOf(call, { status }) {
    requireRight(call, invoiceKinds[invoiceSide(call.data.type)].menu, 'view')
    const part = field.text('发票号码')(call.data.invoiceNumber).toLowerCase()
    // Invoices have no audit, so a filter for the status of a bill finds none.
    return filtered(call, ['instr(lower(invoiceNumber), :part)', Boolean(status) && '0'], { part })
  },
  sums: { amount: 'iif(voided, 0, amount)' },
  row: ({ doc }) => invoiceHeadToReply(JSON.parse(doc)),
  totals: (sums) => ({ invoicePrice: amount(sums.amount) }),
})

/** SQL conditions for fully (0) and partly (1) invoiced bills and lines. Voided invoices do not count. */
const stateConditions = { 0: 'NOT voided AND open <= 0', 1: 'NOT voided AND open > 0' }
const state = field.optional(field.oneOf('开票状态', [0, 1]))

/** The bills or the lines that invoices cover, selected by an SQL condition. */
const entries = (menu: Menu, condition: string) =>
  listing({
    menu,
    source: invoiceEntries,
    scopeOf(call) {
      const requested = state(call.data.orderInvoiceStatus)
      return filtered(call, [condition, requested !== undefined && stateConditions[requested]])
    },
    sums: sumColumns('amount', 'whole', 'open'),
    row(dbRow, { bill, figures, query }) {
      const invoice = invoices.get(dbRow.invoice)!
      const seesWhole = invoices.isWithin(invoice.id, query.workplace)
      const { about, taxAmount } = invoice.entries[dbRow.place]
      const { orderStatus_dictText, remark: orderRemark } = bill(dbRow.bill).head
      return {
        ...about,
        ...invoiceHeadToReply(invoice),
        // Else the total would tell what other warehouses have sold to the partner.
        ...(!seesWhole && { price: hiddenFigure, priceTaxTotal: hiddenFigure, invoicePrice: hiddenFigure }),
        id: `${invoice.id}-${dbRow.place}`,
        invoiceId: invoice.id,
        invoiceDate: invoice.invoiceTime,
        orderStatus_dictText,
        orderRemark,
        taxAmount,
        goodsId_dictText: about.goodsName,
        invoicableAmount: amount(figures.whole),
        nowInvoiceAmount: amount(figures.amount),
        uninvoicedAmount: amountText(invoice.voided ? 0 : figures.open),
      }
    },
    costsOf: ({ type }) => (type ? [] : [...entryPriceFields, 'taxAmount', 'invoicableAmount', 'uninvoicedAmount']),
  })

export default {
  ...withTotals(`${invoicePath}/list`, register),
  'GET /hmxInvoiceInfo/hmxInvoiceInfo/invoiceInfoQuery': views('invoiceWay', {
    [invoiceWay.goods]: entries('发票明细查询（按商品）', "line <> ''"),
    [invoiceWay.bills]: entries('发票明细查询（按单据）', "line = ''"),
  }).rows,
} satisfies Routes
