/*
 * Builds the head of an invoice for a reply, alone or together with its entries. For the entries,
 * `invoiceToReply` asks `invoiceableOf` once per bill what other invoices cover, then looks up the
 * bill or line that an entry names. One mask, chosen by the user and the kinds of bills that the
 * invoice covers, serves all entries.
 */
import { invoiceKinds, invoiceTypeTexts, invoiceWayTexts } from '@rules/bill/invoice'
import { staffName } from '../../access/books'
import { departmentName } from '../../access/departments'
import type { Call } from '../../core/api'
import { fromUnits } from '../../ledger/units'
import { partnerName } from '../../records/partners'
import { withDictText, masking } from '../bill/head'
import { invoiceableOf, uninvoicedAmount } from './invoiceable'
import type { Invoice, InvoiceEntry } from './invoices'
import { bills } from '../bill/store'
import { hidesPrices, type Trade } from '../trade/tradeWire'

/** Converts invoices for replies. Prices from purchase receipts are hidden from users who may not see costs. */

/** The fields of an invoice entry that show a price of its bill line. */
export const entryPriceFields = [
  'goodsPrice',
  'salePrice',
  'discountedUnitPrice',
  'discountAmount',
  'discountAfterPrice',
]

/**
 * The total goes out twice, as `priceTaxTotal` and as `invoicePrice`, the name that save requests
 * use for it.
 */
export function invoiceHeadToReply(invoice: Invoice) {
  const { id, revision, invoiceTime, invoiceNumber, price, taxAmount, priceTaxTotal, remark, createName } = invoice
  const { hmxCompanyId, departId, sysUserId, invoiceType, invoiceWay, createOrderDate } = invoice
  return {
    id,
    revision,
    invoiceTime,
    invoiceNumber,
    price,
    taxAmount,
    priceTaxTotal,
    remark,
    createName,
    createOrderDate,
    invoicePrice: priceTaxTotal,
    type: String(invoice.type),
    ...withDictText('invoiceStatus', Number(invoice.voided), invoice.voided ? '已作废' : '正常'),
    ...withDictText('invoiceType', invoiceType, invoiceTypeTexts[invoiceType]),
    ...withDictText('invoiceWay', invoiceWay, invoiceWayTexts[invoiceWay]),
    ...withDictText('hmxCompanyId', hmxCompanyId, partnerName(hmxCompanyId)),
    ...withDictText('departId', departId, departmentName(departId)),
    ...withDictText('sysUserId', sysUserId, staffName(sysUserId)),
  }
}

/** The whole invoice. Each entry also has the amount that other invoices cover, and the amount that is left. */
export function invoiceToReply(invoice: Invoice, call: Call) {
  const mask = masking(hidesPrices(call, invoiceKinds[invoice.type].covers))
  const ids = new Set(invoice.entries.map(({ bill }) => bill))
  // Passing `invoice.id` leaves this invoice out, so its own amounts count as open. If a bill of
  // 180 has 30 on another invoice and 100 on this one, 150 can be invoiced.
  const parts = new Map([...ids].map((id) => [id, invoiceableOf(bills.get<Trade>(id)!, invoice.id)]))

  // An empty `line` means the whole bill, and the lookup then returns the bill's figures. The
  // masked prices are spread after `about` to replace the plain ones, and the `in` test keeps
  // absent fields absent. Tax is masked for a line but not for a whole bill.
  function entryToReply({ bill, line, amount, taxAmount, about }: InvoiceEntry) {
    const part = parts.get(bill)!(line)
    return {
      ...about,
      ...Object.fromEntries(entryPriceFields.filter((name) => name in about).map((name) => [name, mask(about[name])])),
      orderId: bill,
      orderInfoId: line,
      invoiceCategory: line ? 1 : 0,
      nowInvoiceAmount: amount,
      goodsId_dictText: about.goodsName,
      taxAmount: line ? mask(taxAmount) : taxAmount,
      invoicedAmount: mask(fromUnits(part.invoiced)),
      otherInvoices: part.invoices,
      invoicableAmount: mask(fromUnits(uninvoicedAmount(part))),
    }
  }
  return { ...invoiceHeadToReply(invoice), hmxInvoiceInfoList: invoice.entries.map(entryToReply) }
}
