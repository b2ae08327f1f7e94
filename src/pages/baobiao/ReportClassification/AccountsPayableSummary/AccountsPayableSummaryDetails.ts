/*
 * Builds the detail page of the payables summary from the debt family.
 */
import { payables, sideDetails } from '@/features/report/families/debts'

export default sideDetails(payables, 8)
