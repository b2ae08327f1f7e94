/*
 * Shows an inbound order of the other kind as a bill detail page with a shared head.
 */
import { billDetail } from '@/features/documents/billDetail'
import { otherHead } from '@/features/documents/headColumns'
import { billTypes } from '@rules/bill/numbers'

export default billDetail({
  type: billTypes.otherIn,
  table: '单据查询',
  columns: otherHead(),
  choosable: { status: 'billStatus' },
})
