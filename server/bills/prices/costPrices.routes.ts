import type { Operation } from '@rules/menus'
import { billKinds } from '@rules/bill/kinds'
import { billGroups, billTypes } from '@rules/bill/numbers'
import { fixed, hiddenFigure, round } from '@rules/exact'
import { may, seesCosts, type Member } from '../../access/books'
import { noteOperation } from '../../access/operations'
import { allowedIf, anyMember, Refusal, type Call, type Routes } from '../../core/api'
import { field, largestFigure, type Read } from '../../core/input'
import { today } from '../../core/time'
import { accounts } from '../../ledger/entries'
import { knownCostOf } from '../../ledger/movements'
import { postWithoutBill } from '../../ledger/postings'
import { fromUnits } from '../../ledger/units'
import { costOf, quantityInStock } from '../../ledger/stock'
import { goods } from '../../records/goods'
import { isOwnWarehouse, refuseForeignWarehouse, warehouses } from '../../records/warehouses'
import { goodsName } from '../bill/checks'
import { updateMadeGoods } from '../bill/madeGoods'

/**
 * Reads and sets the cost of goods in a warehouse. The phone requests this when a bill is to move goods that have no
 * cost yet.
 */

const path = '/hmxStorehouseGoods/hmxStorehouseGoods'
const { costAdjustment } = billTypes

const goodsAndWarehouse = {
  hmxGoodsId: field.required(field.id('商品', goods), '请选择商品'),
  hmxStorehouseId: field.required(field.id('仓库', warehouses), '请选择仓库'),
}

/** The entered cost is per unit of the line, not per basic unit. */
const costFields = {
  ...goodsAndWarehouse,
  cosrPrice: field.figure('成本价'),
  unitScale: field.figure('单位比例', { places: 6 }),
}

type Cost = Read<typeof costFields>

/**
 * The current costs. A user who may not see a cost only learns whether there is one, in this or another warehouse: he
 * cannot enter a missing one, so the audit decides whether it is needed.
 */
function readCosts(call: Call) {
  const isAllowed = isOwnWarehouse(call)
  const requested = field.list('商品', field.record('商品', goodsAndWarehouse))(call.body)
  return requested.map((place) => {
    const cost = costOf(place.hmxGoodsId, place.hmxStorehouseId)
    if (seesCosts(call.member) && isAllowed(place.hmxStorehouseId)) return { ...place, cosrPrice: cost }
    return { ...place, cosrPrice: cost > 0 || knownCostOf(place.hmxGoodsId) ? hiddenFigure : cost }
  })
}

/** The menus of the bills that move goods. */
const movingMenus = [
  ...[billGroups.purchases, billGroups.sales, billGroups.stock, billGroups.production].flat(),
  billTypes.disassembly,
].map((type) => billKinds[type].menu)

const postingRights: Operation[] = ['verify', 'de-approval', 'red-flush']

/** Whether the member may audit, un-audit or red-reverse any kind of bill that moves goods. */
const mayMoveGoods = ({ member }: { member: Member }) =>
  movingMenus.some((menu) => postingRights.some((code) => may(member, menu, code)))

function checkNewCost(call: Call, goods: string, storehouse: string, price: number): void {
  const name = goodsName(goods)
  if (!seesCosts(call.member))
    throw new Refusal(`请由有查看成本价权限的人录入“${name}”的成本单价，或留空并勾选“允许0成本出库”`)
  if (price * Math.abs(fromUnits(quantityInStock(goods, storehouse))) > largestFigure)
    throw new Refusal(`“${name}”的库存成本不能大于${largestFigure}，请检查成本单价`)
}

/**
 * Refuses a cost that differs from the one which the goods have got since the page asked for it, and any cost in a
 * warehouse that the user may not use.
 */
function refuseOtherCost(call: Call, { hmxGoodsId, hmxStorehouseId, cosrPrice, unitScale }: Cost): void {
  if (!cosrPrice) return
  refuseForeignWarehouse(call, hmxStorehouseId)
  const known = round(costOf(hmxGoodsId, hmxStorehouseId) * (unitScale || 1), 2)
  if (known > 0 && round(cosrPrice, 2) !== known && seesCosts(call.member))
    throw new Refusal(`“${goodsName(hmxGoodsId)}”已有成本单价${fixed(known, 2)}，请改填该单价，或用成本调整单更改`)
}

function enterCosts(call: Call): void {
  const costs = field.list('商品', field.record('商品', costFields))(call.body)
  for (const cost of costs) refuseOtherCost(call, cost)
  const entered: [name: string, cost: string][] = []
  for (const { hmxGoodsId: goods, hmxStorehouseId: storehouse, cosrPrice, unitScale } of costs) {
    const price = cosrPrice / (unitScale || 1)
    // A known cost can only be changed by a bill.
    if (!price || costOf(goods, storehouse) > 0) continue
    checkNewCost(call, goods, storehouse, price)
    const move = { line: '', goods, storehouse, number: 0, missingCost: price, counterAccount: accounts.adjustment }
    updateMadeGoods([], postWithoutBill(costAdjustment, today(), { moves: [move] }).revalued)
    entered.push([goodsName(goods), fixed(price, 2)])
  }
  // Such a cost has no bill by which one could find out who has typed it.
  const [subject, typed] = [0, 1].map((part) => entered.map((one) => one[part]).join('、'))
  if (entered.length) noteOperation(call, { object: '成本价', type: '录入', subject, costs: typed })
}

export default {
  [`POST ${path}/getTheCostPriceOfTheProduct`]: anyMember(readCosts),
  [`POST ${path}/setTheCostPriceOfTheProduct`]: allowedIf(mayMoveGoods, enterCosts),
} satisfies Routes
