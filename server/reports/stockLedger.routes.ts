import { billKinds } from '@rules/bill/kinds'
import type { Call, Routes } from '../core/api'
import { sql } from '../core/database'
import { field, read } from '../core/input'
import { queryNumber } from '../ledger/rows'
import { goods } from '../records/goods'
import type { ReportQuery } from './query'
import { aboutGoods, aboutWarehouse } from './groupings'
import { listing, reading, type Basis, type Context } from './report'
import { sinceBeginning, type Found } from './selection'
import { movements } from './sources'
import { currentStock, movedSince } from './stock'
import { amount, average, quantity } from './formats'

/** Every bill that moved a goods in a time, with what was left after it. */

const question = { goodsId: field.found('商品', goods), showFlag: field.oneOf('显示红冲单据', ['0', '1'], '1') }

const basis: Basis = {
  // Both reports lead here.
  menu: ['库存查询', '商品进销存明细表'],
  over: movements,
  scope: { where: [sinceBeginning], withReversed: true },
  scopeOf({ data }: Call) {
    const { goodsId, showFlag } = read(question, data)
    return { asks: { goods: [goodsId.id], hideReversed: showFlag === '0' } }
  },
}

/** What lay there before the time and at its end. */
function endsOf(asked: ReportQuery) {
  const [id] = asked.goods!
  const now = currentStock(asked).get(id)?.number ?? 0
  const moved = movedSince(asked, 'goods', { since: 'number', later: 'iif(date > :end, number, 0)' }).get(id)
  return { before: now - (moved?.since ?? 0), final: now - (moved?.later ?? 0) }
}

/** A bill's freight is divided over its lines, so that it counts once. */
const freightOf = ({ date, kind, bill, line }: Found) =>
  queryNumber('SELECT abs(freight) FROM turnover WHERE (date, kind, bill, line) = (?, ?, ?, ?)', date, kind, bill, line)

/** A cost that was entered afterwards has no bill. */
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

/** In basic units and at cost; where a bill has entered another unit or price, that takes their place. */
function ofMovement({ id, posting, kind, date, number, value }: Found) {
  const { time, reverses } = sql('SELECT time, reverses FROM posting WHERE id = ?').get(posting) as Found
  const [costPrice, sumCostPrice] = [average(value, number), amount(number < 0 ? -value : value)]
  return {
    id: String(id),
    checkDate: time,
    createOrderDate: date,
    billType_dictText: billKinds[kind].name + (reverses ? '（红冲）' : ''),
    number: quantity(Math.abs(number)),
    // What goes out counts below zero, so that the column adds up to the change of the stock.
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

const ends = reading(basis, (_, { asked }) => {
  const { before, final } = endsOf(asked)
  return { preNumber: quantity(before), finalNumber: quantity(final) }
})

const path = '/hmxStorehouseGoods/hmxStorehouseGoods/storehouseChangeDetail'

export default {
  [`GET ${path}`]: ledger.rows,
  [`GET ${path}Total`]: ledger.totals,
  [`GET ${path}Count`]: ends,
} satisfies Routes as Routes
