/*
 * The kind of a bill selects an entry of `tradeWires`, which supplies the property names and marks
 * that differ between kinds; both directions must use the same entry. On the way out the amounts
 * are computed once, and the head, the lines, the payment page and the carrier's pages are built
 * around them. On the way back each value is coerced, so absent ones become empty texts, zeros or
 * empty lists. The bill's total, amount due, amount owed and closing status are sent but not read
 * back.
 */
import { accSubMoreParam } from '../exact'
import { billAmounts, type BillAmounts } from './amounts'
import { billKinds } from './kinds'
import { tradeWires, type TradeWire } from './trade'
import {
  billStatus,
  type AccountShare,
  type TradeBill,
  type BillLine,
  type Consent,
  type Logistics,
  type Side,
} from './types'

/** Turns a bill into what travels between phone and server, and back. Both sides use the same two functions. */

type Wire = Record<string, unknown>

const text = (value: unknown) => (value == null ? '' : String(value))
/**
 * Drops separators of thousands, so '1,234.5' gives 1234.5. Text that is not a number gives 0
 * instead of NaN.
 */
const number = (value: unknown) => Number(text(value).replaceAll(',', '')) || 0
const record = (value: unknown) => (value ?? {}) as Wire
const records = (value: unknown) => (Array.isArray(value) ? value : []) as Wire[]

/** Many flags say yes with "0". */
const yesIsZero = (flag: boolean) => (flag ? '0' : '1')
/**
 * Accepts a real boolean as well as the code. The number 0 is not a yes, only the text '0' is.
 */
const isYes = (value: unknown) => value === true || value === '0'

export interface WireOptions {
  accountBookId: string
  consent?: Consent
}

/**
 * `more` is spread last, so its entries win over those set here.
 */
const share = ({ bankId, bankName, price }: AccountShare, more: Wire) => ({
  bankId,
  bankName,
  price,
  isBegin: 1,
  ...more,
})

/**
 * Builds the carrier's part of the message: the shipping detail and, if the freight costs
 * anything, a payment page for it.
 */
function logisticsToWire(bill: TradeBill, logistics: Logistics, wire: TradeWire, own: Wire): Wire {
  const { hmxExpressId, expressNumber, expressPrice, expressPayStatus, expressPayPrice, accounts } = logistics
  const detail = {
    ...own,
    hmxExpressId,
    expressNumber,
    expressPrice,
    receivablePrice: expressPrice,
    [wire.carrier.amount]: expressPayPrice,
    price: expressPayPrice,
    bankId: accounts.map(({ bankId }) => bankId).join(),
    expressType: '2',
    payType: 2,
    isPay: expressPayStatus ? '1' : '2',
    status: expressPayStatus ? '2' : '0',
    companyId: bill.hmxCompanyId,
    companyType: '1',
  }
  // Without a freight price there is no payment page, so `fromWire` finds no accounts for the
  // carrier.
  if (!expressPrice) return { hmxExpressDetail: detail }
  // Starts from the detail, then redirects it from the customer to the carrier. A freight of 12
  // gives balance 0 and `settlementPrice` 12 if it is paid, and 12 and 0 if not.
  const freight = {
    ...detail,
    orderType: '34',
    companyId: hmxExpressId,
    balance: expressPayStatus ? 0 : expressPrice,
    settlementPrice: expressPayStatus ? expressPrice : 0,
    hmxCollectionPayInfoList: accounts.map((account) => share(account, { ...own, payType: 2, hmxExpressId })),
  }
  return { hmxExpressDetail: detail, collectionPayPage: freight }
}

function lineToWire(line: BillLine, type: number, wire: TradeWire, consent: Consent): Wire {
  // `side` does not travel under its own name: the marks of the kind replace it, and `sideOf`
  // recovers it from them.
  const { side, isGive, attributeOrderInfoRequest, ...same } = line
  const gift = yesIsZero(isGive)
  // The entries after the two spreads override them, so the line's own `compulsory` gives way to
  // the user's consent. In the cells the side becomes part of the key: 'out' with 2 pieces from
  // storehouse 4 gives `outStoreId` '4' and `outNumber` 2.
  return {
    ...same,
    ...wire.sides[side],
    goodsPrice: line.salePrice,
    isGive: gift,
    isGift: gift,
    compulsory: consent.compulsory ? '1' : '0',
    serialNumberId: line.serialNumberList.map(({ id }) => id).join(),
    attributeOrderInfoRequest: attributeOrderInfoRequest.map((cell) => ({
      ...cell,
      orderType: String(type),
      price: line.taxUnitPrice,
      [`${side}StoreId`]: line.hmxStorehouseId,
      [`${side}Number`]: cell.number,
    })),
  }
}

export const summaryOf = (lines: BillLine[]) =>
  lines.map((line) => `[${line.goodsName},${line.number}${line.unit}]`).join(';')

