import { getAction } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import { warehouseList } from '@/common/utils/warehouses'
import { ref, watch } from 'vue'
import { tick, type Right } from './tree'

export interface Place {
  hmxStorehouseId: string
}

/** The warehouses in which a role may work. Their list and the role's grants arrive in any order. */
export function useWarehouseRights() {
  /** Unknown while the warehouses have not come. */
  const ckOptions = ref<Right[]>()
  const roleStorehouses = ref<Place[]>([])

  async function getWarehouseData() {
    const { code, message, result } = await getAction<{ id: string; storehouseName: string }[] | null>(warehouseList)
    if (code !== 200) return showText(message)
    ckOptions.value = (result ?? []).map(({ id, storehouseName }) => ({ id, description: storehouseName }))
  }
  getWarehouseData()

  watch([ckOptions, roleStorehouses], ([rows, places]) => {
    const granted = places.map(({ hmxStorehouseId }) => String(hmxStorehouseId))
    rows?.forEach((row) => tick(row, granted.includes(String(row.id))))
  })

  /** Without the list, the role keeps what it has. */
  const tickedPlaces = (): Place[] =>
    ckOptions.value?.filter(({ selected }) => selected).map(({ id }) => ({ hmxStorehouseId: id })) ??
    roleStorehouses.value

  return { ckOptions, roleStorehouses, tickedPlaces }
}
