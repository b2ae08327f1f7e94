import { closingTexts } from '@rules/bill/amounts'
import { billKinds } from '@rules/bill/kinds'
import { executionTexts, getOrderStatusText } from '@rules/bill/status'
import { billStatus, execution as executions, type BillLine, type TradeBill } from '@rules/bill/types'
import { round } from '@rules/exact'
import { bills, type Head } from '../bills/bill/store'
import type { Trade } from '../bills/trade/tradeWire'
import { sql } from '../core/database'
import { moneyAccounts } from '../records/moneyAccounts'
import { aboutGoods, aboutHandler, aboutPartner, aboutWarehouse, extensions } from './groupings'
import type { DbRow } from './selection'
import { amount } from './formats'

/** Writes bills and their lines as rows of a list. Pages use different fields for one value, so it is in all of them. */

const invoiceTexts = ['不开票', '收据', '普通发票', '增值税专票']
const yesOrNo = (flag: unknown) => (flag ? '是' : '否')

/** One value in several fields, whose names are separated by blanks. */
const underNames = (names: string, value: unknown) => Object.fromEntries(names.split(' ').map((name) => [name, value]))

/** The head of any bill. Each kind has only some of these fields. */
type AnyBill = Partial<Head<Trade>>

export const isAudited = ({ status }: DbRow) => status === billStatus.audited
/** The open amount. Only audited bills have one, whatever the table says. */
export const openAmountOf = (dbRow: DbRow): number => (isAudited(dbRow) ? dbRow.owed : 0)

function statusFields(dbRow: DbRow) {
  const { status, execution, closing } = dbRow
  const ifAudited = (text: string) => (isAudited(dbRow) ? text : '')
  const progress = execution === executions.open ? ifAudited(executionTexts[execution]) : executionTexts[execution]
  return {
    ...underNames('orderStatus buyOrderStatus orderState purchaseOrderStatus billStatus', status),
    ...underNames(
      'orderStatus_dictText buyOrderStatus_dictText orderState_dictText purchaseOrderStatus_dictText billStatus_dictText',
      getOrderStatusText(status),
    ),
    ...underNames('status performState', execution),
    ...underNames('status_dictText performState_dictText', progress),
    closingStatus: String(closing),
    closingStatus_dictText: status === billStatus.voided ? '已作废' : ifAudited(closingTexts[closing]),
    collectionState_dictText: ifAudited(['未收款', '部分收款', '已收款'][Number(closing) || 0]),
  }
}

const dateFields = ({ date, dueDate, finished }: DbRow) => ({
  ...underNames('orderTime outTime putTime billDate createTime', date),
  ...underNames('deliverTime arrivalTime', dueDate),
  ...underNames('finishTime finishDate', finished),
})

const amountFields = (dbRow: DbRow, { discountRate, accounts, logistics }: AnyBill) => ({
  ...underNames('allPrice orderAllPrice', amount(dbRow.total)),
  ...underNames('billAccount receivablePrice purchaseOrderPrice', amount(dbRow.due)),
  ...underNames('rebatePrice orderDiscountPrice', amount(dbRow.rebate)),
  ...underNames('discountRate orderRebate', discountRate),
  ...underNames('payPrice collectionPrice depositPrice', amount(dbRow.paid)),
  owePrice: amount(openAmountOf(dbRow)),
  payDate: dbRow.paid ? dbRow.date : '',
  bankName: accounts?.map(({ bankId }) => moneyAccounts.get(bankId)?.bankName).join(';'),
  expressPayPrice: logistics?.expressPayPrice ?? 0,
})

const longestSummary = 200

/** The summary of a bill names all its goods, up to thousands. Lists show its beginning, since each row repeats it. */
const shortened = (summary = '') => (summary.length > longestSummary ? `${summary.slice(0, longestSummary)}…` : summary)

/** The warehouse of a bill. A sales exchange has two, of which it is the one that the new goods leave. */
const mainWarehouse = ({ kind, storehouse, outStorehouse }: DbRow): string =>
  (billKinds[kind].trade === 'sells' && outStorehouse) || storehouse

