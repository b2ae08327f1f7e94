/*
 * Loads the column settings of a list and derives from them which fields its lines show and under
 * which titles. Until `reload` has succeeded, there are no columns and nothing is shown.
 */
import type { Column } from '@/common/columns/column'
import { loadColumns, takeGoodsTitles } from '@/common/utils/setColumn'
import { computed, shallowRef } from 'vue'

/** Which fields the lines of a list show, and under which titles. */
export function useLayout(api: string) {
  const columns = shallowRef<Column[]>([])
  const updateId = shallowRef<string>()

  async function reload() {
    const layout = await loadColumns(api)
    if (!layout) return
    // Awaited before the assignment, because a shallowRef notices a new array but no later change
    // inside it.
    await takeGoodsTitles(layout.columnData)
    columns.value = layout.columnData
    updateId.value = layout.updateId
  }

  const shown = computed(
    () => new Set(columns.value.filter((column) => column.zidingyiState).map(({ props }) => props)),
  )
  // The match is on the start of the name, so `extendField` does not pick up
  // `orderInfoExtendField`. An empty custom title gives way to the default one.
  const extra = (start: string) =>
    computed(() =>
      columns.value
        .filter(({ props }) => props.startsWith(start) && shown.value.has(props))
        .map(({ props, zidingyiName, morenName }) => ({ props, title: zidingyiName || morenName })),
    )

  return {
    api,
    columns,
    updateId,
    reload,
    shows: (props: string) => shown.value.has(props),
    lineFields: extra('orderInfoExtendField'),
    goodsFields: extra('extendField'),
    results: extra('extendValue'),
  }
}

export type BillLayout = ReturnType<typeof useLayout>
