import { inbound, otherStatistics } from '@/features/report/otherMoves'

export default otherStatistics(inbound)
