import { carrierState } from '@rules/states'
import { currentBook, mayInSomeBill } from '../access/books'
import { fromUnits } from '../ledger/figures'
import { balance, hasEntries } from '../ledger/entries'
import { restateOpening } from '../ledger/postings'
import { carrierFields, carrierLedgers, carrierOpenings, carriers, type Carrier } from './carriers'
import { masterRoutes, namesMayRepeat, stateRoute, type MasterKind } from './masters'
import { isInUse } from './uses'

const kind: MasterKind<Carrier> = {
  title: '公司',
  menu: '物流信息',
  path: '/hmxExpress/hmxExpress',
  records: carriers,
  fields: carrierFields,
  name: 'expressName',
  unique: [{ field: 'expressName', label: '公司名称', unless: namesMayRepeat }],
  filters: [],
  state: carrierState,
  figures({ id }) {
    const [allCollectPrice, allPayPrice] = carrierLedgers.map((ledger) => fromUnits(balance(ledger, id)))
    return { allCollectPrice, allPayPrice }
  },
  saved(carrier) {
    if (currentBook().opened) restateOpening(carrierOpenings(carrier))
  },
  confidential: {
    fields: ['bankNumber', 'startCollectPrice', 'startPayPrice', 'allCollectPrice', 'allPayPrice'],
    toldTo: (member) => mayInSomeBill(member, 'view'),
  },
  usedIn: (id) =>
    carrierLedgers.some((ledger) => hasEntries(ledger, id)) || isInUse('carrier', id) ? '已有往来记录' : undefined,
}

export default { ...masterRoutes(kind), [`GET ${kind.path}/enableOrDisableBatch`]: stateRoute(kind) }
