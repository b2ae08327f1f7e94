import { inbound, otherStatistics } from '@/features/report/families/otherMoves'

export default otherStatistics(inbound)
