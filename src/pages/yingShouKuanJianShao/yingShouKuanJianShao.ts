/*
 * Exports the debt page for lowered receivables, with names titled as expenses.
 */
import { debtPage } from '@/features/money/billPage'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'

export default debtPage({ kind: billKinds[billTypes.receivableLowered], nameTitle: '费用名称' })
