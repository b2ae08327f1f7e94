import { postAction, RequestFailed, SignedOut } from '@/common/http/interface'
import { showToast } from '@/platform/dialogs'
import { accMul, delcommafy, formatUnitPrice } from './numbers'
import { sysConfig } from './session'

/** The price and the discount that a partner got before, by the priorities of the account book. */

type TrackedBid = 'sales' | 'purchase' | 'cprkd'

export type PriceTrackingRequest = {
  hmxAccountBookId: string
  hmxCompanyId?: string
  hmxGoodsId: string
  hmxStorehouseId?: string
  unit?: string
  /** How many basic units the line's unit holds. */
  unitScale?: number | string
  /** The same, from the goods picker, which leaves the conversion to the server. */
  unitRate?: number | string
  /** Finished goods received from production are "cprkd". */
  bid: TrackedBid
}

/** A price counts for one basic unit; one further unit may have a price of its own. */
interface TrackedEntry {
  val?: number | string | null
  unitAuxiliary?: string | null
  valAuxiliary?: number | string | null
  /** `val` counts for the line's unit already: that of finished goods, and one that was asked for with `unitRate`. */
  converted?: boolean
}

type TrackedEntries = Record<number, TrackedEntry | null | undefined>

/** What the account book tracks and the server knows; the rest is missing. */
export interface Tracked {
  price?: TrackedEntry
  /** In per cent. */
  discountRate?: number | string
}

interface TrackedPrice {
  /** 0 when there is no tracked price. */
  salePrice: number
  /** In per cent, 100 when there is no tracked discount. */
  discountRate: number | string
}

export function getTracingPrice(
  unit: string | undefined,
  unitScale: number | string | undefined,
  entry: TrackedEntry,
): number {
  const ownPrice = unit && unit === entry.unitAuxiliary ? delcommafy(entry.valAuxiliary) : 0
  return delcommafy(formatUnitPrice(ownPrice || accMul(entry.val, entry.converted ? 1 : unitScale || 1)))
}

/** Where nothing comes back, the user has been told why. */
async function askEntries(request: Omit<PriceTrackingRequest, 'bid'>): Promise<TrackedEntries | undefined> {
  try {
    const { code, message, result } = await postAction<TrackedEntries | null>(
      '/hmxPriorityConfig/hmxPriorityConfig/getAppPriorityConfValById',
      request,
    )
    if (code === 200) return result ?? {}
    showToast(message)
  } catch (error) {
    if (!(error instanceof RequestFailed) || error instanceof SignedOut) throw error
    showToast(error.message)
  }
}

interface Tracking {
  /** The keys under which the server answers. */
  price: number
  discount?: number
  /** The price is taken as it comes, whatever the unit. */
  unitless?: boolean
}

const trackings: Record<TrackedBid, Tracking> = {
  sales: { price: 1, discount: 3 },
  purchase: { price: 2, discount: 4 },
  cprkd: { price: 5, unitless: true },
}

export const isTracked = (bid = ''): bid is TrackedBid => bid in trackings
export const followsUnit = (bid: TrackedBid) => !trackings[bid].unitless

export async function getTracked(
  bid: TrackedBid,
  request: Omit<PriceTrackingRequest, 'bid'>,
): Promise<Tracked | undefined> {
  const { enable_price_tracking, enable_discount_tracking } = sysConfig()
  if (!enable_price_tracking && !enable_discount_tracking) return {}
  const entries = await askEntries(request)
  if (!entries) return
  const keys = trackings[bid]
  const valued = (key = 0) => (delcommafy(entries[key]?.val) ? entries[key]! : undefined)
  const price = enable_price_tracking ? valued(keys.price) : undefined
  return {
    price: price && (keys.unitless ? { val: price.val, converted: true } : { ...price, converted: !!request.unitRate }),
    discountRate: enable_discount_tracking ? (valued(keys.discount)?.val ?? undefined) : undefined,
  }
}

export async function getAppPriorityValue(request: PriceTrackingRequest): Promise<TrackedPrice | undefined> {
  const { bid, unit, unitScale } = request
  const tracked = await getTracked(bid, request)
  if (!tracked) return
  const { price, discountRate = 100 } = tracked
  return { salePrice: price ? getTracingPrice(unit, unitScale, price) : 0, discountRate }
}
