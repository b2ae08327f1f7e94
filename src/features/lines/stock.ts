import { getAction } from '@/common/http/interface'

/**
 * Reads the usable stock of a goods in a warehouse, in basic units. It includes what the saved bill with the id `orderId`
 * has reserved itself.
 */
export const stockIn = (goodsId: string, storehouseId: string, orderId?: string) =>
  getAction<{ number?: number; useNumber?: number } | null>(
    '/hmxStorehouseGoods/hmxStorehouseGoods/getNumberByGoodsIdAndStorehouseId',
    { goodsId, storehouseId, orderId: orderId || undefined },
  )
