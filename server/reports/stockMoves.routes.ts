/*
 * Lists goods that came in or went out, once by bill line and once by serial number. For `lines`,
 * the kind of the bill decides whether a row shows the entered prices or the booked value; stock
 * counts, transfers and cost adjustments then replace some of its fields. For `serials`, rows come
 * from bill lines and from the opening stock, and those with a bill are completed from it by
 * `billOfSerial`.
 */
import { billGroups, billTypes } from '@rules/bill/numbers'
import { accMul } from '@rules/exact'
import { inSerialRange } from '@rules/goods/serialRange'
import { differencesOf, type Count } from '../bills/stock/counts'
import type { Routes } from '../core/api'
import { sql } from '../core/database'
import { field, read } from '../core/input'
import { findSerialInStock } from '../ledger/serials'
import { goods } from '../records/goods'
import { negated } from './billRows'
import { amountsToHide, showsCosts } from './billList'
import { aboutGoods, aboutWarehouse, extensions } from './groupings'
import { listing, type ReportContext } from './report'
import type { DbRow } from './selection'
import { billLines, bookedValue, namedSerials } from './sources'
import { lineAtValue } from './stockLines'
import { amount, quantity } from './formats'

/** Incoming and outgoing goods, by line and by serial number. */

const { count, loss, overflow, transfer, costAdjustment } = billTypes
/** The kinds of bills that are listed at the entered prices, and those that are listed at their booked values. */
const atEnteredPrice = [...billGroups.purchases, ...billGroups.sales, ...billGroups.otherMoves]
/**
 * Both lists together are the kinds that `lines` selects. Its `row` tests just the first list, so
 * a kind added here is shown by `lineAtBookedValue`.
 */
const atBookedValue = [count, loss, overflow, transfer, costAdjustment]

/** The side of an exchange whose lines are shown as negative, because they are returned goods. */
const returnedSides: Record<number, string> = { [billTypes.purchaseExchange]: 'out', [billTypes.salesExchange]: 'in' }

/**
 * Starts from the line as entered and sets the figures from the database row over it.
 */
function lineAtEnteredPrice(
  { bill: id, id: line, kind, side, number, tax, amount: sum }: DbRow,
  { bill }: ReportContext,
) {
  const entered = bill(id).withLine(line)
  const row = {
    ...entered,
    price: entered.goodsPrice,
    taxPrice: entered.taxUnitPrice,
    taxAmount: amount(tax),
    amount: amount(sum),
    conversionNumber: quantity(number),
  }
  // For kinds other than the two exchanges the lookup gives undefined, which equals no side, so
  // the row keeps its signs. The prices are not among the negated fields.
  return side === returnedSides[kind] ? negated(row, 'number', 'conversionNumber', 'amount', 'taxAmount') : row
}

/** The figures of a line of a stock count: the difference from the stock in the books, not the counted quantity. */
function countedDifference({ bill: id, id: lineId }: DbRow, { bill }: ReportContext) {
  // The differences are computed from the whole bill and looked up by line id as text; a line
  // without one counts as zero. `conversionNumber` is in basic units: a difference of -2 with a
  // `unitScale` of 12 gives -24.
  const { stored, lines, line } = bill(id)
  const differences = differencesOf({ ...stored, lines: lines() } as unknown as Count)
  const { number, value } = differences.get(String(lineId)) ?? { number: 0, value: 0 }
  return { number, conversionNumber: accMul(number, line(lineId)!.unitScale), amount: value }
}

/** For a cost adjustment, the price is the new cost, and the amount the change of the value. */
function lineAtBookedValue(dbRow: DbRow, context: ReportContext & { figures: { value: number } }) {
  // The order of the spreads below matters: `countedDifference` comes last, so that its quantities
  // and amount replace those of the counted line. In a transfer, the line has the warehouse that
  // the goods leave, and the head the one they enter.
  const row = lineAtValue(context.figures.value, dbRow, context)
  const { head, line } = context.bill(dbRow.bill)
  const price = dbRow.kind === costAdjustment ? line(dbRow.id)!.salePrice : row.price
  const fromAndTo = `${aboutWarehouse(dbRow.storehouse).storehouseName} → ${head.storehouseName}`
  return {
    ...row,
    price,
    taxPrice: price,
    taxAmount: 0,
    amount: row.allPrice,
    ...(dbRow.kind === transfer && { storehouseId_dictText: fromAndTo }),
    ...(dbRow.kind === count && countedDifference(dbRow, context)),
  }
}

