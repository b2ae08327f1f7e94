import { billTypes } from '@rules/bill/numbers'
import { pageOf, type Routes } from '../core/api'
import { defineSchema } from '../core/database'
import { intersect, type ReportQuery } from './query'
import { groupsBy } from './groupings'
import { queryRoute, withoutCosts } from './report'
import { finders, select, type Summed } from './selection'
import { stock, turnover } from './sources'
import { byStockedGoods, currentStock, movementsSince, stockedGoods } from './stock'
import { purchases } from './trade'
import { quantity } from './formats'

/** The incoming and outgoing quantity and value of each goods in a period, by kind of bill. */

/** The columns for incoming and for outgoing goods, by kind of bill. */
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

type Sums = Record<string, number>

const freights = ['beforeTransportFee', 'transportFee', 'finalTransportFee']

const emptyRow = () =>
  Object.fromEntries(
    [...columns.flatMap((name) => [`${name}Number`, `${name}Account`]), ...freights].map((key) => [key, 0]),
  )

function addUp(sums: Sums, column: string, number: number, value: number) {
  sums[`${column}Number`] += number
  sums[`${column}Account`] += value
}

const isIncoming = '(number > 0 OR (number = 0 AND value > 0))'
const phases = { in: `date <= :end AND ${isIncoming}`, out: `date <= :end AND NOT ${isIncoming}`, later: 'date > :end' }

const moved: Summed<string> = Object.fromEntries(
  Object.entries(phases).flatMap(([phase, test]) => [
    [`${phase}Number`, `iif(${test}, number, 0)`],
    [`${phase}Value`, `iif(${test}, value, 0)`],
  ]),
)

/** Adds movements to a row. Its balances start as the current stock, from which later movements are subtracted. */
function addMoved(row: Sums, kind: number, { inNumber, inValue, outNumber, outValue, laterNumber, laterValue }: Sums) {
  for (const column of ['before', 'final']) addUp(row, column, -laterNumber, -laterValue)
  addUp(row, 'before', -inNumber - outNumber, -inValue - outValue)
  for (const column of [inColumns[kind], 'sumIn'].filter(Boolean)) addUp(row, column, inNumber, inValue)
  for (const column of [outColumns[kind], 'sumOut'].filter(Boolean)) addUp(row, column, -outNumber, -outValue)
}

defineSchema(
  'CREATE INDEX IF NOT EXISTS turnover_freight ON turnover (goods, kind, date, storehouse, freight) WHERE freight <> 0',
)

/** The freight of purchases, before the period and in total. */
const freightOf = (asked: ReportQuery, ids: string[]) =>
  select(turnover, { ...asked, goods: ids, kind: purchases }, { withEarlier: true, where: ['freight <> 0'] }).groups(
    'goods',
    {
      before: 'iif(date < :from, freight, 0)',
      all: 'freight',
    },
  )

/** Adds the figures of each goods to the row that holds it. */
function sumUp(asked: ReportQuery, rows: Map<string, Sums>): void {
  const ids = [...rows.keys()]
  for (const [id, { number, value }] of currentStock(asked, ids))
    for (const column of ['before', 'final']) addUp(rows.get(id)!, column, number, value)

  // The index holds the movements in this order, so that nothing has to be sorted.
  for (const [key, sums] of movementsSince(asked, ['goods', 'kind'], moved, ids)) {
    const [id, kind] = key.split(',')
    addMoved(rows.get(id)!, Number(kind), sums)
  }

  for (const [id, { before, all }] of freightOf(asked, ids)) {
    const row = rows.get(id)!
    row.beforeTransportFee += before
    row.transportFee += all - before
    row.finalTransportFee += all
  }
}

const written = (sums: Sums) => Object.fromEntries(Object.entries(sums).map(([column, sum]) => [column, quantity(sum)]))
const costs = [...columns.map((name) => `${name}Account`), ...freights]

const purchaseSalesStock = queryRoute({ menu: '商品进销存明细表', over: stock }, (_, { call, asked }) => {
  const ids = intersect(intersect(stockedGoods(), asked.goods), asked.search ? finders.goods(asked.search) : undefined)!
  const { records, ...counts } = pageOf(groupsBy(byStockedGoods, ids, asked), call.data)
  const rows = records.map((group) => ({ ...group, sums: emptyRow() }))
  sumUp(asked, new Map(rows.flatMap(({ members, sums }) => members.map((id) => [id, sums]))))
  return {
    ...counts,
    records: rows.map(({ about, sums }) => withoutCosts(call, { ...about(), ...written(sums) }, costs)),
  }
})

export default {
  'GET /hmxStorehouseGoods/hmxStorehouseGoods/goodsOutSaleStore': purchaseSalesStock,
} satisfies Routes as Routes
