/*
 * Builds the sales details by colour and size, with retail prices.
 */
import { colorSizeColumns, colorSizeDetails } from '@/features/report/families/colorSize'

export default colorSizeDetails('颜色尺码销售统计', 'saleCountByColorSizeGoods', colorSizeColumns('零售价格'))
