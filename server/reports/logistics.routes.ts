import { closingStates, closingTexts, voidedClosingState } from '@rules/bill/amounts'
import { billKinds } from '@rules/bill/kinds'
import { billGroups, carrierItems } from '@rules/bill/numbers'
import type { Settlement } from '@rules/bill/settlement'
import { getOrderStatusText } from '@rules/bill/status'
import { billStatus } from '@rules/bill/types'
import { settlementKinds } from '../bills/money/openBills'
import { bills } from '../bills/bill/store'
import { needs, text, type Call, type Routes } from '../core/api'
import { sql } from '../core/database'
import { field, read } from '../core/input'
import { originalAmountOfItem } from '../ledger/items'
import { carriers } from '../records/carriers'
import { warehouseRestriction } from '../records/warehouses'
import { amountsToHide } from './billList'
import { aboutHandler, type Grouping } from './groupings'
import { noFilters } from './query'
import { isReconciled, markToReply, markIdOf } from '../bills/bill/reconciliation'
import {
  listing,
  sumsRoute,
  summary,
  withoutCosts,
  type Basis,
  type ReportContext,
  type Report,
  type Row,
} from './report'
import { beforePeriod, select, withoutOpenings, type DbRow } from './selection'
import { entries, restrictedByBill, items, type Source } from './sources'
import { amount } from './formats'

/** The receivables and payables of carriers, and their freight and fees. */

const ofCarriers = "ledger IN ('carrierReceivable', 'carrierPayable')"
const owedToUs = (figure: string) => `iif(ledger = 'carrierReceivable', ${figure}, 0)`
const owedByUs = (figure: string) => `iif(ledger = 'carrierPayable', ${figure}, 0)`

/** The open amounts. */
const rests = { receivable: owedToUs('rest'), payable: owedByUs('rest') }
const balances = ({ receivable, payable }: Record<keyof typeof rests, number>) => ({
  receivablePrice: amount(receivable),
  payPrice: amount(payable),
  balance: amount(receivable - payable),
})

/** The open items for lists, limited to the user's warehouses. The balances of a carrier include all warehouses. */
const listedDebts = restrictedByBill(items('carrier'))

/** Each change of an open item on its own day, so that the sum up to any day is the balance of that day. */
const changes: Source = {
  ...items('carrier'),
  rows: `SELECT entry.date, entry.ledger, entry.amount AS rest, entry.kind, item.bill, item.handler, item.subject, type
    FROM entry CROSS JOIN item ON item.id = entry.item WHERE entry.${ofCarriers} AND entry.live = 1`,
  keepsReversed: false,
}

function aboutCarrier(id: string) {
  const { expressName, expressAbbreviation, userName, expressLandline, expressPhone, expressAddress } =
    carriers.get(id) ?? {}
  return {
    expressId: id,
    expressName,
    expressId_dictText: expressName,
    expressAbbreviation,
    userName,
    expressLandline,
    expressPhone,
    expressAddress,
  }
}

const opening: Row = { orderType_dictText: '期初', orderStatus_dictText: getOrderStatusText(billStatus.audited) }

/**
 * The fields of a row that describe its bill and its carrier. Opening balances have no bill. The amounts of a purchase are
 * hidden here, since the figures of the carrier have the same names.
 */
function aboutBillAndCarrier(dbRow: DbRow, carrier: string, { bill, call }: ReportContext): Row {
  const { id, bill: billId, date } = dbRow
  const head = billId ? withoutCosts(call, bill(billId).head, amountsToHide(dbRow)) : opening
  return {
    ...head,
    ...aboutCarrier(carrier),
    id: String(id),
    createTime: date,
    createOrderDate: date,
    handledBy_dictText: head.sysUserId_dictText,
  }
}

const filterFields = { isAllShow: field.oneOf('过滤记录', ['0', '1'], ''), logisticsNumber: field.text('物流单号') }
/** SQL for the waybill number of the bill. */
const waybill = "(SELECT doc ->> '$.logistics.expressNumber' FROM bill_head WHERE bill_head.id = item.bill)"

