import { postAction, RequestFailed, SignedOut } from '@/common/http/interface'
import { showToast } from '@/platform/dialogs'
import { accMul, delcommafy, formatUnitPrice } from './numbers'
import { sysConfig } from './session'

/** The price and the discount that a partner got before, by the priorities of the account book. */

export type PriceTrackingRequest = {
  hmxAccountBookId: string
  hmxCompanyId?: string
  hmxGoodsId: string
  hmxStorehouseId?: string
  unit?: string
  /** How many basic units the line's unit holds. */
  unitScale?: number | string
  /** Finished goods received from production are "cprkd". */
  bid: 'sales' | 'purchase' | 'cprkd'
}

/** One further unit may have a price of its own. */
interface TrackedEntry {
  val?: number | string | null
  unitAuxiliary?: string | null
  valAuxiliary?: number | string | null
}

type TrackedEntries = Record<number, TrackedEntry | null | undefined>

export interface TrackedPrice {
  /** 0 when there is no tracked price. */
  salePrice: number
  /** In per cent, 100 when there is no tracked discount. */
  discountRate: number | string
}

const asUnitPrice = (price: unknown) => delcommafy(formatUnitPrice(price))

export function getTracingPrice(
  unit: string | undefined,
  unitScale: number | string | undefined,
  entry: TrackedEntry,
): number {
  const hasOwnPrice = Boolean(unit) && unit === entry.unitAuxiliary
  return asUnitPrice(hasOwnPrice ? entry.valAuxiliary : accMul(entry.val, unitScale || 1))
}

/** A line that waits for its price must come to be even when the server has none to give. */
async function askEntries(request: PriceTrackingRequest): Promise<TrackedEntries> {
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
  return {}
}

const hasValue = (entry?: TrackedEntry | null): entry is TrackedEntry => Boolean(delcommafy(entry?.val))

const entryKeys = {
  sales: { price: 1, discount: 3 },
  purchase: { price: 2, discount: 4 },
}

export async function getAppPriorityValue(request: PriceTrackingRequest): Promise<TrackedPrice> {
  const entries = await askEntries(request)
  const { enable_price_tracking, enable_discount_tracking } = sysConfig()
  const { bid, unit, unitScale } = request
  if (bid === 'cprkd') {
    return { salePrice: enable_price_tracking ? asUnitPrice(entries[5]?.val) : 0, discountRate: 100 }
  }
  const price = entries[entryKeys[bid].price]
  const discount = entries[entryKeys[bid].discount]
  return {
    salePrice: enable_price_tracking && hasValue(price) ? getTracingPrice(unit, unitScale, price) : 0,
    discountRate: enable_discount_tracking && hasValue(discount) ? discount.val! : 100,
  }
}
