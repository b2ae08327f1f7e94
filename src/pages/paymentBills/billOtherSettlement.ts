/*
 * Sets up the shared fee page for income bills, with the wording for receiving money.
 */
import { feePage } from '@/features/money/billPage'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'

export default feePage({
  kind: billKinds[billTypes.income],
  costNameType: '2',
  words: { way: '收款', item: '收入', line: '收入名称', paid: '收入金额', debt: '应收款' },
})