/** The head, which is all that a list knows of a bill. */
export function headToWire(
  type: number,
  bill: Omit<TradeBill, 'lines'>,
  { total, due, owed, closingStatus }: Pick<BillAmounts, 'total' | 'due' | 'owed' | 'closingStatus'>,
): Wire {
  const { fields } = tradeWires[type]
  const { logistics } = bill
  // Two statuses travel here: the bill's own under the name in `fields.status`, and `execution`
  // under plain `status`. A fresh bill is sent as saved, so the fresh status does not come back.
  // `expressStatus` tells `fromWire` whether there are logistics at all.
  return {
    id: bill.id,
    draft: bill.draft,
    revision: bill.revision,
    orderNumber: bill.orderNumber,
    [fields.type]: String(type),
    [fields.status]: String(bill.status === billStatus.fresh ? billStatus.saved : bill.status),
    status: bill.execution,
    [fields.date]: bill.date,
    [fields.storehouse]: bill.hmxStorehouseId,
    [fields.discountRate]: bill.discountRate,
    [fields.rebate]: bill.rebate,
    [fields.paid]: bill.paid,
    allPrice: total,
    receivablePrice: due,
    owePrice: owed,
    closingStatus,
    hmxCompanyId: bill.hmxCompanyId,
    hmxCompanyName: bill.hmxCompanyName,
    hmxCompanyId_dictText: bill.hmxCompanyName,
    sysUserId: bill.sysUserId,
    sysUserId_dictText: bill.sysUserName,
    isSupplement: bill.isSupplement,
    isReplacementOrder: yesIsZero(bill.isSupplement),
    bankName: bill.accounts.map(({ bankName }) => bankName).join(';'),
    expressStatus: yesIsZero(Boolean(logistics)),
    expressPayStatus: logistics?.expressPayStatus ? '1' : '2',
    hmxExpressId: logistics?.hmxExpressId ?? '',
    expressNumber: logistics?.expressNumber ?? '',
    expressPrice: logistics?.expressPrice ?? 0,
    expressPayPrice: logistics?.expressPayPrice ?? 0,
    remark: bill.remark,
    postscript: bill.postscript,
    attachment: bill.attachments.join(),
    createName: bill.createName,
    createOrderDate: bill.createOrderDate,
  }
}

export function toWire(type: number, bill: TradeBill, { accountBookId, consent = {} }: WireOptions): Wire {
  const wire = tradeWires[type]
  const { money, carrier } = wire
  const amounts = billAmounts(bill)
  const { due, closingStatus } = amounts
  const { logistics } = bill
  // Common stamp of the payment and shipping pages. It is spread first in each, so that a page can
  // replace `orderType` with its own.
  const own = { hmxAccountBookId: accountBookId, orderType: String(type), settlementStatus: '0', orderId: bill.id }
  // The part of the amount due that goes through the carrier; 0 without logistics.
  const carried = logistics?.expressPayPrice ?? 0

  // Adds to the list head what only the full bill carries: the lines, their summary and the user's
  // consents.
  const head = {
    ...headToWire(type, bill, amounts),
    hmxAccountBookId: accountBookId,
    summary: summaryOf(bill.lines),
    compulsoryCredit: consent.compulsoryCredit ? '1' : '0',
    negativeInventory: consent.negativeInventory ? '1' : '0',
    [wire.lines]: bill.lines.map((line) => lineToWire(line, type, wire, consent)),
  }

  const company = { companyId: bill.hmxCompanyId, companyType: '2' }
  // `price` is what is paid now, while `balance` is the amount due less the carrier's part: 90 due
  // with 50 carried gives 40. Entries of `money` win over those of `own` and `company`.
  const collectionPayPage = {
    ...own,
    ...company,
    ...money,
    isBegin: 1,
    price: bill.paid,
    receivablePrice: due,
    balance: accSubMoreParam([due, carried]),
    status: closingStatus,
    documentsName: billKinds[type].name,
    documentsType: String(type),
    hmxCollectionPayInfoList: bill.accounts.map((account) =>
      share(account, { ...own, ...company, payType: money.payType }),
    ),
  }
  // A nonzero `carried` implies that logistics exist, which is what the `!` relies on. The page is
  // addressed to the carrier, and the whole sum is still open.
  const expressCollectionPayPage = carried
    ? {
        ...own,
        companyId: logistics!.hmxExpressId,
        companyType: 1,
        orderType: carrier.orderType,
        payType: carrier.payType,
        isBegin: 1,
        isDeposit: 1,
        price: carried,
        receivablePrice: carried,
        balance: carried,
        status: 0,
      }
    : null
  // Spreading null adds nothing, so without logistics the key `hmxExpressDetailVo` is absent,
  // whereas `expressCollectionPayPage` is present as null.
  return {
    [wire.head]: head,
    collectionPayPage,
    expressCollectionPayPage,
    ...(logistics && { hmxExpressDetailVo: logisticsToWire(bill, logistics, wire, own) }),
    extendFields: bill.extendFields,
  }
}

/**
 * Reverses the marks that `lineToWire` spread into the line: the first side whose marks all match
 * wins, so the order of `sides` matters. If none matches, the first side is taken, or 'none' for a
 * kind without sides.
 */
