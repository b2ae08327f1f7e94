/*
 * Shows one line of a purchase order with its prices and the quantities arrived and still due.
 * From here the user can open the order or go on to a receipt.
 */
import { receiptButton } from '@/features/report/families/receiptButton'
import { allExtensions, columns } from '@/features/report/columns'
import { billButton, detailPage } from '@/features/report/detail'
import { billTypes } from '@rules/bill/numbers'

/**
 * `status_dictText` is the execution state and `purchaseOrderStatus_dictText` that of the bill, so
 * the two are not interchangeable.
 */
export default detailPage({
  table: '采购订单明细查询',
  heading: '详情',
  columns: columns(
    `
    执行状态 status_dictText
    单据状态 purchaseOrderStatus_dictText
    单据日期 createOrderDate sortable
    订单编号 orderNumber
    供应商 hmxCompanyId_dictText
    仓库 hmxStorehouseId_dictText
    经手人 sysUserId_dictText
    到货日期 arrivalTime sortable
    应付金额 purchaseOrderPrice price
    预收款账户 bankName
    预付金额 depositPrice price
    完成日期 finishDate
    补单 isReplacementOrder
    商品编号 goodsNumber sortable
    商品条码 goodsCode
    商品名称 goodsName
    规格型号 norms
    单位 unit sortable
    数量 number number custom
    折扣率 discountRate
    折扣单价 discountUnitPrice unitPrice
    税率 taxRate
    单价 goodsPrice unitPrice sortable
    税额 taxPrice price
    金额 allPrice price sortable
    已到货数量 arrivalNumber number
    未到货数量 notArrivalNumber number
    收货日期 finishDate sortable
    赠品 isGive_dictText
    备注 remark
    制单日期 createOrderDate sortable
    制单人 createName sortable
    外部商品名称 outerGoodsName
    外部商品编码 outerGoodsNumber
    外部商品规格 outerGoodsSpecs
    外部单位 outerGoodsUnit`,
    allExtensions(),
  ),
  // `tone` comes after the spread so that it replaces any tone set by `billButton`. The whole item
  // goes to `receiptButton`, while the first button needs only the id.
  buttons: (item, page) => [
    { ...billButton(billTypes.purchaseOrder, item.id), tone: 'quiet' },
    receiptButton(item, page),
  ],
})
