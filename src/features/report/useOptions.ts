import { useRetry } from '@/common/http/retry'
import { currentPage } from '@/platform/page'
import { drawn } from '@/platform/timing'
import { computed, inject, onMounted, shallowRef, type ComputedRef } from 'vue'
import type { ChooseFilter, Filter, Option } from './filter'

type ReadOptions = () => Promise<Option[]>

const listsOfPages = new WeakMap<object, Map<ReadOptions, Promise<Option[]>>>()

/**
 * Reads each list of options once for each page, even if several filters use it. If the request fails, the next filter
 * that needs the list repeats it.
 */
function useLists() {
  const page = inject(currentPage)!
  const lists = listsOfPages.get(page) ?? new Map<ReadOptions, Promise<Option[]>>()
  listsOfPages.set(page, lists)
  return (read: ReadOptions) => {
    if (!lists.has(read)) {
      lists.set(read, read())
      lists.get(read)!.catch(() => lists.delete(read))
    }
    return lists.get(read)!
  }
}

/** The options of a filter, beginning with the one that removes the choice. */
export function useFilterOptions(filter: () => ChooseFilter): ComputedRef<Option[]> {
  const fromServer = shallowRef<Option[]>([])
  const { options: source } = filter()
  const readList = useLists()
  const withRetry = useRetry()
  if (typeof source === 'function') withRetry(() => readList(source)).then((list) => (fromServer.value = list))
  return computed(() => {
    const { options, all } = filter()
    return [...(all ? [{ value: '', text: all }] : []), ...(Array.isArray(options) ? options : fromServer.value)]
  })
}

/** Reads the options of the panel as soon as the page is drawn, so that they are there when the panel opens. */
export function useOptionsAhead(filters: Filter[]): void {
  const readList = useLists()
  onMounted(async () => {
    await drawn()
    for (const filter of filters)
      if ('options' in filter && typeof filter.options === 'function') readList(filter.options)
  })
}
