import type { PriceTrackingRequest } from '@/common/utils/priceTracking'
import type { Params } from '@/platform/stack'
import type { Bill, BillLine, Side, WithGoods } from '@rules/bill/types'
import type { GoodsLine, GoodsUnit } from '@rules/goods/types'
import type { MaybeRefOrGetter } from 'vue'

/** A bill with goods lines. `salePrice` holds the price of a line, even if it is a purchase price or a cost. */
export type GoodsBill = Bill & WithGoods<BillLine>

export type StorehouseField = 'hmxStorehouseId' | 'hmxOutStorehouseId'

/** The ways in which goods are added to a list. */
export type EntryMethod = 'picker' | 'camera' | 'handset'

/** What differs between lists of goods lines. Some bills have two lists, which are told apart by the side of a line. */
export interface LineList<B extends GoodsBill = GoodsBill> {
  side: Side
  title: string
  /** The key of its column layout. */
  layout: string | ((bill: B) => string)
  /** The field of the bill with the warehouse for new lines. */
  storehouse: StorehouseField
  /** All lines use the warehouse of the bill, also if it is changed later. */
  inOneStorehouse?: boolean
  /** Allows only one line for each goods, unless the account book allows more. With 'picked', a scan may add another unit. */
  oneLinePerGoods?: boolean | 'picked'
  /** Lines have no quantity of their own, so a second scan of the same goods changes nothing. */
  withoutQuantity?: boolean
  /** The quantities are those on the shelf, so each line notes since when it has been counted. */
  isCounted?: boolean
  /** Allows lines with the quantity 0, also for goods with colours, sizes or serial numbers. */
  allowsZero?: boolean
  /** The limits of a typed quantity. The default minimum is 0.01. */
  quantities?: { min: number; max: number }
  /** Serial numbers are chosen from the stock, or entered for incoming goods. */
  serials?: 'choose' | 'enter'
  /**
   * Reduces added lines to the usable stock, unless negative stock is allowed. A text replaces the standard message.
   * The server checks typed quantities.
   */
  limitedToStock?: boolean | string
  /** The parameters of the goods picker. */
  picker(bill: B): Params
  /** Returns a message while goods cannot be added yet, for example before a warehouse is chosen. */
  preventsAdding?(bill: B, method: EntryMethod): string | false | undefined
  /** Completes new lines. It may leave some out with a message. `goods` has the goods of each line at the same index. */
  complete?(lines: BillLine[], goods: GoodsLine[], bill: B, method: EntryMethod): B['lines'] | Promise<B['lines']>
  /** The changed fields for another unit. By default the line takes its retail price, or converts a called-in price. */
  inUnit?(line: B['lines'][number], unit: GoodsUnit, bill: B): Partial<B['lines'][number]>
  /** The direction for price tracking: the last price of a customer, or of a supplier. */
  tracked?: PriceTrackingRequest['bid']
  /** With price tracking, a scanned goods without a tracked price gets none. */
  onlyTracked?: MaybeRefOrGetter<boolean>
  /** The goods go back to the partner, or come back from him, at the price that was paid. */
  isReturned?: boolean
  /** Lines have no discount of their own. A tracked one is deducted from the tracked price. */
  withoutTrackedDiscount?: boolean
  /** Does not add a scanned goods if its tracked price cannot be read. */
  requiresTrackedPrice?: boolean
  /** Replaces the message for goods that arrive after the bill was locked. */
  lockedMessage?: string
  /** Does not limit the length of line remarks. */
  longRemarks?: boolean
}
