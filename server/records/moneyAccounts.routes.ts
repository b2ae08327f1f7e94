/*
 * Answers the requests for cash and bank accounts by giving one description of them to
 * `masterRoutes`, which builds the routes. A saved account then passes through `afterSave`, which
 * hands on its opening balance and keeps the default mark on one account.
 */
import { accountState } from '@rules/states'
import { may } from '../access/books'
import { dictionaryText } from '../core/dictionaries'
import { hasEntries } from '../ledger/entries'
import { masterRoutes, textFields, withNextRevision, type MasterKind } from './masters'
import { accountFields, accountOpening, accountTypes, moneyAccounts, type MoneyAccount } from './moneyAccounts'
import { saveOpeningBalances, openingBalance } from './openings'
import { isInUse } from './recordsInUse'

const kind: MasterKind<MoneyAccount> = {
  title: '账户',
  menu: '账户信息',
  path: '/hmxBank/hmxBank',
  records: moneyAccounts,
  fields: { ...accountFields, ...accountOpening },
  name: 'bankName',
  category: {
    field: 'bankType',
    path: '/hmxbanktype/hmxBankType',
    records: accountTypes,
    name: 'typeName',
    sort: 'indexCode',
    fields: textFields({ typeCode: '类别编码', pinYinCode: '拼音码', indexCode: '排序码' }),
    move: ['batchEditBankType', 'bankIds', 'bankTypeId'],
  },
  state: accountState,
  stateRequest: ['GET', 'enableOrDisableBatch'],
  texts: { bankType: (id) => accountTypes.get(id)?.typeName, moneyType: dictionaryText('currency_type') },
  // Bills start with the default account, which a stopped one cannot be.
  computedFields:
    () =>
    ({ status, defaultFlag = 0 }) => ({
      defaultFlag: status === accountState.on ? defaultFlag : 0,
    }),
  secrets: [
    {
      fields: ['account', 'openBank', 'openMan', 'initialBalance'],
      // Either right reveals these four fields. Members who may view the menu itself see them
      // without this question.
      visibleTo: (member) => may(member, '银行账户', 'view') || may(member, '期初账户余额', 'view'),
    },
  ],
  usedIn: (id) => (hasEntries('account', id) || isInUse('account', id) ? '已有收支记录' : undefined),
  afterSave(account, before) {
    saveOpeningBalances([openingBalance(account)], before && [openingBalance(before)])
    const { id, defaultFlag } = account
    // The saved account is already stored and would be found too, so it is left out, or it would
    // lose its own mark. Saving with the flag 0 changes no other account.
    const others = defaultFlag ? moneyAccounts.find({ defaultFlag }).filter((other) => other.id !== id) : []
    // The new revision stops a page that opened the former default earlier from saving its old
    // mark again.
    others.forEach((other) => moneyAccounts.change(other.id, withNextRevision(other, { defaultFlag: 0 })))
  },
}

export default masterRoutes(kind)
