/*
 * Reports the stock of a book, the ledger of a single article, and the turnover of goods over a
 * time. Stock queries start from lyingByGoods, while the ledger and turnover start from the
 * balance before a date and add the signed movements after it. Quantities and values are summed in
 * ledger units and converted when rows are written. Cost fields pass through withoutCosts, or
 * hideLedgerCosts for the ledger, before the rows leave. Where rows don't depend on each other,
 * paging comes before the expensive work.
 */
import { billKinds } from '../../src/common/bill/kinds'
import { round } from '../../src/common/exact'
import { getOrderStatusText } from '../../src/common/utils/status'
import { needs, paging, text, type Call, type Routes } from '../api'
import { members } from '../books'
import { bills, type KeptBill } from '../bills/store'
import { goods, goodsCategories, units, type KeptGoods } from '../goods'
import { fromUnits } from '../ledger/figures'
import { inBook } from '../masters'
import { day, isSet } from '../reports/filter'
import { before, movedBy, movementsOf, type Moved, type Movement } from '../reports/movements'
import { hidden, pageOf, reader, withoutCosts } from '../reports/rows'
import { countsAs, goodsIn, lyingByGoods, stockCosts, stockRow, stoppedWarehouses } from '../reports/stock'
import { warehouses } from './warehouses'

/** What lies in the warehouses, how it came there, and what came and went in a time. */

const path = '/hmxStorehouseGoods/hmxStorehouseGoods'

/** The goods of the stock query with what lies of them; rows of a whole category where the user asks for those. */
function lyingGoods(call: Call) {
  const { keywords, goodsTypeId, storehouseId, showDelGoodsFlag, showDelWarehouseFlag, showZeroNumberFlag } = call.data
  // Only the flag value '0' leaves stopped warehouses out; any other value keeps them in.
  const without = text(showDelWarehouseFlag) === '0' ? stoppedWarehouses(call) : []
  const lying = lyingByGoods(text(storehouseId), without)
  // The test runs after goods without an entry got the number 0, so this flag decides about them
  // as well.
  const counts = countsAs(showZeroNumberFlag)
  return goodsIn(call, goodsTypeId, keywords, text(showDelGoodsFlag) === '0' ? '1' : undefined)
    .map((id) => ({ id, lying: lying.get(id) ?? { number: 0, value: 0 } }))
    .filter((row) => counts(row.lying.number))
}

/**
 * Cost price is the weighted average: 10 pieces worth 50 and 30 worth 90 give 140 / 40 = 3.5, not
 * the mean of 5 and 3. Value and number are both in units, so the quotient needs no conversion.
 */
function byCategory(rows: ReturnType<typeof lyingGoods>) {
  const sums = new Map<string, { number: number; value: number }>()
  for (const { id, lying } of rows) {
    const category = text(goods.get(id)?.hmxGoodsTypeId)
    const sum = sums.get(category) ?? { number: 0, value: 0 }
    sums.set(category, { number: sum.number + lying.number, value: sum.value + lying.value })
  }
  // Rows are keyed by category id, so goods of two unknown categories stay in separate rows even
  // though both read 未分类.
  return [...sums].map(([id, { number, value }]) => ({
    id: `category-${id}`,
    goodsName: text(goodsCategories.get(id)?.goodsTypeName) || '未分类',
    opNumber: fromUnits(number),
    costPrice: number ? round(value / number, 4) : 0,
    stockPrice: round(fromUnits(value), 2),
    initStockPrice: 0,
    difference: 0,
  }))
}

function stock(call: Call) {
  const rows = lyingGoods(call)
  if (isSet(call.data.groupByGoodsTypeFlag)) {
    // A category can have goods from anywhere in the list, so all are summed before the page is
    // cut.
    const { records, ...counts } = pageOf(call.data, byCategory(rows))
    return { ...counts, records: withoutCosts(call, records, [...stockCosts]) }
  }
  // Here the page is cut first, and stockRow runs only for the goods on it.
  const { records, ...counts } = pageOf(call.data, rows)
  const shown = records.map(({ id, lying }) => stockRow(id, lying))
  return { ...counts, records: withoutCosts(call, shown, [...stockCosts]) }
}

function stockTotal(call: Call) {
  const rows = lyingGoods(call)
  // Goods whose number is 0 add nothing, even if a value is still booked on them. They still count
  // in totalCount.
  const value = rows.reduce((sum, { lying }) => sum + (lying.number ? lying.value : 0), 0)
  const total = { totalCount: rows.length, stockPrice: round(fromUnits(value), 2) }
  return withoutCosts(call, [total], ['stockPrice'])[0]
}

