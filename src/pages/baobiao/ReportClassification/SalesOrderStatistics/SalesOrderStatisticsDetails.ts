/*
 * Defines the sales order statistics detail page with the sales wording.
 */
import { orderStatisticsDetails, salesWords } from '@/features/report/families/orderStatistics'

export default orderStatisticsDetails(salesWords)
