/*
 * Maps bills between the field names of requests and replies and one internal shape, so the same
 * code serves each kind of bill whose TradeNames it is given. On the way in, readTrade builds the
 * bill and the user's consent; totals, partner name and checks are added by the family in
 * tradeFamily.ts. On the way out, tradeToReply joins the converted head, lines, payment and
 * logistics. Prices of purchases pass through a mask that depends on the caller's right to see
 * costs. No state is kept between calls.
 */
import { closingTexts, sumOfLines } from '@rules/bill/amounts'
import { billKinds } from '@rules/bill/kinds'
import { billTypes, carrierItems } from '@rules/bill/numbers'
import { executionTexts } from '@rules/bill/status'
import type { BillLine, Logistics, Side, TradeBill } from '@rules/bill/types'
import { accSubMoreParam } from '@rules/exact'
import { seesCosts } from '../../access/books'
import { Refusal, text, type Call } from '../../core/api'
import { field, read } from '../../core/input'
import { carrierName, carriers } from '../../records/carriers'
import { accountName } from '../../records/moneyAccounts'
import { partnerName, partners } from '../../records/partners'
import { warehouseName, warehouses } from '../../records/warehouses'
import { callersIn } from '../lines/callers'
import { progressIn } from '../bill/execution'
import type { Entered } from '../bill/family'
import { linesField } from '../lines/goodsLines'
import { withDictText, masking, nestedRecord, readConsent, readHead, commonHeadToReply } from '../bill/head'
import { yesAsZero, zeroIsYes, type HeadNames, type Mask, type RequestRecord } from '../bill/head'
import { readShares, sharesToReply } from '../money/payments'
import { pricedLineConverter, readPricedLine } from '../lines/pricedLines'
import { rebateLeft, withCalledRebates } from './rebates'
import type { Head, StoredBill } from '../bill/store'
import { cashSign } from './tradePosting'

/** Reads purchase and sales bills from requests, and converts them for replies. */

/** The field names of a kind of bill in requests and replies. */
export interface TradeNames extends HeadNames {
  /** The key of the head and, within the head, that of the lines. */
  head: string
  lines: string
  /** The field with the type of bill, where several kinds share a path. */
  type?: string
  execution: string
  /** The warehouse; on an exchange, the one into which goods come. */
  storehouse: string
  /** On an exchange, the warehouse that goods leave. */
  outStorehouse?: string
  /**
   * When a request leaves this field out, the rate is taken as 100.
   */
  discountRate: string
  rebate: string
  /**
   * readTrade takes only the rebate and the paid amount from the request. Total, due and owed are
   * worked out from the lines by billAmounts and go out under these names.
   */
  total: string
  due: string
  paid: string
  owed: string
  /** The field of a line that is "1" for incoming and "2" for outgoing goods. */
  side?: string
  /** Only for orders and plans: the field of their due date. */
  order?: { dueDate: string }
  /** The fields of the executed and the open quantity of a line. */
  progress?: { executed: string; open: string }
}

export type Trade = TradeBill & {
  /** `invoiceType` and `callType` are only stored and returned. */
  invoiceType?: string
  callType?: string
  /**
   * The server generates the bill from an order, so its prices are right even if the user may not see them. Not stored.
   */
  isGenerated?: boolean
  /** How much of the rebate belongs to each of several called-in bills, in ledger units by their ids. */
  rebateParts?: Record<string, number>
}

/**
 * The kinds whose lines come in when the bill has a side field but is no exchange. Other such
 * kinds get 'out'.
 */
const incoming = [billTypes.receipt, billTypes.salesReturn]

/** Purchase prices are costs. A user who may not see costs can enter purchase bills, but neither see nor set prices. */
export const hidesPrices = ({ member }: Call, kind: number) => billKinds[kind].trade === 'buys' && !seesCosts(member)

/**
 * The sender chooses the direction only on kinds with `returned` set. For the others the kind
 * decides, and what the line says is ignored, so a request cannot turn a delivery into a receipt.
 * Kinds without a side field get 'none'.
 */
function sideOf(line: RequestRecord, kind: number, { side }: TradeNames): Side {
  if (!side) return 'none'
  if (!billKinds[kind].returned) return incoming.includes(kind) ? 'in' : 'out'
  return field.oneOf('换货方向', ['1', '2'])(line[side]) === '1' ? 'in' : 'out'
}

