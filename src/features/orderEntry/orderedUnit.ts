import { accMul } from '@rules/exact'
import { typedNumber } from '@/common/utils/numbers'
import type { Goods } from '@rules/goods/types'
import { priceInUnit } from '@rules/goods/units'
import type { RecognisedRow } from '@rules/order'

/** Orders count in units that a goods does not have: 3个 of what is kept in 把, or two dozen. */

type Ordered = Pick<RecognisedRow, 'quantity' | 'unit' | 'price'>

const packs = new Set([...'箱盒包袋捆提筐'])
const dozen = 12

const unitsOf = (goods: Goods) => goods.goodsManyNorms ?? []

/** The same quantity at the same price in a unit of the goods; nothing where nobody can tell how many pieces such a pack holds. */
export function inOwnUnit(goods: Goods, { quantity, unit, price }: Ordered): Ordered | undefined {
  const asked = String(unit ?? '').trim()
  const base = unitsOf(goods).find(({ scale }) => Number(scale) === 1)?.unit
  if (!asked || !base || unitsOf(goods).some((row) => row.unit === asked)) return { quantity, unit, price }
  if (asked === '打')
    return {
      quantity: accMul(typedNumber(quantity), dozen),
      unit: base,
      price: price && priceInUnit(typedNumber(price), dozen, 1),
    }
  return packs.has(asked) && !packs.has(base) ? undefined : { quantity, unit: base, price }
}
