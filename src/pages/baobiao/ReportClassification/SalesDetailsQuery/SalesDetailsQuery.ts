import { billSearch, reportFolder } from '@/features/report/definition'
import { figures } from '@/features/report/figures'
import {
  billStatuses,
  goods,
  goodsCategory,
  handler,
  hideReversed,
  hideVoided,
  kinds,
  partner,
  partnerCategory,
  period,
  typed,
  warehouse,
} from '@/features/report/filters'
import { reportList } from '@/features/report/reportList'

const [dates, status, range] = [
  period('beginTime', 'endTime'),
  billStatuses('orderStatus'),
  kinds('orderType', [6, 7, 8]),
]

export default reportList({
  request: { method: 'POST', path: '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder/querySaleStorehouseOrderDetail' },
  search: { placeholder: billSearch, keys: ['fuzzyQueryParam'] },
  bar: [dates, status, range],
  panel: [
    dates,
    partner('companyId', '客户'),
    partnerCategory('companyTypeIds', '客户类别'),
    goods('goodsId'),
    goodsCategory('goodsTypeIds'),
    warehouse('storehouseId'),
    handler('sysUserId'),
    status,
    typed('orderNumber'),
    range,
    hideReversed('hideRedOrder'),
    hideVoided('isShowZfdj'),
  ],
  card: {
    title: ['hmxCompanyId_dictText'],
    state: 'orderStatus_dictText',
    figures: figures(`
      金额 allPrice price lead
      商品 goodsName
      数量 number number
      单据类型 orderType_dictText short`),
  },
  row: { page: `${reportFolder}/SalesDetailsQuery/SalesDetailsQueryDetails` },
})
