import { hiddenFigure } from '@rules/exact'
import { Refusal, text, type Call, type Routes } from '../core/api'
import { mayInSomeBill, seesCosts } from '../access/books'
import { most } from './lines'
import { goods } from '../records/goods'
import { accounts } from '../ledger/entries'
import { postWithoutBill } from '../ledger/postings'
import { costOf } from '../ledger/stock'
import { inBook } from '../records/masters'
import { today } from '../core/time'
import { warehouses } from '../records/warehouses'

/** What goods cost in a warehouse, asked and entered when a bill would move them without a cost. */

const path = '/hmxStorehouseGoods/hmxStorehouseGoods'
const costAdjustment = 13

interface Entry {
  hmxGoodsId: string
  hmxStorehouseId: string
  cosrPrice?: number | string
  /** The cost is that of one unit of the line. */
  unitScale?: number | string
}

function places(call: Call): Entry[] {
  if (!Array.isArray(call.body)) throw new Refusal('请求内容无法识别')
  return (call.body as Entry[]).map((entry) => ({
    ...entry,
    hmxGoodsId: inBook(goods, call, entry.hmxGoodsId).id,
    hmxStorehouseId: inBook(warehouses, call, entry.hmxStorehouseId).id,
  }))
}

/** Who may not see costs learns only whether there is one. */
function knownCosts(call: Call) {
  const hidden = !seesCosts(call.member)
  return places(call).map(({ hmxGoodsId, hmxStorehouseId }) => {
    const cost = costOf(hmxGoodsId, hmxStorehouseId)
    return { hmxGoodsId, hmxStorehouseId, cosrPrice: cost > 0 && hidden ? hiddenFigure : cost }
  })
}

/** Whoever audits a bill may tell what its goods cost. */
function enterCosts(call: Call): void {
  if (!mayInSomeBill(call.member, 'verify')) throw new Refusal('没有权限！')
  for (const { hmxGoodsId: goods, hmxStorehouseId: storehouse, cosrPrice, unitScale } of places(call)) {
    const cost = Number(cosrPrice) / (Number(text(unitScale)) || 1)
    if (!(cost >= 0 && cost <= most)) throw new Refusal('请输入成本价')
    // A cost that is known is changed by bills alone.
    if (!cost || costOf(goods, storehouse) > 0) continue
    const move = { line: '', goods, storehouse, number: 0, price: cost, against: accounts.adjustment }
    postWithoutBill(costAdjustment, today(), { moves: [move] })
  }
}

export default {
  [`POST ${path}/getTheCostPriceOfTheProduct`]: knownCosts,
  [`POST ${path}/setTheCostPriceOfTheProduct`]: enterCosts,
} satisfies Routes
