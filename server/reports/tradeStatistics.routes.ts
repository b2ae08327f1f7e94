/*
 * Turns turnover into statistics by handing summary a grouping, the columns to sum and a function
 * that formats the sums. The source is built for the subject of the same grouping, so both must
 * come from one object. Each route then uses views to choose among its statistics by countType.
 */
import type { Routes } from '../core/api'
import { byCustomer, byGoods, byHandler, bySupplier, type Grouping } from './groupings'
import { turnoverBy, type Subject } from './monthlyTurnover'
import { summary, views } from './report'
import { profitFields, purchaseFigures, purchasePrices, purchases, sales, salesFigures, tradeSums } from './trade'
import { amount, percent, sumColumns } from './formats'

/** Sales and purchases, summed up by partner, goods or handler. */

const salesBy = (menu: '客户' | '商品' | '经手人', by: Grouping<Subject>) =>
  summary({
    menu: `销售统计(按${menu})`,
    source: turnoverBy(by.subject!),
    kinds: sales,
    scope: { search: ['partner', 'goods', 'handler'] },
    by,
    sums: tradeSums,
    sortBy: { sum: 'list', field: 'salePrice' },
    figures: salesFigures,
    costs: profitFields,
  })

/**
 * The sort pairs a sum with the field that shows it: purchaseFigures fills allPrice from list, so
 * a change to one needs the other.
 */
const purchasesBy = (menu: '商品' | '供应商', by: Grouping<Subject>) =>
  summary({
    menu: `采购统计(按${menu})`,
    source: turnoverBy(by.subject!),
    kinds: purchases,
    scope: { search: ['partner', 'goods', 'bill'] },
    by,
    sums: tradeSums,
    sortBy: { sum: 'list', field: 'allPrice' },
    figures: purchaseFigures,
    costs: purchasePrices,
  })

const rebatesBy = (by: Grouping<Subject>) =>
  summary({
    menu: '销售优惠汇总表',
    source: turnoverBy(by.subject!),
    kinds: sales,
    scope: { search: ['partner', 'handler', 'bill'] },
    by,
    sums: sumColumns('gross', 'rebate'),
    sortBy: { sum: 'rebate', field: 'orderDiscountPrice' },
    // A gross amount of 200 with a rebate of 10 leaves a difference of 190 and a rebate share of 5
    // percent.
    figures: ({ gross, rebate }) => ({
      allPrice: amount(gross),
      orderDiscountPrice: amount(rebate),
      priceDifference: amount(gross - rebate),
      priceDifferencePercent: percent(rebate, gross),
    }),
  })

const path = '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder'

/**
 * The numbers of countType hold for one route only: 2 means goods in the first, handlers in the
 * second and suppliers in the third.
 */
export default {
  [`GET ${path}/saleStorehouseCount`]: views('countType', {
    1: salesBy('客户', byCustomer),
    2: salesBy('商品', byGoods),
    3: salesBy('经手人', byHandler),
  }).rows,
  [`POST ${path}/querySalesPromotionList`]: views('countType', { 1: rebatesBy(byCustomer), 2: rebatesBy(byHandler) })
    .rows,
  'GET /hmxBuyOrder/hmxBuyOrder/buyCount': views('countType', {
    1: purchasesBy('商品', byGoods),
    2: purchasesBy('供应商', bySupplier),
  }).rows,
} satisfies Routes as Routes
