import type { Routes } from '../core/api'
import { byCustomer, byGoods, byHandler, bySupplier, type Grouping } from './groupings'
import { turnoverBy, type Subject } from './months'
import { summary, views } from './report'
import { profitFields, purchaseFigures, purchasePrices, purchases, sales, salesFigures, tradeSums } from './trade'
import { amount, percent, sumColumns } from './formats'

/** Sales and purchases, summed up by partner, goods or handler. */

const sold = (menu: '客户' | '商品' | '经手人', by: Grouping<Subject>) =>
  summary({
    menu: `销售统计(按${menu})`,
    over: turnoverBy(by.subject!),
    kinds: sales,
    scope: { search: ['partner', 'goods', 'handler'] },
    by,
    sums: tradeSums,
    largest: { sum: 'list', shownAs: 'salePrice' },
    figures: salesFigures,
    costs: profitFields,
  })

const bought = (menu: '商品' | '供应商', by: Grouping<Subject>) =>
  summary({
    menu: `采购统计(按${menu})`,
    over: turnoverBy(by.subject!),
    kinds: purchases,
    scope: { search: ['partner', 'goods', 'bill'] },
    by,
    sums: tradeSums,
    largest: { sum: 'list', shownAs: 'allPrice' },
    figures: purchaseFigures,
    costs: purchasePrices,
  })

const rebates = (by: Grouping<Subject>) =>
  summary({
    menu: '销售优惠汇总表',
    over: turnoverBy(by.subject!),
    kinds: sales,
    scope: { search: ['partner', 'handler', 'bill'] },
    by,
    sums: sumColumns('gross', 'rebate'),
    largest: { sum: 'rebate', shownAs: 'orderDiscountPrice' },
    figures: ({ gross, rebate }) => ({
      allPrice: amount(gross),
      orderDiscountPrice: amount(rebate),
      priceDifference: amount(gross - rebate),
      priceDifferencePercent: percent(rebate, gross),
    }),
  })

const path = '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder'

export default {
  [`GET ${path}/saleStorehouseCount`]: views('countType', {
    1: sold('客户', byCustomer),
    2: sold('商品', byGoods),
    3: sold('经手人', byHandler),
  }).rows,
  [`POST ${path}/querySalesPromotionList`]: views('countType', { 1: rebates(byCustomer), 2: rebates(byHandler) }).rows,
  'GET /hmxBuyOrder/hmxBuyOrder/buyCount': views('countType', {
    1: bought('商品', byGoods),
    2: bought('供应商', bySupplier),
  }).rows,
} satisfies Routes as Routes
