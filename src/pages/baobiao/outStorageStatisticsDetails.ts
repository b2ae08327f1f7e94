/*
 * Builds the page for a row of the other outbound statistics.
 */
import { otherStatisticsRow, outbound } from '@/features/report/families/otherInOut'

export default otherStatisticsRow(outbound)
