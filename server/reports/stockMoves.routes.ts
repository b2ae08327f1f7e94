import { billGroups, billTypes } from '@rules/bill/numbers'
import { accMul } from '@rules/exact'
import { differencesOf, type Count } from '../bills/families/counts'
import type { Routes } from '../core/api'
import { field, read } from '../core/input'
import { presentSerial } from '../ledger/serials'
import { goods } from '../records/goods'
import { negated } from './billRows'
import { amountsToHide, showsCosts } from './documents'
import { aboutGoods, aboutWarehouse, extensions } from './groupings'
import { listing, type Context } from './report'
import type { Found } from './selection'
import { billLines, bookedValue, namedSerials } from './sources'
import { lineAtValue } from './stockLines'
import { amount, quantity } from './formats'

/** Incoming and outgoing goods, by line and by serial number. */

const { count, loss, overflow, transfer, costAdjustment } = billTypes
const priced = [...billGroups.purchases, ...billGroups.sales, ...billGroups.otherMoves]
const atCost = [count, loss, overflow, transfer, costAdjustment]

/** The side of an exchange whose lines are shown as negative, because they are returned goods. */
const returnedSides: Record<number, string> = { [billTypes.purchaseExchange]: 'out', [billTypes.salesExchange]: 'in' }

function pricedLine({ bill: id, id: line, kind, side, number, tax, amount: sum }: Found, { bill }: Context) {
  const given = bill(id).withLine(line)
  const row = {
    ...given,
    price: given.goodsPrice,
    taxPrice: given.taxUnitPrice,
    taxAmount: amount(tax),
    amount: amount(sum),
    conversionNumber: quantity(number),
  }
  return side === returnedSides[kind] ? negated(row, 'number', 'conversionNumber', 'amount', 'taxAmount') : row
}

/** The figures of a stock count line: the difference that it found, not the counted quantity. */
function difference({ bill: id, id: lineId }: Found, { bill }: Context) {
  const { stored, lines, line } = bill(id)
  const all = differencesOf({ ...stored, lines: lines() } as unknown as Count)
  const { number, value } = all.get(String(lineId)) ?? { number: 0, value: 0 }
  return { number, conversionNumber: accMul(number, line(lineId)!.unitScale), amount: value }
}

/** A cost adjustment shows the new cost, and by how much the value has changed. */
function costedLine(found: Found, context: Context & { own: { value: number } }) {
  const row = lineAtValue(context.own.value, found, context)
  const { head, line } = context.bill(found.bill)
  const price = found.kind === costAdjustment ? line(found.id)!.salePrice : row.price
  const way = `${aboutWarehouse(found.storehouse).storehouseName} → ${head.storehouseName}`
  return {
    ...row,
    price,
    taxPrice: price,
    taxAmount: 0,
    amount: row.allPrice,
    ...(found.kind === transfer && { storehouseId_dictText: way }),
    ...(found.kind === count && difference(found, context)),
  }
}

const arrival = `iif(kind = ${transfer}, (SELECT storehouse FROM bill WHERE bill.id = line.bill), storehouse)`

const lines = listing({
  menu: '出入库明细查询',
  over: { ...billLines, columns: { ...billLines.columns, storehouse: ['storehouse', arrival] } },
  kinds: [...priced, ...atCost],
  sums: { value: bookedValue },
  row: (found, context) => (priced.includes(found.kind) ? pricedLine : costedLine)(found, context),
  costsOf: (found) => (showsCosts(found.kind) ? [...amountsToHide(found), 'amount'] : []),
})

const serialFields = {
  hmxSerialNumber: field.text('序列号'),
  hmxSerialNumberBegin: field.text('起始序列号'),
  hmxSerialNumberEnd: field.text('结束序列号'),
}

const serialContains = (part: string) => `instr(lower(first || char(10) || second), lower(:${part}))`

function billOfSerial(found: Found, { bill }: Context) {
  const { head, line } = bill(found.bill)
  const { orderId, orderNumber, orderType_dictText, orderStatus_dictText, orderExtendFields, hmxCompanyId_dictText } =
    head
  return {
    orderId,
    orderNumber,
    orderType_dictText,
    orderStatus_dictText,
    status_dictText: orderStatus_dictText,
    hmxCompanyId_dictText,
    orderRemark: head.remark,
    orderInfoRemark: line(found.line)?.remark,
    orderExtendFields,
    ...extensions(line(found.line), 'orderInfoExtendField'),
    ...extensions(head, 'companyExtendField'),
  }
}

const serials = listing({
  menu: '商品序列号跟踪查询',
  over: namedSerials,
  scope: { search: ['bill', 'partner', 'goods'], alsoFound: serialContains('search') },
  scopeOf({ data }) {
    const values = read(serialFields, data)
    const where = [
      Boolean(values.hmxSerialNumber) && serialContains('hmxSerialNumber'),
      Boolean(values.hmxSerialNumberBegin) && 'first >= :hmxSerialNumberBegin',
      Boolean(values.hmxSerialNumberEnd) && 'first <= :hmxSerialNumberEnd',
    ]
    return { where, values }
  },
  row: (found, context) => ({
    ...aboutGoods(found.goods),
    ...aboutWarehouse(found.storehouse),
    hmxSerialNumber1: found.first,
    hmxSerialNumber2: found.second,
    hmxSerialNumberRemark: found.remark,
    orderType: found.kind,
    orderDate: found.date,
    pinYinCode: goods.get(found.goods)?.pinyinCode,
    ...(found.bill ? billOfSerial(found, context) : { orderType_dictText: '期初库存' }),
    inOutType_dictText: found.leaves ? '出库' : '入库',
    serialNumberStatus: presentSerial(found.goods, found.first) ? '在库' : '不在库',
  }),
})

export default {
  'POST /hmxBuyOrder/hmxBuyOrder/queryOutInDetail': lines.rows,
  'POST /hmxserialnumber/hmxSerialNumber/querySerialNumberFollowList': serials.rows,
} satisfies Routes as Routes
