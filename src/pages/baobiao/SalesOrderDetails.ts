/*
 * Shows a sales order as a bill detail page. It lists its own head columns instead of using the
 * shared sales head, and it slows down the opening through `paced`.
 */
import { throttle } from '@/common/utils/rapidCalls'
import { columns, extensions } from '@/features/report/columns'
import { billDetail } from '@/features/documents/billDetail'
import { billTypes } from '@rules/bill/numbers'
import { delays } from '@/platform/timing'

const { order, company } = extensions

export default billDetail({
  type: billTypes.salesOrder,
  table: '销售订单记录',
  columns: columns(
    `
    订货日期 orderTime sortable
    单据编号 orderNumber sortable
    客户名称 hmxCompanyId_dictText sortable
    出库仓库 hmxStorehouseId_dictText sortable
    经手人 sysUserId_dictText sortable
    发货日期 deliverTime sortable
    合计金额 orderAllPrice price sortable
    单据状态 orderState_dictText
    执行状态 performState_dictText
    完成日期 finishTime sortable
    补单 isSupplement_dictText
    摘要 summary
    备注 remark
    制单人 createUserName
    制单日期 createOrderDate`,
    order(),
    company(),
  ),
  choosable: { status: 'orderState', execution: 'performState' },
  // The throttle wraps the delay, not the other way round: quick repeated taps are held back
  // before they can each schedule an opening of their own.
  paced: (open, page) => throttle(() => page.later(delays.beforeOrder, open), delays.orderTaps),
})
