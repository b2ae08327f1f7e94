import { receivables, sideDetails } from '@/features/report/debts'

export default sideDetails(receivables, 5, 'off')
