import { debtPage } from '@/features/money/pages'
import { billKinds } from '@rules/bill/kinds'

export default debtPage({ kind: billKinds[24], nameTitle: '收入名称', unaudited: { billOrderStatus: 0 } })
