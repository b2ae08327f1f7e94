/*
 * Builds the details of the purchase order statistics, with purchase wording.
 */
import { orderStatisticsDetails, purchaseWords } from '@/features/report/families/orderStatistics'

export default orderStatisticsDetails(purchaseWords)
