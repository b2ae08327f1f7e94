import { showText } from '@/common/utils/toast'
import { computed, ref, watch, type Ref } from 'vue'

/** 全选 selects only what the list has loaded. Without a word, the user would take a command to be for all that he has found. */
export function tellUnloaded(list: { ended: boolean; records: unknown[] } | null | undefined): void {
  if (list && !list.ended) showText(`已选中前${list.records.length}条，其余请向下滑动加载后再选`)
}

/** The ids of the selected records of a list, in the order in which the user selected them. */
export function useSelection(loadedIds: Ref<string[]>, list?: () => Parameters<typeof tellUnloaded>[0]) {
  const selectList = ref<string[]>([])
  const isAllSelect = computed(
    () => loadedIds.value.length > 0 && loadedIds.value.every((id) => selectList.value.includes(id)),
  )

  function toggle(id: string) {
    const rest = selectList.value.filter((other) => other !== id)
    selectList.value = rest.length < selectList.value.length ? rest : [...rest, id]
  }

  function allSelect() {
    const all = !isAllSelect.value
    selectList.value = all ? loadedIds.value : []
    if (all) tellUnloaded(list?.())
  }

  // What the list no longer shows is deselected, so that no command changes it.
  watch(loadedIds, (ids) => {
    const loaded = new Set(ids)
    selectList.value = selectList.value.filter((id) => loaded.has(id))
  })

  return { selectList, isAllSelect, toggle, allSelect }
}

export type Selection = ReturnType<typeof useSelection>
