/*
 * Defines the detail page of one gross profit line, from the bill data through prices, tax and
 * cost to the profit, followed by the full set of extension columns.
 */
import { allExtensions, columns } from '@/features/report/columns'
import { detailPage } from '@/features/report/detail'

/**
 * In a template line the second word is the field and the third the format, so "number number"
 * reads the field number and formats it as a number. The rate columns carry no format word.
 */
export default detailPage({
  table: '销售毛利明细',
  heading: '详情',
  columns: columns(
    `
    单据日期 createTime custom
    单据编号 orderNumber
    单据类型 orderType_dictText
    客户 hmxCompanyId_dictText
    经手人 sysUserId_dictText
    仓库 hmxOutStorehouseId_dictText
    商品编号 goodsNumber
    商品名称 goodsId_dictText
    规格 norms
    单位 unit
    数量 number number
    单价 salePrice unitPrice
    折扣率 discountRate
    折扣单价 discountUnitPrice unitPrice
    税率 taxRate
    税后单价 taxUnitPrice unitPrice
    税额 taxPrice price
    金额小计 allPrice price
    成本单价 costPrice unitPrice
    成本金额 totalCostPrice price
    未税金额 taxedAllPrice price
    销售毛利 grossProfit price
    毛利率 grossProfitRate
    赠品 isGift_dictText
    单据状态 orderStatus_dictText
    制单人 createName
    制单日期 createOrderDate
    备注 remark
    附记 postscript`,
    allExtensions(),
  ),
})
