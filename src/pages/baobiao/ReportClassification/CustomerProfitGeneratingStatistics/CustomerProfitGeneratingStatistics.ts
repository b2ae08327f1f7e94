/*
 * Lists the profit earned from each customer in a period, with totals from a second request.
 */
import { getAccountBookId } from '@/common/utils/session'
import { reportFolder } from '@/features/report/definition'
import { figures } from '@/features/report/figures'
import { partnerCategory, period, withSentValue, tick } from '@/features/report/commonFilters'
import { reportList } from '@/features/report/reportList'

/**
 * The totals use this address with `Sum` appended, so a change here moves both requests.
 */
const path = '/financialstatements/customercreationstatistics/count'

/**
 * The category filter holds one id, but the request takes a list: a choice of 'a' is sent as
 * ['a'], and no choice as an empty list.
 */
export default reportList({
  request: { method: 'POST', path, fixed: () => ({ accountBookId: getAccountBookId() }) },
  search: { placeholder: '请输入往来单位\\编号\\拼音码', keys: ['fuzzyQueryParam'], on: 'blurWithText' },
  bar: [
    withSentValue(partnerCategory('companyTypeIds'), (id) => (id ? [id] : [])),
    period('startDate', 'endDate'),
    tick('hideZero', '不显示未创利单位'),
  ],
  card: {
    title: ['companyId_dictText'],
    figures: figures(`
      本期利润 profit price lead
      销售金额 salePrice price
      销售毛利 saleGrossProfit price
      销售毛利率 saleGrossProfitRate percent`),
  },
  totals: {
    path: `${path}Sum`,
    // The totals cover more than one page, so the page number and size are cleared. The search
    // text is cleared too, which means that searching narrows the list but not the totals.
    query: (query) => ({ ...query, fuzzyQueryParam: undefined, pageNo: undefined, pageSize: undefined }),
    figures: figures(`
      累计金额 salePrice price
      累计毛利 saleGrossProfit price
      累计利润 profit price`),
  },
  sortPicker: true,
  row: { page: `${reportFolder}/CustomerProfitGeneratingStatistics/CustomerProfitabilityStatisticsDetails` },
})
