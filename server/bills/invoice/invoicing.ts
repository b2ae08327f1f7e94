import type { Operation } from '@rules/menus'
import {
  invoiceKinds,
  invoiceSides,
  invoiceTypeTexts,
  invoiceWay,
  splitByRates,
  splitOf,
  taxWithin,
} from '@rules/bill/invoice'
import { billStatus, type BillLine } from '@rules/bill/types'
import { accAddMoreParam, hiddenFigure } from '@rules/exact'
import { staff } from '../../access/books'
import { requireRight, noteOperation } from '../../access/operations'
import { departments } from '../../access/departments'
import { Refusal, type Call } from '../../core/api'
import { field, read, type Read } from '../../core/input'
import { now } from '../../core/time'
import { splitByWeight, fromUnits, toUnits } from '../../ledger/units'
import { isOutdated } from '../../records/masters'
import { partners } from '../../records/partners'
import { amountField } from '../money/amountLines'
import { refuseManyLines } from '../bill/access'
import { requireAllWarehouses } from '../bill/checks'
import { familyOf } from '../bill/family'
import type { RequestRecord } from '../bill/head'
import { discountedAmount, invoiceableOf } from './invoiceable'
import { invoices, type Invoice, type InvoiceEntry } from './invoices'
import { nameOfUser } from '../bill/processLog'
import { decimalPlaces } from '../lines/pricedLines'
import { refuseStoppedHandler } from '../bill/stopped'
import { bills, increaseCounter, type StoredBill } from '../bill/store'
import type { Trade } from '../trade/tradeWire'

/** Saves and voids invoices. A bill may be invoiced beyond its amount; the reports show that. */

export const invoiceSide = field.oneOf('发票类别', Object.values(invoiceSides))

const headFields = {
  type: invoiceSide,
  draft: field.text('发票'),
  invoiceTime: field.required(field.day('开票日期'), '开票日期不能为空！'),
  invoiceNumber: field.required(field.text('发票号码', 50), '发票号码不能为空！'),
  invoiceType: field.oneOf('发票类型', Object.keys(invoiceTypeTexts)),
  invoiceWay: field.oneOf('开票方式', Object.values(invoiceWay)),
  hmxCompanyId: field.required(field.id('往来单位', partners), '供应商不能为空，请选择！'),
  departId: field.id('部门', departments),
  sysUserId: field.id('经手人', staff),
  remark: field.text('备注'),
}

const entryFields = {
  orderId: field.text('单据'),
  orderInfoId: field.text('商品行'),
  goodsId: field.text('商品'),
  nowInvoiceAmount: amountField('本次开票金额'),
  /** Missing if the tax of the bill is hidden from the user. */
  taxAmount: (sent: unknown) => (sent === hiddenFigure ? undefined : amountField('税额')(sent)),
  /** What other invoices covered when the user chose the entry. Missing if it is hidden from him. */
  invoicedAmount: field.optional(field.money('已开票金额')),
  /** What was left then. The sum of both is the amount that the bill or line had. */
  invoicableAmount: field.optional(field.money('可开票金额')),
  /** How many these were. It is not hidden. */
  otherInvoices: field.optional(field.figure('已开发票数')),
}

const moneyFields = {
  invoicePrice: field.required(amountField('开票金额'), '开票金额必须大于0！'),
  taxAmount: amountField('税额'),
  hmxInvoiceInfoList: field.list('发票明细', field.record('发票明细', entryFields)),
}

type InvoiceHead = Read<typeof headFields>
type SentEntry = Read<typeof entryFields>

const checkWarehouses = (bill: StoredBill, call: Call) => requireAllWarehouses(familyOf(bill.kind).columns(bill), call)

/**
 * Finds a bill that an invoice covers, and refuses it if it cannot be invoiced. What the invoice itself covered before
 * counts as open.
 */