function byWarehouse(call: Call, goodsId: string) {
  const rows = warehouses.find({ hmxAccountBookId: call.book.id }).flatMap(({ id, storehouseName }) => {
    const lying = lyingByGoods(id).get(goodsId)
    // An empty list makes flatMap drop the warehouse, so only those with an entry for the goods
    // appear.
    if (!lying) return []
    const { number, value } = lying
    // A number of 0 shows no value, and the check on the next line also avoids dividing by it.
    const storePrice = number ? round(fromUnits(value), 2) : 0
    const cosrPrice = number ? round(value / number, 4) : 0
    return { storehouseName, opNumber: fromUnits(number), storehouseNumber: fromUnits(number), storePrice, cosrPrice }
  })
  return withoutCosts(call, rows, ['storePrice', 'cosrPrice'])
}

const range = (data: Call['data']) => [day(data, 'startDate') || '0', day(data, 'finishDate') || '9'] as const

type DatedMovement = Movement & { date: string; kind: number }

/** Of a bill that was taken back only the red reversal stays in sight, where the user wants to see it. */
function inSight(bill: KeptBill | undefined, movement: DatedMovement, showReversed: boolean): boolean {
  // Movements without a bill, which ledgerRow calls 期初库存 when their kind has no name, are always
  // shown.
  if (!bill) return true
  // A movement passes if it belongs to the bill's present posting or reverses that posting; those
  // of any other posting are dropped. For status 20 even these need showReversed.
  const current = movement.posting === bill.posting || movement.reverses === bill.posting
  return current && (bill.status !== 20 || showReversed)
}

function ledger(call: Call) {
  const { data } = call
  const record = inBook(goods, call, data.goodsId) as KeptGoods
  const storehouse = text(data.storehouseId)
  const [from, to] = range(data)
  const billOf = reader((id) => bills.get(id))
  const showReversed = text(data.showFlag) !== '0'
  // The running balance starts with what lay there before the first day and is changed inside the
  // callback, so the movements must be handled in order and exactly once.
  let left = before(record.id, storehouse, from).number
  return movementsOf(record.id, storehouse, from, to).flatMap((movement) => {
    const bill = billOf(movement.bill)
    // Must come before the addition, so that a hidden movement doesn't change the balance. From
    // 10, a movement of -3, a hidden 5 and then 4 show 7 and 11.
    if (!inSight(bill, movement, showReversed)) return []
    left += movement.number
    return ledgerRow(record, movement, bill, left)
  })
}

/**
 * The figures of the bill line come first, and those of the movement stand in where there is no
 * line. number is therefore in the unit of the line, while zsNumber is always the size of the
 * movement itself.
 */
function ledgerRow(record: KeptGoods, movement: DatedMovement, bill: KeptBill | undefined, left: number) {
  const line = bill?.lines.find(({ id }) => id === movement.line)
  const [base] = record.goodsManyNorms
  const baseUnit = units.get(record.baseUnit)?.unitName
  // The sign tells the direction: -3 becomes inNumber 0 and outNumber 3.
  const number = fromUnits(movement.number)
  // Outgoing goods carry a minus on both number and value, which cancels out: -15 / -3 gives a
  // cost of 5.
  const cost = movement.number ? round(movement.value / movement.number, 4) : 0
  const kindName = billKinds[movement.kind]?.name ?? '期初库存'
  return {
    id: String(movement.id),
    checkDate: movement.time,
    createOrderDate: movement.date,
    billType_dictText: movement.reverses ? `${kindName}（红冲）` : kindName,
    billNumber: bill?.orderNumber ?? '',
    storehouseId_dictText: warehouses.get(movement.storehouse)?.storehouseName,
    isReplacementOrder_dictText: bill?.isSupplement ? '是' : '否',
    goodsNumber: record.goodsNumber,
    goodsName: record.goodsName,
    norms: line?.norms ?? base.specs,
    unit: line?.unit ?? baseUnit,
    inNumber: Math.max(number, 0),
    outNumber: Math.max(-number, 0),
    opNumber: fromUnits(left),
    number: line?.number ?? Math.abs(number),
    singlePrice: line?.salePrice ?? cost,
    sumPrice: line?.allPrice ?? round(fromUnits(Math.abs(movement.value)), 2),
    baseUnit_dictText: baseUnit,
    zsNumber: Math.abs(number),
    transportFee: bill?.logistics?.expressPrice ?? 0,
    costPrice: cost,
    sumCostPrice: round(fromUnits(Math.abs(movement.value)), 2),
    billStatus_dictText: bill ? getOrderStatusText(bill.status) : '',
    remark: line?.remark ?? '',
    sysUserId_dictText: bill ? members.first({ userId: bill.sysUserId })?.realname : '',
    isPurchase: !bill || bill.kind <= 4,
  }
}

