/*
 * Builds the other inbound statistics from the shared in-and-out definition.
 */
import { inbound, otherStatistics } from '@/features/report/families/otherInOut'

export default otherStatistics(inbound)
