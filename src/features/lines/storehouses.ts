import { defaultWarehouse, useWarehouses } from '@/common/utils/warehouses'
import type { BillEditor } from '@/features/bill/editor'
import { usePage } from '@/platform/page'
import { watch } from 'vue'
import type { GoodsBill, LineList, StorehouseField } from './definition'

/** The warehouses of a bill. On a new bill, the `defaultFields` get the default warehouse. */
export function useStorehouses<B extends GoodsBill>(
  { bill, locked, join, preset }: BillEditor<B>,
  lists: LineList<B>[],
  defaultFields: StorehouseField[],
) {
  const {
    ckOptions: options,
    getWarehouseDataForBill,
    hasInStorehouse,
    hasInOutStore,
  } = useWarehouses(() => bill.value)
  join({
    usable: () => hasInOutStore.value,
    outOfUse() {
      const { hmxStorehouseId, hmxOutStorehouseId } = bill.value
      const unusable = options.value.find(
        ({ value, disable }) => disable && [hmxStorehouseId, hmxOutStorehouseId].includes(value),
      )
      return unusable && `仓库“${unusable.text}”已停用，或没有使用它的权限`
    },
  })

  const ready = getWarehouseDataForBill().then(() => {
    const id = defaultWarehouse(options.value)?.id
    if (id) preset(Object.fromEntries(defaultFields.map((field) => [field, id])) as Partial<B>)
  })
  /** Reads the warehouses again if one of the bill may be newer than the list of this page, or in use again. */
  function updateOptions() {
    const isOpen = (id: string) => options.value.some(({ value, disable }) => value === id && !disable)
    const ids = [bill.value.hmxStorehouseId, bill.value.hmxOutStorehouseId]
    if (options.value.length && ids.some((id) => id && !isOpen(id))) getWarehouseDataForBill()
  }
  watch(() => [bill.value.hmxStorehouseId, bill.value.hmxOutStorehouseId], updateOptions)
  usePage().onShow(updateOptions)

  for (const { side, storehouse, inOneStorehouse } of lists) {
    const chosen = () => bill.value[storehouse]
    const ownLines = () => (locked.value ? [] : bill.value.lines.filter((line) => line.side === side))
    // Lines that were added before a warehouse was chosen get it now.
    watch(chosen, (id) => ownLines().forEach((line) => (line.hmxStorehouseId ||= id)))
    // The goods now come from the new warehouse, whose stock the next save brings. That of the old one must not limit
    // them. Lines that are called in together with their warehouse come later, and bring its stock.
    if (inOneStorehouse)
      watch(
        [chosen, () => bill.value.draft],
        ([, draft], [, before]) => draft === before && ownLines().forEach((line) => (line.useNumber = undefined)),
        { flush: 'sync' },
      )
  }

  return {
    options,
    /** Resolves when a new bill has its default warehouse. */
    ready,
    hasInStorehouse,
    nameOf: (id: string) => options.value.find(({ value }) => value === id)?.text ?? '',
  }
}

export type Storehouses = ReturnType<typeof useStorehouses>
