import type { BillEditor } from '@/features/bill/editor'
import { usePage } from '@/platform/page'
import type { BillLine, Side } from '@rules/bill/types'
import { hiddenFigure } from '@rules/exact'
import type { GoodsLine } from '@rules/goods/types'
import { computed, inject, provide, ref, shallowRef, toValue, type MaybeRefOrGetter } from 'vue'
import type { GoodsBill, LineList, StorehouseField } from './definition'
import { useGoodsEntry, type GoodsEntry } from './entry'
import { useFormulas } from './formulas'
import { goodsRefusals, useCostCheck, type CostChecked } from './refusals'
import { useStorehouses } from './storehouses'

/** What a bill with goods has: its warehouses and its lists of lines. Their blocks find it by `useBillGoods`. */

interface GoodsDefinition<B extends GoodsBill> {
  /** The first one takes the scans of a handset until the user names another. */
  lists: LineList<B>[]
  /** The warehouses that a new bill takes by itself. */
  usual?: StorehouseField[]
  /** Without it no cost is asked for, not even when the server misses one. */
  costChecked?: CostChecked
  /** The user may not see the prices of the lines. */
  pricesHidden?(): boolean
}

const key = Symbol('goods')
type BillGoods<B extends GoodsBill = GoodsBill> = ReturnType<typeof useGoods<B>>
export const useBillGoods = () => inject<BillGoods>(key)!

export function useGoods<B extends GoodsBill>(editor: BillEditor<B>, definition: GoodsDefinition<B>) {
  const { usual = [], costChecked, pricesHidden = () => false } = definition
  const page = usePage()
  const storehouses = useStorehouses(editor, definition.lists, usual)
  const lists = definition.lists.map((list) => useGoodsEntry(editor, list, storehouses))
  const listOf = (side?: string) => lists.find((list) => list.side === side)

  /** Set by the block of the first list. */
  const conflicts = shallowRef<{ open(code: number, message: string): void } | null>()
  editor.join({ told: ['useNumber', 'goodsManyNorms', 'formulaList', 'formula'] })
  editor.join(goodsRefusals((code, message) => conflicts.value?.open(code, message)))
  const placedLines = () =>
    lists.flatMap(({ lines, placeOf }) => lines.value.map((line) => ({ ...line, hmxStorehouseId: placeOf(line) })))
  if (costChecked) editor.join(useCostCheck(placedLines, costChecked))

  let picking = lists[0]
  function goToChooseGoods(list: Pick<GoodsEntry, 'side'>) {
    picking = listOf(list.side)!
    if (!picking.mayTake('picker')) return
    page.open('/pages/goods_info/goods_select', { ...picking.pickerParams(), pricesHidden: pricesHidden() })
  }
  page.on('billSelectGoods', (goods: GoodsLine[], from?: string) => (listOf(from) ?? picking).handleGoods(goods))

  const pdaGoodsType = ref<Side>()
  page.on('scanCodeByPda', ({ code }: { code: string }) => {
    const list = listOf((pdaGoodsType.value ??= lists[0].side))!
    if (list.mayTake('handset')) list.handlePDAGoods(code)
  })

  const goods = {
    lists,
    storehouses,
    conflicts,
    pdaGoodsType,
    pricesHidden: computed(pricesHidden),
    /** Of all lists together one line is chosen, and only that one can be open. */
    chosen: shallowRef<BillLine>(),
    unfolded: ref(false),
    /** For the foot of the bill. */
    amountOf: (title: string, total: MaybeRefOrGetter<number>) => ({
      title,
      value: () => (pricesHidden() ? hiddenFigure : toValue(total)),
    }),
    goToChooseGoods,
    ...useFormulas(lists),
  }
  provide(key, goods)
  return goods
}
