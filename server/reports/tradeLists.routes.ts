import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import type { Routes } from '../core/api'
import { toUnits } from '../ledger/figures'
import { profitOf } from '../ledger/turnover'
import { isAudited, openAmountOf, negated } from './billRows'
import { listing, type Context } from './report'
import type { Found } from './selection'
import { billHeads, billLines } from './sources'
import { profit, profitFields, purchasePrices, purchases, sales } from './trade'
import { amount, average } from './formats'

/** Lists of sales and purchases, by bill and by line. Returned goods are negative. */

const { salesReturn } = billTypes

/** SQL for the revenue and cost of a bill or line, found by `key` in the turnover. Only audited bills have them. */
const booked = (key: string) => ({
  worth: `(SELECT sum(worth) FROM turnover t WHERE ${key})`,
  cost: `(SELECT sum(cost) FROM turnover t WHERE ${key})`,
})

const salesBills = listing({
  menu: '销售单汇总表',
  over: billHeads,
  kinds: sales,
  scope: { search: ['bill', 'partner'] },
  sums: booked('(t.date, t.kind, t.bill) = (bill.date, bill.kind, bill.id)'),
  row(found, { bill, own }) {
    const { kind, due, paid, owed } = found
    const { head } = bill(found.id)
    const row = {
      ...head,
      status_dictText: head.closingStatus_dictText,
      settlement: amount(paid),
      settlementPrice: amount(isAudited(found) ? due - owed : 0),
      balance: amount(openAmountOf(found)),
      costPrice: amount(own.cost),
      salesMargin: amount(profitOf(own)),
    }
    const figures = 'allPrice orderDiscountPrice receivablePrice expressPayPrice settlement settlementPrice balance'
    return kind === salesReturn ? negated(row, ...figures.split(' ')) : row
  },
  costs: profitFields,
})

function tradeLine({ bill: id, id: line, kind, side }: Found, { bill }: Context) {
  const row = bill(id).withLine(line)
  const comesBack = side === (billKinds[kind].trade === 'sells' ? 'in' : 'out')
  return comesBack ? negated(row, 'number', 'taxPrice', 'allPrice') : row
}

const lines = { over: billLines, scope: { search: ['bill', 'partner', 'goods'] }, row: tradeLine } as const

const salesLines = listing({ ...lines, menu: '销售明细查询', kinds: sales })
const purchaseLines = listing({ ...lines, menu: '采购明细查询', kinds: purchases, costs: purchasePrices })

const profits = listing({
  ...lines,
  menu: '销售毛利明细查询',
  kinds: sales,
  sums: booked('(t.date, t.kind, t.bill, t.line) = (line.date, line.kind, line.bill, line.id)'),
  row(found, context) {
    const { own } = context
    const row = tradeLine(found, context)
    return {
      ...row,
      taxedAllPrice: amount(own.worth),
      costPrice: average(own.cost, toUnits(row.number)),
      totalCostPrice: amount(own.cost),
      ...profit(own),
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
