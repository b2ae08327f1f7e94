import { computed, shallowRef, watch } from 'vue'
import type { ListDefinition, Narrowing, Source } from './definition'
import { directChoices, firstChoices, ownChoices, queryOf, type Choices, type Query } from './filter'

/** The choices in the filters of a list. `shown` are those on the page, `applied` those used for the request. */
function useChoices(definition: () => ListDefinition, resumed?: Choices) {
  const filters = computed(() => [...(definition().bar ?? []), ...(definition().panel ?? [])])
  const first = firstChoices(filters.value)
  const shown = shallowRef({ ...first, ...resumed })
  /** The choices that apply. They differ from `shown` only after the panel was closed without 查询. */
  const applied = shallowRef(shown.value)

  /** Applies changed choices, but not those that still wait in the panel for 查询. Returns the changed keys. */
  function change(choices: Choices): string[] {
    const changed = filters.value.map(({ key }) => key).filter((key) => choices[key] !== shown.value[key])
    applied.value = { ...applied.value, ...Object.fromEntries(changed.map((key) => [key, choices[key]])) }
    shown.value = choices
    return changed
  }

  function leavePanel(left: Choices) {
    const direct = directChoices(filters.value, left)
    shown.value = definition().panelKeeps ? left : { ...shown.value, ...direct }
    applied.value = { ...applied.value, ...direct }
  }

  /** Whether filters are set that only the panel shows. */
  const narrowed = computed(() => {
    const { bar = [], panel = [] } = definition()
    const hidden = panel.filter(({ key }) => !bar.some((filter) => filter.key === key))
    const asking = (choices: Choices) => JSON.stringify(queryOf(hidden, ownChoices(choices)))
    return asking(applied.value) !== asking(first)
  })

  return { filters, shown, applied, change, leavePanel, narrowed }
}

/** The next request of a list. Without a source, the list is empty. */
export interface Question {
  source?: Source
  choices: Choices
  query: Query
}

/** The filters and the search text of a list, and the request that results from them. */
export function useNarrowing(definition: () => ListDefinition, resumed?: Narrowing) {
  const { filters, shown, applied, change, leavePanel, narrowed } = useChoices(definition, resumed?.choices)
  const searched = shallowRef(resumed?.text ?? '')
  let { untilApplied } = definition()
  let changed: string[] | undefined
  let typed = false
  watch(searched, () => ([changed, typed] = [[], true]), { flush: 'sync' })

  function choose(choices: Choices) {
    changed = change(choices)
  }

  function apply(choices: Choices) {
    choose(choices)
    applied.value = choices
    untilApplied = undefined
  }

  function question(): Question {
    const { search, sourceAfter } = definition()
    const source = sourceAfter ? sourceAfter(changed) : definition()
    const { fixed, forced } = source?.request ?? {}
    const text = searched.value
    const searchKeys = search && (typed || !search.late) ? search.keys : []
    const query = {
      ...(typeof fixed === 'function' ? fixed() : fixed),
      ...queryOf(filters.value, applied.value),
      ...Object.fromEntries(searchKeys.map((key) => [key, text])),
      ...search?.also?.(text),
      ...untilApplied,
      ...forced,
    }
    return { source, choices: applied.value, query }
  }

  return { shown, searched, narrowed, choose, apply, leavePanel, question }
}
