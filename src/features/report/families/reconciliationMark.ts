import { getAction } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import { storage } from '@/platform/storage'
import { billGroups } from '@rules/bill/numbers'
import type { ReportRow } from '../definition'
import { oneOf } from '../commonFilters'

/** The mark for rows that the user has reconciled with the partner (已对账). */

export const isReconciled = ({ reconciliationFlag }: ReportRow) => String(reconciliationFlag) === '1'

/** Whether a row can be marked. Expenses and other income cannot, because they are settled at once. */
export const canBeMarked = ({ orderType }: ReportRow) => !billGroups.fees.includes(Number(orderType))

export const markFilter = (key: string) =>
  oneOf(
    key,
    '过滤记录',
    [
      ['1', '只显示已对账'],
      ['0', '只显示未对账'],
    ],
    '全部显示',
  )

/** Sets or clears the mark, on the server and in the row. Returns false if the server has refused. */
export async function toggleMark(row: ReportRow): Promise<boolean> {
  const wanted = isReconciled(row) ? '0' : '1'
  const { success, message, result } = await getAction<ReportRow | null>(
    '/hmxCollectionPay/hmxCollectionPay/reconciliation',
    {
      reconciliationFlag: wanted,
      collectionPayId: row.collectionPayId,
      billRevision: row.billRevision,
      reconciliationBy: storage.get('userId'),
    },
  )
  if (!success) {
    showText(message)
    return false
  }
  const { reconciliationFlag = wanted, reconciliationDate, reconciliationBy, reconciliationBy_dictText } = result ?? {}
  Object.assign(row, { reconciliationFlag, reconciliationDate, reconciliationBy, reconciliationBy_dictText })
  return true
}
