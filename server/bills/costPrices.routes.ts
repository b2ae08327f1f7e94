import { billTypes } from '@rules/bill/numbers'
import { hiddenFigure } from '@rules/exact'
import { mayInSomeBill, seesCosts } from '../access/books'
import { allowedIf, anyMember, type Call, type Routes } from '../core/api'
import { field } from '../core/input'
import { today } from '../core/time'
import { accounts } from '../ledger/entries'
import { postWithoutBill } from '../ledger/postings'
import { costOf } from '../ledger/stock'
import { goods } from '../records/goods'
import { warehouses } from '../records/warehouses'

/** What goods cost in a warehouse, asked and entered when a bill would move them without a cost. */

const path = '/hmxStorehouseGoods/hmxStorehouseGoods'
const { costAdjustment } = billTypes

const place = {
  hmxGoodsId: field.required(field.id('商品', goods), '请选择商品'),
  hmxStorehouseId: field.required(field.id('仓库', warehouses), '请选择仓库'),
}

/** The cost is that of one unit of the line. */
const entered = { ...place, cosrPrice: field.figure('成本价'), unitScale: field.figure('单位比例', { places: 6 }) }

/** Who may not see costs learns only whether there is one. */
function knownCosts({ member, body }: Call) {
  const hidden = !seesCosts(member)
  const places = field.list('商品', field.record('商品', place))(body)
  return places.map((asked) => {
    const cost = costOf(asked.hmxGoodsId, asked.hmxStorehouseId)
    return { ...asked, cosrPrice: cost > 0 && hidden ? hiddenFigure : cost }
  })
}

function enterCosts({ body }: Call): void {
  const costs = field.list('商品', field.record('商品', entered))(body)
  for (const { hmxGoodsId: goods, hmxStorehouseId: storehouse, cosrPrice, unitScale } of costs) {
    const price = cosrPrice / (unitScale || 1)
    // A cost that is known is changed by bills alone.
    if (!price || costOf(goods, storehouse) > 0) continue
    const move = { line: '', goods, storehouse, number: 0, price, against: accounts.adjustment }
    postWithoutBill(costAdjustment, today(), { moves: [move] })
  }
}

export default {
  [`POST ${path}/getTheCostPriceOfTheProduct`]: anyMember(knownCosts),
  // Whoever audits a bill may tell what its goods cost.
  [`POST ${path}/setTheCostPriceOfTheProduct`]: allowedIf(({ member }) => mayInSomeBill(member, 'verify'), enterCosts),
} satisfies Routes
