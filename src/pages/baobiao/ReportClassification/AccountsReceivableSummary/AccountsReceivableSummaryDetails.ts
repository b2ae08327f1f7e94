/*
 * Builds the detail page of the receivables summary from the debt family.
 */
import { receivables, sideDetails } from '@/features/report/families/debts'

export default sideDetails(receivables, 5, 'off')
