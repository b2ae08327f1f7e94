/*
 * Exports the debt page for bill kind 21, with names titled as income.
 */
import { debtPage } from '@/features/money/pages'
import { billKinds } from '@rules/bill/kinds'

export default debtPage({ kind: billKinds[21], nameTitle: '收入名称' })
