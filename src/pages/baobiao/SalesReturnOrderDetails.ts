/*
 * Shows a sales return as a bill detail page. `receivablePrice` is labelled as payable here,
 * because a return gives money back.
 */
import { billDetail } from '@/features/documents/billDetail'
import { salesHead } from '@/features/documents/headColumns'
import { billTypes } from '@rules/bill/numbers'

export default billDetail({
  type: billTypes.salesReturn,
  table: '销售退货记录',
  columns: salesHead('应付金额 receivablePrice price', '退款状态 closingStatus_dictText'),
  choosable: { status: 'orderStatus' },
})
