/*
 * Lists single purchase lines, using the query shared by the trade reports.
 */
import { tradeLines } from '@/features/report/families/lineQueries'
import { reportList } from '@/features/report/reportList'
import { billGroups } from '@rules/bill/numbers'

/**
 * The wording and the field names that set purchases apart; `kinds` limits the bill types to the
 * purchase group.
 */
const purchases = {
  page: 'PurchaseDetailsQuery',
  path: '/hmxBuyOrder/hmxBuyOrder/queryBuyOrderDetail',
  partner: '供应商',
  partnerCategory: '单位类别',
  kinds: billGroups.purchases,
  kindKey: 'buyType',
  statusKey: 'buyOrderStatus',
}

export default reportList(tradeLines(purchases))
