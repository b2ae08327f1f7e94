/*
 * Builds the purchase details by colour and size, with purchase prices.
 */
import { colorSizeColumns, colorSizeDetails } from '@/features/report/families/colorSize'

export default colorSizeDetails('颜色尺码采购统计', 'buyCountByColorSizeGoods', colorSizeColumns('采购价格'))
