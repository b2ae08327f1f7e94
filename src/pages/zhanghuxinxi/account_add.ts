/*
 * Exports a money account editor page, built from the shared account definition.
 */
import { recordEditor } from '@/features/record/pages'
import { moneyAccounts } from '@/features/record/moneyAccounts'

export default recordEditor(moneyAccounts)
