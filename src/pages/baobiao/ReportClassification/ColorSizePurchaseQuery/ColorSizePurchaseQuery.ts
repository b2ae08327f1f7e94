import { colorSizeTrade } from '@/features/report/colorSize'

export default colorSizeTrade('buy', 'ColorSizePurchaseQuery', '采购价格')
