/*
 * Exports the debt page for lowered payables, with `billOrderStatus` 0 as its unaudited setting.
 */
import { debtPage } from '@/features/money/billPage'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'

export default debtPage({
  kind: billKinds[billTypes.payableLowered],
  nameTitle: '收入名称',
  unaudited: { billOrderStatus: 0 },
})
