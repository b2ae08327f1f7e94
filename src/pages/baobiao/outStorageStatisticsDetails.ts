import { otherStatisticsRow, outbound } from '@/features/report/otherMoves'

export default otherStatisticsRow(outbound)
