/*
 * Shows the details of one sales bill from the sales summary, with amounts, settlement state and
 * the extension columns of order, company and warehouse.
 */
import { columns, extensions } from '@/features/report/columns'
import { detailPage } from '@/features/report/detail'

const { order, company, storehouse } = extensions

/**
 * No `read` is given here, so this definition adds no request of its own. The extension columns
 * follow the written ones in the order of the calls.
 */
export default detailPage({
  table: '销售单汇总表',
  heading: '详情',
  columns: columns(
    `
    单据日期 createTime
    单据状态 orderStatus_dictText off
    单据类型 orderType_dictText
    单据编号 orderNumber
    客户名称 hmxCompanyId_dictText
    经手人 sysUserId_dictText
    仓库 hmxOutStorehouseId_dictText
    合计金额 allPrice price
    优惠折让金额 orderDiscountPrice price
    整单折让(%) orderRebate
    应收金额 receivablePrice price
    物流代收 expressPayPrice price
    结算金额 settlement price
    已结销金额 settlementPrice price
    余款 balance price
    结算状态 status_dictText
    摘要 summary
    发票类型 invoiceType_dictText
    成本金额 costPrice price
    销售毛利 salesMargin price
    备注 remark
    附记 postscript
    制单人 createName
    制单日期 createOrderDate`,
    order(),
    company(),
    storehouse(),
  ),
})
