import { getAction } from '@/common/http/interface'
import { useRetry } from '@/common/http/retry'
import { getAccountBookId } from '@/common/utils/session'
import { shallowRef, type ShallowRef } from 'vue'

/** Asks the server whether the user may see the costs of goods. False until it has answered. */
export function useCostRight(): ShallowRef<boolean> {
  const granted = shallowRef(false)
  const query = { code: 'pcadb', hmxAccountBookId: getAccountBookId() }
  useRetry()(() => getAction<boolean>('/sys/permission/checkUserOtherPerms', query)).then(({ success, result }) => {
    granted.value = success && Boolean(result)
  })
  return granted
}
