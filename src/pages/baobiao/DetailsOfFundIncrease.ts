/*
 * Builds the detail page for type 19, an increase in funds.
 */
import { billDetail } from '@/features/report/billDetail'
import { fundChange } from '@/features/report/heads'

export default billDetail({
  type: 19,
  table: '资金调整记录',
  columns: fundChange(),
})