/** Reads the rows of a payment. Pages send their amounts with different signs, so the caller names the sign. */
const readPayment = (moneyPart: unknown, sign = 1) =>
  readShares(moneyPart).map((share) => ({ ...share, price: sign * Math.abs(share.price) }))

/**
 * The freight charge and the amount that the carrier collects or pays for the partner are separate
 * sums: tradePosting books the first as an expense and moves the second between partner and
 * carrier.
 */
const logisticsFields = {
  hmxExpressId: field.id('物流公司', carriers),
  expressNumber: field.text('物流单号'),
  expressPrice: field.money('物流运费'),
  expressPayPrice: field.money('物流代收代付金额'),
}

/**
 * Most fields come from the head, but the rows of the freight payment are nested in a separate
 * part of the body. Any payment status other than "1" counts as unpaid. If it is paid,
 * checkLogistics requires these rows to add up to the freight.
 */
const readLogistics = (head: RequestRecord, body: RequestRecord): Logistics => ({
  ...read(logisticsFields, head),
  expressPayStatus: text(head.expressPayStatus) === '1',
  accounts: readPayment(nestedRecord(body.hmxExpressDetailVo).collectionPayPage),
})

const headFields = {
  hmxCompanyId: field.id('往来单位', partners),
  invoiceType: field.optional(field.text('发票类型')),
  callType: field.optional(field.text('调用的单据类型')),
}

/**
 * Both warehouses are read before the lines, because readLine falls back on them.
 */
export function readTrade(body: RequestRecord, kind: number, names: TradeNames) {
  const head = nestedRecord(body[names.head])
  const { order, outStorehouse } = names
  const warehouse = field.id('仓库', warehouses)
  const hmxStorehouseId = warehouse(head[names.storehouse])
  const hmxOutStorehouseId = outStorehouse ? warehouse(head[outStorehouse]) : ''
  // Used for the head and for each line. Kinds without `order` get an empty date, whatever the
  // request holds.
  const dueDate = (record: RequestRecord) => (order ? field.day('交货日期')(record[order.dueDate]) : '')

  function readLine(sent: RequestRecord): BillLine {
    const line = readPricedLine(sent, sideOf(sent, kind, names))
    // A warehouse named on the line wins. On an exchange with A for incoming and B for outgoing
    // goods, an outgoing line without its own warehouse gets B and an incoming one A. Without a
    // warehouse for outgoing goods, A serves both.
    const warehouseOfBill = (line.side === 'out' && hmxOutStorehouseId) || hmxStorehouseId
    // An empty date becomes undefined, so that a line without a due date has no value at all.
    return { ...line, hmxStorehouseId: line.hmxStorehouseId || warehouseOfBill, dueDate: dueDate(sent) || undefined }
  }
  // Only a missing or malformed list is refused here; an empty array goes on to linesField.
  if (!Array.isArray(head[names.lines])) throw new Refusal('商品不能为空，请选择商品！')
  const lines = linesField(readLine)(head[names.lines])
  // Read ahead of the bill because its sign is given to the account rows. With -50 paid, a row
  // sent as 50 or -50 is read as -50, so the rows can add up to the paid amount, as checkMoney
  // demands.
  const paid = field.money('本次收付金额')(head[names.paid])
  // The partner's name stays empty here, since compute fills it in from the partner's id.
  // Logistics are read only for kinds that are neither orders nor exchanges, and only if the head
  // says that there are any; otherwise they are null, which later code takes as "no freight to
  // check or book".
  const bill: Entered<Trade> = {
    ...readHead(head, body, names),
    ...read(headFields, head),
    hmxCompanyName: '',
    hmxStorehouseId,
    hmxOutStorehouseId,
    dueDate: dueDate(head),
    lines,
    paid,
    discountRate: field.optional(field.figure('整单折扣'))(head[names.discountRate]) ?? 100,
    rebate: field.money('整单优惠')(head[names.rebate]),
    accounts: readPayment(body.collectionPayPage, paid < 0 ? -1 : 1),
    logistics: !order && !outStorehouse && zeroIsYes(head.expressStatus) ? readLogistics(head, body) : null,
  }
  // One line with the flag gives consent for the whole bill: checkPrices then skips its comparison
  // with cost for all lines. The flag from the lines is placed last, so it replaces one of the
  // same name from the head.
  return { bill, consent: { ...readConsent(head), compulsory: lines.some((line) => line.compulsory) } }
}

