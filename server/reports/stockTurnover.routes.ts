import { pageOf, type Routes } from '../core/api'
import { layOut } from '../core/database'
import { opening } from '../ledger/postings'
import { both, type Asked } from './asked'
import { groupsBy } from './groupings'
import { reading, withoutCosts } from './report'
import { finders, select } from './selection'
import { stock, turnover } from './sources'
import { byStockedGoods, lying, lyingNow, movedSince, stockedGoods } from './stock'
import { purchases } from './trade'
import { quantity } from './written'

/** What came and went of each goods in a time, by the kinds of bills that moved it. */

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
const outColumns: Record<number, string> = {
  3: 'buyBackOut',
  4: 'buyExchangeOut',
  6: 'saleOut',
  8: 'saleExchangeOut',
  10: 'lossOut',
  12: 'allotOut',
  13: 'priceChangeOut',
}
const columns = [...Object.values(inColumns), ...Object.values(outColumns), 'before', 'sumIn', 'sumOut', 'final']

type Sums = Record<string, number>

const freights = ['beforeTransportFee', 'transportFee', 'finalTransportFee']

const none = () =>
  Object.fromEntries(
    [...columns.flatMap((name) => [`${name}Number`, `${name}Account`]), ...freights].map((key) => [key, 0]),
  )

function addUp(sums: Sums, column: string, number: number, value: number) {
  sums[`${column}Number`] += number
  sums[`${column}Account`] += value
}

/** The goods, the kind of bill, whether it moved after the time and whether it came in: one number sorts fastest. */
const kindOfMovement = 'goods * 400 + kind * 4 + (date > :end) * 2 + (number > 0 OR (number = 0 AND value > 0))'
const unpacked = (key: number) => ({
  id: String(Math.floor(key / 400)),
  kind: Math.floor((key % 400) / 4),
  later: key % 4 > 1,
  side: key % 2 ? 1 : -1,
})

layOut(
  'CREATE INDEX IF NOT EXISTS turnover_freight ON turnover (goods, kind, date, storehouse, freight) WHERE freight <> 0',
)

/** What the carriers took for purchases, before the time and within it. */
const freightOf = (asked: Asked, ids: string[]) =>
  select(turnover, { ...asked, goods: ids, kind: purchases }, { withEarlier: true, where: ['freight <> 0'] }).groups(
    'goods',
    {
      before: 'iif(date < :from, freight, 0)',
      all: 'freight',
    },
  )

/** Adds the figures of each goods to the row that holds it. */
function sumUp(asked: Asked, rows: Map<string, Sums>): void {
  const ids = [...rows.keys()]
  for (const [id, { number, value }] of lyingNow(asked, ids))
    for (const column of ['before', 'final']) addUp(rows.get(id)!, column, number, value)

  for (const [key, { number, value }] of movedSince(asked, kindOfMovement, lying, ids)) {
    const { id, kind, later, side } = unpacked(Number(key))
    const row = rows.get(id)!
    // What the account book began with lay there before anything came or went.
    if (kind === opening && !later) continue
    addUp(row, 'before', -number, -value)
    if (later) addUp(row, 'final', -number, -value)
    else
      for (const column of side > 0 ? [inColumns[kind], 'sumIn'] : [outColumns[kind], 'sumOut'])
        if (column) addUp(row, column, side * number, side * value)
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

const purchaseSalesStock = reading({ menu: '商品进销存明细表', over: stock }, (_, { call, asked }) => {
  const ids = both(both(stockedGoods(), asked.goods), asked.search ? finders.goods(asked.search) : undefined)!
  const { records, ...counts } = pageOf(groupsBy(byStockedGoods, ids, asked), call.data)
  const rows = records.map((group) => ({ ...group, sums: none() }))
  sumUp(asked, new Map(rows.flatMap(({ members, sums }) => members.map((id) => [id, sums]))))
  return {
    ...counts,
    records: rows.map(({ about, sums }) => withoutCosts(call, { ...about(), ...written(sums) }, costs)),
  }
})

export default {
  'GET /hmxStorehouseGoods/hmxStorehouseGoods/goodsOutSaleStore': purchaseSalesStock,
} satisfies Routes as Routes
