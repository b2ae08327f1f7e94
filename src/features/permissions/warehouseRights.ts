import { getAction } from '@/common/http/interface'
import { useRetry } from '@/common/http/retry'
import { showText } from '@/common/utils/toast'
import { warehouseList } from '@/common/utils/warehouses'
import { computed, ref, watch } from 'vue'
import { tick, type Right } from './tree'

export interface GrantedWarehouse {
  hmxStorehouseId: string
}

/**
 * The warehouses that a role may use. The list of all warehouses and the role's own can arrive in any order.
 */
export function useWarehouseRights() {
  /** All warehouses. Undefined until they are loaded. */
  const ckOptions = ref<Right[]>()
  const roleStorehouses = ref<GrantedWarehouse[]>([])
  const allStorehouses = ref(false)
  /** Whether the role may use all warehouses, including later ones. It ends with the first warehouse that is unticked. */
  const includesLater = computed(() => allStorehouses.value && !ckOptions.value?.some(({ selected }) => !selected))

  function toggleLater() {
    allStorehouses.value = !includesLater.value
    if (allStorehouses.value) ckOptions.value?.forEach((row) => tick(row, true))
  }

  async function getWarehouseData() {
    const { code, message, result } = await getAction<{ id: string; storehouseName: string }[] | null>(warehouseList)
    if (code !== 200) return showText(message)
    ckOptions.value = (result ?? []).map(({ id, storehouseName }) => ({ id, description: storehouseName }))
  }
  useRetry()(getWarehouseData)

  watch([ckOptions, roleStorehouses], ([rows, warehouses]) => {
    const granted = warehouses.map(({ hmxStorehouseId }) => String(hmxStorehouseId))
    rows?.forEach((row) => tick(row, granted.includes(String(row.id))))
  })

  /** The warehouses to save. If the list of all could not be loaded, the role keeps its own. */
  const tickedWarehouses = () => ({
    roleStorehouses:
      ckOptions.value?.filter(({ selected }) => selected).map(({ id }) => ({ hmxStorehouseId: id })) ??
      roleStorehouses.value,
    allStorehouses: includesLater.value,
  })

  return { ckOptions, roleStorehouses, allStorehouses, includesLater, toggleLater, tickedWarehouses }
}
