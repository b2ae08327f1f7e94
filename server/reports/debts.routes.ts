import { pageOf, text, type Routes } from '../core/api'
import { defineSchema } from '../core/database'
import { field } from '../core/input'
// Imported first, because it creates the table of the index below.
import { sumUnits } from '../ledger/units'
import '../ledger/items'
import { partnerLedgers, partnerName, partners } from '../records/partners'
import type { ReportQuery } from './query'
import { aboutHandler, aboutPartner, byHandler } from './groupings'
import { placeAmong, queryRoute, type Basis, type Row } from './report'
import { select, type Scope, type Sums } from './selection'
import { items } from './sources'
import { amount, sumColumns } from './formats'

/** Receivables and payables by partner or by salesperson. A debt counts for the handler of its bill. */

defineSchema('CREATE INDEX IF NOT EXISTS item_party ON item (ledger, live, subject, handler, date, amount, rest)')

const ifLedger = (ledger: string, column: string) => `iif(ledger = '${ledger}', ${column}, 0)`
/** For receivables and payables: the whole amount, and the part that is still open. */
const sums = {
  receivable: ifLedger('receivable', 'amount'),
  openReceivable: ifLedger('receivable', 'rest'),
  payable: ifLedger('payable', 'amount'),
  openPayable: ifLedger('payable', 'rest'),
}

const figures = ({ receivable, openReceivable, payable, openPayable }: Sums<keyof typeof sums>) => ({
  totalReceivablePrice: amount(receivable),
  totalSettlementPrice: amount(receivable - openReceivable),
  totalPayPrice: amount(payable),
  totalPaySettlementPrice: amount(payable - openPayable),
  receivableBalance: amount(openReceivable),
  payBalance: amount(openPayable),
  afterSettlementPrice: amount(openReceivable - openPayable),
})

/** How the debts are grouped. */
interface View extends Pick<Basis, 'scopeOf'> {
  /** The column by whose values the debts are grouped. */
  key: string
  /** The fields that describe a group. */
  about(id: string, query: ReportQuery, scope: Scope): Row
}

const byPartner: View = {
  key: 'subject',
  scopeOf: () => ({ search: ['partner'] }),
  about(id) {
    const { companyPinyinCode, address } = partners.get(id) ?? {}
    return { ...aboutPartner(id), companyPinyinCode, address }
  },
}

/** The users in departments whose name contains the search text. */
const inDepartmentsNamed = ({ search }: ReportQuery) =>
  byHandler.all!().filter((id) => text(aboutHandler(id).deptId_dictText).toLowerCase().includes(search))

/** The row for opening balances, which have no handler. Without it, the rows would not add up to the total. */
const withoutHandler = { sysUserId: 'none', sysUserId_dictText: '未指定业务员' }

const bySalesperson: View = {
  key: 'handler',
  scopeOf: (_, query) => ({
    search: ['handler'],
    orFound: 'handler IN (SELECT value FROM json_each(:usersOfDepartments))',
    values: { usersOfDepartments: inDepartmentsNamed(query) },
  }),
  about: (id) => (id ? aboutHandler(id) : withoutHandler),
}

/** A salesperson's partner with the largest balance, in either direction, and the number of his partners, including settled ones. */
function partnersOf(handler: string, query: ReportQuery, scope: Scope): string {
  const open = select(items('partner'), { ...query, search: '', handler: [handler] }, scope).groups(
    'subject',
    sumColumns('rest'),
  )
  const [[first], ...others] = [...open].sort(([, one], [, other]) => Math.abs(other.rest) - Math.abs(one.rest))
  return partnerName(first) + (others.length ? `等${open.size}家` : '')
}

const withPartners: View = {
  ...bySalesperson,
  about: (...group) => ({ ...bySalesperson.about(...group), companyId_dictText: partnersOf(...group) }),
}

/** A list of debts, the largest first. Each row also contains the totals, because the page reads them there. */
function debts(inLedgers: string[], { key, scopeOf, about }: View) {
  const scope = { where: [`ledger IN (${inLedgers.map((ledger) => `'${ledger}'`)})`] }
  return queryRoute({ menu: '应收应付汇总表', source: items('partner'), scope, scopeOf }, (rows, { call, query }) => {
    const hidesSettled = field.flag('不显示核销后余额为0的记录')(call.data.showGtZero)
    const all = [...rows.groups(key, sums)]
      .map(([id, sumsOfRow]) => ({ id, ...sumsOfRow }))
      .filter(({ openReceivable, openPayable }) => openReceivable || openPayable || !hidesSettled)
      .sort((one, other) => other.openReceivable + other.openPayable - one.openReceivable - one.openPayable)
    const total = (sum: 'openReceivable' | 'openPayable') => amount(sumUnits(all, (row) => row[sum]))
    const totals = { allReceivablePrice: total('openReceivable'), allPayPrice: total('openPayable') }
    const ids = all.map(({ id }) => id)
    const { records, ...counts } = pageOf(all, call.data)
    return {
      ...counts,
      records: records.map((row) => ({
        ...about(row.id, query, scope),
        ...figures(row),
        ...totals,
        ...placeAmong(ids, row.id),
      })),
    }
  })
}

const path = 'GET /hmxCollectionPay/hmxCollectionPay/count'

export default {
  [`${path}CollectionVoByCompany`]: debts(['receivable'], byPartner),
  [`${path}CollectionVoByUser`]: debts(['receivable'], withPartners),
  [`${path}PaymentVoByCompany`]: debts(['payable'], byPartner),
  [`${path}PaymentVoByUser`]: debts(['payable'], withPartners),
  [`${path}PayAndCollectionVoByCompany`]: debts(partnerLedgers, byPartner),
  [`${path}PayAndCollectionVoByUser`]: debts(partnerLedgers, bySalesperson),
} satisfies Routes as Routes
