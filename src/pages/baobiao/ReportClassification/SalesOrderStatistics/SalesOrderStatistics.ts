/*
 * Builds the sales order statistics as three views, by goods, customer and handler, which share
 * one endpoint, card and detail page.
 */
import type { Filter } from '@/features/report/filter'
import { reportFolder, type ReportView } from '@/features/report/definition'
import { goods, partner, period } from '@/features/report/commonFilters'
import { orderCard, salesWords } from '@/features/report/families/orderStatistics'
import { reportViews } from '@/features/report/reportList'

/**
 * The request counts views from 1 and the detail page from 0: view 0 sends type 1 but passes index
 * 0. The fixed empty goodsId and companyId cover the views that lack those filters.
 */
const view = (index: number, by: string, placeholder: string, ...filters: Filter[]): ReportView => ({
  title: `销售订单统计（按${by}）`,
  request: {
    method: 'GET',
    path: '/hmxSaleOrder/hmxSaleOrder/saleOrderCount',
    fixed: { type: index + 1, goodsId: '', companyId: '' },
  },
  search: { placeholder, keys: ['fuzzyQueryParam'] },
  bar: [period('beginDate', 'endDate'), ...filters],
  card: orderCard(salesWords),
  row: { page: `${reportFolder}/SalesOrderStatistics/SalesOrderStatisticsDetails`, params: () => ({ index }) },
})

export default reportViews([
  view(0, '商品', '请输入商品编号\\商品名称\\关键字\\拼音码', goods('goodsId')),
  view(1, '客户', '请输入客户编号\\客户名称\\关键字\\拼音码', partner('companyId', '客户')),
  view(2, '经手人', '请输入经手人关键字搜索'),
])
