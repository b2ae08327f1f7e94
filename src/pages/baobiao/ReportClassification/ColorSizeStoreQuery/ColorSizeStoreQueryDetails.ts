/*
 * Builds the stock details by colour and size; warehouse, goods name and colour are the fixed
 * columns.
 */
import { colorSizeDetails } from '@/features/report/families/colorSize'
import { columns } from '@/features/report/columns'

export default colorSizeDetails(
  '颜色尺码库存统计',
  'storeCountByColorSizeGoods',
  columns(`
    仓库名称 storehouseId_dictText fixed
    商品名称 goodsName fixed
    颜色 colorName fixed
    商品编码 goodsNumber
    商品规格 specs
    单位 unit
    总数 total number`),
)
