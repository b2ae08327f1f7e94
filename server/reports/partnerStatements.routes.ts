import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import type { Routes } from '../core/api'
import { defineSchema, onceInTransaction, sql } from '../core/database'
import { field } from '../core/input'
import type { ReportQuery } from './query'
import { showsCosts } from './billList'
import { aboutGoods, aboutPartner, extensions } from './groupings'
import { isReconciled, markToReply, markIdOf } from '../bills/bill/reconciliation'
import { addSums, listing, queryRoute, type ReportContext } from './report'
import { beforePeriod, matchesFilter, select, withoutOpenings, type DbRow, type Sums } from './selection'
import { entriesBySubject, restrictedByBill, type Source } from './sources'
import { aboutBill, filtersForBalances, runningBalances, isInOtherWarehouse } from './statements'
import { purchases, sales } from './trade'
import { amount } from './formats'

/** Statements of partners: how each bill, or each line, changed the receivable and the payable. */

const ofPartners = "ledger IN ('receivable', 'payable')"
const trade = [...sales, ...purchases]
/** SQL condition for entries that change a debt, but not by goods. An index holds them in the order of a statement. */
const besideGoods = `${ofPartners} AND (reason <> 'bill' OR kind NOT IN (${trade}))`

defineSchema(`
  CREATE INDEX IF NOT EXISTS posting_date ON posting (date, id, live, partner, handler, kind, bill);
  CREATE INDEX IF NOT EXISTS entry_beside_goods ON entry (date, posting) WHERE ${besideGoods};
  CREATE INDEX IF NOT EXISTS bill_rebated ON bill (id, rebate) WHERE rebate <> 0`)

const changes = { receivable: "iif(ledger = 'receivable', amount, 0)", payable: "iif(ledger = 'payable', amount, 0)" }
type Debts = Sums<keyof typeof changes>

const debtsBefore = (query: ReportQuery) =>
  select(entriesBySubject('partner'), filtersForBalances(query, 'partner'), {
    where: [ofPartners, beforePeriod],
    withEarlier: true,
  }).sums(changes)

/** The balances of the partner after the bill of a row. They include bills that are not listed. */
function balancesAfter({ query }: ReportContext) {
  const scope = { where: [ofPartners, withoutOpenings], withReversed: true }
  const source = entriesBySubject('partner')
  const statements = new Map<string, ReturnType<typeof runningBalances<keyof Debts>>>()
  return ({ subject, date, posting }: DbRow) => {
    const ofPartner = { ...filtersForBalances(query, 'partner'), partner: [subject] }
    if (!statements.has(subject))
      statements.set(
        subject,
        runningBalances(ofPartner, {
          source,
          scope,
          sums: changes,
          order: 'posting',
          openingBalances: debtsBefore(ofPartner),
        }),
      )
    return statements.get(subject)!(date, posting)
  }
}

/** The entries by which a posting changes the receivable and the payable. */
const entriesOf = (posting: number) =>
  sql(`SELECT ledger, reason, amount FROM entry WHERE posting = ? AND +${ofPartners}`).all(posting) as DbRow[]

const sumIn = (entries: DbRow[], ledger: string): number =>
  entries.reduce((sum, entry) => sum + (entry.ledger === ledger ? entry.amount : 0), 0)
const sumByLedger = (entries: DbRow[]): Debts => ({
  receivable: sumIn(entries, 'receivable'),
  payable: sumIn(entries, 'payable'),
})
const subtract = (one: Debts, { receivable, payable }: Debts) =>
  addSums(one, { receivable: -receivable, payable: -payable })

/** The text for an entry, by its ledger and its reason. */
const settlementTypes: Record<string, Record<string, string>> = {
  receivable: { bill: '应收款', money: '收款', carrier: '物流代收', rebate: '整单优惠' },
  payable: { bill: '应付款', money: '付款', carrier: '物流代付', rebate: '整单优惠' },
}
/** On a return, the carrier moves the money the other way. */
const typesOnReturns: Record<number, string> = {
  [billTypes.salesReturn]: settlementTypes.payable.carrier,
  [billTypes.purchaseReturn]: settlementTypes.receivable.carrier,
}

const settlementTypeOf = (kind: number, { ledger, reason }: DbRow): string =>
  (reason === 'carrier' && typesOnReturns[kind]) || settlementTypes[ledger][reason]

