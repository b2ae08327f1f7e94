import { billsChanged, rowsRenewed } from '@/common/utils/billChanges'
import { usePage } from '@/platform/page'
import { shallowRef, watch } from 'vue'
import type { ReportRow } from './definition'

/**
 * The row of a list that its page was handed. It follows the list below the page, and the page closes when the bill
 * is no longer there, as when it has been audited and the list holds what waits for that: its figures would be old.
 */
export function useHandedRow() {
  const page = usePage<Partial<Record<'item' | 'data' | 'detail', ReportRow>>>()
  const { item, data = item, detail = data } = page.params
  const row = shallowRef<ReportRow>(detail ?? {})
  const left = shallowRef(false)

  page.on(rowsRenewed, (before: ReportRow[], after: ReportRow[]) => {
    const { id } = row.value
    const shown = JSON.stringify(row.value)
    const isShown = (other: ReportRow) => JSON.stringify(other) === shown
    if (!before.some(isShown)) return
    // A row without an id is known by nothing but its figures.
    const renewed = after.find((other) => (id ? other.id === id : isShown(other)))
    if (renewed) row.value = renewed
    else left.value = true
  })
  watch([left, page.inFront], () => left.value && page.back())

  return row
}

/** A record that its page reads by itself, and once more when bills have changed on a page above it. */
export function useReadRecord(read: () => Promise<ReportRow | undefined>) {
  const page = usePage()
  const record = shallowRef<ReportRow>({})
  let outdated = true
  page.on(billsChanged, () => void (outdated = true))
  page.onShow(async () => {
    if (!outdated) return
    outdated = false
    record.value = (await read()) ?? record.value
  })
  return record
}
