/*
 * Exports the debt page for raised payables, whose new head has `createName` set to undefined.
 */
import { debtPage } from '@/features/money/billPage'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'

export default debtPage({
  kind: billKinds[billTypes.payableRaised],
  nameTitle: '费用名称',
  newHead: { createName: undefined },
})
