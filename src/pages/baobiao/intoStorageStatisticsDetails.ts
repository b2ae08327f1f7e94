/*
 * Builds the page for a row of the other inbound statistics.
 */
import { inbound, otherStatisticsRow } from '@/features/report/families/otherInOut'

export default otherStatisticsRow(inbound)
