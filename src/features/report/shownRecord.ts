import { useRetry } from '@/common/http/retry'
import { billsChanged, rowsRenewed } from '@/common/utils/billChanges'
import { usePage } from '@/platform/page'
import { shallowRef, watch } from 'vue'
import type { ReportRow } from './definition'

/** The record that a detail page shows: the row that was tapped in a list, or one that the page loads itself. */

/**
 * The row that was tapped in a list. It is updated when the list is reloaded. If the list no longer contains it, for
 * example after the audit of a bill in a list of bills to be audited, the page closes, because it would be outdated.
 */
export function useTappedRow() {
  const page = usePage<Partial<Record<'item' | 'data' | 'detail', ReportRow>>>()
  const { item, data = item, detail = data } = page.params
  const row = shallowRef<ReportRow>(detail ?? {})
  const isGone = shallowRef(false)

  page.on(rowsRenewed, (before: ReportRow[], after: ReportRow[]) => {
    const { id } = row.value
    const shown = JSON.stringify(row.value)
    const isShown = (other: ReportRow) => JSON.stringify(other) === shown
    if (!before.some(isShown)) return
    // A row without an id can only be recognised by its figures.
    const renewed = after.find((other) => (id ? other.id === id : isShown(other)))
    if (renewed) row.value = renewed
    else isGone.value = true
  })
  watch([isGone, page.inFront], () => isGone.value && page.back())

  return row
}

/** A record that the page loads itself. It is loaded again if bills were changed on a page opened from this one. */
export function useLoadedRecord(read: () => Promise<ReportRow | undefined>) {
  const page = usePage()
  const record = shallowRef<ReportRow>({})
  const withRetry = useRetry()
  let outdated = true
  page.on(billsChanged, () => void (outdated = true))
  page.onShow(async () => {
    if (!outdated) return
    outdated = false
    record.value = (await withRetry(read)) ?? record.value
  })
  return record
}
