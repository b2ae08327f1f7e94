import { getAction } from '@/common/http/interface'

/** What lies in a warehouse of a goods, and what of it can be used, in basic units. */
export const stockIn = (goodsId: string, storehouseId: string) =>
  getAction<{ number?: number; useNumber?: number } | null>(
    '/hmxStorehouseGoods/hmxStorehouseGoods/getNumberByGoodsIdAndStorehouseId',
    { goodsId, storehouseId },
  )
