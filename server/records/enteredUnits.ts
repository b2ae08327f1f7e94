import type { GoodsUnit } from '@rules/goods/types'
import { Refusal } from '../core/api'
import type { StoredGoods } from './goods'

/**
 * Refuses a line if somebody else has changed its unit since the page read the goods: the user meant the former number of
 * pieces, and 25 cans are not 25 boxes. The basic unit can be replaced until the goods is used, which may have happened
 * right after that. Who corrects the size of a further unit in use renames it, and gives its name to a new one. A stored
 * line keeps its number of pieces per unit (`storedScale`).
 */
export function refuseChangedUnit(
  { goodsName, goodsManyNorms: units }: StoredGoods,
  unit: GoodsUnit,
  entered: { unit: string; scale?: number },
  storedScale?: number,
): void {
  const [basic] = units
  const sameName = units.find((row) => row.unit === entered.unit) ?? unit
  const scales = storedScale ? [storedScale] : [unit, sameName].map(({ scale }) => Number(scale))
  if (entered.scale && scales.some((scale) => scale !== entered.scale))
    throw new Refusal(`${goodsName}的单位“${entered.unit || unit.unit}”的换算比例已更改，请删除该商品后重新选择`)
  if (!storedScale && unit === basic && entered.unit && entered.unit !== unit.unit)
    throw new Refusal(`${goodsName}的基本单位已由“${entered.unit}”改为“${unit.unit}”，请删除该商品后重新选择`)
}
