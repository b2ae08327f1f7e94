import { billTypes } from '@rules/bill/numbers'
import { pageOf, type Routes } from '../core/api'
import { defineSchema } from '../core/database'
import { intersect, type ReportQuery } from './query'
import { groupsBy } from './groupings'
import { queryRoute, withoutCosts } from './report'
import { finders, select, type SumExpressions } from './selection'
import { stock, turnover } from './sources'
import { byStockedGoods, currentStock, movementsSince, stockedGoods } from './stock'
import { purchases } from './trade'
import { quantity } from './formats'

/** The incoming and outgoing quantity and value of each goods in a period, by kind of bill. */

/** The column for the incoming goods of each kind of bill. Other kinds only count in the sums. */
const inColumns: Record<number, string> = {
  [billTypes.receipt]: 'buyIn',
  [billTypes.purchaseExchange]: 'buyExchangeIn',
  [billTypes.salesReturn]: 'saleBackIn',
  [billTypes.salesExchange]: 'saleExchangeIn',
  [billTypes.overflow]: 'beyondIn',
  [billTypes.transfer]: 'allotIn',
  [billTypes.costAdjustment]: 'priceChangeIn',
}
const outColumns: Record<number, string> = {
  [billTypes.purchaseReturn]: 'buyBackOut',
  [billTypes.purchaseExchange]: 'buyExchangeOut',
  [billTypes.delivery]: 'saleOut',
  [billTypes.salesExchange]: 'saleExchangeOut',
  [billTypes.loss]: 'lossOut',
  [billTypes.transfer]: 'allotOut',
  [billTypes.costAdjustment]: 'priceChangeOut',
}
const columns = [...Object.values(inColumns), ...Object.values(outColumns), 'before', 'sumIn', 'sumOut', 'final']

/** The figures of a row by field name. */
type Figures = Record<string, number>

const freightFields = ['beforeTransportFee', 'transportFee', 'finalTransportFee']

const emptyRow = () =>
  Object.fromEntries(
    [...columns.flatMap((name) => [`${name}Number`, `${name}Account`]), ...freightFields].map((key) => [key, 0]),
  )

function addTo(row: Figures, column: string, number: number, value: number) {
  row[`${column}Number`] += number
  row[`${column}Account`] += value
}

const isIncoming = '(number > 0 OR (number = 0 AND value > 0))'
/** SQL conditions that divide the movements since the first day of the period. */
const groups = { in: `date <= :end AND ${isIncoming}`, out: `date <= :end AND NOT ${isIncoming}`, later: 'date > :end' }

const movementSums: SumExpressions<string> = Object.fromEntries(
  Object.entries(groups).flatMap(([group, condition]) => [
    [`${group}Number`, `iif(${condition}, number, 0)`],
    [`${group}Value`, `iif(${condition}, value, 0)`],
  ]),
)

/**
 * Adds the movements of one kind of bill to a row. The stock before and after the period starts as the present one; the
 * movements since then are subtracted.
 */
function addMovements(
  row: Figures,
  kind: number,
  { inNumber, inValue, outNumber, outValue, laterNumber, laterValue }: Figures,
) {
  for (const column of ['before', 'final']) addTo(row, column, -laterNumber, -laterValue)
  addTo(row, 'before', -inNumber - outNumber, -inValue - outValue)
  for (const column of [inColumns[kind], 'sumIn'].filter(Boolean)) addTo(row, column, inNumber, inValue)
  for (const column of [outColumns[kind], 'sumOut'].filter(Boolean)) addTo(row, column, -outNumber, -outValue)
}

defineSchema(
  'CREATE INDEX IF NOT EXISTS turnover_freight ON turnover (goods, kind, date, storehouse, freight) WHERE freight <> 0',
)

/** The freight of purchases and their returns, which is always paid: before the period, and in total until its end. */
const freightOf = (query: ReportQuery, ids: string[]) =>
  select(turnover, { ...query, goods: ids, kind: purchases }, { withEarlier: true, where: ['freight <> 0'] }).groups(
    'goods',
    {
      before: 'iif(date < :from, abs(freight), 0)',
      all: 'abs(freight)',
    },
  )

/** Adds the figures of each goods to its row. Goods of one category can share a row. */
function fillRows(query: ReportQuery, rows: Map<string, Figures>): void {
  const ids = [...rows.keys()]
  for (const [id, { number, value }] of currentStock(query, ids))
    for (const column of ['before', 'final']) addTo(rows.get(id)!, column, number, value)

  // The index holds the movements in this order, so that nothing has to be sorted.
  for (const [key, sums] of movementsSince(query, ['goods', 'kind'], movementSums, ids)) {
    const [id, kind] = key.split(',')
    addMovements(rows.get(id)!, Number(kind), sums)
  }

  for (const [id, { before, all }] of freightOf(query, ids)) {
    const row = rows.get(id)!
    row.beforeTransportFee += before
    row.transportFee += all - before
    row.finalTransportFee += all
  }
}

const shownFigures = (figures: Figures) =>
  Object.fromEntries(Object.entries(figures).map(([field, units]) => [field, quantity(units)]))
const costs = [...columns.map((name) => `${name}Account`), ...freightFields]

const purchaseSalesStock = queryRoute({ menu: '商品进销存明细表', source: stock }, (_, { call, query }) => {
  const ids = intersect(intersect(stockedGoods(), query.goods), query.search ? finders.goods(query.search) : undefined)!
  const { records, ...counts } = pageOf(groupsBy(byStockedGoods, ids, query), call.data)
  const rows = records.map((group) => ({ ...group, figures: emptyRow() }))
  fillRows(query, new Map(rows.flatMap(({ members, figures }) => members.map((id) => [id, figures]))))
  return {
    ...counts,
    records: rows.map(({ about, figures }) => withoutCosts(call, { ...about(), ...shownFigures(figures) }, costs)),
  }
})

export default {
  'GET /hmxStorehouseGoods/hmxStorehouseGoods/goodsOutSaleStore': purchaseSalesStock,
} satisfies Routes as Routes
