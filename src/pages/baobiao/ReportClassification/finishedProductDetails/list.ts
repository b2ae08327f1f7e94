/*
 * Builds the list of finished goods receipt lines. The bar offers the dates, warehouse and state,
 * the panel repeats these and adds more filters, and a row opens the detail page beside this list.
 */
import { reportFolder } from '@/features/report/definition'
import { figures } from '@/features/report/figures'
import {
  billStatus,
  goods,
  handler,
  hideReversed,
  hideVoided,
  period,
  remembered,
  textFilter,
  warehouse,
} from '@/features/report/commonFilters'
import { reportList } from '@/features/report/reportList'

/**
 * Shared by the bar and the panel. The panel takes the warehouse and the state through remembered,
 * while the bar uses them as built here.
 */
const [dates, store, status] = [period('beginTime', 'endTime'), warehouse('storehouseId'), billStatus('orderState')]

export default reportList({
  title: '成品入库单明细查询',
  request: { method: 'GET', path: '/hmxProductReceive/hmxProductReceive/productReceiveDetail' },
  search: { placeholder: '请输入单据编号', keys: ['fuzzyQueryParam'] },
  bar: [dates, store, status],
  panel: [
    dates,
    ...[store, goods('goodsId'), handler('sysUserId')].map(remembered),
    textFilter('orderNumber'),
    remembered(status),
    hideVoided('hideInvalidOrder'),
    hideReversed('hideRedOrder'),
  ],
  card: {
    title: ['goodsName'],
    state: 'status_dictText',
    figures: figures(`
      数量 number number lead
      仓库 hmxStorehouseId_dictText short
      金额 allPrice price
      单据编号 orderNumber`),
  },
  row: { page: `${reportFolder}/finishedProductDetails/detail` },
})
