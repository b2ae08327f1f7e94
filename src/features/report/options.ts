import { computed, shallowRef, type ComputedRef } from 'vue'
import type { Filter, Option } from './filters'

/** What a filter offers; a list of the server is read once, when the filter is drawn. */
export function useOptions(filter: () => Filter): ComputedRef<Option[]> {
  const read = shallowRef<Option[]>([])
  const offered = () => {
    const given = filter()
    return given.control === 'choose' ? given.options : []
  }
  const first = offered()
  if (typeof first === 'function') first().then((list) => (read.value = list))
  return computed(() => {
    const options = offered()
    return Array.isArray(options) ? options : read.value
  })
}
