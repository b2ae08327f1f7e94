import { pageOf, text, type Routes } from '../core/api'
import { defineSchema } from '../core/database'
import { field } from '../core/input'
// Its table has to stand before the index below.
import { sumUnits } from '../ledger/figures'
import '../ledger/items'
import { ledgers, partnerName, partners } from '../records/partners'
import type { ReportQuery } from './query'
import { aboutHandler, aboutPartner, byHandler } from './groupings'
import { reading, type Basis, type Row } from './report'
import { select, type Scope, type Sums } from './selection'
import { items } from './sources'
import { amount, summed } from './formats'

/** What partners owe and are owed. A debt stays with whoever handled its bill, no matter who settles it. */

defineSchema('CREATE INDEX IF NOT EXISTS item_party ON item (ledger, live, subject, handler, date, amount, rest)')

const of = (ledger: string, column: string) => `iif(ledger = '${ledger}', ${column}, 0)`
const sums = {
  claimed: of('receivable', 'amount'),
  receivable: of('receivable', 'rest'),
  charged: of('payable', 'amount'),
  payable: of('payable', 'rest'),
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

/** Openings have no handler. They get a row as well, so that the rows come to the total. */
const nobody = { sysUserId: 'none', sysUserId_dictText: '未指定业务员' }

const bySalesperson: View = {
  key: 'handler',
  scopeOf: (_, asked) => ({
    search: ['handler'],
    alsoFound: 'handler IN (SELECT value FROM json_each(:colleagues))',
    values: { colleagues: inDepartmentsNamed(asked) },
  }),
  about: (id) => (id ? aboutHandler(id) : nobody),
}

/** The partner with whom a salesperson has the most open, and how many he has. */
function hisPartners(handler: string, asked: ReportQuery, scope: Scope): string {
  const open = select(items('partner'), { ...asked, search: '', handler: [handler] }, scope).groups(
    'subject',
    summed('rest'),
  )
  const [[first], ...others] = [...open].sort(([, one], [, other]) => other.rest - one.rest)
  return partnerName(first) + (others.length ? `等${open.size}家` : '')
}

const withPartners: View = {
  ...bySalesperson,
  about: (...given) => ({ ...bySalesperson.about(...given), companyId_dictText: hisPartners(...given) }),
}

/** The largest debts come first, and every row tells the totals. What is owed both ways is never netted away. */
function debts(sides: string[], { key, scopeOf, about }: View) {
  const scope = { where: [`ledger IN (${sides.map((ledger) => `'${ledger}'`)})`] }
  return reading({ menu: '应收应付汇总表', over: items('partner'), scope, scopeOf }, (rows, { call, asked }) => {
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
