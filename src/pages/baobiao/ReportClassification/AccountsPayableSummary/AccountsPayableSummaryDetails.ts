import { payables, sideDetails } from '@/features/report/debts'

export default sideDetails(payables, 8)
