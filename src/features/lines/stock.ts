import { getAction } from '@/common/http/interface'

/** Reads the stock and the usable stock of a goods in a warehouse, in basic units. */
export const stockIn = (goodsId: string, storehouseId: string) =>
  getAction<{ number?: number; useNumber?: number } | null>(
    '/hmxStorehouseGoods/hmxStorehouseGoods/getNumberByGoodsIdAndStorehouseId',
    { goodsId, storehouseId },
  )
