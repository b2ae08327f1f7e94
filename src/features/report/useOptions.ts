import { computed, shallowRef, type ComputedRef } from 'vue'
import type { ChooseFilter, Option } from './filter'

/** What a filter offers; a list of the server is read once, when the filter is drawn. */
export function useOptions(filter: () => ChooseFilter): ComputedRef<Option[]> {
  const read = shallowRef<Option[]>([])
  const first = filter().options
  if (typeof first === 'function') first().then((list) => (read.value = list))
  return computed(() => {
    const { options, all } = filter()
    return [...(all ? [{ value: '', text: all }] : []), ...(Array.isArray(options) ? options : read.value)]
  })
}
