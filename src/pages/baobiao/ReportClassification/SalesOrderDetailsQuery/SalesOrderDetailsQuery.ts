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

const [dates, customer, state] = [period('beginTime', 'endTime'), partner('companyId', '客户'), execution('status')]

export default reportList({
  request: { method: 'POST', path: '/hmxSaleOrder/hmxSaleOrder/querySaleOrderDetail' },
  search: { placeholder: billSearch, keys: ['fuzzyQueryParam'] },
  bar: [dates, customer, state],
  panel: [
    dates,
    customer,
    goods('goodsId'),
    warehouse('storehouseId'),
    handler('sysUserId'),
    typed('orderNumber', '订单编号'),
    state,
    duePeriod('arrivalTimeBegin', 'arrivalTimeEnd', '发货日期'),
    hideVoided('hideInvalidOrder'),
    hideReversed('hideRedOrder'),
  ],
  card: {
    title: ['hmxCompanyId_dictText'],
    state: 'performState_dictText',
    figures: figures(`
      金额 allPrice price lead
      商品 goodsName
      订单编号 orderNumber
      数量 number number
      已发货数量 deliverNumber number
      未发货数量 notDeliverNumber number`),
  },
  row: { page: `${reportFolder}/SalesOrderDetailsQuery/SalesOrderDetailsQueryDetails` },
})
