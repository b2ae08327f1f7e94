import { orderStatisticsDetails, salesWords } from '@/features/report/orderStatistics'

export default orderStatisticsDetails(salesWords)
