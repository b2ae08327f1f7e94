import { computed, shallowRef, watch } from 'vue'
import type { ListDefinition, FilterState, Source } from './definition'
import { asOfToday } from './dates'
import { choicesAppliedOnClose, initialChoices, userChoices, queryOf, type Choices, type Query } from './filter'

/** The choices in the filters of a list. `shown` are those on the page, `applied` those used for the request. */
function useChoices(definition: () => ListDefinition, initial?: Choices) {
  const filters = computed(() => [...(definition().bar ?? []), ...(definition().panel ?? [])])
  const first = initialChoices(filters.value)
  const shown = shallowRef({ ...first, ...initial })
  /** They differ from `shown` only after the panel was closed without 查询. */
  const applied = shallowRef(shown.value)

  /** Applies changed choices, but not those that still wait in the panel for 查询. Returns the changed keys. */
  function change(choices: Choices): string[] {
    const changed = filters.value.map(({ key }) => key).filter((key) => choices[key] !== shown.value[key])
    applied.value = { ...applied.value, ...Object.fromEntries(changed.map((key) => [key, choices[key]])) }
    shown.value = choices
    return changed
  }

  /** Applies those choices that do not need 查询, when the panel is closed without it. */
  function leavePanel(inPanel: Choices) {
    const withoutButton = choicesAppliedOnClose(filters.value, inPanel)
    shown.value = definition().panelKeepsChoices ? inPanel : { ...shown.value, ...withoutButton }
    applied.value = { ...applied.value, ...withoutButton }
  }

  /** Whether filters are set that only the panel shows. */
  const narrowed = computed(() => {
    const { bar = [], panel = [] } = definition()
    const hidden = panel.filter(({ key }) => !bar.some((filter) => filter.key === key))
    const hiddenQuery = (choices: Choices) => JSON.stringify(queryOf(hidden, userChoices(choices)))
    return hiddenQuery(applied.value) !== hiddenQuery(first)
  })

  return { filters, shown, applied, change, leavePanel, narrowed }
}

/** The next request of a list. Without a source, the list is empty. */
export interface ListRequest {
  source?: Source
  choices: Choices
  query: Query
}

/** The filters and the search text of a list, and the request that results from them. */
export function useFilterState(definition: () => ListDefinition, initial?: FilterState) {
  const { filters, shown, applied, change, leavePanel, narrowed } = useChoices(definition, initial?.choices)
  /** The search text. */
  const searched = shallowRef(initial?.text ?? '')
  let { initialOverrides } = definition()
  /** The keys of the filters that the user changed last. Empty after a search, undefined at the start. */
  let changed: string[] | undefined
  let filtered = false
  let typed = false
  watch(searched, () => ([changed, typed] = [[], true]), { flush: 'sync' })

  function choose(choices: Choices) {
    changed = change(choices)
    filtered = true
  }

  /** Applies all choices in the panel, after 查询. */
  function apply(choices: Choices) {
    choose(choices)
    applied.value = choices
    initialOverrides = undefined
  }

  /** These choices with the dates as of today. */
  function withDatesOfToday(choices: Choices): Choices {
    const dates = filters.value.flatMap((filter) => {
      const choice = filter.control === 'period' && choices[filter.key]
      return choice ? [[filter.key, asOfToday(choice, filter.rules)]] : []
    })
    return { ...choices, ...Object.fromEntries(dates) }
  }

  function nextRequest(): ListRequest {
    const { search, sourceAfter } = definition()
    const choices = withDatesOfToday(applied.value)
    const source = sourceAfter ? sourceAfter(changed, filtered) : definition()
    const { fixed, forced } = source?.request ?? {}
    const text = searched.value
    const searchKeys = search && (typed || !search.onlyAfterTyping) ? search.keys : []
    const query = {
      ...(typeof fixed === 'function' ? fixed() : fixed),
      ...queryOf(filters.value, choices),
      ...Object.fromEntries(searchKeys.map((key) => [key, text])),
      ...search?.extraParameters?.(text),
      ...initialOverrides,
      ...forced,
    }
    return { source, choices, query }
  }

  return { shown, applied, searched, narrowed, choose, apply, leavePanel, nextRequest, withDatesOfToday }
}
