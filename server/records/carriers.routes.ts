import { accAdd } from '@rules/exact'
import { isAwaited } from '../bills/store'
import { fromUnits } from '../ledger/figures'
import { balance, hasEntries, type Ledger } from '../ledger/postings'
import { alsoAs, masterRoutes, type MasterKind } from './masters'
import { carriers } from './carriers'

const ledgers: Ledger[] = ['carrierReceivable', 'carrierPayable']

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
  figures({ id, hmxAccountBookId, startCollectPrice, startPayPrice }) {
    const [collected, paid] = ledgers.map((ledger) => fromUnits(balance(hmxAccountBookId, ledger, id)))
    return { allCollectPrice: accAdd(startCollectPrice, collected), allPayPrice: accAdd(startPayPrice, paid) }
  },
  usedIn: ({ id, hmxAccountBookId }) =>
    ledgers.some((ledger) => hasEntries(hmxAccountBookId, ledger, id)) ||
    isAwaited(id, hmxAccountBookId, ({ logistics }) => [logistics?.hmxExpressId])
      ? '已有往来记录'
      : undefined,
}

const { path } = kind

export default alsoAs(masterRoutes(kind), { [`GET ${path}/enableOrDisableBatch`]: `ANY ${path}/setState` })
