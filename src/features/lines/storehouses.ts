import { defaultWarehouse, useWarehouses } from '@/common/utils/warehouses'
import type { BillEditor } from '@/features/bill/editor'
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

  getWarehouseDataForBill().then(() => {
    const id = defaultWarehouse(options.value)?.id
    if (id) preset(Object.fromEntries(defaultFields.map((field) => [field, id])) as Partial<B>)
  })

  for (const { side, storehouse, inOneStorehouse } of lists)
    watch([() => bill.value[storehouse], () => bill.value.draft], ([id, draft], [, draftBefore]) => {
      if (locked.value) return
      const lines = bill.value.lines.filter((line) => line.side === side)
      // Lines that were added before a warehouse was chosen get it now.
      for (const line of lines) line.hmxStorehouseId ||= id
      // The goods now come from the new warehouse, whose stock the next save brings. The old one must not limit them.
      if (inOneStorehouse && draft === draftBefore) for (const line of lines) line.useNumber = undefined
    })

  return {
    options,
    hasInStorehouse,
    nameOf: (id: string) => options.value.find(({ value }) => value === id)?.text ?? '',
  }
}

export type Storehouses = ReturnType<typeof useStorehouses>
