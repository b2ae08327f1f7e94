/*
 * Lists the bills a serial number has passed through, filtered by date, partner, warehouse, goods
 * and number range. Each row gets a joined title before the cards are drawn, and a tap opens its
 * details.
 */
import { reportFolder } from '@/features/report/definition'
import { figures } from '@/features/report/figures'
import {
  hideReversed,
  hideVoided,
  partner,
  period,
  remembered,
  serialGoods,
  textFilter,
  warehouse,
  withAll,
} from '@/features/report/commonFilters'
import { reportList } from '@/features/report/reportList'

/**
 * These filters are shared by the bar and the panel, so a change to their keys applies to both.
 */
const [dates, party] = [period('beginTime', 'endTime'), partner('hmxCompanyId')]
const store = withAll(warehouse('hmxStorehouseId'), '请选择')

export default reportList({
  request: { method: 'POST', path: '/hmxserialnumber/hmxSerialNumber/querySerialNumberFollowList' },
  search: { placeholder: '请输入往来单位名称\\商品名称\\关键字搜索', keys: ['fuzzyQueryParam'] },
  bar: [dates, party, store],
  panel: [
    dates,
    store,
    remembered(serialGoods('goodsId')),
    party,
    textFilter('hmxSerialNumber', '序列号'),
    textFilter('hmxSerialNumberBegin', '序列号从'),
    textFilter('hmxSerialNumberEnd', '至'),
    hideVoided('hideInvalidOrder'),
    hideReversed('hideRedOrder'),
  ],
  // Joins both serial numbers for the card's title, which reads one field. A1 and B2 give "A1/B2",
  // A1 alone gives "A1/", and a row with neither still shows "/". The rows are copied, not changed
  // in place.
  prepare: (rows) =>
    rows.map((row) => ({ ...row, bothNumbers: `${row.hmxSerialNumber1 ?? ''}/${row.hmxSerialNumber2 ?? ''}` })),
  card: {
    title: ['bothNumbers'],
    state: 'status_dictText',
    figures: figures(`
      商品 goodsName
      往来单位 hmxCompanyId_dictText
      仓库 hmxStorehouseId_dictText short
      单据 orderType_dictText short`),
  },
  row: { page: `${reportFolder}/CommoditySerialNumberTrackingQuery/CommoditySerialNumberTrackingQueryDetail` },
})