/** What a purchase cost stands in its prices as well. */
function hideLedgerCosts(call: Call, rows: ReturnType<typeof ledger>) {
  // A trial row shows whether this user may see costs: if its cost comes back as hidden, the
  // ledger must be covered too.
  const [shown] = withoutCosts(call, [{ costPrice: 0 as number | string }], ['costPrice'])
  if (shown.costPrice !== hidden) return rows
  return rows.map((row) => {
    // Rows without a bill count as purchases, since their singlePrice and sumPrice are taken from
    // the cost.
    const prices = row.isPurchase ? { singlePrice: hidden, sumPrice: hidden } : {}
    return { ...row, ...prices, costPrice: hidden, sumCostPrice: hidden }
  })
}

function ledgerEnds(call: Call) {
  const { id } = inBook(goods, call, call.data.goodsId)
  const [from, to] = range(call.data)
  const storehouse = text(call.data.storehouseId)
  const preNumber = before(id, storehouse, from).number
  // Adds up all movements of the time, including those that inSight keeps out of the ledger.
  const moved = movedBy(id, storehouse, from, to).reduce((sum, { number }) => sum + number, 0)
  return { preNumber: fromUnits(preNumber), finalNumber: fromUnits(preNumber + moved) }
}

function ledgerTotal(call: Call) {
  const rows = ledger(call)
  // The rows already hold decimals, so rounding removes float noise such as 0.1 + 0.2 =
  // 0.30000000000000004.
  const sum = (field: 'inNumber' | 'outNumber' | 'zsNumber') =>
    round(
      rows.reduce((total, row) => total + row[field], 0),
      4,
    )
  const [inNumber, outNumber] = [sum('inNumber'), sum('outNumber')]
  // The final number comes from ledgerEnds, whereas the other three sums cover only the rows in
  // sight.
  return { number: ledgerEnds(call).finalNumber, zsNumber: sum('zsNumber'), inNumber, outNumber }
}

/** The column of each kind of bill, by what came in and what went out. */
const inColumns: Record<number, string> = {
  2: 'buyIn',
  4: 'buyExchangeIn',
  7: 'saleBackIn',
  8: 'saleExchangeIn',
  11: 'beyondIn',
  12: 'allotIn',
  13: 'priceChangeIn',
}
/**
 * Kinds 4, 8, 12 and 13 stand in both tables because they move goods both ways; the side of the
 * movement picks the table.
 */
const outColumns: Record<number, string> = {
  3: 'buyBackOut',
  4: 'buyExchangeOut',
  6: 'saleOut',
  8: 'saleExchangeOut',
  10: 'lossOut',
  12: 'allotOut',
  13: 'priceChangeOut',
}

type Sums = Record<string, number>

/**
 * Each column becomes two fields, as buyIn gives buyInNumber and buyInAccount. purchaseSalesStock
 * finds the amounts by the ending Account.
 */
function addUp(sums: Sums, column: string, number: number, value: number) {
  sums[`${column}Number`] = (sums[`${column}Number`] ?? 0) + number
  sums[`${column}Account`] = (sums[`${column}Account`] ?? 0) + value
}

function turnoverOf(id: string, storehouse: string, from: string, to: string): Sums {
  // All columns start at 0, so each row has the same fields even when nothing moved.
  const sums: Sums = {}
  for (const column of [
    ...Object.values(inColumns),
    ...Object.values(outColumns),
    'before',
    'sumIn',
    'sumOut',
    'final',
  ])
    addUp(sums, column, 0, 0)
  const start = before(id, storehouse, from)
  addUp(sums, 'before', start.number, start.value)
  addUp(sums, 'final', start.number, start.value)
  // Multiplying by side makes outgoing figures positive, while final adds them with their sign.
  // From 10, with 5 in and -3 out, sumIn is 5, sumOut 3 and final 12.
  for (const { kind, side, number, value } of movedBy(id, storehouse, from, to) as Moved[]) {
    const column = (side > 0 ? inColumns : outColumns)[kind]
    // A kind without a column of its own still counts in sumIn or sumOut and in final, so the
    // balance holds.
    if (column) addUp(sums, column, side * number, side * value)
    addUp(sums, side > 0 ? 'sumIn' : 'sumOut', side * number, side * value)
    addUp(sums, 'final', number, value)
  }
  return sums
}

