import { colorSizeTrade } from '@/features/report/colorSize'

export default colorSizeTrade('sale', 'ColorSizeSalesQuery', '零售价格')
