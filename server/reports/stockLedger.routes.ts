import { billKinds } from '@rules/bill/kinds'
import type { Call, Routes } from '../core/api'
import { sql } from '../core/database'
import { field, read } from '../core/input'
import { queryNumber } from '../ledger/rows'
import { goods } from '../records/goods'
import type { ReportQuery } from './query'
import { aboutGoods, aboutWarehouse } from './groupings'
import { listing, queryRoute, type Basis, type ReportContext } from './report'
import { withoutOpenings, type DbRow } from './selection'
import { movements } from './sources'
import { currentStock, movementsSince } from './stock'
import { amount, average, quantity } from './formats'

/** The movements of one goods in a period, with the stock after each. */

const filterFields = { goodsId: field.found('商品', goods), showFlag: field.oneOf('显示红冲单据', ['0', '1'], '1') }

const basis: Basis = {
  // This report is opened from both of these.
  menu: ['库存查询', '商品进销存明细表'],
  source: movements,
  scope: { where: [withoutOpenings], withReversed: true },
  scopeOf({ data }: Call) {
    const { goodsId, showFlag } = read(filterFields, data)
    return { filters: { goods: [goodsId.id], hideReversed: showFlag === '0' } }
  },
}

/** The stock before the period and at its end. */
function stockAround(query: ReportQuery) {
  const [id] = query.goods!
  const now = currentStock(query).get(id)?.number ?? 0
  const moved = movementsSince(query, 'goods', { all: 'number', later: 'iif(date > :end, number, 0)' }).get(id)
  return { before: now - (moved?.all ?? 0), final: now - (moved?.later ?? 0) }
}

/** The line's share of the freight of its bill. */
const freightOf = ({ date, kind, bill, line }: DbRow) =>
  queryNumber('SELECT abs(freight) FROM turnover WHERE (date, kind, bill, line) = (?, ?, ?, ?)', date, kind, bill, line)

/** The fields of a row that come from its bill. A cost that was entered without a bill has none. */
function billFields({ bill: id, line: lineId, number: pieces, value }: DbRow, { bill }: ReportContext) {
  if (!id) return {}
  const { head, stored, line } = bill(id)
  const { billNumber, billStatus_dictText, isReplacementOrder_dictText, sysUserId_dictText } = head
  const { unit, unitScale = 1, number, norms, salePrice, allPrice, remark } = line(lineId) ?? {}
  return {
    billNumber,
    billStatus_dictText,
    isReplacementOrder_dictText,
    sysUserId_dictText,
    remark,
    ...(unit && { unit, number }),
    ...(norms && { norms }),
    ...(billKinds[stored.kind!].trade
      ? { singlePrice: salePrice, sumPrice: allPrice }
      : { singlePrice: average(value, pieces / unitScale) }),
  }
}

/** The fields that come from the movement, in basic units and at cost. `billFields` overrides unit and unit price. */
function movementFields({ id, posting, kind, date, number, value }: DbRow) {
  const { time, reverses } = sql('SELECT time, reverses FROM posting WHERE id = ?').get(posting) as DbRow
  const [costPrice, sumCostPrice] = [average(value, number), amount(number < 0 ? -value : value)]
  return {
    id: String(id),
    checkDate: time,
    createOrderDate: date,
    billType_dictText: billKinds[kind].name + (reverses ? '（红冲）' : ''),
    number: quantity(Math.abs(number)),
    // Negative for outgoing goods, so that the column adds up to the change of the stock.
    zsNumber: quantity(number),
    costPrice,
    sumCostPrice,
    singlePrice: costPrice,
    sumPrice: sumCostPrice,
  }
}

const ledger = listing({
  ...basis,
  sums: { incoming: 'max(number, 0)', outgoing: 'max(-number, 0)', stock: 'number' },
  openingBalances: ({ query }) => ({ stock: stockAround(query).before }),
  row: (dbRow, context) => ({
    ...aboutGoods(dbRow.goods),
    ...aboutWarehouse(dbRow.storehouse),
    ...movementFields(dbRow),
    ...billFields(dbRow, context),
    inNumber: quantity(context.figures.incoming),
    outNumber: quantity(context.figures.outgoing),
    opNumber: quantity(context.balances.stock),
    transportFee: amount(freightOf(dbRow)),
  }),
  totals: ({ incoming, outgoing }, { query }) => ({
    number: quantity(stockAround(query).final),
    zsNumber: quantity(incoming - outgoing),
    inNumber: quantity(incoming),
    outNumber: quantity(outgoing),
  }),
  costs: ['costPrice', 'sumCostPrice'],
  costsOf: ({ kind }) => (billKinds[kind].trade === 'sells' ? [] : ['singlePrice', 'sumPrice', 'transportFee']),
})

const stockBeforeAndAfter = queryRoute(basis, (_, { query }) => {
  const { before, final } = stockAround(query)
  return { preNumber: quantity(before), finalNumber: quantity(final) }
})

const path = '/hmxStorehouseGoods/hmxStorehouseGoods/storehouseChangeDetail'

export default {
  [`GET ${path}`]: ledger.rows,
  [`GET ${path}Total`]: ledger.totals,
  [`GET ${path}Count`]: stockBeforeAndAfter,
} satisfies Routes as Routes
