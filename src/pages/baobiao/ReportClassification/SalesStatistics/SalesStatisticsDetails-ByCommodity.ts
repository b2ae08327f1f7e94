/*
 * Defines the detail page of the sales statistics by goods: goods columns first, then the shared
 * salesFigures lines spliced into the template.
 */
import { columns, extensions } from '@/features/report/columns'
import { detailPage } from '@/features/report/detail'
import { salesFigures } from '@/features/report/families/salesFigures'

export default detailPage({
  table: '销售统计(按商品)',
  heading: '详情',
  columns: columns(
    `
    商品编码 goodsNumber custom
    商品条形码 barCode
    商品名称 goodsName
    规格 specs custom
    单位 defaultUnit custom
    ${salesFigures}`,
    extensions.goods(),
  ),
})
