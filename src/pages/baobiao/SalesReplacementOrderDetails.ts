/*
 * Shows a sales exchange as a bill detail page, adding only the receivable amount to the shared
 * sales head.
 */
import { billDetail } from '@/features/documents/billDetail'
import { salesHead } from '@/features/documents/headColumns'
import { billTypes } from '@rules/bill/numbers'

export default billDetail({
  type: billTypes.salesExchange,
  table: '销售换货记录',
  columns: salesHead('应收金额 receivablePrice price'),
})
