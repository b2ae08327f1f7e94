import type { Call, Route, Said } from '../core/api'
import { isNamed } from '../bills/store'
import { fromUnits } from '../ledger/figures'
import { balance, hasEntries } from '../ledger/entries'
import { restateOpening } from '../ledger/postings'
import { alsoAs, masterRoutes, type MasterKind } from './masters'
import { carrierLedgers as ledgers, carrierOpenings, carriers } from './carriers'

const kind: MasterKind = {
  title: '公司',
  menu: '物流信息',
  path: '/hmxExpress/hmxExpress',
  records: carriers,
  name: 'expressName',
  unique: [{ field: 'expressName', label: '公司名称', unless: 'allow_company_express_storehouse_name_repeat' }],
  filters: [],
  state: { field: 'expressStatus', on: '0', off: '1' },
  amounts: { startCollectPrice: '期初应收款', startPayPrice: '期初应付款' },
  figures({ id }) {
    const [allCollectPrice, allPayPrice] = ledgers.map((ledger) => fromUnits(balance(ledger, id)))
    return { allCollectPrice, allPayPrice }
  },
  usedIn: ({ id }) =>
    ledgers.some((ledger) => hasEntries(ledger, id)) || isNamed('carrier', id) ? '已有往来记录' : undefined,
}

const { path } = kind

const routes = masterRoutes(kind)

for (const name of [`POST ${path}/add`, `PUT ${path}/edit`]) {
  const route = routes[name] as Route
  const answer = (call: Call) => {
    const saved = route.answer(call) as Said
    if (call.book.opened) restateOpening(carrierOpenings(carriers.get(saved.result)!))
    return saved
  }
  routes[name] = { ...route, answer }
}

export default alsoAs(routes, { [`GET ${path}/enableOrDisableBatch`]: `ANY ${path}/setState` })
