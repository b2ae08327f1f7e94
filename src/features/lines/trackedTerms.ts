/*
 * Finds the price and discount for one goods on a bill and returns just the fields that callers
 * lay over the line. An empty object therefore leaves the line's terms as they are, whereas
 * undefined can make a caller give up adding the goods.
 */
import { getAppPriorityValue } from '@/common/utils/priceTracking'
import { getAccountBookId } from '@/common/utils/session'
import type { Bill, WithPartner } from '@rules/bill/types'
import type { GoodsLine } from '@rules/goods/types'
import { tracksPrices } from './checks'
import type { GoodsBill, LineList } from './definition'

export type TermsLine = Pick<GoodsLine, 'unit' | 'unitScale' | 'salePrice'>

/** The tracked price and discount. A purchase also has a price without tracking. Undefined if they could not be read. */
export async function trackedTerms<B extends GoodsBill>(
  bill: B,
  list: LineList<B>,
  hmxGoodsId: string,
  line: TermsLine,
): Promise<Partial<Pick<GoodsLine, 'salePrice' | 'discountRate' | 'isPriceTyped'>> | undefined> {
  if (!list.tracked || (!tracksPrices() && list.tracked !== 'purchase')) return {}
  const { hmxCompanyId } = bill as Bill & Partial<WithPartner>
  const tracked = await getAppPriorityValue({
    hmxAccountBookId: getAccountBookId(),
    hmxCompanyId,
    hmxGoodsId,
    hmxStorehouseId: bill[list.storehouse],
    unit: line.unit,
    unitScale: line.unitScale,
    isReturned: list.isReturned,
    afterDiscount: list.withoutTrackedDiscount,
    bid: list.tracked,
  })
  // A price of 0 counts only if it is final. Otherwise a line at 120 keeps its 120, and
  // `isPriceTyped` is not touched. Without price tracking no discount is returned, so the line's
  // own one stays.
  return (
    tracked && {
      ...(tracked.salePrice || tracked.isFinal
        ? { salePrice: tracked.salePrice, isPriceTyped: false }
        : { salePrice: line.salePrice }),
      ...(tracksPrices() && !list.withoutTrackedDiscount && { discountRate: Number(tracked.discountRate) }),
    }
  )
}