const written = (sums: Sums) =>
  Object.fromEntries(Object.entries(sums).map(([column, sum]) => [column, round(fromUnits(sum), 4)]))

function purchaseSalesStock(call: Call) {
  const { data } = call
  const [from, to] = range(data)
  const storehouse = text(data.storehouseId)
  const ids = goodsIn(call, data.goodsTypeId, data.keywords)
  const sumsOf = (id: string) => turnoverOf(id, storehouse, from, to)
  // Categories need the turnover of all their goods before paging; single goods are worked out
  // just for the page.
  const { records, ...counts } = isSet(data.groupByGoodsTypeFlag)
    ? pageOf(data, categoriesOf(ids, sumsOf))
    : rowsOfPage(data, ids, (id) => ({ ...aboutGoods(id), ...written(sumsOf(id)) }))
  // The first row can speak for all, as they share the same fields. The pattern lacks the first
  // letter of the fee so that it matches both transportFee and beforeTransportFee. An empty page
  // gives no fields to hide.
  const amounts = Object.keys(records[0] ?? {}).filter((field) => /Account$|ransportFee$/.test(field))
  return { ...counts, records: withoutCosts(call, records as Record<string, unknown>[], amounts) }
}

/** Only the rows of the page are worked out. */
function rowsOfPage<T>(data: Call['data'], ids: string[], row: (id: string) => T) {
  const { records, ...counts } = pageOf(data, ids)
  return { ...counts, records: records.map(row) }
}

function aboutGoods(id: string) {
  const record = goods.get(id) as KeptGoods
  const [base] = record.goodsManyNorms
  return {
    goodsId: id,
    goodsId_dictText: record.goodsName,
    goodsNumber: record.goodsNumber,
    norms: base.specs,
    unit: units.get(record.baseUnit)?.unitName,
    goodsExtendFields: [1, 2, 3, 4, 5].map((sort) => ({ sort, fieldValue: record[`extendField${sort}`] ?? '' })),
    beforeTransportFee: 0,
    transportFee: 0,
    finalTransportFee: 0,
  }
}

function categoriesOf(ids: string[], sumsOf: (id: string) => Sums) {
  const categories = new Map<string, Sums>()
  for (const id of ids) {
    const category = text(goods.get(id)?.hmxGoodsTypeId)
    const sums = categories.get(category) ?? {}
    // Still in units here; written rounds once after the whole category is summed.
    for (const [column, sum] of Object.entries(sumsOf(id))) sums[column] = (sums[column] ?? 0) + sum
    categories.set(category, sums)
  }
  return [...categories].map(([id, sums]) => ({
    goodsName_dictText: text(goodsCategories.get(id)?.goodsTypeName) || '未分类',
    ...written(sums),
  }))
}

const query = '库存查询'

export default {
  [`GET ${path}/storehouseGoods2`]: needs(query, 'view', stock),
  [`GET ${path}/storehouseGoods2Total`]: needs(query, 'view', stockTotal),
  [`GET ${path}/storehouseGoodsByStorehouse2`]: needs(query, 'view', (call) => {
    // Without a goodsId the list covers the goods of the book, and rowsOfPage asks the warehouses
    // only for those on the page.
    const ids = text(call.data.goodsId) ? [inBook(goods, call, call.data.goodsId).id] : goodsIn(call, '', '')
    return rowsOfPage(call.data, ids, (id) => ({ id, storehouseVoList: byWarehouse(call, id) }))
  }),
  [`GET ${path}/queryStorehouseGoodsDistributeByGoodsId`]: needs(query, 'view', (call) =>
    byWarehouse(call, inBook(goods, call, call.data.goodsId).id),
  ),
  [`GET ${path}/storehouseChangeDetail`]: (call) => {
    const { pageNo, pageSize } = paging(call.data)
    // The whole ledger is built before slicing, because each balance depends on the rows before
    // it. Page 2 of 20 takes rows 20 to 39, counted from 0.
    const rows = hideLedgerCosts(call, ledger(call))
    return { records: rows.slice((pageNo - 1) * pageSize, pageNo * pageSize), total: rows.length }
  },
  [`GET ${path}/storehouseChangeDetailCount`]: ledgerEnds,
  [`GET ${path}/storehouseChangeDetailTotal`]: ledgerTotal,
  [`GET ${path}/goodsOutSaleStore`]: needs('商品进销存明细表', 'view', purchaseSalesStock),
} satisfies Routes as Routes
