/*
 * Shows a sales delivery as a bill detail page, adding the receivable amount and the collection
 * state to the shared sales head.
 */
import { billDetail } from '@/features/documents/billDetail'
import { salesHead } from '@/features/documents/headColumns'
import { billTypes } from '@rules/bill/numbers'

export default billDetail({
  type: billTypes.delivery,
  table: '销售出库记录',
  columns: salesHead('应收金额 receivablePrice price', '收款状态 collectionState_dictText'),
  choosable: { status: 'orderStatus' },
})
