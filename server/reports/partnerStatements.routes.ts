import { billKinds } from '@rules/bill/kinds'
import type { Routes } from '../core/api'
import { defineSchema, sql } from '../core/database'
import { field } from '../core/input'
import type { ReportQuery } from './query'
import { showsCosts } from './documents'
import { aboutGoods, aboutPartner, extensions } from './groupings'
import { isReconciled, markOf, recordOf } from '../bills/reconciliation'
import { addSums, listing, queryRoute, type Context } from './report'
import { beforePeriod, matchesFilter, select, withoutOpenings, type Found, type Sums } from './selection'
import { entriesBySubject, restrictedByBill, type Source } from './sources'
import { aboutBill, runningBalances, isInOtherWarehouse } from './statements'
import { purchases, sales } from './trade'
import { amount } from './formats'

/** Statements of partners: how each bill, or each line, changed the receivable and the payable. */

const ofPartners = "ledger IN ('receivable', 'payable')"
const trade = [...sales, ...purchases]
/** SQL condition for entries that change a debt other than by goods. Their index has the order of a statement. */
const besideGoods = `${ofPartners} AND (reason <> 'bill' OR kind NOT IN (${trade}))`

defineSchema(`
  CREATE INDEX IF NOT EXISTS posting_date ON posting (date, id, live, partner, handler, kind, bill);
  CREATE INDEX IF NOT EXISTS entry_beside_goods ON entry (date, posting) WHERE ${besideGoods};
  CREATE INDEX IF NOT EXISTS bill_rebated ON bill (id, rebate) WHERE rebate <> 0`)

const changes = { receivable: "iif(ledger = 'receivable', amount, 0)", payable: "iif(ledger = 'payable', amount, 0)" }
type Debts = Sums<keyof typeof changes>

/** The request without the filters that select bills. A balance includes all bills of the partner. */
const filtersForBalances = (asked: ReportQuery): ReportQuery => ({
  ...asked,
  kind: undefined,
  handler: undefined,
  goods: undefined,
  storehouse: undefined,
  department: undefined,
  number: '',
})

const debtsBefore = (asked: ReportQuery) =>
  select(entriesBySubject('partner'), filtersForBalances(asked), {
    where: [ofPartners, beforePeriod],
    withEarlier: true,
  }).sums(changes)

/** The balances of a row's partner after its bill. They include bills that are not listed. */
function balancesAfter({ asked }: Context) {
  const scope = { where: [ofPartners, withoutOpenings], withReversed: true }
  const over = entriesBySubject('partner')
  const statements = new Map<string, ReturnType<typeof runningBalances<keyof Debts>>>()
  return ({ subject, date, posting }: Found) => {
    const own = { ...filtersForBalances(asked), partner: [subject] }
    if (!statements.has(subject))
      statements.set(
        subject,
        runningBalances(own, { over, scope, sums: changes, order: 'posting', start: debtsBefore(own) }),
      )
    return statements.get(subject)!(date, posting)
  }
}

const entriesOf = (posting: number) =>
  sql(`SELECT ledger, reason, amount FROM entry WHERE posting = ? AND +${ofPartners}`).all(posting) as Found[]

const sumIn = (all: Found[], ledger: string): number =>
  all.reduce((sum, entry) => sum + (entry.ledger === ledger ? entry.amount : 0), 0)
const sumByLedger = (all: Found[]): Debts => ({ receivable: sumIn(all, 'receivable'), payable: sumIn(all, 'payable') })
const subtract = (one: Debts, { receivable, payable }: Debts) =>
  addSums(one, { receivable: -receivable, payable: -payable })

const settlementTypes: Record<string, Record<string, string>> = {
  receivable: { bill: '应收款', money: '收款', carrier: '物流代收', rebate: '整单优惠' },
  payable: { bill: '应付款', money: '付款', carrier: '物流代付', rebate: '整单优惠' },
}

/** Writes a row for the entries in `shown`, with the balances after them. */
function rowOf(found: Found, context: Context, shown: Found[], { receivable, payable }: Debts) {
  const change = sumByLedger(shown)
  const partner = aboutPartner(found.subject)
  return {
    ...partner,
    telephone: partner.companyLandline,
    ...aboutBill(found.bill, context),
    ...markOf(recordOf('partner', found)),
    settlementType: [...new Set(shown.map(({ ledger, reason }) => settlementTypes[ledger][reason]))].join('、'),
    collectionHappenPrice: amount(change.receivable),
    collectionBalance: amount(receivable),
    paymentHappenPrice: amount(change.payable),
    paymentBalance: amount(payable),
    settlementBalance: amount(receivable - payable),
  }
}

const postingColumns = 'SELECT p.date, p.id AS posting, p.kind, p.bill, p.partner AS subject, p.handler, p.live'
const withPartner = `p.partner <> '' AND ${matchesFilter('partner', 'p.partner')}`
const hasOtherEntries = `EXISTS (
  SELECT 1 FROM entry INDEXED BY entry_beside_goods WHERE date = p.date AND posting = p.id AND ${besideGoods})`
const hasRebate = 'EXISTS (SELECT 1 FROM bill INDEXED BY bill_rebated WHERE id = p.bill AND rebate <> 0)'

