import { fundsPage } from '@/features/money/pages'
import { billKinds } from '@rules/bill/kinds'

export default fundsPage({ kind: billKinds[19], nameTitle: '收入名称' })