function coveredBill(id: string, { type, hmxCompanyId }: InvoiceHead, call: Call, invoiceId: string) {
  const bill = bills.get<Trade>(id)
  if (bill?.kind !== invoiceKinds[type].covers) throw new Refusal('开票的单据不存在')
  if (bill.status !== billStatus.audited) throw new Refusal(`单据${bill.orderNumber}不是已审核的单据，不能开票`)
  if (bill.hmxCompanyId !== hmxCompanyId) throw new Refusal(`单据${bill.orderNumber}不是该往来单位的单据`)
  checkWarehouses(bill, call)
  return { bill, partOf: invoiceableOf(bill, invoiceId) }
}

/** The line of a bill that an entry covers. If the entry has no line id, it is the first line with its goods. */
function coveredLine({ lines, orderNumber }: StoredBill<Trade>, { orderInfoId, goodsId }: SentEntry): BillLine {
  const line = lines.find((one) => (orderInfoId ? one.id === orderInfoId : one.goodsId === goodsId))
  if (!line) throw new Refusal(`单据${orderNumber}没有所选的商品`)
  return line
}

const aboutBill = ({ due, remark }: StoredBill<Trade>) => ({ discountAmount: due, discountAfterPrice: due, remark })

function aboutLine(line: BillLine) {
  const { goodsId, goodsName, goodsNumber, goodsCode, number, salePrice, taxRate, remark } = line
  return {
    goodsId,
    goodsName,
    goodsNumber,
    goodsCode,
    number,
    salePrice,
    taxRate,
    remark,
    goodsNorms: line.norms,
    goodsUnit: line.unit,
    goodsPrice: salePrice,
    discountedUnitPrice: line.discountUnitPrice,
    discountAmount: discountedAmount(line),
  }
}

function entriesOf(sent: SentEntry[], head: InvoiceHead, call: Call, id = ''): InvoiceEntry[] {
  const ids = new Set(sent.map(({ orderId }) => orderId))
  refuseManyLines([...ids])
  const covered = new Map([...ids].map((orderId) => [orderId, coveredBill(orderId, head, call, id)]))
  return sent.map((entry) => {
    const { bill, partOf } = covered.get(entry.orderId)!
    const line = head.invoiceWay === invoiceWay.goods ? coveredLine(bill, entry) : undefined
    const part = partOf(line?.id)
    // Else two users who invoice the same bill at once would invoice its amount twice.
    const { invoicedAmount = fromUnits(part.invoiced), otherInvoices = part.invoices, invoicableAmount } = entry
    if (part.invoiced > toUnits(invoicedAmount) || part.invoices > otherInvoices)
      throw new Refusal(`单据${bill.orderNumber}刚刚已被他人开票，请删除它的明细后重新添加`)
    if (invoicableAmount !== undefined && toUnits(invoicedAmount) + toUnits(invoicableAmount) !== part.whole)
      throw new Refusal(`单据${bill.orderNumber}的金额已被修改，请删除它的明细后重新添加`)
    return {
      bill: bill.id,
      line: line?.id ?? '',
      amount: entry.nowInvoiceAmount,
      taxAmount: line ? taxWithin(entry.nowInvoiceAmount, line.taxRate) : fromUnits(part.tax),
      about: { orderNumber: bill.orderNumber, orderTime: bill.date, ...(line ? aboutLine(line) : aboutBill(bill)) },
    }
  })
}

/** Splits the tax of an invoice among its entries, so that their taxes add up to it. */
function withSharedTax(entries: InvoiceEntry[], tax: number): InvoiceEntry[] {
  const taxed = entries.some(({ taxAmount }) => taxAmount)
  const weights = entries.map(({ taxAmount, amount }) => toUnits(taxed ? taxAmount : amount))
  return splitByWeight(toUnits(tax), weights).map((share, index) => ({
    ...entries[index],
    taxAmount: fromUnits(share),
  }))
}

/**
 * The tax of an invoice for whole bills. The page adds up the taxes of the bills. If some of them are hidden from the
 * user, it cannot, and the server does so, unless he has typed another tax.
 */
function taxOfBills(typed: number, sent: SentEntry[], entries: InvoiceEntry[]): number {
  const visible = accAddMoreParam(sent.map(({ taxAmount }) => taxAmount))
  const all = accAddMoreParam(sent.map(({ taxAmount }, index) => taxAmount ?? entries[index].taxAmount))
  return typed === visible ? all : typed
}