const reconciliationBasis: Basis = {
  menu: '物流往来对账',
  source: listedDebts,
  scope: { where: [ofCarriers], search: ['bill', 'carrier', 'partner'], withReversed: true },
  scopeOf({ data }) {
    const { isAllShow, logisticsNumber } = read(filterFields, data)
    return {
      where: [
        isAllShow && `(${isReconciled('carrier')}) = ${isAllShow}`,
        logisticsNumber && `instr(upper(${waybill}), upper(:logisticsNumber))`,
      ],
      values: { logisticsNumber },
    }
  },
}

const reconciliation = listing({
  ...reconciliationBasis,
  scope: { ...reconciliationBasis.scope, where: [ofCarriers, withoutOpenings] },
  sums: { ...rests, wholeReceivable: owedToUs(originalAmountOfItem), wholePayable: owedByUs(originalAmountOfItem) },
  row(dbRow, context) {
    const { receivable, payable, wholeReceivable, wholePayable } = context.figures
    const row = aboutBillAndCarrier(dbRow, dbRow.subject, context)
    return {
      ...row,
      ...markToReply(markIdOf('carrier', dbRow)),
      status_dictText: row.orderStatus_dictText,
      receivePrice: amount(wholeReceivable),
      receiveSettlementPrice: amount(receivable),
      payPrice: amount(wholePayable),
      paySettlementPrice: amount(payable),
      balance: amount(receivable - payable),
    }
  },
})

/** What is still open of the debts before the period, so that it adds up with the open amounts of the rows. */
const openBefore = sumsRoute({
  ...reconciliationBasis,
  source: items('carrier'),
  scope: { ...reconciliationBasis.scope, where: [ofCarriers, beforePeriod], withEarlier: true },
  sums: rests,
  write: balances,
})

const byCarrier: Grouping = { subject: 'carrier', about: aboutCarrier, all: () => carriers.ids({}) }

const debts = summary({
  menu: '物流应收应付汇总表',
  source: changes,
  scope: { search: ['carrier'], withEarlier: true },
  by: byCarrier,
  includeEmpty: true,
  // The opening balance has no bill, and so no row that could be marked.
  sums: { ...rests, count: 'bill <> 0', reconciled: isReconciled('carrier') },
  figures: (sums) => ({
    ...balances(sums),
    reconciliationFlag: sums.count && sums.count === sums.reconciled ? '1' : '0',
  }),
})

const { open, partly, settled } = closingStates
/** SQL for the settlement state of an open item. */
const closing = `CASE WHEN NOT live THEN ${voidedClosingState} WHEN rest = 0 THEN ${settled}
  WHEN rest = ${originalAmountOfItem} THEN ${open} ELSE ${partly} END`
const debtNames = {
  [carrierItems.collects]: '物流代收款',
  [carrierItems.pays]: '物流代付款',
  [carrierItems.freight]: '运费应付款',
}

/** What we owe has a minus. */
const signed = (figure: string) => `iif(item.ledger = 'carrierPayable', -1, 1) * ${figure}`

/** The open items of carriers. Those of red-reversed bills are only listed if the request asks for them. */
const byBill = listing({
  menu: '物流按单结算查询',
  source: listedDebts,
  scope: { where: [ofCarriers, `${originalAmountOfItem} <> 0`] },
  scopeOf({ data }) {
    const status = field.oneOf('结销状态', Object.keys(closingTexts), '')(data.settlementStatus)
    return { where: [status && `${closing} = ${status}`], withReversed: status === voidedClosingState }
  },
  sums: { whole: signed(originalAmountOfItem), rest: signed('rest'), closing },
  row(dbRow, context) {
    const { whole, rest, closing: status } = context.figures
    return {
      ...aboutBillAndCarrier(dbRow, dbRow.subject, context),
      collectionPayId: String(dbRow.id),
      status,
      status_dictText: closingTexts[status],
      payCollectType: dbRow.kind in settlementKinds ? '运费预付款' : debtNames[dbRow.type],
      receivablePrice: amount(whole),
      settlementPrice: amount(dbRow.live ? whole - rest : 0),
      balance: amount(rest),
    }
  },
  totals: ({ whole }) => ({ totalPrice: amount(whole) }),
})

