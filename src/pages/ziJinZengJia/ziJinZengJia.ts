/*
 * Exports the funds page for raised funds, with names titled as income.
 */
import { fundsPage } from '@/features/money/billPage'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'

export default fundsPage({ kind: billKinds[billTypes.fundsRaised], nameTitle: '收入名称' })
