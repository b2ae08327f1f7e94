/*
 * Sums up purchase orders by goods, supplier or handler, as three views over one address.
 */
import type { Filter } from '@/features/report/filter'
import { goodsSearch, reportFolder, type ReportView } from '@/features/report/definition'
import { goods, handler, partner, period } from '@/features/report/commonFilters'
import { orderCard, purchaseWords } from '@/features/report/families/orderStatistics'
import { reportViews } from '@/features/report/reportList'

/**
 * The server counts its types from 1 and the views count from 0: the supplier view has index 1, so
 * it requests type 2 but hands index 1 to the details page.
 */
const view = (index: number, by: string, placeholder: string, filter: Filter): ReportView => ({
  title: `采购订单统计（按${by}）`,
  request: { method: 'GET', path: '/hmxPurchaseOrder/hmxPurchaseOrder/purchaseCount', fixed: { type: index + 1 } },
  search: { placeholder, keys: ['orderNumberParam'] },
  bar: [period('beginDate', 'endDate'), filter],
  card: orderCard(purchaseWords),
  row: { page: `${reportFolder}/PurchaseOrderStatistics/PurchaseOrderStatisticsDetails`, params: () => ({ index }) },
})

/**
 * The first argument of each view has to equal its place in this list.
 */
export default reportViews([
  view(0, '商品', goodsSearch, goods('goodsId', '商品')),
  view(1, '供应商', '请输入往来单位名称\\关键字\\拼音码', partner('companyId', '供应商')),
  view(2, '经手人', '请输入经手人关键字搜索', handler('userId')),
])
