import { billKinds } from '@rules/bill/kinds'
import type { Call, Routes } from '../core/api'
import { sql } from '../core/database'
import { field, read } from '../core/input'
import { queryNumber } from '../ledger/rows'
import { goods } from '../records/goods'
import type { ReportQuery } from './query'
import { aboutGoods, aboutWarehouse } from './groupings'
import { listing, queryRoute, type Basis, type Context } from './report'
import { withoutOpenings, type Found } from './selection'
import { movements } from './sources'
import { currentStock, movementsSince } from './stock'
import { amount, average, quantity } from './formats'

/** The movements of one goods in a period, with the stock after each. */

const question = { goodsId: field.found('商品', goods), showFlag: field.oneOf('显示红冲单据', ['0', '1'], '1') }

const basis: Basis = {
  // Both reports link to this one.
  menu: ['库存查询', '商品进销存明细表'],
  over: movements,
  scope: { where: [withoutOpenings], withReversed: true },
  scopeOf({ data }: Call) {
    const { goodsId, showFlag } = read(question, data)
    return { asks: { goods: [goodsId.id], hideReversed: showFlag === '0' } }
  },
}

/** The stock before the period and at its end. */
function endsOf(asked: ReportQuery) {
  const [id] = asked.goods!
  const now = currentStock(asked).get(id)?.number ?? 0
  const moved = movementsSince(asked, 'goods', { since: 'number', later: 'iif(date > :end, number, 0)' }).get(id)
  return { before: now - (moved?.since ?? 0), final: now - (moved?.later ?? 0) }
}

/** The share of a line in the freight of its bill. */
const freightOf = ({ date, kind, bill, line }: Found) =>
  queryNumber('SELECT abs(freight) FROM turnover WHERE (date, kind, bill, line) = (?, ?, ?, ?)', date, kind, bill, line)

/** The fields of a row that come from its bill. A cost that was entered without a bill has none. */
function ofBill({ bill: id, line: lineId }: Found, { bill }: Context) {
  if (!id) return {}
  const { head, stored, line } = bill(id)
  const { billNumber, billStatus_dictText, isReplacementOrder_dictText, sysUserId_dictText } = head
  const { unit, number, norms, salePrice, allPrice, remark } = line(lineId) ?? {}
  return {
    billNumber,
    billStatus_dictText,
    isReplacementOrder_dictText,
    sysUserId_dictText,
    remark,
    ...(unit && { unit, number }),
    ...(norms && { norms }),
    ...(billKinds[stored.kind!].trade && { singlePrice: salePrice, sumPrice: allPrice }),
  }
}

/** The fields of a row that come from the movement, in basic units and at cost. `ofBill` overrides unit and price. */
function ofMovement({ id, posting, kind, date, number, value }: Found) {
  const { time, reverses } = sql('SELECT time, reverses FROM posting WHERE id = ?').get(posting) as Found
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
  sums: { came: 'max(number, 0)', went: 'max(-number, 0)', left: 'number' },
  start: ({ asked }) => ({ left: endsOf(asked).before }),
  row: (found, context) => ({
    ...aboutGoods(found.goods),
    ...aboutWarehouse(found.storehouse),
    ...ofMovement(found),
    ...ofBill(found, context),
    inNumber: quantity(context.own.came),
    outNumber: quantity(context.own.went),
    opNumber: quantity(context.balances.left),
    transportFee: amount(freightOf(found)),
  }),
  totals: ({ came, went }, { asked }) => ({
    number: quantity(endsOf(asked).final),
    zsNumber: quantity(came - went),
    inNumber: quantity(came),
    outNumber: quantity(went),
  }),
  costs: ['costPrice', 'sumCostPrice'],
  costsOf: ({ kind }) => (billKinds[kind].trade === 'sells' ? [] : ['singlePrice', 'sumPrice', 'transportFee']),
})

const ends = queryRoute(basis, (_, { asked }) => {
  const { before, final } = endsOf(asked)
  return { preNumber: quantity(before), finalNumber: quantity(final) }
})

const path = '/hmxStorehouseGoods/hmxStorehouseGoods/storehouseChangeDetail'

export default {
  [`GET ${path}`]: ledger.rows,
  [`GET ${path}Total`]: ledger.totals,
  [`GET ${path}Count`]: ends,
} satisfies Routes as Routes
