import { pageOf, text, type Routes } from '../core/api'
import { defineSchema } from '../core/database'
import { field } from '../core/input'
// Imported first, because it creates the table of the index below.
import { sumUnits } from '../ledger/figures'
import '../ledger/items'
import { ledgers, partnerName, partners } from '../records/partners'
import type { ReportQuery } from './query'
import { aboutHandler, aboutPartner, byHandler } from './groupings'
import { queryRoute, type Basis, type Row } from './report'
import { select, type Scope, type Sums } from './selection'
import { items } from './sources'
import { amount, sumColumns } from './formats'

/** Receivables and payables by partner or salesperson. A debt stays with the handler of its bill. */

defineSchema('CREATE INDEX IF NOT EXISTS item_party ON item (ledger, live, subject, handler, date, amount, rest)')

const ifLedger = (ledger: string, column: string) => `iif(ledger = '${ledger}', ${column}, 0)`
const sums = {
  claimed: ifLedger('receivable', 'amount'),
  receivable: ifLedger('receivable', 'rest'),
  charged: ifLedger('payable', 'amount'),
  payable: ifLedger('payable', 'rest'),
}

const figures = ({ claimed, receivable, charged, payable }: Sums<keyof typeof sums>) => ({
  totalReceivablePrice: amount(claimed),
  totalSettlementPrice: amount(claimed - receivable),
  totalPayPrice: amount(charged),
  totalPaySettlementPrice: amount(charged - payable),
  receivableBalance: amount(receivable),
  payBalance: amount(payable),
  afterSettlementPrice: amount(receivable - payable),
})

interface View extends Pick<Basis, 'scopeOf'> {
  key: string
  about(id: string, asked: ReportQuery, scope: Scope): Row
}

const byPartner: View = {
  key: 'subject',
  scopeOf: () => ({ search: ['partner'] }),
  about(id) {
    const { companyPinyinCode, address } = partners.get(id) ?? {}
    return { ...aboutPartner(id), companyPinyinCode, address }
  },
}

const inDepartmentsNamed = ({ search }: ReportQuery) =>
  byHandler.all!().filter((id) => text(aboutHandler(id).deptId_dictText).toLowerCase().includes(search))

/** The row for opening balances, which have no handler. Without it, the rows would not add up to the total. */
const withoutHandler = { sysUserId: 'none', sysUserId_dictText: '未指定业务员' }

const bySalesperson: View = {
  key: 'handler',
  scopeOf: (_, asked) => ({
    search: ['handler'],
    alsoFound: 'handler IN (SELECT value FROM json_each(:colleagues))',
    values: { colleagues: inDepartmentsNamed(asked) },
  }),
  about: (id) => (id ? aboutHandler(id) : withoutHandler),
}

/** Names the partner with the largest open amount of a salesperson, and the number of partners with open amounts. */
function partnersOf(handler: string, asked: ReportQuery, scope: Scope): string {
  const open = select(items('partner'), { ...asked, search: '', handler: [handler] }, scope).groups(
    'subject',
    sumColumns('rest'),
  )
  const [[first], ...others] = [...open].sort(([, one], [, other]) => other.rest - one.rest)
  return partnerName(first) + (others.length ? `等${open.size}家` : '')
}

const withPartners: View = {
  ...bySalesperson,
  about: (...given) => ({ ...bySalesperson.about(...given), companyId_dictText: partnersOf(...given) }),
}

/** A list of debts, the largest first. Each row also holds the totals, where the page reads them. */
function debts(sides: string[], { key, scopeOf, about }: View) {
  const scope = { where: [`ledger IN (${sides.map((ledger) => `'${ledger}'`)})`] }
  return queryRoute({ menu: '应收应付汇总表', over: items('partner'), scope, scopeOf }, (rows, { call, asked }) => {
    const hidesSettled = field.flag('不显示核销后余额为0的记录')(call.data.showGtZero)
    const all = [...rows.groups(key, sums)]
      .map(([id, summed]) => ({ id, ...summed }))
      .filter(({ receivable, payable }) => receivable || payable || !hidesSettled)
      .sort((one, other) => other.receivable + other.payable - one.receivable - one.payable)
    const total = (side: 'receivable' | 'payable') => amount(sumUnits(all, (row) => row[side]))
    const totals = { allReceivablePrice: total('receivable'), allPayPrice: total('payable') }
    const { records, ...counts } = pageOf(all, call.data)
    return {
      ...counts,
      records: records.map((row) => ({ ...about(row.id, asked, scope), ...figures(row), ...totals })),
    }
  })
}

const path = 'GET /hmxCollectionPay/hmxCollectionPay/count'

export default {
  [`${path}CollectionVoByCompany`]: debts(['receivable'], byPartner),
  [`${path}CollectionVoByUser`]: debts(['receivable'], withPartners),
  [`${path}PaymentVoByCompany`]: debts(['payable'], byPartner),
  [`${path}PaymentVoByUser`]: debts(['payable'], withPartners),
  [`${path}PayAndCollectionVoByCompany`]: debts(ledgers, byPartner),
  [`${path}PayAndCollectionVoByUser`]: debts(ledgers, bySalesperson),
} satisfies Routes as Routes
