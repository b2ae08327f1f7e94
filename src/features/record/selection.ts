import { computed, ref, watch, type Ref } from 'vue'

/** The ids of the selected records of a list, in the order in which the user selected them. */
export function useSelection(loadedIds: Ref<string[]>) {
  const selectList = ref<string[]>([])
  const isAllSelect = computed(
    () => loadedIds.value.length > 0 && loadedIds.value.every((id) => selectList.value.includes(id)),
  )

  function toggle(id: string) {
    const rest = selectList.value.filter((other) => other !== id)
    selectList.value = rest.length < selectList.value.length ? rest : [...rest, id]
  }

  const allSelect = () => (selectList.value = isAllSelect.value ? [] : loadedIds.value)

  // What the list no longer shows is deselected, so that no command changes it.
  watch(loadedIds, (ids) => {
    const loaded = new Set(ids)
    selectList.value = selectList.value.filter((id) => loaded.has(id))
  })

  return { selectList, isAllSelect, toggle, allSelect }
}

export type Selection = ReturnType<typeof useSelection>
