import { otherStatisticsRow, outbound } from '@/features/report/families/otherMoves'

export default otherStatisticsRow(outbound)
