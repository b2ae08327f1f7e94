/*
 * Connects the invoice requests with saving, reading, voiding and browsing. Adding and editing
 * share `save`, and whole invoices go out through `invoiceToReply`, which needs the `call` to
 * decide about prices.
 */
import { invoiceKinds, invoicePath as path } from '@rules/bill/invoice'
import { requireRight } from '../../access/operations'
import { anyMember, type Call, type Routes } from '../../core/api'
import { warehouseRestriction } from '../../records/warehouses'
import { previousOrNext } from '../bill/actions'
import { invoices } from './invoices'
import { invoiceToReply } from './invoiceWire'
import { invoiceFor, invoiceSide, saveInvoice, voidInvoice } from './invoicing'

/** The routes of invoices. Input and output invoices have separate rights, so each handler checks the right itself. */

const save = anyMember((call) => invoiceToReply(saveInvoice(call, call.data), call))

/**
 * The type must be known first, since it names the menu whose right is required. The ids are
 * limited to the user's warehouses before they are counted, so position and total refer to
 * invoices that he may see.
 */
function browse(call: Call) {
  const type = invoiceSide(call.data.type)
  requireRight(call, invoiceKinds[type].menu, 'view')
  const ids = invoices.ids(type, warehouseRestriction(call).storehouseIds)
  return previousOrNext(ids.length, call, (index) => invoiceToReply(invoices.get(ids[index])!, call))
}

export default {
  [`POST ${path}/add`]: save,
  [`PUT ${path}/edit`]: save,
  [`GET ${path}/queryById`]: anyMember((call) => invoiceToReply(invoiceFor(call, 'view', call.data.id), call)),
  [`GET ${path}/invoiceCancel`]: anyMember(voidInvoice),
  [`GET ${path}/preOrNextOrder`]: anyMember(browse),
} satisfies Routes
