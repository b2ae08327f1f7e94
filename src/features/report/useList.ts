import { httpAction, type Reply } from '@/common/http/interface'
import { latestOnly } from '@/common/http/latest'
import { useRetry } from '@/common/http/retry'
import { showText } from '@/common/utils/toast'
import { pageOf, type Listed } from '@/components/paging'
import { computed, shallowRef, type Ref } from 'vue'
import type { ListDefinition, FilterState, ReportRow, Source } from './definition'
import type { Query } from './filter'
import { useFilterState, type ListRequest } from './useFilterState'

/** Whether a request has succeeded. Some replies have no `success`, only a code. */
const succeeded = ({ success, code }: Reply) => success ?? code === 200

/** The totals of a list, and how to read those that do not come with its rows. */
function useTotals(query: Ref<Query>) {
  const sums = shallowRef<ReportRow>()
  const withRetry = useRetry()
  const newest = latestOnly()
  async function loadTotals({ request, totals }: Source, pageQuery: Query) {
    const queryAtStart = query.value
    if (!totals?.path) return
    const { path, query: queryOf = () => pageQuery } = totals
    const isCurrent = () => queryAtStart === query.value
    const read = async () =>
      isCurrent() ? httpAction<ReportRow | null>(request.method, path, queryOf(pageQuery)) : undefined
    // Without a reply, the totals from before a pull-to-refresh would stay beside the new rows.
    const reply = await newest(withRetry(read))
    if (!reply || !isCurrent()) return
    if (succeeded(reply)) sums.value = reply.result ?? {}
    else if (totals.showsError) showText(reply.message)
  }

  return { sums, loadTotals }
}

/** Loads the pages and the totals of a list with filters. */
export function useList(definition: () => ListDefinition, pageSize: () => number, initial?: FilterState) {
  const { nextRequest, withDatesOfToday, ...filterState } = useFilterState(definition, initial)

  /** The request of the first page. Further pages use it too, even if the user has changed filters since. */
  const current = shallowRef<ListRequest & { size: number }>({ choices: {}, query: {}, size: 0 })
  const query = computed(() => current.value.query)
  const { sums, loadTotals } = useTotals(query)

  /** Whether the list has stayed open overnight, so that it shows yesterday under 今日. */
  function isOfEarlierDay(): boolean {
    const { choices } = current.value
    return JSON.stringify(withDatesOfToday(choices)) !== JSON.stringify(choices)
  }

  function startFirstPage() {
    const next = nextRequest()
    // The old totals do not belong to the new rows.
    if (JSON.stringify(next.query) !== JSON.stringify(query.value)) sums.value = undefined
    current.value = { ...next, size: pageSize() }
  }

  /** The rows of each loaded page, before `prepare` changes them. */
  const loadedPages: ReportRow[][] = []

  async function load(pageNo: number): Promise<Reply<Listed<ReportRow>>> {
    if (pageNo === 1) startFirstPage()
    const { source, choices, query: queryAtStart, size } = current.value
    if (!source) {
      sums.value = {}
      return { success: true, code: 200, message: '', result: [] }
    }
    const { request, totals } = source
    const { prepare, masked } = definition()
    const convert = request.pagesAsText ? String : Number
    const pageQuery = { ...queryAtStart, pageNo: convert(pageNo), pageSize: convert(size) }
    loadTotals(source, pageQuery)
    const showsMask = masked && pageNo === 1
    const reply = await httpAction<Listed<ReportRow>>(request.method, request.path, pageQuery, showsMask)
    const page = Array.isArray(reply.result) ? { records: reply.result } : reply.result
    const records = page?.records ?? []
    // The paging counts all rows, also those that `prepare` leaves out.
    const listed = Array.isArray(reply.result) ? records : { size, ...page }
    const { rows, last } = pageOf(listed, loadedPages.slice(0, pageNo - 1))
    loadedPages[pageNo - 1] = rows
    const hasTotals = pageNo === 1 && queryAtStart === query.value && succeeded(reply)
    if (totals?.read && hasTotals) sums.value = totals.read({ ...page, records }) ?? {}
    const total = page && 'total' in page ? page.total : undefined
    const result = { records: prepare?.(rows, choices) ?? rows, pages: last ? pageNo : pageNo + 1, total }
    return { ...reply, success: succeeded(reply), result }
  }

  return { ...filterState, sums, query, load, isOfEarlierDay }
}
