/*
 * Lists single lines of purchase orders, using the query shared by the order reports.
 */
import { orderLines, orderNumber, orderState } from '@/features/report/families/lineQueries'
import { reportList } from '@/features/report/reportList'

/**
 * `state` names the field of the execution state, not that of the bill.
 */
const purchases = {
  page: 'PurchaseOrderDetailsQuery',
  path: '/hmxPurchaseOrder/hmxPurchaseOrder/queryPurchaseOrderDetail',
  partner: '供应商',
  orderFilters: [orderState, orderNumber],
  dueLabel: '到货日期',
  state: 'status_dictText',
}

export default reportList(orderLines(purchases))
