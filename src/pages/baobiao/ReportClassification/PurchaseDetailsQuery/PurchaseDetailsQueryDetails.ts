import { allExtensions, columns } from '@/features/report/columns'
import { detailPage } from '@/features/report/detail'

export default detailPage({
  table: '采购明细查询',
  heading: '详情',
  columns: columns(
    `
    单据日期 putTime custom
    单据类型 buyType_dictText custom
    单据编号 orderNumber custom
    供应商 hmxCompanyId_dictText custom
    经手人 sysUserId_dictText custom
    仓库 hmxStorehouseId_dictText custom
    补单 isReplacementOrder_dictText
    商品编码 goodsNumber
    商品名称 goodsName custom
    规格 norms
    商品条码 goodsCode
    单位 unit custom
    数量 number number custom
    单价 goodsPrice unitPrice custom
    折扣率 discountRate
    折扣单价 discountUnitPrice unitPrice
    税率 taxRate
    含税单价 taxUnitPrice unitPrice
    税额 taxPrice price
    金额小计 allPrice price custom
    赠品 isGift_dictText
    备注 remark
    单据状态 buyOrderStatus_dictText
    制单人 createName
    制单日期 createOrderDate
    审核日期 verifyDate
    商品类别 hmxGoodsTypeId_dictText
    供应商类别 hmxCompanyTypeId_dictText
    联系人 companyUserName
    联系电话 companyLandline
    手机 companyPhone
    单据附记 postscript
    外部商品名称 outerGoodsName
    外部商品编码 outerGoodsNumber
    外部商品规格 outerGoodsSpecs
    外部单位 outerGoodsUnit`,
    allExtensions(),
  ),
})
