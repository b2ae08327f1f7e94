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
  typed,
  warehouse,
} from '@/features/report/filters'
import { reportList } from '@/features/report/reportList'

const [dates, supplier, state] = [period('beginTime', 'endTime'), partner('companyId', '供应商'), execution('status')]

export default reportList({
  request: { method: 'POST', path: '/hmxPurchaseOrder/hmxPurchaseOrder/queryPurchaseOrderDetail' },
  search: { placeholder: billSearch, keys: ['fuzzyQueryParam'] },
  bar: [dates, supplier, state],
  panel: [
    dates,
    supplier,
    goods('goodsId'),
    warehouse('storehouseId'),
    handler('sysUserId'),
    state,
    typed('orderNumber', '订单编号'),
    duePeriod('arrivalTimeBegin', 'arrivalTimeEnd', '到货日期'),
    hideVoided('hideInvalidOrder'),
    hideReversed('hideRedOrder'),
  ],
  card: {
    title: ['hmxCompanyId_dictText'],
    state: 'status_dictText',
    figures: figures(`
      金额 allPrice price lead
      商品 goodsName
      订单编号 orderNumber
      数量 number number`),
  },
  row: { page: `${reportFolder}/PurchaseOrderDetailsQuery/PurchaseOrderDetailsQueryDetails` },
})
