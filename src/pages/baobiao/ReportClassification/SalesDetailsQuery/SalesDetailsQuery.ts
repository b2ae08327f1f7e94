/*
 * Builds the sales line query list: one settings object and a filter for voided bills go through
 * tradeLines, and reportList makes the page from the definition that comes back.
 */
import { hideVoided } from '@/features/report/commonFilters'
import { tradeLines } from '@/features/report/families/lineQueries'
import { reportList } from '@/features/report/reportList'
import { billGroups } from '@rules/bill/numbers'

const sales = {
  page: 'SalesDetailsQuery',
  path: '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder/querySaleStorehouseOrderDetail',
  partner: '客户',
  partnerCategory: '客户类别',
  kinds: billGroups.sales,
  kindKey: 'orderType',
  statusKey: 'orderStatus',
}

export default reportList(tradeLines(sales, hideVoided('isShowZfdj')))
