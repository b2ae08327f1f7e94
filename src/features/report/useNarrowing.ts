import { computed, shallowRef, watch } from 'vue'
import type { ListDefinition, Narrowing, Source } from './definition'
import { directChoices, firstChoices, ownChoices, queryOf, type Choices, type Query } from './filter'

/** The choices of a list's bar and panel. */
function useChoices(definition: () => ListDefinition, resumed?: Choices) {
  const filters = computed(() => [...(definition().bar ?? []), ...(definition().panel ?? [])])
  const first = firstChoices(filters.value)
  const shown = shallowRef({ ...first, ...resumed })
  /** Only after a panel was left it differs from what is shown. */
  const counting = shallowRef(shown.value)

  /** What was left in a closed panel goes on waiting for its 查询. Answers the keys of what has changed. */
  function change(choices: Choices): string[] {
    const changed = filters.value.map(({ key }) => key).filter((key) => choices[key] !== shown.value[key])
    counting.value = { ...counting.value, ...Object.fromEntries(changed.map((key) => [key, choices[key]])) }
    shown.value = choices
    return changed
  }

  function leavePanel(left: Choices) {
    const direct = directChoices(filters.value, left)
    shown.value = definition().panelKeeps ? left : { ...shown.value, ...direct }
    counting.value = { ...counting.value, ...direct }
  }

  /** The panel narrows the list in a way that the bar does not show. */
  const narrowed = computed(() => {
    const { bar = [], panel = [] } = definition()
    const hidden = panel.filter(({ key }) => !bar.some((filter) => filter.key === key))
    const asking = (choices: Choices) => JSON.stringify(queryOf(hidden, ownChoices(choices)))
    return asking(counting.value) !== asking(first)
  })

  return { filters, shown, counting, change, leavePanel, narrowed }
}

/** What a list asks for, and where; without a source it is empty. */
export interface Question {
  source?: Source
  choices: Choices
  query: Query
}

/** What a list is narrowed by, and the question that this makes. */
export function useNarrowing(definition: () => ListDefinition, resumed?: Narrowing) {
  const { filters, shown, counting, change, leavePanel, narrowed } = useChoices(definition, resumed?.choices)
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
    counting.value = choices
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
      ...queryOf(filters.value, counting.value),
      ...Object.fromEntries(searchKeys.map((key) => [key, text])),
      ...search?.also?.(text),
      ...untilApplied,
      ...forced,
    }
    return { source, choices: counting.value, query }
  }

  return { shown, searched, narrowed, choose, apply, leavePanel, question }
}
