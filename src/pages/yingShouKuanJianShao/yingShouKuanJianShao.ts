import { debtPage } from '@/features/money/pages'
import { billKinds } from '@rules/bill/kinds'

export default debtPage({ kind: billKinds[22], nameTitle: '费用名称' })
