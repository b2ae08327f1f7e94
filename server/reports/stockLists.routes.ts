import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import { accMul, round } from '@rules/exact'
import { shownTogether } from '../bills/actions'
import type { Call, Routes } from '../core/api'
import { field, read } from '../core/input'
import type { ReportQuery } from './query'
import { billList, withTotals } from './documents'
import { aboutGoods } from './groupings'
import { queryRoute, type Context } from './report'
import type { Found, Sums } from './selection'
import { billHeads, billLines, bookedSum, bookedValue } from './sources'
import { amount, average, quantity } from './formats'

/** Lists the lines of transfers, losses, overflows and cost adjustments, and whole disassembly bills. */

const sums = { number: 'number', value: bookedValue, change: bookedSum('value') }
type LineSums = Sums<keyof typeof sums>

const costs = ['sumPrice', 'sumCostPrice', 'sumAllotAllprice', 'price', 'costPrice', 'trimPrice']

const own = {
  cStorehouseId: field.text('调出仓库'),
  rStorehouseId: field.text('调入仓库'),
  commitType: field.text('调拨类型'),
  showFlag: field.flag('显示红冲单据'),
}

/** Without a status filter, saved and audited bills are listed, and red-reversed ones if the user wants them. */
function scopeOf({ data }: Call, { status }: ReportQuery) {
  const { showFlag, ...values } = read(own, data)
  const ofBill = (column: string, name: keyof typeof values) =>
    Boolean(values[name]) && `(SELECT ${column} FROM bill WHERE bill.id = line.bill) = :${name}`
  return {
    asks: { status: status ?? [billStatus.saved, billStatus.audited, ...(showFlag ? [billStatus.reversed] : [])] },
    where: [
      ofBill('outStorehouse', 'cStorehouseId'),
      ofBill('storehouse', 'rStorehouseId'),
      ofBill('category', 'commitType'),
    ],
    values,
  }
}

/** Writes the row of a line. `nested` is the field that holds the head of its bill. */
function lineRow(
  nested: string,
  { bill: billId, id: lineId, goods, status }: Found,
  { bill, own }: Context & { own: LineSums },
) {
  const { id, orderNumber, billDate, verifyDate, createOrderDate, billStatus_dictText } = bill(billId).head
  const head = { id, orderNumber, billOrderStatus: status, commitTime: billDate, checkTime: verifyDate }
  const [value, cost] = [amount(own.value), average(own.value, own.number)]
  const { salePrice, number } = bill(billId).line(lineId)!
  const change = status === billStatus.audited ? amount(own.change) : round(value - accMul(salePrice, number), 2)
  return {
    ...aboutGoods(goods),
    billStatus_dictText,
    id,
    billId: id,
    billNumber: orderNumber,
    billTime: billDate,
    auditTime: verifyDate,
    createOrderDate,
    [nested]: head,
    [`${nested}Id`]: id,
    [`${nested}Dict`]: head,
    sumNumber: quantity(own.number),
    sumPrice: value,
    sumCostPrice: cost,
    sumAllotAllprice: change,
    price: value,
    costPrice: cost,
    trimPrice: value,
    billAccount: value,
  }
}

function lineRoutes(kinds: number[], nested: string): Routes {
  const { path } = billKinds[kinds[0]]
  const report = billList({
    over: billLines,
    kinds,
    // In these lists, the usual field for hiding red-reversed bills means to show them.
    names: { kinds: ['billOrderType'], hideReversed: [] },
    scope: { search: ['bill', 'goods'] },
    scopeOf,
    sums,
    row: (found, context) => lineRow(nested, found, context),
    totals: (sums) => ({ sumNumber: quantity(sums.number), sumPrice: amount(sums.value) }),
    costs: [...costs, 'billAccount'],
  })
  return { ...withTotals(`${path}/queryRecords`, report), [`GET ${path}/queryDetails`]: report.rows }
}

const disassembly = billKinds[billTypes.disassembly]

const disassemblies = queryRoute(
  {
    menu: disassembly.menu,
    over: billHeads,
    kinds: [disassembly.type],
    scope: { search: ['bill', 'goods'], asks: { status: [billStatus.saved, billStatus.audited] } },
    scopeOf({ data }) {
      const { cStorehouseId } = read(own, data)
      return { where: [Boolean(cStorehouseId) && 'outStorehouse = :cStorehouseId'], values: { cStorehouseId } }
    },
  },
  (rows, { call }) =>
    shownTogether(
      rows.page({}).map(({ found }) => String(found.id)),
      call,
    ),
)

export default {
  ...lineRoutes([billTypes.transfer], 'hmxAllotOrder'),
  ...lineRoutes([billTypes.loss, billTypes.overflow], 'profitLossOrder'),
  ...lineRoutes([billTypes.costAdjustment], 'hmxAdjustOrder'),
  [`GET ${disassembly.path}/queryRecordsApp`]: disassemblies,
} satisfies Routes
