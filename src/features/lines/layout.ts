/*
 * Loads the columns for a layout key, again whenever the key changes, and derives from them which
 * fields are shown under which title. The field lists and `shows` are computed from the one
 * `columns` ref, so a reload updates them together.
 */
import type { Column } from '@/common/columns/column'
import { useRetry } from '@/common/http/retry'
import { loadColumns, applyGoodsTitles } from '@/common/utils/setColumn'
import { computed, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'

/** The visible columns of a list of lines, with their titles. */
export function useLineLayout(key: MaybeRefOrGetter<string>) {
  const api = computed(() => toValue(key))
  const columns = shallowRef<Column[]>([])
  const updateId = shallowRef<string>()
  const withRetry = useRetry()

  async function read(layoutKey: string) {
    const layout = await loadColumns(layoutKey)
    // Awaited here, so that `columns` is not set before the titles are done.
    if (layout) await applyGoodsTitles(layout.columnData)
    return layout
  }

  async function reload() {
    const layoutKey = api.value
    const layout = await withRetry(() => read(layoutKey))
    // The key may have changed during the wait: a late reply for the former one is dropped.
    // Without a layout the present columns stay.
    if (!layout || layoutKey !== api.value) return
    columns.value = layout.columnData
    updateId.value = layout.updateId
  }
  watch(api, reload, { immediate: true })

  const shown = computed(
    () => new Set(columns.value.filter((column) => column.zidingyiState).map(({ props }) => props)),
  )
  // The name must begin with the prefix, so `extendField` does not take in
  // `orderInfoExtendField1`.
  const visibleFields = (prefix: string) =>
    computed(() =>
      columns.value
        .filter(({ props }) => props.startsWith(prefix) && shown.value.has(props))
        .map(({ props, zidingyiName, morenName }) => ({ props, title: zidingyiName || morenName })),
    )

  return {
    api,
    columns,
    updateId,
    reload,
    shows: (props: string) => shown.value.has(props),
    lineFields: visibleFields('orderInfoExtendField'),
    goodsFields: visibleFields('extendField'),
    results: visibleFields('extendValue'),
  }
}

export type BillLayout = ReturnType<typeof useLineLayout>
