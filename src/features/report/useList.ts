import { httpAction, type Reply } from '@/common/http/interface'
import { latestOnly } from '@/common/http/latest'
import { showText } from '@/common/utils/toast'
import { pageOf, type Listed } from '@/components/paging'
import { computed, shallowRef } from 'vue'
import type { ListDefinition, Narrowing, ReportRow, Source } from './definition'
import type { Query } from './filter'
import { useNarrowing, type Question } from './useNarrowing'

/** Whether a request has succeeded. Some replies have no `success`, only a code. */
const succeeded = ({ success, code }: Reply) => success ?? code === 200

/** Loads the pages and the totals of a list with filters. */
export function useList(definition: () => ListDefinition, pageSize: () => number, resumed?: Narrowing) {
  const { question, ...narrowing } = useNarrowing(definition, resumed)
  const sums = shallowRef<ReportRow>()

  /** The request of the first page. Further pages use it too, even if the user has changed filters since. */
  const begun = shallowRef<Question & { size: number }>({ choices: {}, query: {}, size: 0 })
  const query = computed(() => begun.value.query)

  function begin() {
    const next = question()
    // The old totals do not belong to the new rows.
    if (JSON.stringify(next.query) !== JSON.stringify(query.value)) sums.value = undefined
    begun.value = { ...next, size: pageSize() }
  }

  /** The loaded pages, before `prepare` changes them. */
  const read: ReportRow[][] = []

  const newest = latestOnly()
  async function loadTotals({ request, totals }: Source, asking: Query) {
    const asked = query.value
    if (!totals?.path) return
    const reply = await newest(
      httpAction<ReportRow | null>(request.method, totals.path, totals.query?.(asking) ?? asking),
    )
    if (!reply || asked !== query.value) return
    if (succeeded(reply)) sums.value = reply.result ?? {}
    else if (totals.tellsRefusal) showText(reply.message)
  }

  async function load(pageNo: number): Promise<Reply<Listed<ReportRow>>> {
    if (pageNo === 1) begin()
    const { source, choices, query: asked, size } = begun.value
    if (!source) {
      sums.value = {}
      return { success: true, code: 200, message: '', result: [] }
    }
    const { request, totals } = source
    const { prepare, masked } = definition()
    const written = request.pagesAsText ? String : Number
    const asking = { ...asked, pageNo: written(pageNo), pageSize: written(size) }
    loadTotals(source, asking)
    const reply = await httpAction<Listed<ReportRow>>(request.method, request.path, asking, masked && pageNo === 1)
    const page = Array.isArray(reply.result) ? { records: reply.result } : reply.result
    const records = page?.records ?? []
    // The paging counts all rows, also those that `prepare` leaves out.
    const { rows, last } = pageOf(Array.isArray(reply.result) ? records : { size, ...page }, read.slice(0, pageNo - 1))
    read[pageNo - 1] = rows
    const tellsTotals = pageNo === 1 && asked === query.value && succeeded(reply)
    if (totals?.read && tellsTotals) sums.value = totals.read({ ...page, records }) ?? {}
    const result = { records: prepare?.(rows, choices) ?? rows, pages: last ? pageNo : pageNo + 1 }
    return { ...reply, success: succeeded(reply), result }
  }

  return { ...narrowing, sums, query, load }
}
