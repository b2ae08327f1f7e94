import { delcommafy } from '@rules/exact'
import { limitsOf } from '@rules/goods/stock'
import type { Figure, Goods } from '@rules/goods/types'

/** The stock limits of a goods in one warehouse or in all together, in basic units. */
export interface LimitRow {
  goodsId: string
  goodsName: string
  hmxStorehouseName?: string
  highStock?: Figure | null
  miniStock?: Figure | null
  baseUnit_dictText?: string
}

/** The limits as typed by the user. An empty `storehouseId` means all warehouses together. */
export interface TypedLimits {
  storehouseId: string
  storehouseName: string
  highStock: string
  miniStock: string
}

export const allWarehouses = '全部仓库'

export function limitsFault({
  highStock,
  miniStock,
}: Pick<TypedLimits, 'highStock' | 'miniStock'>): string | undefined {
  const [upper, lower] = [delcommafy(highStock), delcommafy(miniStock)]
  if (!upper && !lower) return '必须设置库存上限或者下限！请重新设置！'
  if (lower > upper) return '库存上限数量必须大于等于下限数量！请重新设置！'
}

/** `rows` show the limits in the warehouse `shownIn`. By them the server knows whether somebody else has changed them. */
export const writtenLimits = (rows: LimitRow[], typed: TypedLimits, accountBookId: string, shownIn: string) =>
  rows.map(({ goodsId, highStock, miniStock }) => ({
    hmxGoodsId: goodsId,
    hmxStorehouseId: typed.storehouseId,
    hmxStorehouseName: typed.storehouseName,
    hmxAccountBookId: accountBookId,
    accountBookId,
    highStock: typed.highStock || undefined,
    miniStock: typed.miniStock || undefined,
    shownFigures:
      typed.storehouseId === shownIn
        ? {
            highStock: typed.highStock ? Number(highStock) || 0 : undefined,
            miniStock: typed.miniStock ? Number(miniStock) || 0 : undefined,
          }
        : undefined,
  }))

export function limitRowOf(goods: Goods, storehouseId: string, hmxStorehouseName = allWarehouses): LimitRow {
  const { id: goodsId, goodsName, baseUnit_dictText } = goods
  return { goodsId, goodsName, baseUnit_dictText, hmxStorehouseName, ...limitsOf(goods, storehouseId) }
}
