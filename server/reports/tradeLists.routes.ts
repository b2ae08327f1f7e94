/*
 * Builds four reports from two sources, bill heads and bill lines. A report reads its display row
 * through the context, then adds amounts from the database row or sums from the turnover, and
 * finally turns the sign of returned goods. The line reports share tradeLine, which the profit
 * report extends with revenue and cost. Fields that reveal costs are named in costs, except in the
 * plain sales lines, which declare none.
 */
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import type { Routes } from '../core/api'
import { toUnits } from '../ledger/units'
import { profitOf } from '../ledger/turnover'
import { isAudited, openAmountOf, negated } from './billRows'
import { listing, type ReportContext } from './report'
import type { DbRow } from './selection'
import { billHeads, billLines } from './sources'
import { profit, profitFields, purchasePrices, purchases, sales } from './trade'
import { amount, average } from './formats'

/** Lists of sales and purchases, by bill and by line. Returned goods are negative. */

const { salesReturn } = billTypes

/** SQL for the revenue and cost of a bill or line, whose turnover meets the condition. Only audited bills have any. */
const revenueAndCost = (condition: string) => ({
  worth: `(SELECT sum(worth) FROM turnover t WHERE ${condition})`,
  cost: `(SELECT sum(cost) FROM turnover t WHERE ${condition})`,
})

const salesBills = listing({
  menu: '销售单汇总表',
  source: billHeads,
  kinds: sales,
  scope: { search: ['bill', 'partner'] },
  sums: revenueAndCost('(t.date, t.kind, t.bill) = (bill.date, bill.kind, bill.id)'),
  row(dbRow, { bill, figures }) {
    const { kind, due, paid, owed } = dbRow
    const { head } = bill(dbRow.id)
    const row = {
      ...head,
      status_dictText: head.closingStatus_dictText,
      settlement: amount(paid),
      settlementPrice: amount(isAudited(dbRow) ? due - owed : 0),
      balance: amount(openAmountOf(dbRow)),
      costPrice: amount(figures.cost),
      salesMargin: amount(profitOf(figures)),
    }
    const amountFields =
      'allPrice orderDiscountPrice receivablePrice expressPayPrice settlement settlementPrice balance'
    // Only pure returns are negated as a whole; an exchange keeps its signs. costPrice and
    // salesMargin are not in the list, as they come from the turnover rather than from the bill.
    return kind === salesReturn ? negated(row, ...amountFields.split(' ')) : row
  },
  costs: profitFields,
})

function tradeLine({ bill: id, id: line, kind, side }: DbRow, { bill }: ReportContext) {
  const row = bill(id).withLine(line)
  // Goods are returned when they move against the trade: 'in' on a bill that sells, 'out' on one
  // that buys. The test is made for each line, because an exchange can have both directions.
  const isReturned = side === (billKinds[kind].trade === 'sells' ? 'in' : 'out')
  return isReturned ? negated(row, 'number', 'taxPrice', 'allPrice') : row
}

const lines = { source: billLines, scope: { search: ['bill', 'partner', 'goods'] }, row: tradeLine } as const

const salesLines = listing({ ...lines, menu: '销售明细查询', kinds: sales })
const purchaseLines = listing({ ...lines, menu: '采购明细查询', kinds: purchases, costs: purchasePrices })

const profits = listing({
  ...lines,
  menu: '销售毛利明细查询',
  kinds: sales,
  sums: revenueAndCost('(t.date, t.kind, t.bill, t.line) = (line.date, line.kind, line.bill, line.id)'),
  row(dbRow, context) {
    const { figures } = context
    // The row comes first because its number, already negative for returned goods, is the divisor
    // of the cost per unit below.
    const row = tradeLine(dbRow, context)
    return {
      ...row,
      taxedAllPrice: amount(figures.worth),
      costPrice: average(figures.cost, toUnits(row.number)),
      totalCostPrice: amount(figures.cost),
      ...profit(figures),
    }
  },
  costs: profitFields,
})

const path = '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder'

export default {
  [`POST ${path}/saleStorehouseCountList`]: salesBills.rows,
  [`POST ${path}/querySaleStorehouseOrderDetail`]: salesLines.rows,
  [`POST ${path}/salesMarginDetailList`]: profits.rows,
  'POST /hmxBuyOrder/hmxBuyOrder/queryBuyOrderDetail': purchaseLines.rows,
} satisfies Routes as Routes
