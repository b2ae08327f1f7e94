import { billSearch, reportFolder } from '@/features/report/definition'
import { figures } from '@/features/report/figures'
import {
  billStatuses,
  goods,
  goodsCategory,
  handler,
  hideReversed,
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
  billStatuses('buyOrderStatus'),
  kinds('buyType', [2, 3, 4]),
]

export default reportList({
  request: { method: 'POST', path: '/hmxBuyOrder/hmxBuyOrder/queryBuyOrderDetail' },
  search: { placeholder: billSearch, keys: ['fuzzyQueryParam'] },
  bar: [dates, status, range],
  panel: [
    dates,
    partner('companyId', '供应商'),
    partnerCategory('companyTypeIds', '单位类别'),
    goods('goodsId'),
    goodsCategory('goodsTypeIds'),
    warehouse('storehouseId'),
    handler('sysUserId'),
    status,
    typed('orderNumber'),
    range,
    hideReversed('hideRedOrder'),
  ],
  card: {
    title: ['hmxCompanyId_dictText'],
    state: 'buyOrderStatus_dictText',
    figures: figures(`
      金额 allPrice price lead
      商品 goodsName
      数量 number number
      单据类型 buyType_dictText short`),
  },
  row: { page: `${reportFolder}/PurchaseDetailsQuery/PurchaseDetailsQueryDetails` },
})
