/*
 * Describes money accounts and their categories as data for the generic pages, so that the only
 * logic here is requests and answers. The category page answers with `selectType` and hands back
 * the `from` it was opened with. A move opens it with `toMove` and listens to the same event, so
 * `take` compares `from` before the chosen category goes to `send`. The form and the filter read
 * the categories as plain options instead.
 */
import { getAction, postAction } from '@/common/http/interface'
import { getDictItemsByCode } from '@/common/utils/dictionaries'
import { accountState } from '@rules/states'
import type { CategoryKind } from './categoryKind'
import type { RecordKind } from './recordKind'
import { categoryOptions } from './options'

const path = '/hmxBank/hmxBank'

interface ChosenType {
  from?: string
  accountTypeId: string
}

/** The parameter `from` of the category page when accounts are moved. The page returns it in its answer. */
const toMove = 'accountlistByMove'

export const accountTypes: CategoryKind = {
  title: '账户类别',
  menu: '账户信息',
  search: '请输入类别名称\\编码\\拼音码',
  path: '/hmxbanktype/hmxBankType',
  list: 'list',
  edit: 'POST',
  remove: 'GET',
  fields: { parent: 'pid', name: 'typeName', code: 'typeCode', pinyin: 'pinYinCode', sort: 'indexCode' },
  tapAnswers: true,
  all: { id: '', name: '' },
  // The event is the same for every caller, so `from` has to come back unchanged: it alone tells
  // why the page was opened.
  answer: (from, accountTypeId, accountTypeName) => ({
    event: 'selectType',
    payload: { from, accountTypeId, accountTypeName },
  }),
}

/** Cash and bank accounts. */
export const moneyAccounts: RecordKind = {
  title: '账户',
  menu: '账户信息',
  path,
  nameKey: 'bankName',
  pinyinKey: 'helpCode',
  state: accountState,
  savedEvent: 'addAccount',
  blank: { defaultFlag: 0 },
  resetInCopy: { initialBalance: undefined },
  pages: { editor: '/pages/zhanghuxinxi/account_add', view: '/pages/zhanghuxinxi/account_detail' },
  save: { add: ['POST', 'add'], edit: ['PUT', 'edit'] },
  cards: [
    {
      title: '基本信息',
      fields: [
        { key: 'bankName', label: '账户名称', required: true },
        { key: 'bankType', label: '账户类别', required: true, options: categoryOptions(accountTypes) },
        { key: 'openBank', label: '开户银行' },
        { key: 'openMan', label: '开户名' },
        { key: 'account', label: '账号', control: 'numeric' },
        { key: 'helpCode', label: '拼音码' },
        { key: 'moneyType', label: '币种', options: () => getDictItemsByCode('currency_type') },
        { key: 'defaultFlag', label: '默认账户', control: 'switch' },
      ],
    },
  ],
  list: {
    action: 'list',
    search: '请输入账户名称\\拼音码',
    manageTitle: '管理账户',
    initialFilters: { bankType: '' },
    showStopped: 'showFlag',
    filters: [{ key: 'bankType', label: '类别', options: categoryOptions(accountTypes), presets: true }],
    batch: {
      // The ids travel as one text: `['3', '8']` is sent as `3,8`.
      remove: (ids) => getAction(`${path}/deleteBatch`, { ids: ids.join() }),
      setState: (ids, status) => getAction(`${path}/enableOrDisableBatch`, { ids: ids.join(), status }),
      move: {
        page: '/pages/zhanghuxinxi/account_type',
        params: { from: toMove },
        answer: 'selectType',
        // An answer with `from` 'accountlistByMove' and `accountTypeId` '7' gives `{ bankType: '7'
        // }`. Another `from` gives undefined, so a choice made for some other purpose moves
        // nothing.
        take: ({ from, accountTypeId }: ChosenType) => (from === toMove ? { bankType: accountTypeId } : undefined),
        // Here the ids stay an array, unlike in the two calls above, and the category is renamed
        // to `bankTypeId`.
        send: (bankIds, { accountTypeId }: ChosenType) =>
          postAction(`${path}/batchEditBankType`, { bankIds, bankTypeId: accountTypeId }),
      },
    },
    // The record's `id` is handed on as `bankId`, the key that receivers of `selectAccount` find
    // it under.
    answer: ({ id, bankName }) => ({ event: 'selectAccount', payload: { bankId: id, bankName } }),
  },
}
