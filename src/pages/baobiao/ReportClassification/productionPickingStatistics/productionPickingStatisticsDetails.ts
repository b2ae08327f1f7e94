/*
 * Defines the detail page of the material issue statistics, with issued quantity and amount per
 * material and the goods extension columns.
 */
import { columns, extensions } from '@/features/report/columns'
import { materialDetails } from '@/features/report/families/materials'

export default materialDetails(
  '生产领料统计',
  columns(
    `
    仓库 hmxStorehouseId_dictText off
    物料编号 goodsNumber
    物料名称 goodsName
    规格 norms
    商品条码 goodsCode off
    单位 unit
    出库数量 number number
    出库金额 allPrice price`,
    extensions.goods(),
  ),
)
