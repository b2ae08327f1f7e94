/*
 * Builds the purchase list by colour and size, with purchase prices.
 */
import { colorSizeTrade } from '@/features/report/families/colorSize'

export default colorSizeTrade('buy', 'ColorSizePurchaseQuery', '采购价格')
