import { billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import type { Routes } from '../core/api'
import { sql } from '../core/database'
import { byGoods, byHandler, byPartner, type Grouping } from './groupings'
import { orderSums, progressFigures } from './orders'
import type { ReportQuery } from './query'
import { listing, summary, views, type Basis } from './report'
import { select } from './selection'
import { billHeads, billLines } from './sources'
import { purchasePrices } from './trade'

/** Orders and their execution: by line, by order, and summed up by goods, partner or handler. */

/** Sales or purchases. */
interface Side {
  name: '销售' | '采购'
  kind: number
  costs?: string[]
}

const salesSide: Side = { name: '销售', kind: billTypes.salesOrder }
const purchaseSide: Side = { name: '采购', kind: billTypes.purchaseOrder, costs: purchasePrices }

const orderSummary = ({ name, kind, costs }: Side, by: Grouping<'goods' | 'partner' | 'handler'>) =>
  summary({
    menu: `${name}订单统计`,
    source: billLines,
    kinds: [kind],
    scope: { search: [by.subject!], filters: { status: [billStatus.audited] } },
    by,
    sums: orderSums,
    sortBy: { sum: 'amount', field: 'allPrice' },
    figures: (sums) => progressFigures(sums),
    costs,
  })

/** How far each order that is not voided has been executed. */
const executionList = ({ name, kind, costs }: Side) =>
  listing({
    menu: `${name}订单执行情况`,
    source: billHeads,
    kinds: [kind],
    filterFields: { execution: ['status'] },
    scope: { search: ['bill', 'partner'], where: [`status <> ${billStatus.voided}`] },
    row({ id, date }, { bill, query }) {
      const wholeOrder = { ...query, from: date, to: date, goods: undefined, storehouse: undefined }
      const lines = select(billLines, wholeOrder, { where: ['bill = :order'], values: { order: id } })
      return { ...bill(id).head, ...progressFigures(lines.sums(orderSums)) }
    },
    costs,
  })

const statistics = (side: Side) =>
  views('type', {
    1: orderSummary(side, byGoods),
    2: orderSummary(side, byPartner),
    3: orderSummary(side, byHandler),
    4: executionList(side),
  })

/** The lines of orders that have a due date of their own, and those of them that are due in the period, as JSON. */
const linesWithDueDate = (kind: number, { from, to }: ReportQuery, period: { firstDue: string; lastDue: string }) =>
  sql(`
    SELECT json_group_array(id) AS own, json_group_array(id) FILTER (WHERE due BETWEEN :firstDue AND :lastDue) AS ownDue
    FROM (
      SELECT CAST(one.value ->> 'id' AS INTEGER) AS id, one.value ->> 'dueDate' AS due
      FROM bill CROSS JOIN bill_lines USING (id), json_each(iif(instr(doc, '"dueDate":"'), doc, '[]')) AS one
      WHERE kind = :kind AND date BETWEEN :from AND :to
    ) WHERE due <> ''`).get({ kind, from, to, ...period }) as { own: string; ownDue: string }

/** Filters lines by their own due date or, if they have none, by that of their order. */
function dueLines(kind: number, query: ReportQuery): Basis['scope'] {
  const { dueFrom, dueTo } = query
  if (!dueFrom && !dueTo) return {}
  // Without a due date, neither the line nor its order is in any period.
  const period = { firstDue: dueFrom || '0', lastDue: dueTo || '9' }
  return {
    filters: { dueFrom: '', dueTo: '' },
    where: [
      `id IN (SELECT value FROM json_each(:ownDue)) OR
       id NOT IN (SELECT value FROM json_each(:own)) AND
       bill IN (
         SELECT id FROM bill
         WHERE kind = ${kind} AND date BETWEEN :from AND :to AND dueDate BETWEEN :firstDue AND :lastDue)`,
    ],
    // Read only once, since the page and the number of all rows are selected separately.
    values: { ...period, ...linesWithDueDate(kind, query, period) },
  }
}

const orderLines = ({ name, kind, costs }: Side) =>
  listing({
    menu: `${name}订单明细查询`,
    source: billLines,
    kinds: [kind],
    filterFields: { execution: ['status'] },
    scope: { search: ['bill', 'partner', 'goods'] },
    scopeOf: (_call, query) => dueLines(kind, query),
    sums: orderSums,
    row({ bill: order, id, date }, { bill, figures }) {
      const { withLine, line } = bill(order)
      const { dueDate, unitScale } = line(id)!
      // These pages show this field as the date of the order, by which they filter.
      const row = { ...withLine(id), createOrderDate: date }
      const due = dueDate && { deliverTime: dueDate, arrivalTime: dueDate }
      return { ...row, ...due, ...progressFigures(figures, unitScale), saleOrderInfoId: String(id) }
    },
    costs,
  })

export default {
  'GET /hmxSaleOrder/hmxSaleOrder/saleOrderCount': statistics(salesSide).rows,
  'POST /hmxSaleOrder/hmxSaleOrder/querySaleOrderDetail': orderLines(salesSide).rows,
  'GET /hmxPurchaseOrder/hmxPurchaseOrder/purchaseCount': statistics(purchaseSide).rows,
  'POST /hmxPurchaseOrder/hmxPurchaseOrder/queryPurchaseOrderDetail': orderLines(purchaseSide).rows,
} satisfies Routes as Routes
