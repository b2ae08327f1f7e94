import { sysConfig } from '@/common/utils/session'
import { showText } from '@/common/utils/toast'
import type { Check } from '@/features/bill/definition'
import type { BillLine, Side, WithPartner } from '@rules/bill/types'
import type { GoodsBill } from './definition'

export const hasGoods: Check<GoodsBill> = ({ lines }) => !lines.length && '商品不能为空，请选择商品！'

/** Checks that every line has a quantity. `say` writes the message for the position of the first one without. */
export const linesHaveQuantity =
  (say = (place: number) => `第${place}个商品数量不能为0！`, side?: Side): Check<GoodsBill> =>
  ({ lines }) => {
    const empty = lines.filter((line) => !side || line.side === side).findIndex(({ number }) => !(number > 0))
    return empty >= 0 && say(empty + 1)
  }

export const tracksPrices = () => sysConfig().enable_price_tracking || sysConfig().enable_discount_tracking

/** With price tracking, a partner must be chosen before goods, because prices depend on him. */
export const partnerFirst = ({ hmxCompanyId }: WithPartner, partner: string, ending = '！') =>
  tracksPrices() && !hmxCompanyId && `价格跟踪或折扣跟踪模式下请先选择${partner}${ending}`

/** Removes new lines whose goods are already in the list, unless the account book allows duplicates. */
export function withoutDuplicates<Line extends BillLine>(added: Line[], held: BillLine[]): Line[] {
  if (sysConfig().allow_multi_line_entry_goods_info) return added
  const seen = new Set(held.map(({ goodsId }) => goodsId))
  const others = added.filter(({ goodsId }) => !seen.has(goodsId) && seen.add(goodsId))
  if (others.length < added.length) showText('不能重复选择商品！')
  return others
}
