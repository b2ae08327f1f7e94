/*
 * Exports the funds page for bill kind 20, with names titled as expenses.
 */
import { fundsPage } from '@/features/money/pages'
import { billKinds } from '@rules/bill/kinds'

export default fundsPage({ kind: billKinds[20], nameTitle: '费用名称' })
