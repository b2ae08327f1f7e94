/*
 * Defines the detail page of a carrier reconciliation entry: the amounts incurred and left on both
 * sides, the balance after offsetting, and who reconciled it when. Order and company extension
 * columns follow.
 */
import { columns, extensions } from '@/features/report/columns'
import { detailPage } from '@/features/report/detail'

export default detailPage({
  table: '物流往来对账',
  heading: '详情',
  columns: columns(
    `发生日期 createTime
    单据类型 orderType_dictText shown
    单据编号 orderNumber
    往来单位 companyName
    物流公司 expressName
    经手人 handledBy_dictText
    应收发生额 receivePrice price
    应收余额 receiveSettlementPrice price
    应付发生额 payPrice price
    应付余额 paySettlementPrice price
    核销后余额 balance price
    对账标记 reconciliationFlag
    对账日期 reconciliationDate
    对账人 reconciliationBy_dictText
    单据状态 status_dictText
    备注 remark
    摘要 summary`,
    extensions.order(),
    extensions.company(),
  ),
})