/** Writes a row for these entries, with the balances after them. */
function rowOf(dbRow: DbRow, context: ReportContext, entries: DbRow[], { receivable, payable }: Debts) {
  const change = sumByLedger(entries)
  const partner = aboutPartner(dbRow.subject)
  return {
    ...partner,
    telephone: partner.companyLandline,
    ...aboutBill(dbRow.bill, context),
    ...markToReply(markIdOf('partner', dbRow)),
    settlementType: [...new Set(entries.map((entry) => settlementTypeOf(dbRow.kind, entry)))].join('、'),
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

/** The postings that change the receivable or the payable of a partner. */
const postings: Source = {
  table: 'postings',
  rows: `${postingColumns} FROM posting p WHERE ${withPartner} AND (p.kind IN (${trade}) OR ${hasOtherEntries})`,
  columns: { date: 'date', partner: 'subject', handler: 'handler' },
  sequence: ['posting'],
  keepsReversed: true,
}

/** The goods lines of each bill, followed by a closing row (`closes`) for its rebate and its payment. */
const lines: Source = {
  ...postings,
  rows: [
    `${postingColumns}, 0 AS closes, line.id AS line FROM posting p
      CROSS JOIN line INDEXED BY line_place ON line.bill = p.bill
      WHERE ${withPartner} AND p.kind IN (${trade})`,
    `${postingColumns}, 1, CAST(0 AS INTEGER) FROM posting p
      WHERE ${withPartner} AND (${hasOtherEntries} OR p.kind IN (${trade}) AND ${hasRebate})`,
  ],
  sequence: ['posting', 'closes', 'line'],
}

/** The goods lines by posting, since each line of a long bill is a row that needs those before it. */
const goodsByPosting = onceInTransaction(() => new Map<number, DbRow[]>())

/**
 * The goods lines of a posting in the form of ledger entries, each with the sum up to it (`soFar`). In a red-reversal
 * their sign is the opposite.
 */
function goodsOf({ posting, kind, date, bill }: DbRow): DbRow[] {
  if (!trade.includes(kind)) return []
  const [ledger, increasingSide] = billKinds[kind].trade === 'sells' ? ['receivable', 'out'] : ['payable', 'in']
  const read = () =>
    sql(
      `SELECT line.id, ? AS ledger, 'bill' AS reason, sign, sign * amount AS amount,
         sum(sign * amount) OVER (ORDER BY line.id) AS soFar FROM (
         SELECT line.id, amount, iif(side = ?, 1, -1) * iif(reverses, -1, 1) AS sign FROM line, posting
         WHERE (line.kind, line.date, line.bill, posting.id) = (?, ?, ?, ?)) AS line ORDER BY id`,
    ).all(ledger, increasingSide, kind, date, bill, posting) as DbRow[]
  const known = goodsByPosting()
  return known.get(posting) ?? known.set(posting, read()).get(posting)!
}

/** The fields of a goods line; none if the user may not see its warehouse. */
function aboutLine({ bill: id, line: lineId }: DbRow, sign: number, { bill, query }: ReportContext) {
  const line = bill(id).line(lineId)!
  if (isInOtherWarehouse(line, query)) return {}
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

/** The row of a goods line, or the closing row of a bill. */
function lineRow(dbRow: DbRow, context: ReportContext & { balances: Debts }) {
  const [entries, goods] = [entriesOf(dbRow.posting), goodsOf(dbRow)]
  if (dbRow.closes && !goods.length) return rowOf(dbRow, context, entries, context.balances)
  if (dbRow.closes) {
    const [{ ledger }] = goods
    const booked = entries.filter(({ reason }) => reason === 'bill')
    const rebate = { ledger, reason: 'rebate', amount: sumIn(booked, ledger) - sumIn(goods, ledger) }
    const rest = [rebate, ...entries].filter(({ reason, amount }) => reason !== 'bill' && amount)
    return rowOf(dbRow, context, rest, context.balances)
  }
  const line = goods.find(({ id }) => id === dbRow.line)!
  const linesSoFar = sumByLedger([{ ...line, amount: line.soFar }])
  const balances = addSums(subtract(context.balances, sumByLedger(entries)), linesSoFar)
  return { ...rowOf(dbRow, context, [line], balances), ...aboutLine(dbRow, line.sign, context) }
}

const basis = {
  scope: { withReversed: true },
  scopeOf({ data }: ReportContext['call']) {
    const flag = field.oneOf('对账标记', ['0', '1'], '')(data.reconciliationFlag)
    return { where: [flag !== '' && `(${isReconciled('partner')}) = ${Number(flag)}`] }
  },
  balancesAfter,
}

const [byBill, byLine] = ['往来对账(按单据)', '往来对账(按明细)'] as const

const billRows = listing({
  ...basis,
  menu: byBill,
  source: restrictedByBill(postings),
  row: (dbRow, context) => rowOf(dbRow, context, entriesOf(dbRow.posting), context.balances),
})

/** The fields that reveal the price of a line. These include the balances, which change by its amount. */
const priceFields = 'price discountUnitPrice taxUnitPrice paymentHappenPrice paymentBalance settlementBalance'.split(
  ' ',
)

const lineRows = listing({
  ...basis,
  menu: byLine,
  source: restrictedByBill(lines),
  row: lineRow,
  costsOf: ({ kind, closes }) => (showsCosts(kind) && !closes ? priceFields : []),
})

const openingDebts = queryRoute({ menu: [byBill, byLine], source: postings }, (_, { query }) => {
  const { receivable, payable } = debtsBefore(query)
  const totalBalance = amount(receivable - payable)
  return { totalCollectionPrice: amount(receivable), totalPaymentPrice: amount(payable), totalBalance }
})

const path = 'GET /hmxCollectionPay/hmxCollectionPay'

export default {
  [`${path}/queryPayAndCollectionDetail`]: billRows.rows,
  [`${path}/queryDetailForPayAndCollection`]: lineRows.rows,
  [`${path}/sumPayAndCollectionPrice`]: openingDebts,
} satisfies Routes as Routes
