/*
 * Supplies the two configurations from which `executionReport` and `executionColumns` build the
 * list and the columns. The values of `fields` and `verb` are inserted into their texts: 发货 gives
 * the titles 已发货金额 and 未发货金额.
 */
import { billKinds } from '@rules/bill/kinds'
import { partnersNamed } from '@/features/report/sources'
import { billTypes } from '@rules/bill/numbers'
import type { OrderSide } from './executionReport'

/** The names of sales orders and purchase orders in the execution reports. */

export const salesOrders: OrderSide = {
  path: `${billKinds[billTypes.salesOrder].path}/saleOrderCount`,
  name: 'SalesOrderExecution',
  search: { keys: ['fuzzyQueryParam'] },
  partner: '客户',
  verb: '发货',
  fields: {
    dueDate: 'deliverTime',
    executed: 'deliverAmount',
    open: 'notDeliverAmount',
    execution: 'performState_dictText',
    finished: 'finishTime',
    status: 'orderState_dictText',
  },
}

/**
 * Unlike for sales orders, the search has a second parameter, which `partnersNamed` derives from
 * the typed text. If that returns null or undefined, `companyIdParam` is sent as an empty string.
 */
export const purchaseOrders: OrderSide = {
  path: `${billKinds[billTypes.purchaseOrder].path}/purchaseCount`,
  name: 'PurchaseOrderExecution',
  search: { keys: ['orderNumberParam'], extraParameters: (text) => ({ companyIdParam: partnersNamed(text) ?? '' }) },
  partner: '供应商',
  verb: '到货',
  fields: {
    dueDate: 'arrivalTime',
    executed: 'arrivalAmount',
    open: 'notArrivalAmount',
    execution: 'status_dictText',
    finished: 'finishDate',
    status: 'purchaseOrderStatus_dictText',
  },
}
