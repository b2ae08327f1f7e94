import { sysConfig } from '@/common/utils/session'
import { showText } from '@/common/utils/toast'
import type { Check } from '@/features/bill/definition'
import type { BillLine, Side, WithPartner } from '@rules/bill/types'
import type { GoodsBill } from './definition'

export const hasGoods: Check<GoodsBill> = ({ lines }) => !lines.length && '商品不能为空，请选择商品！'

/** Checks that every line has a quantity. `messageFor` gets the position of the first line without one, from 1. */
export const linesHaveQuantity =
  (messageFor = (position: number) => `第${position}个商品数量不能为0！`, side?: Side): Check<GoodsBill> =>
  ({ lines }) => {
    const empty = lines.filter((line) => !side || line.side === side).findIndex(({ number }) => !(number > 0))
    return empty >= 0 && messageFor(empty + 1)
  }

export const tracksPrices = () => sysConfig().enable_price_tracking || sysConfig().enable_discount_tracking

/** With price tracking, a partner must be chosen before goods, because the prices depend on the partner. */
export const partnerMissing = ({ hmxCompanyId }: WithPartner, partner: string, ending = '！') =>
  tracksPrices() && !hmxCompanyId && `价格跟踪或折扣跟踪模式下请先选择${partner}${ending}`

/** Removes new lines whose goods are already in the list. */
export function withoutDuplicates<Line extends BillLine>(added: Line[], existing: BillLine[]): Line[] {
  const seen = new Set(existing.map(({ goodsId }) => goodsId))
  const unique = added.filter(({ goodsId }) => !seen.has(goodsId) && seen.add(goodsId))
  if (unique.length < added.length) showText('不能重复选择商品！')
  return unique
}
