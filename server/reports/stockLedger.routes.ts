import { billKinds } from '@rules/bill/kinds'
import { hiddenFigure, round } from '@rules/exact'
import { getOrderStatusText } from '@rules/bill/status'
import { paging, Refusal, text, type Call, type Routes } from '../core/api'
import { may, members, seesCosts } from '../access/books'
import type { TradeBill } from '@rules/bill/types'
import { bills, type Kept } from '../bills/store'
import { goods, units, type KeptGoods } from '../records/goods'
import { fromUnits } from '../ledger/figures'
import { inBook } from '../records/masters'
import { range } from './filter'
import { ledgerPage, ledgerSums, movementsSince, type LedgerQuery, type Movement, type Sum } from './movements'
import { reader } from './rows'
import { lyingOf } from './stock'
import { warehouses } from '../records/warehouses'

/** Every bill that moved a goods in a time, with what was left after it. */

const path = '/hmxStorehouseGoods/hmxStorehouseGoods'

/** Both reports that lead here. */
const menus = ['库存查询', '商品进销存明细表']

function queryOf(call: Call): LedgerQuery {
  const { data, member } = call
  if (!menus.some((menu) => may(member, menu, 'view'))) throw new Refusal('没有权限！')
  const [from, to] = range(data)
  return {
    goods: inBook(goods, call, data.goodsId).id,
    storehouse: text(data.storehouseId),
    from,
    to,
    showReversed: text(data.showFlag) !== '0',
  }
}

const numberOf = (sums: Sum[]) => sums.reduce((sum, { number }) => sum + number, 0)

/** What lay there before the time and at its end. */
function endsOf({ goods: id, storehouse, from, to }: LedgerQuery) {
  const moved = movementsSince([id], storehouse, from, to)
  const now = lyingOf([id], storehouse).get(id)?.number ?? 0
  return { before: now - numberOf(moved), final: now - numberOf(moved.filter(({ later }) => later)) }
}

function rowOf(record: KeptGoods, movement: Movement, bill: Kept<TradeBill> | undefined, left: number) {
  const line = bill?.lines.find(({ id }) => id === movement.line)
  const [base] = record.goodsManyNorms
  const baseUnit = units.get(record.baseUnit)?.unitName
  const number = fromUnits(movement.number)
  const cost = movement.number ? round(movement.value / movement.number, 4) : 0
  const worth = round(fromUnits(Math.abs(movement.value)), 2)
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
    sumPrice: line?.allPrice ?? worth,
    baseUnit_dictText: baseUnit,
    zsNumber: Math.abs(number),
    transportFee: bill?.logistics?.expressPrice ?? 0,
    costPrice: cost,
    sumCostPrice: worth,
    billStatus_dictText: bill ? getOrderStatusText(bill.status) : '',
    remark: line?.remark ?? '',
    sysUserId_dictText: bill ? members.first({ userId: bill.sysUserId })?.realname : '',
  }
}

/** The prices at which goods were bought are costs, too. */
const withoutCosts = (row: ReturnType<typeof rowOf>, kind: number) => ({
  ...row,
  ...(billKinds[kind]?.trade !== 'sells' && { singlePrice: hiddenFigure, sumPrice: hiddenFigure }),
  costPrice: hiddenFigure,
  sumCostPrice: hiddenFigure,
})

function ledger(call: Call) {
  const query = queryOf(call)
  const record = goods.get(query.goods) as KeptGoods
  const { pageNo, pageSize } = paging(call.data)
  const { total } = ledgerSums(query)
  const { before } = endsOf(query)
  const billOf = reader((id) => bills.get<TradeBill>(id))
  const records = ledgerPage(query, pageNo, pageSize).map((movement) => {
    const row = rowOf(record, movement, billOf(movement.bill), before + movement.moved)
    return seesCosts(call.member) ? row : withoutCosts(row, movement.kind)
  })
  return { records, total, pages: Math.ceil(total / pageSize) }
}

function ledgerTotal(call: Call) {
  const query = queryOf(call)
  const { came, went } = ledgerSums(query)
  return {
    number: fromUnits(endsOf(query).final),
    zsNumber: fromUnits(came + went),
    inNumber: fromUnits(came),
    outNumber: fromUnits(went),
  }
}

export default {
  [`GET ${path}/storehouseChangeDetail`]: ledger,
  [`GET ${path}/storehouseChangeDetailCount`]: (call) => {
    const { before, final } = endsOf(queryOf(call))
    return { preNumber: fromUnits(before), finalNumber: fromUnits(final) }
  },
  [`GET ${path}/storehouseChangeDetailTotal`]: ledgerTotal,
} satisfies Routes as Routes