function moneyOf(body: RequestRecord, head: InvoiceHead, call: Call, id?: string) {
  const { invoicePrice, taxAmount, hmxInvoiceInfoList } = read(moneyFields, body)
  const places = decimalPlaces('price')
  const refuseHighTax = (tax: number) => {
    if (tax > invoicePrice) throw new Refusal('税额不能大于价税合计，请修改税额')
  }
  refuseHighTax(taxAmount)
  if (head.invoiceWay === invoiceWay.none) return { ...splitOf(invoicePrice, taxAmount, places), entries: [] }

  const entries = entriesOf(hmxInvoiceInfoList, head, call, id)
  if (accAddMoreParam(entries.map(({ amount }) => amount)) !== invoicePrice)
    throw new Refusal('开票金额不等于明细金额，请重新输入！！！')
  if (head.invoiceWay === invoiceWay.bills) {
    const tax = taxOfBills(taxAmount, hmxInvoiceInfoList, entries)
    refuseHighTax(tax)
    return { ...splitOf(invoicePrice, tax, places), entries: withSharedTax(entries, tax) }
  }
  const rated = entries.map(({ amount, about }) => ({ amount, taxRate: about.taxRate! }))
  const split = splitByRates(rated, places)
  return { ...split, entries: withSharedTax(entries, split.taxAmount) }
}

/** Finds an invoice and checks the user's right to it. */
export function invoiceFor(call: Call, right: Operation, id: unknown): Invoice {
  const invoice = field.found('发票', invoices)(id)
  requireRight(call, invoiceKinds[invoice.type].menu, right)
  noteOperation(call, { subject: invoice.invoiceNumber })
  for (const covered of new Set(invoice.entries.map(({ bill }) => bill))) checkWarehouses(bills.get(covered)!, call)
  return invoice
}

/** Refuses a change of an invoice that somebody else has changed since the page read this revision of it. */
function refuseOutdatedInvoice(stored: Invoice, sent: unknown, draft = ''): void {
  const revision = field.figure('发票版本')(sent) || undefined
  if (isOutdated(stored, { revision, draft })) throw new Refusal('发票已被修改，请重新打开后再操作')
}

/** Finds the stored invoice that a save changes, and checks the user's right to it; undefined for a new invoice. */
function storedFor(call: Call, body: RequestRecord, { type, draft }: InvoiceHead): Invoice | undefined {
  if (!body.id) requireRight(call, invoiceKinds[type].menu, 'enter')
  // If the reply to the first request was lost, the phone sends it again with the same draft name.
  const stored = body.id ? invoiceFor(call, 'edit', body.id) : invoices.drafted(draft)
  if (!stored) return
  if (stored.voided || stored.type !== type) throw new Refusal('当前状态不支持修改操作！')
  if (!body.id && stored.draft !== draft) throw new Refusal('发票已经保存，并已被他人修改，请从发票列表重新打开')
  refuseOutdatedInvoice(stored, body.revision, draft)
  return stored
}

export function saveInvoice(call: Call, body: RequestRecord, time = now()): Invoice {
  const head = read(headFields, body)
  const stored = storedFor(call, body, head)
  refuseStoppedHandler(head.sysUserId, stored?.sysUserId)
  noteOperation(call, { subject: head.invoiceNumber })
  return invoices.put({
    ...head,
    ...moneyOf(body, head, call, stored?.id),
    id: stored?.id ?? String(increaseCounter('invoice')),
    revision: (stored?.revision ?? 0) + 1,
    voided: false,
    createName: stored?.createName ?? nameOfUser(call),
    createOrderDate: stored?.createOrderDate ?? time,
  })
}

export function voidInvoice(call: Call): void {
  const invoice = invoiceFor(call, 'cancel', call.data.invoiceId)
  if (invoice.voided) throw new Refusal('发票已作废')
  refuseOutdatedInvoice(invoice, call.data.revision)
  invoices.put({ ...invoice, voided: true })
}
