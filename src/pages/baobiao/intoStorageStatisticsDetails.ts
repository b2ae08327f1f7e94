import { inbound, otherStatisticsRow } from '@/features/report/families/otherMoves'

export default otherStatisticsRow(inbound)
