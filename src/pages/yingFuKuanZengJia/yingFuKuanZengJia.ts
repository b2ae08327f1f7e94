import { debtPage } from '@/features/money/pages'
import { billKinds } from '@rules/bill/kinds'

export default debtPage({ kind: billKinds[23], nameTitle: '费用名称', newHead: { createName: undefined } })
