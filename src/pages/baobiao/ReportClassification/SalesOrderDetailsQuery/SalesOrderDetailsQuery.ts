/*
 * Builds the sales order line query list: orderLines combines the settings of the sales side with
 * two extra progress figures, delivered and undelivered quantity, and reportList makes the page.
 */
import { orderLines, orderNumber, orderState } from '@/features/report/families/lineQueries'
import { reportList } from '@/features/report/reportList'

const sales = {
  page: 'SalesOrderDetailsQuery',
  path: '/hmxSaleOrder/hmxSaleOrder/querySaleOrderDetail',
  partner: '客户',
  orderFilters: [orderNumber, orderState],
  dueLabel: '发货日期',
  state: 'performState_dictText',
}

const progress = `
  已发货数量 deliverNumber number
  未发货数量 notDeliverNumber number`

export default reportList(orderLines(sales, progress))
