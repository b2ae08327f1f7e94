/*
 * Shows one purchase order with its dates, amount and states, followed by the extension columns of
 * order and company.
 */
import { columns, extensions } from '@/features/report/columns'
import { billDetail } from '@/features/documents/billDetail'
import { billTypes } from '@rules/bill/numbers'

const { order, company } = extensions

/**
 * The field `status` holds the execution state here, while the state of the bill is in
 * `purchaseOrderStatus`. `choosable` and the columns both follow that split.
 */
export default billDetail({
  type: billTypes.purchaseOrder,
  table: '采购订单记录',
  columns: columns(
    `
    订货日期 orderTime sortable
    单据编号 orderNumber sortable
    供应商名称 hmxCompanyId_dictText sortable
    入库仓库 hmxStorehouseId_dictText sortable
    业务员 sysUserId_dictText sortable
    到货日期 arrivalTime sortable
    合计金额 purchaseOrderPrice price sortable
    单据状态 purchaseOrderStatus_dictText
    执行状态 status_dictText
    完成日期 finishDate sortable
    补单 isReplacementOrder_dictText
    摘要 summary
    备注 remark
    制单人 createName
    制单日期 createOrderDate`,
    order(),
    company(),
  ),
  choosable: { status: 'purchaseOrderStatus', execution: 'status' },
})