/** Rows and totals in one reply. */
const withTotals = ({ rows, totals }: Report): Report['rows'] => ({
  ...rows,
  answer: (call) => Object.assign({}, rows.answer(call), totals.answer(call)),
})

/** Whether the lists show an open item to this user. */
const isListed = (item: string, call: Call): boolean =>
  select(
    listedDebts,
    { ...noFilters, from: '', to: '9999', workplace: warehouseRestriction(call).storehouseIds },
    { where: ['id = :item'], values: { item } },
  ).count() > 0

/**
 * The settlements of an open item: all its entries except the first, which created it, and those that correct an opening
 * balance.
 */
const settlements = needs('物流按单结算查询', 'view', (call) => {
  const item = text(call.data.collectionPayId)
  if (!isListed(item, call)) return []
  const [, ...later] = sql(
    `SELECT entry.*, posting.number, bill_head.doc ->> '$.remark' AS remark, ${signed('entry.amount')} AS change,
       ${signed(originalAmountOfItem)} AS whole
     FROM entry JOIN item ON item.id = entry.item JOIN posting ON posting.id = entry.posting
     LEFT JOIN bill_head ON bill_head.id = entry.bill
     WHERE item.id = ? AND entry.${ofCarriers} AND entry.live ORDER BY entry.id`,
  ).all(item) as DbRow[]
  const settlements = later.filter(({ reason }) => reason !== 'bill')
  let settled = 0
  return settlements.map(({ id, kind, date, number, handler, remark, whole, change }) => {
    const before = settled
    settled -= change
    return {
      id: String(id),
      startTime: date,
      orderNumber: number,
      remark,
      ...aboutHandler(handler),
      type: kind in settlementKinds ? billKinds[kind].name : '随单付款',
      allPrice: amount(whole),
      offPrice: amount(before),
      thisPrice: amount(-change),
    }
  })
})

const freight = listing({
  menu: '物流运费统计表',
  source: listedDebts,
  scope: {
    where: [ofCarriers, `type = ${carrierItems.freight}`, 'amount <> 0'],
    search: ['bill', 'carrier', 'partner'],
  },
  row: (dbRow, context) => ({ ...aboutBillAndCarrier(dbRow, dbRow.subject, context), price: amount(dbRow.amount) }),
})

/** The names of the partners whose bills a carrier settlement covers. It has no partner itself. */
function partnersSettled(id: number, { bill }: ReportContext): string {
  const ids = bills.get<Settlement>(id)!.lines.flatMap(({ documentOrderId }) => documentOrderId || [])
  return [...new Set(ids.map((one) => bill(one).head.companyName))].filter(Boolean).join('、')
}

const fees = listing({
  menu: '物流手续费统计表',
  source: entries(),
  kinds: billGroups.carriers,
  scope: { where: ["ledger = 'expense'", "subject = 'fee'"], search: ['bill', 'carrier'] },
  row: (dbRow, context) => ({
    ...aboutBillAndCarrier(dbRow, context.bill(dbRow.bill).stored.hmxCompanyId!, context),
    hmxCompanyId_dictText: partnersSettled(dbRow.bill, context),
    price: amount(dbRow.amount),
  }),
})

export default {
  'POST /hmxCollectionPay/hmxCollectionPay/queryLogisticsVerify': reconciliation.rows,
  'POST /hmxCollectionPay/hmxCollectionPay/queryHistoryLogisticsSum': openBefore,
  'POST /hmxCollectionPay/hmxCollectionPay/sumReceivableLogistics': debts.rows,
  'GET /hmxExpress/statement/getExpressSettlementListApp': withTotals(byBill),
  'GET /hmxExpress/statement/getExpressSettlementListInfoById': settlements,
  'GET /hmxExpress/statement/getExpressTransportExpense': freight.rows,
  'GET /hmxExpress/statement/getExpressServiceExpense': fees.rows,
} satisfies Routes as Routes