const postings: Source = {
  table: 'postings',
  rows: `${postingColumns} FROM posting p WHERE ${withPartner} AND (p.kind IN (${trade}) OR ${hasOtherEntries})`,
  columns: { date: 'date', partner: 'subject', handler: 'handler' },
  sequence: ['posting'],
  keepsReversed: true,
}

/** The goods lines of each bill and, after them, a closing row for its rebate and its payment. */
const lines: Source = {
  ...postings,
  rows: [
    `${postingColumns}, 0 AS closes, line.id AS line FROM posting p
      CROSS JOIN line ON (line.kind, line.date, line.bill) = (p.kind, p.date, p.bill)
      WHERE ${withPartner} AND p.kind IN (${trade})`,
    `${postingColumns}, 1, CAST(0 AS INTEGER) FROM posting p
      WHERE ${withPartner} AND (${hasOtherEntries} OR p.kind IN (${trade}) AND ${hasRebate})`,
  ],
  sequence: ['posting', 'closes', 'line'],
}

/** The goods lines of a posting in the form of ledger entries. A red-reversal turns their sign. */
function goodsOf({ posting, kind, date, bill }: Found): Found[] {
  if (!trade.includes(kind)) return []
  const [ledger, raising] = billKinds[kind].trade === 'sells' ? ['receivable', 'out'] : ['payable', 'in']
  return sql(
    `SELECT line.id, ? AS ledger, 'bill' AS reason, sign, sign * amount AS amount FROM (
       SELECT line.id, amount, iif(side = ?, 1, -1) * iif(reverses, -1, 1) AS sign FROM line, posting
       WHERE (line.kind, line.date, line.bill, posting.id) = (?, ?, ?, ?)) AS line ORDER BY id`,
  ).all(ledger, raising, kind, date, bill, posting) as Found[]
}

function aboutLine({ bill: id, line: lineId }: Found, sign: number, { bill, asked }: Context) {
  const line = bill(id).line(lineId)!
  if (isInOtherWarehouse(line, asked)) return {}
  const { goodsName, goodsNumber, goodsCode, norms, unit, discountUnitPrice, taxUnitPrice } = bill(id).withLine(lineId)
  return {
    goodsName,
    goodsNumber,
    goodsCode,
    norms,
    unit,
    discountUnitPrice,
    taxUnitPrice,
    number: sign * line.number,
    price: line.salePrice,
    goodsExtendFields: aboutGoods(line.goodsId).goodsExtendFields,
    ...extensions(line, 'orderInfoExtendField'),
  }
}

function lineRow(found: Found, context: Context & { balances: Debts }) {
  const [all, goods] = [entriesOf(found.posting), goodsOf(found)]
  if (found.closes && !goods.length) return rowOf(found, context, all, context.balances)
  if (found.closes) {
    const [{ ledger }] = goods
    const booked = all.filter(({ reason }) => reason === 'bill')
    const rebate = { ledger, reason: 'rebate', amount: sumIn(booked, ledger) - sumIn(goods, ledger) }
    const rest = [rebate, ...all].filter(({ reason, amount }) => reason !== 'bill' && amount)
    return rowOf(found, context, rest, context.balances)
  }
  const upToHere = goods.filter(({ id }) => id <= found.line)
  const own = upToHere.at(-1)!
  const balances = addSums(subtract(context.balances, sumByLedger(all)), sumByLedger(upToHere))
  return { ...rowOf(found, context, [own], balances), ...aboutLine(found, own.sign, context) }
}

const basis = {
  scope: { withReversed: true },
  scopeOf({ data }: Context['call']) {
    const flag = field.oneOf('对账标记', ['0', '1'], '')(data.reconciliationFlag)
    return { where: [flag !== '' && `(${isReconciled('partner')}) = ${Number(flag)}`] }
  },
  balancesAfter,
}

const [byBill, byLine] = ['往来对账(按单据)', '往来对账(按明细)'] as const

const billRows = listing({
  ...basis,
  menu: byBill,
  over: restrictedByBill(postings),
  row: (found, context) => rowOf(found, context, entriesOf(found.posting), context.balances),
})

/** The fields that reveal the price of a line. The balances do, since they change by its amount. */
const priceFields = 'price discountUnitPrice taxUnitPrice paymentHappenPrice paymentBalance settlementBalance'.split(
  ' ',
)

const lineRows = listing({
  ...basis,
  menu: byLine,
  over: restrictedByBill(lines),
  row: lineRow,
  costsOf: ({ kind, closes }) => (showsCosts(kind) && !closes ? priceFields : []),
})

const before = queryRoute({ menu: [byBill, byLine], over: postings }, (_, { asked }) => {
  const { receivable, payable } = debtsBefore(asked)
  const totalBalance = amount(receivable - payable)
  return { totalCollectionPrice: amount(receivable), totalPaymentPrice: amount(payable), totalBalance }
})

const path = 'GET /hmxCollectionPay/hmxCollectionPay'

export default {
  [`${path}/queryPayAndCollectionDetail`]: billRows.rows,
  [`${path}/queryDetailForPayAndCollection`]: lineRows.rows,
  [`${path}/sumPayAndCollectionPrice`]: before,
} satisfies Routes as Routes
