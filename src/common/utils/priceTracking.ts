import { postAction, RequestFailed, SignedOut } from '@/common/http/interface'
import { showToast } from '@/platform/dialogs'
import { accMul, delcommafy, unitPricePlaces } from './numbers'
import { sysConfig } from './session'
import { hiddenFigure } from '@rules/exact'
import { roundUnitPrice } from '@rules/goods/units'

/** Price tracking: reads the last price and discount of a partner, by the priorities set in the account book. */

type TrackedBid = 'sales' | 'purchase' | 'cprkd'

export type PriceTrackingRequest = {
  hmxAccountBookId: string
  hmxCompanyId?: string
  hmxGoodsId: string
  hmxStorehouseId?: string
  unit?: string
  /** How many basic units the line's unit holds. */
  unitScale?: number | string
  /** Sent by the goods picker instead of `unitScale`. The server then converts the price into the unit. */
  unitRate?: number | string
  /** The bill has no discounts, so one that was given on the last price is deducted from it. */
  afterDiscount?: boolean
  /** The goods go back to the partner, or come back from him. */
  isReturned?: boolean
  /** The direction of the price. "cprkd" is for receipts of finished goods. */
  bid: TrackedBid
}

/** A tracked price. It is for one basic unit, and one further unit can have its own price. */
interface TrackedEntry {
  val?: number | string | null
  unitAuxiliary?: string | null
  valAuxiliary?: number | string | null
  /** `val` is already for the unit of the line, as with finished goods and requests with `unitRate`. */
  converted?: boolean
  /** `val` is the price of the line, even if it is 0. */
  isFinal?: boolean
}

/** Our own server also tells the price for a purchase, with or without price tracking. */
type TrackedEntries = Record<number, TrackedEntry | null | undefined> & {
  purchasePrice?: { unit: string; price: number | string }
}

/** The tracked price and discount. Missing if the account book does not track them or none is known. */
export interface Tracked {
  price?: TrackedEntry
  /** The discount rate in per cent. */
  discountRate?: number | string
}

interface TrackedPrice {
  /** The tracked price, or 0 if there is none. */
  salePrice: number
  /** The tracked discount rate in per cent, or 100 if there is none. */
  discountRate: number | string
  /** The price is 0 because nothing is known, not because the line should keep its own. */
  isFinal?: boolean
}

export function getTracingPrice(
  unit: string | undefined,
  unitScale: number | string | undefined,
  entry: TrackedEntry,
): number {
  if (entry.isFinal) return Number(entry.val)
  const ownPrice = unit && unit === entry.unitAuxiliary ? delcommafy(entry.valAuxiliary) : 0
  const price = ownPrice || accMul(entry.val, entry.converted ? 1 : unitScale || 1)
  return roundUnitPrice(price, unitPricePlaces())
}

/**
 * Reads the tracked entries. If that fails, shows a message and returns undefined. Lines then have the usual price instead
 * of that of the partner.
 */
async function readEntries(request: Omit<PriceTrackingRequest, 'bid'>): Promise<TrackedEntries | undefined> {
  try {
    const { code, message, result } = await postAction<TrackedEntries | null>(
      '/hmxPriorityConfig/hmxPriorityConfig/getAppPriorityConfValById',
      request,
    )
    if (code === 200) return result ?? {}
    showToast(message)
  } catch (error) {
    if (!(error instanceof RequestFailed) || error instanceof SignedOut) throw error
    showToast(error.status === undefined ? '没有读到上次的价格，请核对单据' : error.message)
  }
}

interface Tracking {
  /** The keys of price and discount in the reply. */
  price: number
  discount?: number
  /** The price is not converted into the unit of the line. */
  unitless?: boolean
}

const trackings: Record<TrackedBid, Tracking> = {
  sales: { price: 1, discount: 3 },
  purchase: { price: 2, discount: 4 },
  cprkd: { price: 5, unitless: true },
}

export const isTracked = (bid = ''): bid is TrackedBid => bid in trackings

export async function getTracked(
  bid: TrackedBid,
  request: Omit<PriceTrackingRequest, 'bid'>,
): Promise<Tracked | undefined> {
  const { enable_price_tracking, enable_discount_tracking } = sysConfig()
  if (!enable_price_tracking && !enable_discount_tracking && bid !== 'purchase') return {}
  const entries = await readEntries(request)
  if (!entries) return
  const keys = trackings[bid]
  const isKnown = (value: unknown) => value === hiddenFigure || delcommafy(value)
  const entryWithValue = (key = 0) => (isKnown(entries[key]?.val) ? entries[key]! : undefined)
  const price = enable_price_tracking ? entryWithValue(keys.price) : undefined
  const { unit, price: val } = (bid === 'purchase' && entries.purchasePrice) || {}
  const proposed = unit === undefined ? undefined : { val, unitAuxiliary: unit, isFinal: val !== hiddenFigure }
  return {
    price:
      proposed ??
      (price && (keys.unitless ? { val: price.val, converted: true } : { ...price, converted: !!request.unitRate })),
    discountRate: enable_discount_tracking ? (entryWithValue(keys.discount)?.val ?? undefined) : undefined,
  }
}

export async function getAppPriorityValue(request: PriceTrackingRequest): Promise<TrackedPrice | undefined> {
  const { bid, unit, unitScale } = request
  const tracked = await getTracked(bid, request)
  if (!tracked) return
  const { price, discountRate = 100 } = tracked
  return { salePrice: price ? getTracingPrice(unit, unitScale, price) : 0, discountRate, isFinal: price?.isFinal }
}
