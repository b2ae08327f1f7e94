/*
 * Exports the page that shows one money account, from its definition.
 */
import { recordView } from '@/features/record/pages'
import { moneyAccounts } from '@/features/record/moneyAccounts'

export default recordView(moneyAccounts)
