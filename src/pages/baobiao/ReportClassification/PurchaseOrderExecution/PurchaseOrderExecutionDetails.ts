/*
 * Shows how far one purchase order has been carried out, with shared columns under purchase
 * wording, and offers a button for its receipt.
 */
import { executionColumns } from '@/features/execution/executionReport'
import { purchaseOrders } from '@/features/execution/orderSides'
import { closeButton, detailPage } from '@/features/report/detail'
import { receiptButton } from '@/features/report/families/receiptButton'

export default detailPage({
  table: '采购订单执行情况',
  heading: '详情',
  columns: executionColumns(purchaseOrders, { amount: '订货金额', finished: '完成或终止日期' }),
  buttons: (order, page) => [closeButton(page), receiptButton(order, page)],
})
