import { useRetry } from '@/common/http/retry'
import { billsChanged, rowsRenewed } from '@/common/utils/billChanges'
import { usePage } from '@/platform/page'
import { shallowRef, watch } from 'vue'
import type { ReportRow } from './definition'

/** The record that a detail page shows: the row that was tapped in a list, or one that the page loads itself. */

/** The fields that tell a row from others, whatever is changed in its bill: those of the bill, and of the goods in it. */
const billKeys = ['id', 'documentOrderId', 'orderNumber']
const goodsKeys = ['goodsId', 'goodsNumber', 'hmxSerialNumber1']
/** The same for rows that sum up several bills. */
const subjectKeys = ['companyId', 'userId', 'storehouseId', 'hmxGoodsTypeId']

/**
 * Finds the row of a list that stands for the same thing as this one, though figures may have changed. A bill can have
 * several rows with the same goods, so the one with the most equal fields is taken.
 */
export function findRow(rows: ReportRow[], shown: ReportRow): ReportRow | undefined {
  const equals = (field: string) => (row: ReportRow) => JSON.stringify(row[field]) === JSON.stringify(shown[field])
  const keys = [...(billKeys.some((key) => shown[key]) ? billKeys : subjectKeys), ...goodsKeys]
  const likeness = (row: ReportRow) => Object.keys(shown).filter((field) => equals(field)(row)).length
  const same = rows.filter((row) => keys.every((key) => equals(key)(row)))
  return same.reduce<ReportRow | undefined>(
    (best, row) => (best && likeness(best) >= likeness(row) ? best : row),
    undefined,
  )
}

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
    if (!findRow(before, row.value)) return
    const renewed = findRow(after, row.value)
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
