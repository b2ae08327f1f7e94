/*
 * Builds the sales list by colour and size, with retail prices.
 */
import { colorSizeTrade } from '@/features/report/families/colorSize'

export default colorSizeTrade('sale', 'ColorSizeSalesQuery', '零售价格')
