import { closingTexts } from '@rules/bill/amounts'
import { billKinds } from '@rules/bill/kinds'
import { executionTexts, getOrderStatusText } from '@rules/bill/status'
import { billStatus, execution as executions, type BillLine, type TradeBill } from '@rules/bill/types'
import { round } from '@rules/exact'
import { bills, type Head } from '../bills/store'
import type { Trade } from '../bills/tradeWire'
import { sql } from '../core/database'
import { moneyAccounts } from '../records/moneyAccounts'
import { aboutGoods, aboutHandler, aboutPartner, aboutWarehouse, extensions } from './groupings'
import type { Found } from './selection'
import { amount } from './formats'

/** Bills and their lines as rows of a list, under every name that pages have for their fields. */

const invoiceTexts = ['不开票', '收据', '普通发票', '增值税专票']
const yesOrNo = (flag: unknown) => (flag ? '是' : '否')

/** One value under several names. */
const as = (names: string, value: unknown) => Object.fromEntries(names.split(' ').map((name) => [name, value]))

/** Each family has only some of it. */
type AnyBill = Partial<Head<Trade>>

/** Nothing is open of a bill that is only saved, voided or red-reversed. */
export const isInForce = ({ status }: Found) => status === billStatus.audited
export const owedOn = (found: Found): number => (isInForce(found) ? found.owed : 0)

function standing(found: Found) {
  const { status, execution, closing } = found
  const open = (words: string) => (isInForce(found) ? words : '')
  const progress = execution === executions.open ? open(executionTexts[execution]) : executionTexts[execution]
  return {
    ...as('orderStatus buyOrderStatus orderState purchaseOrderStatus billStatus', status),
    ...as(
      'orderStatus_dictText buyOrderStatus_dictText orderState_dictText purchaseOrderStatus_dictText billStatus_dictText',
      getOrderStatusText(status),
    ),
    ...as('status performState', execution),
    ...as('status_dictText performState_dictText', progress),
    closingStatus: String(closing),
    closingStatus_dictText: status === billStatus.voided ? '已作废' : open(closingTexts[closing]),
    collectionState_dictText: open(['未收款', '部分收款', '已收款'][Number(closing) || 0]),
  }
}

const dates = ({ date, dueDate, finished }: Found) => ({
  ...as('orderTime outTime putTime billDate createTime', date),
  ...as('deliverTime arrivalTime', dueDate),
  ...as('finishTime finishDate', finished),
})

const money = (found: Found, { discountRate, accounts, logistics }: AnyBill) => ({
  ...as('allPrice orderAllPrice', amount(found.total)),
  ...as('billAccount receivablePrice purchaseOrderPrice', amount(found.due)),
  ...as('rebatePrice orderDiscountPrice', amount(found.rebate)),
  ...as('discountRate orderRebate', discountRate),
  ...as('payPrice collectionPrice depositPrice', amount(found.paid)),
  owePrice: amount(owedOn(found)),
  payDate: found.paid ? found.date : '',
  bankName: accounts?.map(({ bankId }) => moneyAccounts.get(bankId)?.bankName).join(';'),
  expressPayPrice: logistics?.expressPayPrice ?? 0,
})

function headRow(found: Found, bill: AnyBill): Record<string, unknown> {
  const { id, kind, number, partner, handler, storehouse } = found
  return {
    id: String(id),
    orderId: String(id),
    hmxExpressId: found.carrier,
    ...as('orderNumber billNumber', number),
    ...as('orderType buyType billType', String(kind)),
    ...as('orderType_dictText buyType_dictText billType_dictText', billKinds[kind].name),
    ...aboutPartner(partner),
    ...aboutHandler(handler),
    ...aboutWarehouse(storehouse),
    ...standing(found),
    ...dates(found),
    ...money(found, bill),
    // This flag says yes with "0".
    isReplacementOrder: bill.isSupplement ? '0' : '1',
    ...as('isReplacementOrder_dictText isSupplement_dictText', yesOrNo(bill.isSupplement)),
    ...as('createName createUserName createUserId_dictText', bill.createName),
    createOrderDate: bill.createOrderDate,
    verifyDate: bill.auditTime,
    verifyId_dictText: bill.auditName,
    invoiceType_dictText: invoiceTexts[Number(bill.invoiceType ?? 0)],
    summary: bill.summary,
    remark: bill.remark,
    postscript: bill.postscript,
    orderExtendFields: bill.extendFields,
  }
}

/** Of a small part of a box a price may have more decimals than anybody reads. */
const unitPrice = (price?: number) => price && round(price, 4)

function lineRow(line: BillLine) {
  const { goodsName, norms, goodsCode, unit, number, discountRate, discountUnitPrice, taxRate, taxUnitPrice } = line
  const { outerGoodsName, outerGoodsNumber, outerGoodsSpecs, outerGoodsUnit, taxPrice, allPrice, remark } = line
  const about = aboutGoods(line.goodsId)
  return {
    ...about,
    ...aboutWarehouse(line.hmxStorehouseId),
    ...as('goodsName goodsId_dictText', about.goodsName ?? goodsName),
    norms: norms || about.norms,
    goodsCode: goodsCode || about.goodsCode,
    unit,
    number,
    remark,
    ...as('goodsPrice salePrice', unitPrice(line.salePrice)),
    discountUnitPrice: unitPrice(discountUnitPrice),
    taxUnitPrice: unitPrice(taxUnitPrice),
    discountRate,
    taxRate,
    taxPrice,
    allPrice,
    ...as('isGift_dictText isGive_dictText', yesOrNo(line.isGive)),
    outerGoodsName,
    outerGoodsNumber,
    outerGoodsSpecs,
    outerGoodsUnit,
    ...extensions(line, 'orderInfoExtendField'),
  }
}

function readBill(id: string) {
  const stored: AnyBill = bills.head(id)!
  const head = headRow(sql('SELECT * FROM bill WHERE id = ?').get(id) as Found, stored)
  let lines: BillLine[] | undefined
  const allLines = () => (lines ??= bills.get<TradeBill>(id)!.lines)
  const line = (lineId: unknown) => allLines().find((one) => one.id === String(lineId))
  return {
    /** The head as the bill's family keeps it. */
    stored,
    head,
    line,
    lines: allLines,
    /** The head with one of its lines of goods, whose amounts take the place of the bill's. */
    withLine: (lineId: unknown): Record<string, unknown> & { number: number } => ({
      ...head,
      ...lineRow(line(lineId)!),
    }),
  }
}

export type BillReader = (id: string | number) => ReturnType<typeof readBill>

export function billReader(): BillReader {
  const known = new Map<string, ReturnType<typeof readBill>>()
  return (id) => known.get(String(id)) ?? known.set(String(id), readBill(String(id))).get(String(id))!
}

/** The row with these figures turned below zero, as they count for what comes back. */
export const takenBack = <Row extends Record<string, unknown>>(row: Row, ...figures: string[]): Row => ({
  ...row,
  ...Object.fromEntries(figures.map((name) => [name, 0 - Number(row[name])])),
})
