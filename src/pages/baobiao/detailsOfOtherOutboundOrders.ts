/*
 * Shows a bill of type 26 as a detail page with a shared head.
 */
import { billDetail } from '@/features/report/billDetail'
import { otherHead } from '@/features/report/heads'

export default billDetail({
  type: 26,
  table: '单据查询',
  columns: otherHead(),
  choosable: { status: 'billStatus' },
})
