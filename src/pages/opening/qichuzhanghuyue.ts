/*
 * Defines the page for entering the opening balance of each money account.
 */
import { fixed } from '@rules/exact'
import { getAction } from '@/common/http/interface'
import { openingFigures } from '@/features/opening/definition'
import { moneyAccounts } from '@/features/record/moneyAccounts'
import { formatPrice } from '@/common/utils/numbers'
import { getAccountBookId } from '@/common/utils/session'

export default openingFigures({
  kind: moneyAccounts,
  menu: '期初账户余额',
  title: '期初账户余额',
  exportName: '期初账户余额',
  search: '请输入公司名称\\简称\\拼音码\\地址\\联系人',
  notes: ({ bankType_dictText, initialBalance }) => [
    String(bankType_dictText ?? ''),
    `期初余额：${formatPrice(initialBalance)}`,
  ],
  figures: [{ key: 'initialBalance', label: '期初余额' }],
  // Only these fields make up the entry, not the whole account. The balance goes through `fixed`
  // with 4 as its number of places, and the id of the account book is read from the session
  // whenever an entry is built, then sent under two names.
  entry: ({ id, bankName, initialBalance, remark }) => ({
    id,
    bankName,
    remark,
    initialBalance: fixed(initialBalance, 4),
    accountBookId: getAccountBookId(),
    hmxAccountBookId: getAccountBookId(),
  }),
  save: 'enterOpeningBankBalance',
  remove: (id) => getAction('/hmxBank/hmxBank/delete', { id }),
  nothingConfirmed: '请先选择需要修改的账号！',
})
