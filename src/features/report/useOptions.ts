import { currentPage } from '@/platform/page'
import { drawn } from '@/platform/timing'
import { computed, inject, onMounted, shallowRef, type ComputedRef } from 'vue'
import type { ChooseFilter, Filter, Option } from './filter'

type Read = () => Promise<Option[]>

const listsOfPages = new WeakMap<object, Map<Read, Promise<Option[]>>>()

/** A page asks for each list once, in however many places it offers it, and again only when no answer came. */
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

/** What a filter offers. */
export function useOptions(filter: () => ChooseFilter): ComputedRef<Option[]> {
  const read = shallowRef<Option[]>([])
  const first = filter().options
  if (typeof first === 'function') useLists()(first).then((list) => (read.value = list))
  return computed(() => {
    const { options, all } = filter()
    return [...(all ? [{ value: '', text: all }] : []), ...(Array.isArray(options) ? options : read.value)]
  })
}

/** Asks for the lists of filters that are not drawn yet, after the rows, so that their panel opens filled. */
export function useOptionsAhead(filters: Filter[]): void {
  const listOf = useLists()
  onMounted(async () => {
    await drawn()
    for (const filter of filters)
      if ('options' in filter && typeof filter.options === 'function') listOf(filter.options)
  })
}
