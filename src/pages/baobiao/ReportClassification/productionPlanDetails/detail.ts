/*
 * Shows one line of the production plan query as a detail page. Each text line of the column list
 * gives a label, a field and options such as sorting or a number format, and the goods, order and
 * line extensions are added to these columns.
 */
import { columns, extensions } from '@/features/report/columns'
import { detailPage } from '@/features/report/detail'

export default detailPage({
  table: '生产计划单明细查询',
  heading: '详情',
  // The order type is a constant set after the spread, so it replaces an `orderType_dictText` that
  // the row brings.
  addFields: (item) => ({ ...item, orderType_dictText: '生产计划单' }),
  columns: columns(
    `
    单据日期 createOrderDate sortable
    执行状态 performState_dictText
    单据类型 orderType_dictText
    单据编号 orderNumber
    客户 hmxCompanyId_dictText
    经手人 sysUserId_dictText
    仓库 hmxStorehouseId_dictText
    完成日期 finishTime
    补单 isReplacementOrder_dictText
    商品编码 goodsNumber sortable
    商品名称 goodsName
    规格 norms
    商品条码 goodsCode
    单位 unit sortable
    数量 number number custom
    单价 goodsPrice unitPrice sortable
    金额小计 allPrice price sortable
    已完成数量 finishedCount number
    未完成数量 unfinishCount number
    制单人 createName sortable
    制单日期 createOrderDate sortable
    往来单位物料编码 materialCode
    外部商品名称 outerGoodsName
    外部商品编码 outerGoodsNumber
    外部商品规格 outerGoodsSpecs
    外部单位 outerGoodsUnit`,
    extensions.goods(),
    extensions.order(),
    extensions.line(),
  ),
})
