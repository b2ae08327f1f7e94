/*
 * Defines the detail page of a sales order's execution, with its own labels for the amount and the
 * finish date.
 */
import { deliveryButton } from '@/features/execution/delivery'
import { executionColumns } from '@/features/execution/executionReport'
import { salesOrders } from '@/features/execution/orderSides'
import { closeButton, detailPage } from '@/features/report/detail'

export default detailPage({
  table: '销售订单执行情况',
  heading: '详情',
  columns: executionColumns(salesOrders, { amount: '订单金额', finished: '完成/终止日期' }),
  buttons(order, page) {
    const from = {
      billPage: 'SalesOrderExecutionDetails',
      billSaleOrderInfoId: order.id,
      status: order.orderState_dictText,
    }
    // deliveryButton may give nothing; a cancel button then fills its place, so there are two
    // buttons either way.
    return [closeButton(page), deliveryButton(order, page, from) ?? closeButton(page, '取消')]
  },
})
