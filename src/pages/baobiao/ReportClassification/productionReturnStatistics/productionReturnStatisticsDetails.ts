/*
 * Builds the detail page for production returns from the shared material details, with its own
 * columns and the goods extensions.
 */
import { columns, extensions } from '@/features/report/columns'
import { materialDetails } from '@/features/report/families/materials'

export default materialDetails(
  '生产退料统计',
  columns(
    `
    仓库 hmxStorehouseId_dictText
    物料编码 goodsNumber
    物料名称 goodsName
    规格 norms
    商品条码 goodsCode
    单位 unit
    入库数量 number number
    入库金额 allPrice price`,
    extensions.goods(),
  ),
)
