import { shallowRef, type ShallowRef } from 'vue'
import type { Filter, Option } from './filters'

/** What a filter offers; a list of the server is read once, when the filter is drawn. */
export function useOptions(filter: Filter): ShallowRef<Option[]> {
  const options = shallowRef<Option[]>([])
  if (filter.control !== 'choose') return options
  if (Array.isArray(filter.options)) options.value = filter.options
  else filter.options().then((list) => (options.value = list))
  return options
}
