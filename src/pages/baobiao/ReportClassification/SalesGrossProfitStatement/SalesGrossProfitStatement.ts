/*
 * Builds the list of gross profit per sales line. The filters in the bar and the panel supply the
 * parameters of one POST request, the card shows the main amounts of a row, and a row opens the
 * matching detail page.
 */
import { billSearch, reportFolder } from '@/features/report/definition'
import { figures } from '@/features/report/figures'
import {
  billStatuses,
  goods,
  handler,
  hideReversed,
  hideVoided,
  kinds,
  partner,
  period,
  remembered,
  textFilter,
  warehouse,
  withName,
} from '@/features/report/commonFilters'
import { reportList } from '@/features/report/reportList'
import { billGroups } from '@rules/bill/numbers'

/**
 * Built once because the bar and the panel both use these three filters, in a different order.
 */
const [dates, customer, range] = [
  period('beginTime', 'endTime'),
  partner('hmxCompanyId', '客户'),
  kinds('orderTypeStr', billGroups.sales),
]
/**
 * The field goodsName named here is also the one that initialOverrides sets to 商品名称, so a rename
 * has to be made in both places.
 */
const product = withName(goods('goodsId'), 'goodsName', '请选择')

export default reportList({
  request: { method: 'POST', path: '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder/salesMarginDetailList' },
  search: { placeholder: billSearch, keys: ['fuzzyQueryParam'] },
  bar: [customer, dates, range],
  panel: [
    dates,
    customer,
    ...[product, warehouse('hmxOutStorehouseId'), handler('sysUserId')].map(remembered),
    textFilter('orderNumber'),
    remembered(billStatuses('orderStatusStr')),
    range,
    hideReversed('isShowHcdj'),
    hideVoided('isShowZfdj'),
  ],
  initialOverrides: { goodsName: '商品名称' },
  card: {
    title: ['hmxCompanyId_dictText'],
    state: 'orderStatus_dictText',
    figures: figures(`
      销售毛利 grossProfit price lead
      商品 goodsId_dictText
      金额小计 allPrice price
      成本金额 totalCostPrice price
      销售毛利率 grossProfitRate percent`),
  },
  row: { page: `${reportFolder}/SalesGrossProfitStatement/SalesGrossProfitStatementDetails` },
})
