import { otherStatistics, outbound } from '@/features/report/otherMoves'

export default otherStatistics(outbound)
