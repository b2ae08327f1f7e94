import { currentPage } from '@/platform/page'
import { drawn } from '@/platform/timing'
import { computed, inject, onMounted, shallowRef, type ComputedRef } from 'vue'
import type { ChooseFilter, Filter, Option } from './filter'

type Read = () => Promise<Option[]>

const listsOfPages = new WeakMap<object, Map<Read, Promise<Option[]>>>()

/** Reads each list of options once for each page, even if several filters use it. Failed requests are repeated. */
function useLists() {
  const page = inject(currentPage)!
  const lists = listsOfPages.get(page) ?? new Map<Read, Promise<Option[]>>()
  listsOfPages.set(page, lists)
  return (read: Read) => {
    if (!lists.has(read)) {
      lists.set(read, read())
      lists.get(read)!.catch(() => lists.delete(read))
    }
    return lists.get(read)!
  }
}

/** The options of a filter. */
export function useOptions(filter: () => ChooseFilter): ComputedRef<Option[]> {
  const read = shallowRef<Option[]>([])
  const first = filter().options
  if (typeof first === 'function') useLists()(first).then((list) => (read.value = list))
  return computed(() => {
    const { options, all } = filter()
    return [...(all ? [{ value: '', text: all }] : []), ...(Array.isArray(options) ? options : read.value)]
  })
}

/** Reads the options of the panel as soon as the page is drawn, so that they are there when the panel opens. */
export function useOptionsAhead(filters: Filter[]): void {
  const listOf = useLists()
  onMounted(async () => {
    await drawn()
    for (const filter of filters)
      if ('options' in filter && typeof filter.options === 'function') listOf(filter.options)
  })
}
