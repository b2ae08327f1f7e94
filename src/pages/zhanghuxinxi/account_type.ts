/*
 * Exports the category tree page for the types of money accounts.
 */
import { categoryTree } from '@/features/record/pages'
import { accountTypes } from '@/features/record/moneyAccounts'

export default categoryTree(accountTypes)
