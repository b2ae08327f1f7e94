/*
 * Defines the detail page of a finished goods receipt line: bill data, goods, quantity and
 * amounts, then two sets of extension columns, one for the goods and one for the line.
 */
import { columns, extensions } from '@/features/report/columns'
import { detailPage } from '@/features/report/detail'

export default detailPage({
  table: '成品入库单明细查询',
  heading: '详情',
  columns: columns(
    `
    审核日期 verifyDate
    单据日期 createOrderDate sortable
    单据状态 orderStatus_dictText
    单据类型 orderType
    单据编号 orderNumber
    仓库 hmxStorehouseId_dictText
    商品编码 goodsNumber sortable
    商品名称 goodsName
    规格 norms
    商品条码 goodsCode
    单位 unit sortable
    数量 number number custom
    单价 goodsPrice unitPrice sortable
    金额小计 allPrice price sortable
    经手人 sysUserId_dictText
    备注 remark`,
    extensions.goods(),
    extensions.line(),
  ),
})
