import { orderStatisticsDetails, purchaseWords } from '@/features/report/orderStatistics'

export default orderStatisticsDetails(purchaseWords)