function sideOf(line: Wire, { sides }: TradeWire): Side {
  const marks = Object.entries(sides) as [Side, Wire][]
  const marked = marks.find(([, mark]) => Object.entries(mark).every(([field, value]) => text(line[field]) === value))
  return (marked ?? marks[0] ?? ['none'])[0]
}

/**
 * Keeps only known fields, so a new field of a line must be added to one of these lists or it is
 * lost on the way back.
 */
function lineFromWire(line: Wire, wire: TradeWire): BillLine {
  const figures = [
    'number',
    'useNumber',
    'salePrice',
    'discountRate',
    'discountUnitPrice',
    'taxRate',
    'taxUnitPrice',
    'taxPrice',
    'allPrice',
  ]
  const texts = [
    'id',
    'goodsId',
    'goodsName',
    'goodsNumber',
    'goodsCode',
    'goodsNatureId',
    'norms',
    'unit',
    'unit_id',
    'hmxStorehouseId',
    'remark',
    'specialFunctionType',
    'formulaId',
    'formulaName',
    'callDocumentId',
    'callDocumentType',
  ]
  const further =
    /^(extendField\d|orderInfoExtendField\d|extendValue\d|outerGoods\w+|baseUnit_dictText|formula|formulaList)$/
  // Extension fields are copied as they are and only if present, unlike the listed ones, which
  // always get a value.
  const extensions = Object.keys(line).filter((key) => further.test(key))
  // A missing or zero `unitScale` becomes 1. `isGift` is preferred, with `isGive` as the fallback.
  // `compulsory` says yes with '1', the reverse of the flags that `isYes` reads.
  return {
    ...Object.fromEntries(texts.map((key) => [key, text(line[key])])),
    ...Object.fromEntries(figures.map((key) => [key, number(line[key])])),
    ...Object.fromEntries(extensions.map((key) => [key, line[key]])),
    side: sideOf(line, wire),
    unitScale: number(line.unitScale) || 1,
    isGive: isYes(line.isGift ?? line.isGive),
    goodsManyNorms: records(line.goodsManyNorms),
    attributeOrderInfoRequest: records(line.attributeOrderInfoRequest),
    serialNumberList: records(line.serialNumberList),
    compulsory: line.compulsory === '1',
  } as unknown as BillLine
}

/**
 * Leaves out accounts without an amount and drops the sign, so '-40' becomes 40.
 */
const shares = (page: unknown): AccountShare[] =>
  records(record(page).hmxCollectionPayInfoList)
    .filter(({ price }) => number(price))
    .map(({ bankId, bankName, price }) => ({
      bankId: text(bankId),
      bankName: text(bankName),
      price: Math.abs(number(price)),
    }))

export function fromWire(type: number, body: Wire): TradeBill {
  const wire = tradeWires[type]
  const { fields } = wire
  const head = record(body[wire.head])
  // Decides by the flag alone; carrier fields in the head are ignored without it.
  const onTheWay = head.expressStatus === '0'
  // The bill's accounts come from its payment page, the carrier's from the page nested in
  // `hmxExpressDetailVo`. `expressCollectionPayPage` is not read, since the head repeats its
  // amount as `expressPayPrice`. Splitting an empty attachment text yields one empty entry, which
  // the filter removes.
  return {
    id: text(head.id),
    draft: text(head.draft),
    revision: number(head.revision),
    orderNumber: text(head.orderNumber),
    status: number(head[fields.status]),
    execution: number(head.status),
    date: text(head[fields.date]),
    dueDate: '',
    isSupplement: isYes(head.isReplacementOrder),
    hmxCompanyId: text(head.hmxCompanyId),
    hmxCompanyName: text(head.hmxCompanyId_dictText ?? head.hmxCompanyName),
    hmxStorehouseId: text(head[fields.storehouse]),
    hmxOutStorehouseId: '',
    sysUserId: text(head.sysUserId),
    sysUserName: text(head.sysUserId_dictText),
    discountRate: number(head[fields.discountRate]),
    rebate: number(head[fields.rebate]),
    paid: number(head[fields.paid]),
    accounts: shares(body.collectionPayPage),
    logistics: onTheWay
      ? {
          hmxExpressId: text(head.hmxExpressId),
          expressNumber: text(head.expressNumber),
          expressPrice: number(head.expressPrice),
          expressPayStatus: head.expressPayStatus === '1',
          accounts: shares(record(body.hmxExpressDetailVo).collectionPayPage),
          expressPayPrice: number(head.expressPayPrice),
        }
      : null,
    lines: records(head[wire.lines]).map((line) => lineFromWire(line, wire)),
    extendFields: records(body.extendFields) as unknown as TradeBill['extendFields'],
    remark: text(head.remark),
    postscript: text(head.postscript),
    attachments: text(head.attachment).split(',').filter(Boolean),
    createName: text(head.createName),
    createOrderDate: text(head.createOrderDate),
  }
}
