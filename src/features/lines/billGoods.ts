import { getTime } from '@/common/utils/dateFormatter'
import { nameMissing } from '@/common/utils/scanning'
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

/** The goods lists and warehouses of a bill. The components of the page get them from `useBillGoods`. */

interface GoodsDefinition<B extends GoodsBill> {
  /** The lists. Handset scans go to the first one, unless the user has chosen another. */
  lists: LineList<B>[]
  /** The warehouse fields that get the default warehouse on a new bill. */
  defaultStorehouses?: StorehouseField[]
  /** The commands before which missing costs are asked for. Without it they never are. */
  costChecked?: CostChecked
  /** Whether prices are hidden from the user. */
  pricesHidden?(): boolean
}

const key = Symbol('goods')
type BillGoods<B extends GoodsBill = GoodsBill> = ReturnType<typeof useGoods<B>>
export const useBillGoods = () => inject<BillGoods>(key)!

export function useGoods<B extends GoodsBill>(editor: BillEditor<B>, definition: GoodsDefinition<B>) {
  const { costChecked, pricesHidden = () => false } = definition
  const page = usePage()
  const storehouses = useStorehouses(editor, definition.lists, definition.defaultStorehouses ?? [])
  const lists = definition.lists.map((list) => useGoodsEntry(editor, list, storehouses))
  const listOf = (side?: string) => lists.find((list) => list.side === side)
  /** Resolves when all goods that were scanned so far are in their lists. */
  const scansAdded = () => Promise.all(lists.map((list) => list.scansAdded()))

  /** The dialog for serial number conflicts. Set by the component of the first list. */
  const conflicts = shallowRef<{ open(code: number, message: string): void } | null>()
  editor.join({ derivedFields: ['useNumber', 'goodsManyNorms', 'formulaList', 'formula'] })
  editor.join({ arrived: scansAdded })
  editor.join(goodsRefusals((code, message) => conflicts.value?.open(code, message)))
  const linesWithStorehouse = () =>
    lists.flatMap(({ lines, storehouseIdOf }) =>
      lines.value.map((line) => ({ ...line, hmxStorehouseId: storehouseIdOf(line) })),
    )
  if (costChecked) editor.join(useCostCheck(linesWithStorehouse, costChecked))

  let pickingList = lists[0]
  let pickingSince = getTime()
  function goToChooseGoods(list: Pick<GoodsEntry, 'side'>) {
    pickingList = listOf(list.side)!
    if (!pickingList.mayTake('picker')) return
    pickingSince = getTime()
    page.open('/pages/goods_info/goods_select', { ...pickingList.pickerParams(), pricesHidden: pricesHidden() })
  }
  page.on('billSelectGoods', (goods: GoodsLine[], from?: string) =>
    (listOf(from) ?? pickingList).handleGoods(goods, pickingSince),
  )

  const pdaGoodsType = ref<Side>()
  page.on('scanCodeByPda', async ({ code }: { code: string }) => {
    // The goods belong to the bill that is on its way, or to the default warehouse of a new one.
    const missing = editor.opening() ?? (storehouses.options.value.length ? undefined : storehouses.ready)
    if (missing) await missing
    if (!page.isOpen()) return
    const list = listOf((pdaGoodsType.value ??= lists[0].side))!
    if (list.mayTake('handset')) list.handlePDAGoods(code)
  })
  page.on('scanMissed', ({ code }: { code: string }) => void (editor.locked.value || nameMissing(code)))

  const goods = {
    lists,
    scansAdded,
    storehouses,
    conflicts,
    pdaGoodsType,
    pricesHidden: computed(pricesHidden),
    /** The selected line. Only this one can be open, in all lists together. */
    chosen: shallowRef<BillLine>(),
    unfolded: ref(false),
    /** The amount for the footer of the bill. */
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
