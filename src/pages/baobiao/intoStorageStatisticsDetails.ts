import { inbound, otherStatisticsRow } from '@/features/report/otherMoves'

export default otherStatisticsRow(inbound)
