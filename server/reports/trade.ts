import { billGroups } from '@rules/bill/numbers'
import { profitOf, type Turnover } from '../ledger/turnover'
import { amount, amountText, average, percent, quantity, sumColumns } from './formats'

/** The sums of sales and purchases, and the fields in which reports show them. */

/** The kinds of bills that sell or buy: deliveries or receipts, returns and exchanges. */
export const { sales, purchases } = billGroups

/** The columns of the turnover that reports sum. `Turnover` explains them. */
export const tradeSums = sumColumns(
  'number',
  'list',
  'net',
  'tax',
  'gross',
  'rebate',
  'worth',
  'cost',
  'given',
  'giftPrice',
)
type TradeSums = Omit<Turnover, 'freight'>

/** Gross profit, and its percentage of the revenue without tax. */
export const profit = (sums: Pick<Turnover, 'worth' | 'cost'>) => ({
  grossProfit: amount(profitOf(sums)),
  grossProfitRate: percent(profitOf(sums), sums.worth),
})

/** All amounts but the first are those after the rebate, so that they add up to the profit. */
const tradeFigures = ({ number, gross, rebate, worth, given, giftPrice }: TradeSums) => ({
  discountAmount: amountText(rebate),
  discountAveragePrice: average(worth, number),
  discountPrice: amount(worth),
  taxAveragePrice: average(gross - rebate, number),
  taxPrice: amount(gross - rebate),
  taxAmount: amount(gross - rebate - worth),
  giftNumber: quantity(given),
  giftPrice: amount(giftPrice),
})

export const salesFigures = (sums: TradeSums) => ({
  saleNum: quantity(sums.number),
  saleAveragePrice: average(sums.list, sums.number),
  salePrice: amount(sums.list),
  ...tradeFigures(sums),
  costAveragePrice: average(sums.cost, sums.number + sums.given),
  costPrice: amount(sums.cost),
  ...profit(sums),
})

export const purchaseFigures = (sums: TradeSums) => ({
  allNumber: quantity(sums.number),
  purchaseAveragePrice: average(sums.list, sums.number),
  allPrice: amount(sums.list),
  ...tradeFigures(sums),
})

/** The fields of sales that reveal costs. */
export const profitFields = [
  'costAveragePrice',
  'costPrice',
  'totalCostPrice',
  'grossProfit',
  'grossProfitRate',
  'salesMargin',
]

/** The fields of purchases that reveal costs. */
export const purchasePrices = `
  allPrice purchaseAveragePrice discountAmount discountAveragePrice discountPrice taxAveragePrice taxPrice taxAmount
  giftPrice price goodsPrice salePrice discountUnitPrice taxUnitPrice billAccount receivablePrice orderAllPrice
  purchaseOrderPrice rebatePrice orderDiscountPrice payPrice collectionPrice depositPrice owePrice expressPayPrice
  arrivalAmount notArrivalAmount deliverAmount notDeliverAmount terminationAmount`
  .trim()
  .split(/\s+/)
