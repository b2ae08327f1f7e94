import { round } from '@rules/exact'
import { fromUnits } from '../ledger/figures'
import { profitOf, type Turnover } from '../ledger/turnover'

/** How sales are written in every report, so that no two can differ. */

/** Deliveries, returns and exchanges. */
export const sales = [6, 7, 8]

const amount = (units: number) => round(fromUnits(units), 2)
const average = (units: number, number: number) => (number ? round(units / number, 4) : 0)

/** In per cent of what the goods brought in without the tax. */
export const profitRate = (sums: Turnover) => {
  return sums.worth ? round((profitOf(sums) / sums.worth) * 100, 2) : 0
}

export const salesFigures = (sums: Turnover) => ({
  saleNum: fromUnits(sums.number),
  saleAveragePrice: average(sums.list, sums.number),
  salePrice: amount(sums.list),
  discountAmount: amount(sums.rebate),
  discountAveragePrice: average(sums.net, sums.number),
  discountPrice: amount(sums.net),
  taxAveragePrice: average(sums.gross, sums.number),
  taxPrice: amount(sums.gross),
  taxAmount: amount(sums.tax),
  costAveragePrice: average(sums.cost, sums.number + sums.given),
  costPrice: amount(sums.cost),
  giftNumber: fromUnits(sums.given),
  giftPrice: amount(sums.giftPrice),
  grossProfit: amount(profitOf(sums)),
  grossProfitRate: profitRate(sums),
})

export const costFigures = ['costAveragePrice', 'costPrice', 'grossProfit', 'grossProfitRate'] as const
