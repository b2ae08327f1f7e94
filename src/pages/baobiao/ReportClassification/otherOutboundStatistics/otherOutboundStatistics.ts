/*
 * Builds the other outbound statistics from the shared in-and-out definition.
 */
import { otherStatistics, outbound } from '@/features/report/families/otherInOut'

export default otherStatistics(outbound)
