import { fillInitials } from '@/features/record/initials'
import type { EditedGoods } from '@rules/goods/types'
import type { Ref } from 'vue'

/** Fills in the pinyin initials of a goods, by which users search. Call it after its name has changed. */
export function fillGoodsInitials(goods: Ref<EditedGoods>): Promise<void> {
  const entered = (): [string, unknown] => [goods.value.goodsName, goods.value.pinyinCode]
  return fillInitials(entered(), entered, (initials) => void (goods.value.pinyinCode = initials))
}
