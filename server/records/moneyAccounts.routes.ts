import type { Call, Route, Said } from '../core/api'
import { isNamed } from '../bills/store'
import { dictionaryText } from '../core/dictionaries'
import { hasEntries } from '../ledger/entries'
import { alsoAs, categoryRoutes, masterRoutes, moveRoute, type CategoryKind, type MasterKind } from './masters'
import { accountTypes, moneyAccounts } from './moneyAccounts'

const kind: MasterKind = {
  title: '账户',
  menu: '账户信息',
  path: '/hmxBank/hmxBank',
  records: moneyAccounts,
  name: 'bankName',
  unique: [],
  filters: [],
  category: { field: 'bankType', records: accountTypes, parent: 'pid' },
  state: { field: 'status', on: '0', off: '1' },
  texts: {
    bankType: (id) => accountTypes.get(id)?.typeName as string,
    moneyType: dictionaryText('currency_type'),
  },
  // Bills start with the default account, which a stopped one cannot be.
  figures: ({ status, defaultFlag }) => ({ defaultFlag: status === '0' ? Number(defaultFlag ?? 0) : 0 }),
  usedIn: ({ id }) => (hasEntries('account', id) || isNamed('account', id) ? '已有收支记录' : undefined),
}

const types: CategoryKind = {
  menu: '账户信息',
  path: '/hmxbanktype/hmxBankType',
  records: accountTypes,
  parent: 'pid',
  name: 'typeName',
  holds: { records: moneyAccounts, field: 'bankType' },
}

const { path } = kind
const routes = masterRoutes(kind)

/** An account that is saved as the default one takes this from the account before. */
function withOneDefault(name: string): Route {
  const route = routes[name] as Route
  function answer(call: Call) {
    const saved = route.answer(call) as Said
    const marked = moneyAccounts.find({ hmxAccountBookId: call.book.id, defaultFlag: 1 })
    if (Number(call.data.defaultFlag) === 1)
      marked.filter(({ id }) => id !== saved.result).forEach(({ id }) => moneyAccounts.change(id, { defaultFlag: 0 }))
    return saved
  }
  return { ...route, answer }
}

export default {
  ...alsoAs(routes, { [`GET ${path}/enableOrDisableBatch`]: `ANY ${path}/setState` }),
  [`POST ${path}/add`]: withOneDefault(`POST ${path}/add`),
  [`PUT ${path}/edit`]: withOneDefault(`PUT ${path}/edit`),
  [`POST ${path}/batchEditBankType`]: moveRoute(kind, 'bankIds', 'bankTypeId'),
  ...categoryRoutes(types),
}
