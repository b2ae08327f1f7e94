/*
 * Sums up purchases by supplier or by goods. Both views come from one function that sets the
 * request, the card and the details page; each then adds its own search, bar and panel. The
 * filters for dates and bill types are created once and shared by the two.
 */
import { billSearch, reportFolder, type ReportView } from '@/features/report/definition'
import { figures } from '@/features/report/figures'
import {
  byCategory,
  goods,
  goodsCategory,
  handler,
  kinds,
  partner,
  partnerBranch,
  period,
  showZero,
  warehouse,
} from '@/features/report/commonFilters'
import { reportViews } from '@/features/report/reportList'
import { billGroups } from '@rules/bill/numbers'

const [dates, range] = [period('beginTime', 'endTime'), kinds('countRange', billGroups.purchases)]
const category = goodsCategory('goodsTypeId')
/** The last filters in the panel. `records` is what the view sums up by. */
const lastFilters = (records: string) => [
  warehouse('storehouseId'),
  handler('userId'),
  range,
  byCategory('showCompanyType', records),
  showZero(),
]

/**
 * `figure` is a whole line of the card's figures, put between quantity and taxed amount, so it
 * must follow the same form of label, field and format.
 */
const view = (id: number, by: string, countType: number, page: string, figure: string): ReportView => ({
  id,
  title: `采购统计（按${by}）`,
  request: {
    method: 'GET',
    path: '/hmxBuyOrder/hmxBuyOrder/buyCount',
    fixed: { goodsId: '', companyTypeIds: '', countType },
  },
  card: {
    title: ['goodsName', 'companyName'],
    figures: figures(`
      进货金额 allPrice price lead
      采购数量 allNumber number
      ${figure}
      含税金额 taxPrice price`),
  },
  row: {
    page: `${reportFolder}/PurchaseStatistics/PurchaseStatisticsDetails-${page}`,
    // Turns the type of count into the place of the view in the list below: 2 for suppliers gives
    // 0, and 1 for goods gives 1.
    params: () => ({ Index: 2 - countType }),
  },
})

/**
 * Summed up by supplier, the bar filters by partner category instead of goods category. The panel
 * offers both.
 */
const bySupplier: ReportView = {
  ...view(23, '供应商', 2, 'BySupplier', '折后金额 discountPrice price'),
  search: { placeholder: '请输入往来单位名称\\商品名称\\关键字\\拼音码', keys: ['fuzzyQueryParam'] },
  bar: [dates, partnerBranch('companyTypeIds'), range],
  panel: [
    dates,
    goods('goodsId'),
    category,
    partner('companyId'),
    partnerBranch('companyTypeIds', '往来类别'),
    ...lastFilters('往来单位'),
  ],
}

const byGoods: ReportView = {
  ...view(21, '商品', 1, 'ByCommodity', '进货均价 purchaseAveragePrice unitPrice'),
  search: { placeholder: billSearch, keys: ['fuzzyQueryParam'] },
  bar: [dates, category, range],
  panel: [dates, partner('companyId', '供应商'), category, ...lastFilters('商品')],
}

/**
 * The order matters: suppliers at 0 and goods at 1 match the `Index` sent to the details pages.
 */
export default reportViews([bySupplier, byGoods], byGoods)
