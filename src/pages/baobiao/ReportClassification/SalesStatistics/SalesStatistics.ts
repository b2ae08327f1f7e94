/*
 * Builds the sales statistics as three views, by customer, goods and handler. They share one
 * endpoint, card and search, while each has its own bar, panel and detail page. countType tells
 * the server which grouping is wanted, and the filters are shared objects placed in several views.
 */
import { reportFolder, type ReportView } from '@/features/report/definition'
import { figures } from '@/features/report/figures'
import {
  byCategory,
  goods,
  goodsCategory,
  handler,
  kinds,
  partner,
  partnerCategory,
  period,
  remembered,
  showZero,
  warehouse,
  withName,
} from '@/features/report/commonFilters'
import { reportViews } from '@/features/report/reportList'
import { billGroups } from '@rules/bill/numbers'

const [dates, range] = [period('beginTime', 'endTime'), kinds('countRange', billGroups.sales)]
const [customer, category] = [partner('companyId', '客户'), goodsCategory('goodsTypeId')]
/**
 * Both filters are wrapped by remembered, and the destructuring relies on map keeping their order.
 */
const [product, store] = [withName(goods('goodsId'), 'goodsName'), warehouse('storehouseId')].map(remembered)
const salesperson = handler('userId')

/** Every view sends all parameters. These are for the filters that it does not have. */
const emptyFilters = {
  companyId: '',
  goodsTypeId: '',
  goodsId: '',
  goodsName: '商品名称',
  companyTypeIds: '',
  userId: '',
  showCompanyType: false,
}

/**
 * Makes the part that the views have in common; bar and panel are left for the caller to add. id,
 * countType and page are independent values: the customer view has id 13, countType 1 and the page
 * suffix ByCustomer.
 */
const view = (id: number, by: '客户' | '商品' | '经手人', countType: number, page: string): ReportView => ({
  id,
  title: `销售统计（按${by}）`,
  menu: `销售统计(按${by})`,
  request: {
    method: 'GET',
    path: '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder/saleStorehouseCount',
    fixed: { ...emptyFilters, countType },
  },
  overridesAfterSwitch: { goodsName: '请选择' },
  search: { placeholder: '请输入往来单位名称\\商品名称\\关键字\\拼音码', keys: ['orderNumberParam', 'companyName'] },
  card: {
    title: ['companyName', 'goodsName', 'personName'],
    figures: figures(`
      销售金额 salePrice price lead
      销售数量 saleNum number
      含税金额 taxPrice price
      销售毛利 grossProfit price`),
  },
  row: {
    page: `${reportFolder}/SalesStatistics/SalesStatisticsDetails-${page}`,
    // The detail page gets a position counted from 0, so countType 3 gives Index 2.
    params: () => ({ Index: countType - 1 }),
  },
})

/**
 * Each view leaves out the panel filter for its own grouping, except that the customer view has a
 * partner filter without the customer label. The handler view, for example, has no handler filter,
 * so its userId stays at the empty value from emptyFilters.
 */
export default reportViews([
  {
    ...view(13, '客户', 1, 'ByCustomer'),
    bar: [dates, partnerCategory('companyTypeIds'), range],
    panel: [
      dates,
      product,
      category,
      store,
      salesperson,
      partner('companyId'),
      range,
      byCategory('showCompanyType', '往来单位'),
      showZero(),
    ],
  },
  {
    ...view(11, '商品', 2, 'ByCommodity'),
    bar: [dates, category, range],
    panel: [dates, customer, category, store, salesperson, range, byCategory('showCompanyType', '商品'), showZero()],
  },
  {
    ...view(15, '经手人', 3, 'BySalesman'),
    bar: [dates, customer, range],
    panel: [dates, customer, product, store, range, showZero()],
  },
])
