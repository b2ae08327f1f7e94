import type { PriceTrackingRequest } from '@/common/utils/priceTracking'
import type { Params } from '@/platform/stack'
import type { Bill, BillLine, Side, WithGoods } from '@rules/bill/types'
import type { GoodsLine, GoodsUnit } from '@rules/goods/types'
import type { MaybeRefOrGetter } from 'vue'

/** A line holds the price that its bill speaks of in `salePrice`, be it a cost; a family may add figures of its own. */
export type GoodsBill = Bill & WithGoods<BillLine>

export type StorehouseField = 'hmxStorehouseId' | 'hmxOutStorehouseId'

/** How goods come into a list. */
export type Road = 'picker' | 'camera' | 'handset'

/** A list of goods lines. Most bills have one; where there are two, the side of a line says to which it belongs. */
export interface LineList<B extends GoodsBill = GoodsBill> {
  side: Side
  title: string
  /** The key of its column layout. */
  layout: string | ((bill: B) => string)
  /** The warehouse of the bill that its lines take. */
  storehouse: StorehouseField
  /** Its goods lie there, also when the bill had another warehouse while they were taken. */
  inOneStorehouse?: boolean
  /** A goods has one line, unless the account book allows more. */
  once?: boolean
  /** Its lines are about a goods, not about a quantity of it: a second scan adds nothing. */
  uncounted?: boolean
  /** That there is nothing of a goods is worth a line, also where colours, sizes or serial numbers count it. */
  countsNone?: boolean
  /** What can be typed as a quantity; from a hundredth on, where nothing is said. */
  quantities?: { min: number; max: number }
  /** Serial numbers are chosen from the warehouse, or come in with the goods. */
  serials?: 'choose' | 'enter'
  /** No more is taken than can be used, unless the account book allows it; a text says so in its own words. */
  limited?: boolean | string
  /** What the goods picker is told. */
  picker(bill: B): Params
  /** Why no goods can be taken yet. */
  early?(bill: B, road: Road): string | false | undefined
  /** Makes the new lines its own; it may leave some out, and says why. Each has its goods at the same place. */
  complete?(lines: BillLine[], goods: GoodsLine[], bill: B, road: Road): B['lines'] | Promise<B['lines']>
  /** What changes with the unit; without this, the line takes the unit's retail price. */
  inUnit?(line: B['lines'][number], unit: GoodsUnit, bill: B): Partial<B['lines'][number]>
  /** Whose prices the account book may track for it. */
  tracked?: PriceTrackingRequest['bid']
  /** While they are tracked, a scanned goods has its tracked price or none. */
  onlyTracked?: MaybeRefOrGetter<boolean>
  /** A scanned goods whose tracked terms could not be read is left out. */
  awaitsTracking?: boolean
  /** For goods that arrive when the bill is locked, where the usual words are not wanted. */
  tooLate?: string
  /** The remarks of its lines have no limit. */
  longRemarks?: boolean
}
