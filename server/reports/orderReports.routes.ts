import { billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import type { Routes } from '../core/api'
import { byGoods, byHandler, byPartner, type Grouping } from './groupings'
import { orderSums, progressFigures } from './orders'
import { listing, summary, views } from './report'
import { select } from './selection'
import { billHeads, billLines } from './sources'
import { purchasePrices } from './trade'

/** Orders and their execution: by line, by order, and summed up by goods, partner or handler. */

interface Side {
  name: '销售' | '采购'
  kind: number
  costs?: string[]
}

const sold: Side = { name: '销售', kind: billTypes.salesOrder }
const bought: Side = { name: '采购', kind: billTypes.purchaseOrder, costs: purchasePrices }

const ordered = ({ name, kind, costs }: Side, by: Grouping<'goods' | 'partner' | 'handler'>) =>
  summary({
    menu: `${name}订单统计`,
    over: billLines,
    kinds: [kind],
    scope: { search: [by.subject!], asks: { status: [billStatus.audited] } },
    by,
    sums: orderSums,
    largest: { sum: 'amount', shownAs: 'allPrice' },
    figures: (sums) => progressFigures(sums),
    costs,
  })

/** The execution of each order that is not voided. */
const executed = ({ name, kind, costs }: Side) =>
  listing({
    menu: `${name}订单执行情况`,
    over: billHeads,
    kinds: [kind],
    names: { execution: ['status'] },
    scope: { search: ['bill', 'partner'], where: [`status <> ${billStatus.voided}`] },
    row({ id, date }, { bill, asked }) {
      const whole = { ...asked, from: date, to: date, goods: undefined, storehouse: undefined }
      const lines = select(billLines, whole, { where: ['bill = :order'], values: { order: id } })
      return { ...bill(id).head, ...progressFigures(lines.sums(orderSums)) }
    },
    costs,
  })

const statistics = (side: Side) =>
  views('type', {
    1: ordered(side, byGoods),
    2: ordered(side, byPartner),
    3: ordered(side, byHandler),
    4: executed(side),
  })

const orderLines = ({ name, kind, costs }: Side) =>
  listing({
    menu: `${name}订单明细查询`,
    over: billLines,
    kinds: [kind],
    names: { execution: ['status'] },
    scope: { search: ['bill', 'partner', 'goods'] },
    sums: orderSums,
    row({ bill: order, id, date }, { bill, own }) {
      const { withLine, line } = bill(order)
      // These pages show this field as the date of the order, by which they filter.
      const row = { ...withLine(id), createOrderDate: date }
      return { ...row, ...progressFigures(own, line(id)!.unitScale), saleOrderInfoId: String(id) }
    },
    costs,
  })

export default {
  'GET /hmxSaleOrder/hmxSaleOrder/saleOrderCount': statistics(sold).rows,
  'POST /hmxSaleOrder/hmxSaleOrder/querySaleOrderDetail': orderLines(sold).rows,
  'GET /hmxPurchaseOrder/hmxPurchaseOrder/purchaseCount': statistics(bought).rows,
  'POST /hmxPurchaseOrder/hmxPurchaseOrder/queryPurchaseOrderDetail': orderLines(bought).rows,
} satisfies Routes as Routes
