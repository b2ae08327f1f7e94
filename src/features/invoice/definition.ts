/*
 * Defines how invoices are read, checked, saved and printed, once for each register. Reading turns
 * a reply into an Invoice and keeps the reply's fields, except the entries, as passthrough. Saving
 * and printing spread that passthrough first and lay the current values over it, so fields that
 * are not edited here survive a save. Both take the editable head from headOf and thus agree on
 * it.
 */
import { mayEdit, mayEnter } from '@/features/bill/checks'
import type { BillDefinition, Check } from '@/features/bill/definition'
import { printedHead, type BillPrintData } from '@/features/bill/printData'
import { figure, withoutFields, readHead, records, text, type Wire } from '@/features/bill/wire'
import type { InvoiceBill } from '@/features/print/printedBill'
import {
  invoiceKinds,
  invoicePath,
  invoiceTypes,
  invoiceTypeTexts,
  invoiceWay,
  invoiceWayTexts,
} from '@rules/bill/invoice'
import { billStatus } from '@rules/bill/types'
import { round } from '@rules/exact'
import { amountsOf, entryOf, noAmounts, sumOfEntries, type Entry, type Invoice } from './invoice'

/** What differs between input and output invoices. */
export interface Register {
  /**
   * Selects the menu title and abbreviation from invoiceKinds, and goes as a string into saves and
   * browse requests.
   */
  type: number
  /** Adds fields to an entry of a save request. */
  moreFields?(entry: Entry): Wire
}

const names = { status: 'invoiceStatus', date: 'invoiceTime', number: 'invoiceNumber' }
const entriesKey = 'hmxInvoiceInfoList'

/**
 * Only the status 1 means voided. Any other value, including a missing one, is read as saved.
 */
function read(reply: Wire): Invoice {
  const invoice = {
    ...readHead(reply, names, []),
    status: figure(reply.invoiceStatus) === 1 ? billStatus.voided : billStatus.saved,
    hmxCompanyId: text(reply.hmxCompanyId),
    hmxCompanyName: text(reply.hmxCompanyId_dictText),
    invoiceNumber: text(reply.invoiceNumber),
    departId: text(reply.departId),
    invoiceType: text(reply.invoiceType),
    invoiceWay: text(reply.invoiceWay),
    invoicePrice: figure(reply.invoicePrice),
    priceTaxTotal: figure(reply.priceTaxTotal),
    price: figure(reply.price),
    taxAmount: figure(reply.taxAmount),
    entries: records(reply[entriesKey]).map(entryOf),
    passthrough: withoutFields(reply, entriesKey),
  }
  // The amounts computed from the entries replace those of the reply. With the way `none`,
  // amountsOf returns an empty object, so the amounts of the reply stay.
  return { ...invoice, ...amountsOf(invoice) }
}

function headOf(invoice: Invoice) {
  const { invoiceNumber, hmxCompanyId, invoiceType, invoiceWay, price, taxAmount, priceTaxTotal } = invoice
  return {
    invoiceTime: invoice.date,
    invoiceNumber,
    hmxCompanyId,
    invoiceType,
    invoiceWay,
    invoicePrice: figure(invoice.invoicePrice),
    price,
    taxAmount,
    priceTaxTotal,
  }
}

function write({ type, moreFields }: Register, invoice: Invoice): Wire {
  const { id, draft, revision, hmxCompanyName, departId, sysUserId, createName, createOrderDate } = invoice
  // The order matters, because later fields win. `departmentId` is a mere default that the
  // passthrough may replace, while the head and the fields after it replace the passthrough.
  // Fields from moreFields likewise win over those of the entry.
  return {
    departmentId: '',
    ...invoice.passthrough,
    ...headOf(invoice),
    id: id || undefined,
    departId: departId || undefined,
    type: String(type),
    draft,
    revision,
    hmxCompanyName,
    sysUserId,
    createName,
    createOrderDate,
    [entriesKey]: invoice.entries.map((entry) => ({ ...entry, ...moreFields?.(entry) })),
  }
}

const printedEntry = (entry: Entry) => ({
  ...entry,
  goodsName: entry.goodsName || entry.goodsId_dictText,
  invoicedAmount: entry.invoicedAmount as number,
  invoicableAmount: entry.invoicableAmount as number,
  invoicedOrderAmount: entry.invoicedAmount,
  invoicableOrderAmount: entry.invoicableAmount,
})

function printDataOf(invoice: Invoice): BillPrintData {
  // A way without a text of its own is printed like `none`.
  const way = invoiceWayTexts[invoice.invoiceWay] ?? invoiceWayTexts[invoiceWay.none]
  return {
    billId: invoice.id,
    billType: `发票信息${way}` as InvoiceBill['billType'],
    head: {
      ...invoice.passthrough,
      ...printedHead(invoice),
      ...headOf(invoice),
      hmxCompanyId_dictText: invoice.hmxCompanyName,
      invoiceType_dictText: invoiceTypeTexts[invoice.invoiceType],
      invoiceWay_dictText: way,
    },
    lines: invoice.entries.map(printedEntry),
  }
}

/**
 * Returns the refusal, or false if the amounts agree. It runs after the check for a positive
 * amount. The amount may be typed text, so it is converted before it is compared: '113.00' matches
 * entries that add up to 113, but '113.01' is refused. With the way `none` there is no sum to
 * compare with, so the typed total including tax is used instead.
 */
const amountsMatch: Check<Invoice> = ({ invoiceWay: way, invoicePrice, priceTaxTotal, entries }) => {
  if (way === invoiceWay.none)
    return figure(invoicePrice) !== priceTaxTotal && '开票金额不等于价税合计金额，请输入！！！'
  if (!entries.length) return '请添加发票明细！'
  // One positive entry is enough. The others may stay at 0.
  if (!entries.some(({ nowInvoiceAmount }) => nowInvoiceAmount > 0)) return '请填写有效的本次开票金额！'
  return sumOfEntries(entries) !== round(figure(invoicePrice), 2) && '开票金额不等于明细金额，请重新输入！！！'
}

export function invoiceDefinition(register: Register): BillDefinition<Invoice> {
  const { menu, abbr } = invoiceKinds[register.type]
  return {
    kind: { name: menu, menu, abbr, path: invoicePath, more: 'faPiao' },
    // Builds a new object on each call, so that two new invoices do not share one array of
    // entries.
    blank: () => ({
      hmxCompanyId: '',
      hmxCompanyName: '',
      invoiceNumber: '',
      departId: '',
      invoiceType: invoiceTypes.ordinary,
      invoiceWay: invoiceWay.goods,
      ...noAmounts(),
    }),
    read,
    write: (invoice) => write(register, invoice),
    requests: {
      read: 'queryById',
      edit: 'PUT',
      browse: ['preOrNextOrder', ({ id }) => ({ type: String(register.type), invoiceId: id || undefined })],
    },
    checks: [
      mayEdit,
      mayEnter,
      ({ date }) => !date && '开票日期不能为空！',
      ({ invoiceNumber }) => !invoiceNumber && '发票号码不能为空！',
      ({ hmxCompanyId }) => !hmxCompanyId && '供应商不能为空，请选择！',
      ({ invoicePrice }) => (!invoicePrice ? '开票金额不能为空！' : figure(invoicePrice) <= 0 && '开票金额必须大于0！'),
      amountsMatch,
    ],
    commands: {},
    // Prints the invoice that stored() returns and ignores the one passed in.
    printData: (_invoice, stored) => printDataOf(stored()),
  }
}
