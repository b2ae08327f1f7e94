/*
 * Defines the searchable list of production plan lines: a POST query, a short filter bar, a fuller
 * filter panel, and a card for each row that leads to the detail page.
 */
import { billSearch, reportFolder } from '@/features/report/definition'
import { figures } from '@/features/report/figures'
import {
  duePeriod,
  execution,
  goods,
  handler,
  hideReversed,
  hideVoided,
  partner,
  period,
  remembered,
  textFilter,
  warehouse,
} from '@/features/report/commonFilters'
import { reportList } from '@/features/report/reportList'

/**
 * The same filter objects go into both the bar and the panel, so the two places cannot drift apart
 * in key or label.
 */
const [dates, customer, state] = [period('beginTime', 'endTime'), partner('companyId', '客户'), execution('status')]

/**
 * `map` also passes the index and the array to `remembered`, so giving that function a second
 * parameter would change the goods, warehouse and handler filters.
 */
export default reportList({
  title: '生产计划单明细查询',
  request: { method: 'POST', path: '/hmxProductionPlan/hmxProductionPlan/queryProductionPlanDetail' },
  search: { placeholder: billSearch, keys: ['fuzzyQueryParam'] },
  bar: [dates, customer, state],
  panel: [
    dates,
    customer,
    ...[goods('goodsId'), warehouse('storehouseId'), handler('sysUserId')].map(remembered),
    textFilter('orderNumber', '订单编号'),
    state,
    duePeriod('finishTimeBegin', 'finishTimeEnd', '完成日期'),
    hideVoided('hideInvalidOrder'),
    hideReversed('hideRedOrder'),
  ],
  card: {
    title: ['hmxCompanyId_dictText'],
    state: 'status_dictText',
    figures: figures(`
      金额 allPrice price lead
      商品 goodsName
      数量 number number
      订单编号 orderNumber`),
  },
  row: { page: `${reportFolder}/productionPlanDetails/detail` },
})