/**
 * A bill without logistics still gets every field, with empty texts and zeros, and "2" for the
 * payment status. Only the amount collected or paid for the partner is masked; the freight is
 * shown to everyone.
 */
function logisticsInHead(logistics: Logistics | null, mask: Mask) {
  const { hmxExpressId = '', expressNumber = '', expressPrice = 0, expressPayPrice = 0 } = logistics ?? {}
  return {
    ...withDictText('hmxExpressId', hmxExpressId, carrierName(hmxExpressId)),
    expressNumber,
    expressPrice,
    expressPayPrice: mask(expressPayPrice),
    expressStatus: yesAsZero(Boolean(logistics)),
    expressPayStatus: logistics?.expressPayStatus ? '1' : '2',
  }
}

/**
 * Needs no lines, so it also serves replies that consist of heads alone. Orders end with their due
 * and finishing dates, other kinds with the logistics fields.
 */
export function tradeHeadToReply(head: Head<Trade>, call: Call, names: TradeNames) {
  const { kind, hmxCompanyId, hmxStorehouseId, hmxOutStorehouseId, closingStatus, invoiceType, callType } = head
  const mask = masking(hidesPrices(call, kind))
  // Pairs each amount's field name for this kind with its masked value; the pairs become
  // properties of the reply below.
  const amounts = (['rebate', 'total', 'due', 'paid', 'owed'] as const).map((name) => [names[name], mask(head[name])])
  return {
    ...commonHeadToReply(head, names),
    ...Object.fromEntries(amounts),
    hmxAccountBookId: call.book.id,
    invoiceType,
    callType,
    [names.discountRate]: head.discountRate,
    ...withDictText('hmxCompanyId', hmxCompanyId, partnerName(hmxCompanyId)),
    ...withDictText(names.storehouse, hmxStorehouseId, warehouseName(hmxStorehouseId)),
    ...(names.outStorehouse &&
      withDictText(names.outStorehouse, hmxOutStorehouseId, warehouseName(hmxOutStorehouseId))),
    ...(names.type && withDictText(names.type, String(kind), billKinds[kind].name)),
    ...withDictText(names.execution, head.execution, executionTexts[head.execution]),
    ...withDictText('closingStatus', closingStatus, closingTexts[closingStatus]),
    bankName: head.accounts.map(({ bankId }) => accountName(bankId)).join(';'),
    ...(names.order
      ? { [names.order.dueDate]: head.dueDate, finishTime: head.finished, finishDate: head.finished }
      : logisticsInHead(head.logistics, mask)),
  }
}

export function tradeLinesToReply(bill: StoredBill<Trade>, call: Call, { side, order, progress }: TradeNames) {
  const lineToReply = pricedLineConverter(bill.id, call, masking(hidesPrices(call, bill.kind)))
  // Undefined for kinds without progress fields. Then lineProgress is undefined for each line as
  // well, and the fields that depend on it are left out or undefined.
  const progressOf = progress && progressIn(bill)
  const callersOf = callersIn(bill)
  const isHidden = hidesPrices(call, bill.kind)
  // Whoever may not see prices gets neither rebate figure, as both would reveal amounts. The empty
  // array leaves both undefined, and the lookups below then yield undefined.
  const [left, calling] = isHidden ? [] : [rebateLeft(bill.id), withCalledRebates(bill)]
  // The index links a line to its entry in `calling`, so both lists must keep the same order. The
  // due date is taken out of the line so that it appears only under the name that orders use for
  // it.
  return bill.lines.map(({ dueDate, ...line }, index) => {
    const lineProgress = progressOf?.(line)
    return {
      ...lineToReply(lineProgress ? { ...line, attributeOrderInfoRequest: lineProgress.cells } : line),
      hmxAccountBookId: call.book.id,
      ...(side && { [side]: line.side === 'in' ? '1' : '2' }),
      ...(order && { [order.dueDate]: dueDate, terminationQuantity: lineProgress?.terminated }),
      ...(lineProgress && { [progress!.executed]: lineProgress.executed, [progress!.open]: lineProgress.open }),
      calledIn: callersOf(line),
      rebateLeft: left?.get(line.id),
      calledRebate: calling?.[index].calledRebate,
    }
  })
}

/**
 * One bill yields several records in a reply. The suffix keeps their ids apart, such as "7-money"
 * and "7-freight" for bill 7, while orderId leads back to the bill.
 */
