import { httpAction, type Reply } from '@/common/http/interface'
import { latestOnly } from '@/common/http/latest'
import { showText } from '@/common/utils/toast'
import type { Listed } from '@/components/paging'
import { computed, shallowRef, watch } from 'vue'
import type { ListDefinition, Narrowing, ReportRow, Source } from './definition'
import { directChoices, firstChoices, ownChoices, queryOf, type Choices, type Query } from './filter'

/** Some replies tell it in a word, others only by their code. */
const succeeded = ({ success, code }: Reply) => success ?? code === 200

/** What a list is narrowed by, and its pages and totals as the server answers them. */
export function useList(definition: () => ListDefinition, pageSize: () => number, resumed?: Narrowing) {
  const filters = computed(() => [...(definition().bar ?? []), ...(definition().panel ?? [])])
  const first = firstChoices(filters.value)
  const shown = shallowRef({ ...first, ...resumed?.choices })
  /** Only after a panel was left it differs from what is shown. */
  const counting = shallowRef(shown.value)
  const searched = shallowRef(resumed?.text ?? '')
  const sums = shallowRef<ReportRow>()

  /** All pages of a list are asked for as its first one was. */
  const query = shallowRef<Query>({})
  let chosen = first
  let size = pageSize()
  let source: Source | undefined
  let { untilApplied } = definition()

  let changed: string[] | undefined
  let typed = false
  watch(searched, () => ([changed, typed] = [[], true]), { flush: 'sync' })

  function begin() {
    const { search, sourceAfter } = definition()
    source = sourceAfter ? sourceAfter(changed) : definition()
    const { fixed, forced } = source?.request ?? {}
    const text = searched.value
    const searchKeys = search && (typed || !search.late) ? search.keys : []
    const asking = {
      ...(typeof fixed === 'function' ? fixed() : fixed),
      ...queryOf(filters.value, counting.value),
      ...Object.fromEntries(searchKeys.map((key) => [key, text])),
      ...search?.also?.(text),
      ...untilApplied,
      ...forced,
    }
    // Totals that answered another question would stand under the new rows.
    if (JSON.stringify(asking) !== JSON.stringify(query.value)) sums.value = undefined
    query.value = asking
    chosen = counting.value
    size = pageSize()
  }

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
    if (!source) {
      sums.value = {}
      return { success: true, code: 200, message: '', result: [] }
    }
    const { request, totals } = source
    const { prepare, masked } = definition()
    const [asked, choices] = [query.value, chosen]
    const written = request.pagesAsText ? String : Number
    const asking = { ...asked, pageNo: written(pageNo), pageSize: written(size) }
    loadTotals(source, asking)
    const reply = await httpAction<Listed<ReportRow>>(request.method, request.path, asking, masked && pageNo === 1)
    const page = Array.isArray(reply.result) ? { records: reply.result, pages: pageNo } : reply.result
    const records = page?.records ?? []
    const tellsTotals = pageNo === 1 && asked === query.value && succeeded(reply)
    if (totals?.read && tellsTotals) sums.value = totals.read({ ...page, records }) ?? {}
    const result = { size, ...page, records: prepare?.(records, choices) ?? records }
    return { ...reply, success: succeeded(reply), result }
  }

  /** What was left in a closed panel goes on waiting for its 查询. */
  function choose(choices: Choices) {
    changed = filters.value.map(({ key }) => key).filter((key) => choices[key] !== shown.value[key])
    counting.value = { ...counting.value, ...Object.fromEntries(changed.map((key) => [key, choices[key]])) }
    shown.value = choices
  }

  return {
    shown,
    searched,
    sums,
    query,
    load,

    choose,

    apply(choices: Choices) {
      choose(choices)
      counting.value = choices
      untilApplied = undefined
    },

    leavePanel(left: Choices) {
      const direct = directChoices(filters.value, left)
      shown.value = definition().panelKeeps ? left : { ...shown.value, ...direct }
      counting.value = { ...counting.value, ...direct }
    },

    /** The panel narrows the list in a way that the bar does not show. */
    narrowed: computed(() => {
      const { bar = [], panel = [] } = definition()
      const hidden = panel.filter(({ key }) => !bar.some((filter) => filter.key === key))
      const asking = (choices: Choices) => JSON.stringify(queryOf(hidden, ownChoices(choices)))
      return asking(counting.value) !== asking(first)
    }),
  }
}
