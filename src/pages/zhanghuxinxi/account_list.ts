/*
 * Exports the list page for money accounts, from their shared definition.
 */
import { recordList } from '@/features/record/pages'
import { moneyAccounts } from '@/features/record/moneyAccounts'

export default recordList(moneyAccounts)
