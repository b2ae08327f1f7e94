/*
 * Describes carriers to the general routes for master records, which do the listing, saving and
 * deleting. The functions here add what is special: balances from the two carrier ledgers, and
 * opening amounts that are posted there.
 */
import { carrierState } from '@rules/states'
import { currentBook, may, mayInSomeBill } from '../access/books'
import { fromUnits } from '../ledger/units'
import { hasEntries } from '../ledger/entries'
import { balancesOf } from '../ledger/items'
import { restateOpening } from '../ledger/postings'
import { carrierFields, carrierLedgers, carrierOpenings, carriers, type Carrier } from './carriers'
import { masterRoutes, uniqueName, type MasterKind } from './masters'
import { isInUse } from './recordsInUse'

const kind: MasterKind<Carrier> = {
  title: '公司',
  menu: '物流信息',
  path: '/hmxExpress/hmxExpress',
  records: carriers,
  fields: carrierFields,
  name: 'expressName',
  unique: [uniqueName('expressName', '公司名称')],
  state: carrierState,
  stateRequest: ['GET', 'enableOrDisableBatch'],
  // Both ledgers are queried once for all ids, and the returned function then picks the figures
  // for each carrier.
  computedFields(ids) {
    const [receivable, payable] = carrierLedgers.map((ledger) => balancesOf(ledger, ids))
    return ({ id }) => ({ allCollectPrice: fromUnits(receivable(id)), allPayPrice: fromUnits(payable(id)) })
  },
  // Until the account book is opened, opening amounts stay in the record alone.
  afterSave(carrier) {
    if (currentBook().opened) restateOpening(carrierOpenings(carrier))
  },
  secrets: [
    { fields: ['bankNumber'], visibleTo: (member) => mayInSomeBill(member, 'view') },
    {
      fields: ['startCollectPrice', 'startPayPrice', 'allCollectPrice', 'allPayPrice'],
      visibleTo: (member) => may(member, '快递物流', 'view') || may(member, '物流应收应付汇总表', 'view'),
    },
  ],
  // A ledger entry is enough to count as use, even if no other record names the carrier.
  usedIn: (id) =>
    carrierLedgers.some((ledger) => hasEntries(ledger, id)) || isInUse('carrier', id) ? '已有往来记录' : undefined,
}

export default masterRoutes(kind)
