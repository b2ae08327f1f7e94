import { defaultWarehouse, useWarehouses } from '@/common/utils/warehouses'
import type { BillEditor } from '@/features/bill/editor'
import { watch } from 'vue'
import type { GoodsBill, LineList, StorehouseField } from './definition'

/** The warehouses of a bill. On a new bill, the fields in `usual` get the default warehouse. */
export function useStorehouses<B extends GoodsBill>(
  { bill, locked, join, preset }: BillEditor<B>,
  lists: LineList<B>[],
  usual: StorehouseField[],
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
      const named = options.value.find(
        ({ value, disable }) => disable && [hmxStorehouseId, hmxOutStorehouseId].includes(value),
      )
      return named && `仓库“${named.text}”已停用，或没有使用它的权限`
    },
  })

  getWarehouseDataForBill().then(() => {
    const id = defaultWarehouse(options.value)?.id
    if (id) preset(Object.fromEntries(usual.map((field) => [field, id])) as Partial<B>)
  })

  // Lines that were added before a warehouse was chosen get it now.
  for (const { side, storehouse } of lists)
    watch(
      () => bill.value[storehouse],
      (id) => {
        const placeless = bill.value.lines.filter((line) => line.side === side && !line.hmxStorehouseId)
        if (!locked.value) placeless.forEach((line) => (line.hmxStorehouseId = id))
      },
    )

  return {
    options,
    hasInStorehouse,
    nameOf: (id: string) => options.value.find(({ value }) => value === id)?.text ?? '',
  }
}

export type Storehouses = ReturnType<typeof useStorehouses>