const recordFields = ({ id }: Head<Trade>, name: string) => ({ id: `${id}-${name}`, orderId: id })

/** Converts the payment for a reply. The amounts of a deposit are negative. */
export function paymentToReply(bill: Head<Trade>, { order }: TradeNames, mask: Mask) {
  const { kind, hmxCompanyId, due, paid, accounts, logistics, closingStatus } = bill
  const record = {
    ...recordFields(bill, 'money'),
    companyId: hmxCompanyId,
    payType: billKinds[kind].trade === 'buys' ? 2 : 1,
  }
  // Copies the rows instead of changing them, since they belong to the bill.
  const rows = accounts.map((share) => ({ ...share, price: order ? -share.price : share.price }))
  // A deposit of 200 on an order gives a price of 0 and -200 as both receivable and balance.
  // Another bill with 500 due, of which the carrier handles 80, shows 500 as receivable and 420 as
  // balance.
  return {
    ...record,
    orderType: String(kind),
    companyType: '2',
    status: closingStatus,
    price: mask(order ? 0 : paid),
    receivablePrice: mask(order ? -paid : due),
    balance: mask(order ? -paid : accSubMoreParam([due, logistics?.expressPayPrice])),
    hmxCollectionPayInfoList: sharesToReply(rows, record, mask),
  }
}

function logisticsToReply(bill: Head<Trade>, mask: Mask) {
  if (!bill.logistics) return { hmxExpressDetailVo: null, expressCollectionPayPage: null }
  const { hmxExpressId, expressNumber, expressPrice, expressPayStatus, expressPayPrice, accounts } = bill.logistics
  // The carrier collects where money comes in, as on sales and purchase returns, and pays where it
  // goes out. This picks the name of the price field and the type of the carrier's record.
  const collects = cashSign(bill) > 0
  const price = mask(expressPayPrice)
  const freight = {
    hmxExpressId,
    expressNumber,
    expressPrice,
    receivablePrice: expressPrice,
    isPay: expressPayStatus ? '1' : '2',
  }
  // Freight is owed to the carrier, so the carrier takes the partner's place as the company of
  // this record and its payment rows.
  const freightRecord = { ...recordFields(bill, 'freight'), companyId: hmxExpressId }
  const hmxExpressDetail = {
    ...recordFields(bill, 'logistics'),
    ...freight,
    orderType: String(bill.kind),
    price,
    [collects ? 'collectionPrice' : 'payPrice']: price,
    bankId: accounts.map(({ bankId }) => bankId).join(),
  }
  // Freight is either settled in full or fully open. Freight of 30 gives a balance of 0 and a
  // settlement of 30 once paid, and the reverse before.
  const collectionPayPage = {
    ...freightRecord,
    ...freight,
    orderType: String(carrierItems.freight),
    balance: expressPayStatus ? 0 : expressPrice,
    settlementPrice: expressPayStatus ? expressPrice : 0,
    hmxCollectionPayInfoList: sharesToReply(accounts, freightRecord),
  }
  const carrierPayment = {
    ...recordFields(bill, 'carrier'),
    companyId: hmxExpressId,
    price,
    receivablePrice: price,
    balance: price,
    orderType: String(collects ? carrierItems.collects : carrierItems.pays),
  }
  // Tests the stored amounts, not the masked ones, so a record appears whenever there is an
  // amount, even if the user cannot see how much. For a zero amount it is null.
  return {
    hmxExpressDetailVo: { hmxExpressDetail, collectionPayPage: expressPrice ? collectionPayPage : null },
    expressCollectionPayPage: expressPayPrice ? carrierPayment : null,
  }
}

export function tradeToReply(bill: StoredBill<Trade>, call: Call, names: TradeNames) {
  const mask = masking(hidesPrices(call, bill.kind))
  // Sums the lines of one direction. Only exchanges show these sums, and they are masked like the
  // other amounts.
  const sumOf = (side: Side) => mask(sumOfLines(bill.lines, side))
  return {
    [names.head]: {
      ...tradeHeadToReply(bill, call, names),
      ...(names.outStorehouse && { InAllPrice: sumOf('in'), OutAllPrice: sumOf('out') }),
      [names.lines]: tradeLinesToReply(bill, call, names),
    },
    collectionPayPage: paymentToReply(bill, names, mask),
    ...(!names.order && logisticsToReply(bill, mask)),
    extendFields: bill.extendFields,
  }
}
