/*
 * Sets up the shared fee page for expense bills, with the wording for paying out.
 */
import { feePage } from '@/features/money/billPage'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'

export default feePage({
  kind: billKinds[billTypes.expense],
  costNameType: '1',
  words: { way: '付款', item: '费用', line: '费用', paid: '付出金额', debt: '应付款' },
})
