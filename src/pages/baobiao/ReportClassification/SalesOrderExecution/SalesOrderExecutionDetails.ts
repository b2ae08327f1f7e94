import { billKinds } from '@rules/bill/kinds'
import { executionColumns } from '@/features/execution/executionReport'
import { salesOrders } from '@/features/execution/sides'
import { closeButton, detailPage } from '@/features/report/detail'
import { billTypes } from '@rules/bill/numbers'

export default detailPage({
  table: '销售订单执行情况',
  heading: '详情',
  columns: executionColumns(salesOrders, { amount: '订单金额', finished: '完成/终止日期' }),
  buttons({ id, notDeliverAmount, performState_dictText, orderState_dictText }, page) {
    const deliver = () =>
      page.open(billKinds[billTypes.delivery].page, {
        billId: id,
        notDeliverAmount,
        billSaleOrderInfoId: id,
        billName: '销售订单',
        billPage: 'SalesOrderExecutionDetails',
        triggerFrom: 'SalesOrders',
      })
    const isOpen = performState_dictText === '未完成' && orderState_dictText === '已审核'
    return [closeButton(page), isOpen ? { text: '生成销售单', run: deliver } : closeButton(page, '取消')]
  },
})
