/*
 * Defines the summary list of sales bills: a POST query with search, filter bar and panel, and a
 * card for each bill with its total, receivable, cost and margin. A tap on a row leads to a shared
 * details page.
 */
import { billSearch } from '@/features/report/definition'
import { figures } from '@/features/report/figures'
import {
  billStatuses,
  handler,
  hideReversed,
  hideVoided,
  kinds,
  partner,
  period,
  remembered,
  textFilter,
  warehouse,
} from '@/features/report/commonFilters'
import { reportList } from '@/features/report/reportList'
import { billGroups } from '@rules/bill/numbers'

/**
 * These three filters appear in both the bar and the panel, so they are built once and shared. The
 * kinds on offer are limited to the sales group.
 */
const [dates, status, range] = [
  period('beginTime', 'endTime'),
  billStatuses('orderStatusStr'),
  kinds('orderTypeStr', billGroups.sales),
]

export default reportList({
  request: { method: 'POST', path: '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder/saleStorehouseCountList' },
  search: { placeholder: billSearch, keys: ['fuzzyQueryParam'], on: 'blur' },
  bar: [dates, status, range],
  panel: [
    dates,
    ...[partner('hmxCompanyId', '客户'), warehouse('hmxOutStorehouseId'), handler('sysUserId')].map(remembered),
    textFilter('orderNumber'),
    status,
    range,
    hideReversed('isShowHcdj'),
    hideVoided('isShowZfdj'),
  ],
  card: {
    title: ['hmxCompanyId_dictText'],
    state: 'orderStatus_dictText',
    figures: figures(`
      合计金额 allPrice price lead
      应收金额 receivablePrice price
      成本金额 costPrice price
      销售毛利 salesMargin price`),
  },
  row: { page: '/pages/baobiao/ListDetails' },
})
