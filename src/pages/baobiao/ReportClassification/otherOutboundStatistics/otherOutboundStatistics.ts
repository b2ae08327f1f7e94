import { otherStatistics, outbound } from '@/features/report/families/otherMoves'

export default otherStatistics(outbound)