/** The fields of a bill. */
function headRow(dbRow: DbRow, bill: AnyBill): Record<string, unknown> {
  const { id, kind, number, partner, handler } = dbRow
  return {
    id: String(id),
    orderId: String(id),
    hmxExpressId: dbRow.carrier,
    ...underNames('orderNumber billNumber', number),
    ...underNames('orderType buyType billType', String(kind)),
    ...underNames('orderType_dictText buyType_dictText billType_dictText', billKinds[kind].name),
    ...aboutPartner(partner),
    ...aboutHandler(handler),
    ...aboutWarehouse(mainWarehouse(dbRow)),
    ...statusFields(dbRow),
    ...dateFields(dbRow),
    ...amountFields(dbRow, bill),
    // In this flag, "0" means yes.
    isReplacementOrder: bill.isSupplement ? '0' : '1',
    ...underNames('isReplacementOrder_dictText isSupplement_dictText', yesOrNo(bill.isSupplement)),
    ...underNames('createName createUserName createUserId_dictText', bill.createName),
    createOrderDate: bill.createOrderDate,
    verifyDate: bill.auditTime,
    verifyId_dictText: bill.auditName,
    invoiceType_dictText: invoiceTexts[Number(bill.invoiceType ?? 0)],
    summary: shortened(bill.summary),
    remark: bill.remark,
    postscript: bill.postscript,
    orderExtendFields: bill.extendFields,
  }
}

/** Rounds a unit price, which may have many decimals if the unit is a small part of a box. */
const unitPrice = (price?: number) => price && round(price, 4)

/** The fields of a goods line. */
function lineRow(line: BillLine) {
  const { goodsName, norms, goodsCode, unit, number, discountRate, discountUnitPrice, taxRate, taxUnitPrice } = line
  const { outerGoodsName, outerGoodsNumber, outerGoodsSpecs, outerGoodsUnit, taxPrice, allPrice, remark } = line
  const goods = aboutGoods(line.goodsId)
  return {
    ...goods,
    ...aboutWarehouse(line.hmxStorehouseId),
    ...underNames('goodsName goodsId_dictText', goods.goodsName ?? goodsName),
    norms: norms || goods.norms,
    goodsCode: goodsCode || goods.goodsCode,
    unit,
    number,
    remark,
    ...underNames('goodsPrice salePrice', unitPrice(line.salePrice)),
    discountUnitPrice: unitPrice(discountUnitPrice),
    taxUnitPrice: unitPrice(taxUnitPrice),
    discountRate,
    taxRate,
    taxPrice,
    allPrice,
    ...underNames('isGift_dictText isGive_dictText', yesOrNo(line.isGive)),
    outerGoodsName,
    outerGoodsNumber,
    outerGoodsSpecs,
    outerGoodsUnit,
    ...extensions(line, 'orderInfoExtendField'),
  }
}

function readBill(id: string) {
  const stored: AnyBill = bills.head(id)!
  const head = headRow(sql('SELECT * FROM bill WHERE id = ?').get(id) as DbRow, stored)
  let lines: BillLine[] | undefined
  let linesById: Map<string, BillLine> | undefined
  const allLines = () => (lines ??= bills.get<TradeBill>(id)!.lines)
  const line = (lineId: unknown) => (linesById ??= new Map(allLines().map((one) => [one.id, one]))).get(String(lineId))
  return {
    /** The stored head of the bill. */
    stored,
    head,
    line,
    lines: allLines,
    /**
     * The row of a goods line: the fields of its bill, with the amounts of the line in place of those of the bill. For
     * so many fields, spreads would take ten times as long.
     */
    withLine: (lineId: unknown): Record<string, unknown> & { number: number } =>
      Object.assign({}, head, lineRow(line(lineId)!)),
  }
}

export type BillReader = (id: string | number) => ReturnType<typeof readBill>

export function billReader(): BillReader {
  const cache = new Map<string, ReturnType<typeof readBill>>()
  return (id) => cache.get(String(id)) ?? cache.set(String(id), readBill(String(id))).get(String(id))!
}

/** Negates these fields of a row, for returned goods. */
export const negated = <Row extends Record<string, unknown>>(row: Row, ...fields: string[]): Row => ({
  ...row,
  ...Object.fromEntries(fields.map((name) => [name, 0 - Number(row[name])])),
})
