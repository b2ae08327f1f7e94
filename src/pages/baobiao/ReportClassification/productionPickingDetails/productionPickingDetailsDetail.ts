/*
 * Defines the detail page of a material issue line through the shared materialDetails helper.
 * Three lines of the template carry the word off, and goods and line extension columns are added.
 */
import { columns, extensions } from '@/features/report/columns'
import { materialDetails } from '@/features/report/families/materials'

export default materialDetails(
  '生产领料出库明细查询',
  columns(
    `
    审核日期 verifyDate
    单据日期 createOrderDate
    单据状态 orderStatus_dictText
    单据类型 claimMaterialType_dictText
    单据编号 orderNumber
    仓库 hmxStorehouseId_dictText
    物料编码 goodsNumber
    物料名称 goodsName
    规格 norms
    商品条码 goodsCode off
    单位 unit
    出库数量 number number
    数量 number number
    单价 price unitPrice
    金额小计 allPrice price
    折算数量 zsNumber number off
    经手人 sysUserId_dictText
    备注 remark off`,
    extensions.goods(),
    extensions.line(),
  ),
)
