import { seesCosts } from '@/common/utils/permissions'
import { sysConfig } from '@/common/utils/session'
import { showText } from '@/common/utils/toast'
import { declined, type Check } from '@/features/bill/definition'
import { nameInList } from '@/features/goods/names'
import { showDialog } from '@/platform/dialogs'
import type { BillLine, Side, WithPartner } from '@rules/bill/types'
import { hasSerialNumbers } from '@rules/goods/record'
import type { GoodsBill } from './definition'

export const hasGoods: Check<GoodsBill> = ({ lines }) => !lines.length && '商品不能为空，请选择商品！'

/** Checks that every line has a quantity. `messageFor` gets the position of the first line without one, from 1. */
export const linesHaveQuantity =
  (messageFor = (position: number) => `第${position}个商品数量不能为0！`, side?: Side): Check<GoodsBill> =>
  ({ lines }) => {
    const empty = lines.filter((line) => !side || line.side === side).findIndex(({ number }) => !(number > 0))
    return empty >= 0 && messageFor(empty + 1)
  }

/** Names the goods whose serial numbers are missing: those that were called in come without them. */
export const hasSerials: Check<GoodsBill> = ({ lines }) => {
  const missing = lines.filter((line) => hasSerialNumbers(line) && !line.serialNumberList.length)
  return missing.length > 0 && `请补充${missing.map(nameInList).join('，')}的序列号`
}

/** Asks before goods without a price are saved. `price` names it. Gifts have none, and goods on the other side may. */
export const pricesAccepted =
  (price: string, side: Side): Check<GoodsBill> =>
  async ({ lines }) => {
    const unpriced = lines.filter((line) => line.side === side && !line.salePrice && !line.isGive)
    if (sysConfig().unit_price_zero_no_prompt || !unpriced.length) return false
    const content = `商品[${unpriced.map(nameInList).join('，')}]${price}为0, 是否继续保存?`
    return !(await showDialog({ content, showCancel: true, cancelText: '终止', confirmText: '继续' })) && declined
  }

/** The same for goods that are bought. Who may not see purchase prices cannot enter any. */
export const purchasePricesAccepted: Check<GoodsBill> = (...bill) =>
  seesCosts() && pricesAccepted('采购单价', 'in')(...bill)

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
