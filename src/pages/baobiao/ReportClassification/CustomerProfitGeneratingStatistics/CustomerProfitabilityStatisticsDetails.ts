/*
 * Shows the sales, costs, other income and profit of one customer.
 */
import { columns, extensions } from '@/features/report/columns'
import { detailPage } from '@/features/report/detail'

export default detailPage({
  table: '客户创利统计',
  heading: '客户创利详情',
  columns: columns(
    `
    序号 xh fixed
    往来单位编号 companyNumber
    往来单位名称 companyId_dictText
    销售金额 salePrice price
    整单优惠 saleDiscountPrice price
    销售成本 saleCostPrice price
    销售毛利 saleGrossProfit price
    毛利率 saleGrossProfitRate percent
    其他收入 otherIncome price
    费用支出 expense price
    本期利润 profit price
    本期回款 settlementPrice price`,
    extensions.company(),
  ),
  // A missing margin is shown as a bare "%". The test is for null or undefined only, so a margin
  // of 0 keeps its usual text.
  formatField: (shown, { props }, record) =>
    props === 'saleGrossProfitRate' && record[props] == null ? { ...shown, text: '%' } : shown,
})
