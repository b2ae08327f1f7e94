/*
 * Answers the list requests for transfers, losses with overflows, and cost adjustments line by
 * line, and for disassemblies by whole bill. The first three share one path: `lineRoutes` sets up
 * a report with `billList`, `scopeOf` turns the request into conditions, and `lineRow` combines
 * each line with its `sums` and its bill into a reply row. Disassemblies select a page of bill ids
 * and hand them to `billsToReply`.
 */
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import { accMul, round } from '@rules/exact'
import { billsToReply } from '../bills/bill/actions'
import type { Call, Routes } from '../core/api'
import { field, read } from '../core/input'
import type { ReportQuery } from './query'
import { billList, withTotals } from './billList'
import { aboutGoods } from './groupings'
import { queryRoute, type ReportContext } from './report'
import type { DbRow, Sums } from './selection'
import { billHeads, billLines, bookedSum, bookedValue, restrictedByBill } from './sources'
import { amount, average, quantity } from './formats'

/** Lists the lines of transfers, losses, overflows and cost adjustments, and whole disassembly bills. */

const sums = { number: 'number', value: bookedValue, change: bookedSum('value') }
type LineSums = Sums<keyof typeof sums>

/**
 * Fields of `lineRow` that hold a value, a unit cost or a change of value. A new field there that
 * shows one of these belongs in this list too; `lineRoutes` adds `billAccount`.
 */
const costs = ['sumPrice', 'sumCostPrice', 'sumAllotAllprice', 'price', 'costPrice', 'trimPrice']

const filterFields = {
  cStorehouseId: field.text('调出仓库'),
  rStorehouseId: field.text('调入仓库'),
  commitType: field.text('调拨类型'),
  showFlag: field.flag('显示红冲单据'),
}

/** Without a status filter, saved and audited bills are listed, and red-reversed ones if the user wants them. */
function scopeOf({ data }: Call, { status }: ReportQuery) {
  // Without `showFlag`, `values` holds just the texts, under the names that the conditions use as
  // parameters.
  const { showFlag, ...values } = read(filterFields, data)
  // An empty filter gives false instead of a condition. The column is looked up in the bill, since
  // the rows are lines.
  const billColumnIs = (column: string, name: keyof typeof values) =>
    Boolean(values[name]) && `(SELECT ${column} FROM bill WHERE bill.id = line.bill) = :${name}`
  // A status filter in the request replaces this whole default, so `showFlag` has no effect then.
  return {
    filters: { status: status ?? [billStatus.saved, billStatus.audited, ...(showFlag ? [billStatus.reversed] : [])] },
    where: [
      billColumnIs('outStorehouse', 'cStorehouseId'),
      billColumnIs('storehouse', 'rStorehouseId'),
      billColumnIs('category', 'commitType'),
    ],
    values,
  }
}

/** Writes the row of a line. `billField` is the field with the bill. */
function lineRow(
  billField: string,
  { bill: billId, id: lineId, goods, status }: DbRow,
  { bill, figures }: ReportContext & { figures: LineSums },
) {
  const { id, orderNumber, billDate, verifyDate, createOrderDate, billStatus_dictText } = bill(billId).head
  const head = { id, orderNumber, billOrderStatus: status, commitTime: billDate, checkTime: verifyDate }
  const [value, cost] = [amount(figures.value), average(figures.value, figures.number)]
  const { salePrice, number } = bill(billId).line(lineId)!
  // `bookedSum` is NULL before the audit, so the change is then the entered amount minus price
  // times quantity: an amount of 120 for 10 pieces at 10 gives 20.
  const change = status === billStatus.audited ? amount(figures.change) : round(value - accMul(salePrice, number), 2)
  return {
    ...aboutGoods(goods),
    billStatus_dictText,
    id,
    billId: id,
    billNumber: orderNumber,
    billTime: billDate,
    auditTime: verifyDate,
    createOrderDate,
    [billField]: head,
    [`${billField}Id`]: id,
    [`${billField}Dict`]: head,
    sumNumber: quantity(figures.number),
    sumPrice: value,
    sumCostPrice: cost,
    sumAllotAllprice: change,
    price: value,
    costPrice: cost,
    trimPrice: value,
    billAccount: value,
  }
}

/**
 * The path comes from the first kind, so losses and overflows are both listed under the path of
 * losses. `queryDetails` has the same handler as the list of rows.
 */
function lineRoutes(kinds: number[], billField: string): Routes {
  const { path } = billKinds[kinds[0]]
  const report = billList({
    source: restrictedByBill(billLines),
    kinds,
    // In these lists, the standard field for hiding red-reversed bills means to show them.
    filterFields: { kinds: ['billOrderType'], hideReversed: [] },
    scope: { search: ['bill', 'goods'] },
    scopeOf,
    sums,
    row: (dbRow, context) => lineRow(billField, dbRow, context),
    totals: (sums) => ({ sumNumber: quantity(sums.number), sumPrice: amount(sums.value) }),
    costs: [...costs, 'billAccount'],
  })
  return { ...withTotals(`${path}/queryRecords`, report), [`GET ${path}/queryDetails`]: report.rows }
}

const disassembly = billKinds[billTypes.disassembly]

const disassemblies = queryRoute(
  {
    menu: disassembly.menu,
    source: billHeads,
    kinds: [disassembly.type],
    scope: { search: ['bill', 'goods'], filters: { status: [billStatus.saved, billStatus.audited] } },
    // The rows here are bills, so the condition can name `outStorehouse` directly, without the
    // lookup that lines need.
    scopeOf({ data }) {
      const { cStorehouseId } = read(filterFields, data)
      return { where: [Boolean(cStorehouseId) && 'outStorehouse = :cStorehouseId'], values: { cStorehouseId } }
    },
  },
  (rows, { call }) =>
    billsToReply(
      rows.page({}).map(({ dbRow }) => String(dbRow.id)),
      call,
    ),
)

export default {
  ...lineRoutes([billTypes.transfer], 'hmxAllotOrder'),
  ...lineRoutes([billTypes.loss, billTypes.overflow], 'profitLossOrder'),
  ...lineRoutes([billTypes.costAdjustment], 'hmxAdjustOrder'),
  [`GET ${disassembly.path}/queryRecordsApp`]: disassemblies,
} satisfies Routes
