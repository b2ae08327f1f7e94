import { tradeLines } from '@/features/report/lineQueries'
import { reportList } from '@/features/report/reportList'

const purchases = {
  page: 'PurchaseDetailsQuery',
  path: '/hmxBuyOrder/hmxBuyOrder/queryBuyOrderDetail',
  partner: '供应商',
  partnerCategory: '单位类别',
  kinds: [2, 3, 4],
  kindKey: 'buyType',
  statusKey: 'buyOrderStatus',
}

export default reportList(tradeLines(purchases))