/** SQL for the warehouse that the goods enter. */
const destination = `iif(kind = ${transfer}, (SELECT storehouse FROM bill WHERE bill.id = line.bill), storehouse)`

/**
 * Two columns for `storehouse` mean that either may match, so a transfer from A to B is found by a
 * filter for A and by one for B. For other kinds both are the line's own warehouse. The copy
 * leaves the shared `billLines` unchanged.
 */
const lines = listing({
  menu: '出入库明细查询',
  source: { ...billLines, columns: { ...billLines.columns, storehouse: ['storehouse', destination] } },
  kinds: [...atEnteredPrice, ...atBookedValue],
  sums: { value: bookedValue },
  row: (dbRow, context) =>
    (atEnteredPrice.includes(dbRow.kind) ? lineAtEnteredPrice : lineAtBookedValue)(dbRow, context),
  // Both row functions set `amount`, so it is added to the fields that `amountsToHide` names.
  costsOf: (dbRow) => (showsCosts(dbRow.kind) ? [...amountsToHide(dbRow), 'amount'] : []),
})

const serialFields = {
  hmxSerialNumber: field.text('序列号'),
  hmxSerialNumberBegin: field.text('起始序列号'),
  hmxSerialNumberEnd: field.text('结束序列号'),
}

/** SQL condition: one of the two serial numbers contains the text in a parameter. */
const serialContains = (parameter: string) => `instr(lower(first || char(10) || second), lower(:${parameter}))`

/** The known serial numbers in a range. */
function serialsInRange(start: string, end: string): string[] {
  // Reads all first serial numbers, because the test for the range is a function in TypeScript,
  // not SQL. UNION drops those that occur in both tables.
  const numbers = sql('SELECT first FROM named_serial UNION SELECT first FROM serial').all() as { first: string }[]
  return numbers.map(({ first }) => first).filter(inSerialRange(start, end))
}

/**
 * The line is read with `?.`, so a row whose line is not found in the bill still gets the fields
 * of the head.
 */
function billOfSerial(dbRow: DbRow, { bill }: ReportContext) {
  const { head, line } = bill(dbRow.bill)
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
    orderInfoRemark: line(dbRow.line)?.remark,
    orderExtendFields,
    ...extensions(line(dbRow.line), 'orderInfoExtendField'),
    ...extensions(head, 'companyExtendField'),
  }
}

const serials = listing({
  menu: '商品序列号跟踪查询',
  source: namedSerials,
  scope: { search: ['bill', 'partner', 'goods'], orFound: serialContains('search') },
  scopeOf({ data }) {
    const { hmxSerialNumber, hmxSerialNumberBegin: start, hmxSerialNumberEnd: end } = read(serialFields, data)
    // One end is enough to ask for a range. If no number lies in it, the list is empty but still
    // true in the condition below, so no rows are found rather than all.
    const range = start || end ? serialsInRange(start, end) : undefined
    return {
      where: [
        Boolean(hmxSerialNumber) && serialContains('hmxSerialNumber'),
        Boolean(range) && 'first IN (SELECT value FROM json_each(:range))',
      ],
      values: { hmxSerialNumber, range },
    }
  },
  // Serial numbers of the opening stock have 0 as their bill, so they get a fixed label instead of
  // bill fields. `serialNumberStatus` tells whether the number is in stock now, not at the date of
  // the row, so an old outgoing row can say that it is in stock.
  row: (dbRow, context) => ({
    ...aboutGoods(dbRow.goods),
    ...aboutWarehouse(dbRow.storehouse),
    hmxSerialNumber1: dbRow.first,
    hmxSerialNumber2: dbRow.second,
    hmxSerialNumberRemark: dbRow.remark,
    orderType: dbRow.kind,
    orderDate: dbRow.date,
    pinYinCode: goods.get(dbRow.goods)?.pinyinCode,
    ...(dbRow.bill ? billOfSerial(dbRow, context) : { orderType_dictText: '期初库存' }),
    inOutType_dictText: dbRow.leaves ? '出库' : '入库',
    serialNumberStatus: findSerialInStock(dbRow.goods, dbRow.first) ? '在库' : '不在库',
  }),
})

export default {
  'POST /hmxBuyOrder/hmxBuyOrder/queryOutInDetail': lines.rows,
  'POST /hmxserialnumber/hmxSerialNumber/querySerialNumberFollowList': serials.rows,
} satisfies Routes as Routes
