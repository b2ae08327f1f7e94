/*
 * Builds the sales discount summary as two views, by customer and by handler, with the same
 * endpoint, filters and card.
 */
import { billSearch, reportFolder, type ReportView } from '@/features/report/definition'
import { figures } from '@/features/report/figures'
import { handler, partner, period, withAll } from '@/features/report/commonFilters'
import { reportViews } from '@/features/report/reportList'

/**
 * The server's countType starts at 1 while Index starts at 0: the handler view has Index 1 and
 * sends countType 2. The card title lists both the customer and the handler field, so one card
 * definition serves both views.
 */
const view = (Index: number, by: string): ReportView => ({
  title: `销售优惠汇总表（按${by}）`,
  request: {
    method: 'POST',
    path: '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder/querySalesPromotionList',
    fixed: { countType: Index + 1 },
  },
  search: { placeholder: billSearch, keys: ['fuzzyQueryParam'] },
  bar: [partner('hmxCompanyId', '客户'), period('beginTime', 'endTime'), withAll(handler('sysUserId'), '经手人')],
  card: {
    title: ['hmxCompanyId_dictText', 'sysUserId_dictText'],
    figures: figures(`
      优惠金额 orderDiscountPrice price lead
      含税金额 allPrice price
      优惠后金额 priceDifference price
      优惠率 priceDifferencePercent percent`),
  },
  row: { page: `${reportFolder}/SummaryOfSalesDiscounts/SummaryOfSalesDiscountsDetails`, params: () => ({ Index }) },
})

export default reportViews([view(0, '客户'), view(1, '经手人')])
