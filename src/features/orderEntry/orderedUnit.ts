import { accMul } from '@rules/exact'
import { typedNumber } from '@/common/utils/numbers'
import type { Goods } from '@rules/goods/types'
import { priceInUnit } from '@rules/goods/units'
import type { RecognisedRow } from '@rules/recognisedOrder'

/** Converts ordered units that the goods does not have, such as 3个 of goods counted in 把, or two dozen (打). */

type Ordered = Pick<RecognisedRow, 'quantity' | 'unit' | 'price'>

const packs = new Set([...'箱盒包袋捆提筐'])
const dozen = 12

const unitsOf = (goods: Goods) => goods.goodsManyNorms ?? []

/** The quantity and price in a goods unit. Undefined if it is unknown how many pieces the ordered pack (箱, 盒 …) holds. */
export function inGoodsUnit(goods: Goods, { quantity, unit, price }: Ordered): Ordered | undefined {
  const orderedUnit = String(unit ?? '').trim()
  const base = unitsOf(goods).find(({ scale }) => Number(scale) === 1)?.unit
  if (!orderedUnit || !base || unitsOf(goods).some((row) => row.unit === orderedUnit)) return { quantity, unit, price }
  if (orderedUnit === '打')
    return {
      quantity: accMul(typedNumber(quantity), dozen),
      unit: base,
      price: price && priceInUnit(typedNumber(price), dozen, 1),
    }
  return packs.has(orderedUnit) && !packs.has(base) ? undefined : { quantity, unit: base, price }
}
