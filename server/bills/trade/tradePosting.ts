import { billAmounts } from '@rules/bill/amounts'
import { billKinds } from '@rules/bill/kinds'
import { billTypes, carrierItems } from '@rules/bill/numbers'
import type { Logistics, TradeBill } from '@rules/bill/types'
import { accMul, round } from '@rules/exact'
import { accounts, type Account, type Entry } from '../../ledger/entries'
import { shareInCents, splitByWeight, sumUnits, toUnits, basicUnits } from '../../ledger/units'
import type { Link } from '../../ledger/links'
import type { Move } from '../../ledger/movements'
import type { Posting } from '../../ledger/postings'
import { noTurnover, type TurnoverLine } from '../../ledger/turnover'
import { accountEntries } from '../money/payments'
import { stockMovements, movesStock } from '../lines/moves'

/** Computes the ledger rows of purchase and sales bills. */

type Trade = TradeBill & { kind: number }
type TradeHead = Omit<Trade, 'lines'>

const returns = [billTypes.purchaseReturn, billTypes.salesReturn]
const sells = ({ kind }: TradeHead) => billKinds[kind].trade !== 'buys'

/** 1 if the amount due raises the debt, -1 for returns, which lower it. */
export const debtSign = ({ kind }: TradeHead) => (returns.includes(kind) ? -1 : 1)

export const debtAccount = (bill: Trade): Account => ({
  ledger: sells(bill) ? 'receivable' : 'payable',
  subject: bill.hmxCompanyId,
})

/** 1 if the payment comes in, -1 if it goes out. */
export const cashSign = (bill: TradeHead) => (sells(bill) ? 1 : -1) * debtSign(bill)

/** The turnover of each line for the reports. Returned goods are negative. */
function turnoverOf(bill: Trade): TurnoverLine[] {
  const { returned } = billKinds[bill.kind]
  const weights = bill.lines.map(({ side, allPrice }) => (side === returned ? 0 : toUnits(allPrice)))
  const rebates = splitByWeight(toUnits(bill.rebate), weights)
  // A bill with nothing but gifts has no amounts, but may have freight.
  const freights = splitByWeight(
    toUnits(bill.logistics?.expressPrice ?? 0),
    weights.some(Boolean) ? weights : bill.lines.map(basicUnits),
  )
  return bill.lines.map((line, index) => {
    const sign = line.side === (sells(bill) ? 'out' : 'in') ? 1 : -1
    const number = sign * basicUnits(line)
    const list = sign * toUnits(round(accMul(line.salePrice, line.number), 2))
    const place = { line: line.id, goods: line.goodsId, storehouse: line.hmxStorehouseId }
    const [rebate, freight] = [rebates, freights].map((parts) => sign * parts[index])
    if (line.isGive) return { ...noTurnover, ...place, given: number, giftPrice: list, freight }
    const [gross, tax] = [line.allPrice, line.taxPrice].map((amount) => sign * toUnits(amount))
    const net = gross - tax
    // The rebate reduces price and tax in proportion.
    const worth = gross ? net - shareInCents(rebate, net, gross) : 0
    return { ...noTurnover, ...place, number, list, net, tax, gross, rebate, worth, freight }
  })
}

/** Books freight as an expense. It is never part of the cost of goods. */
function freightEntries({ hmxExpressId, expressPrice, expressPayStatus, accounts: shares }: Logistics): Entry[] {
  const amount = toUnits(expressPrice)
  const debt = { ledger: 'carrierPayable', subject: hmxExpressId, item: { type: carrierItems.freight } } as const
  const booked: Entry[] = [
    { ...accounts.freight, reason: 'bill', amount },
    { ...debt, reason: 'bill', amount },
  ]
  if (!expressPayStatus) return booked
  return [...booked, { ...debt, reason: 'money', amount: -amount }, ...accountEntries(shares, -1, 'freight')]
}

/**
 * Books the freight, and moves the amount that the carrier collects or pays from the partner's debt to the carrier's.
 */
function carrierEntries(bill: Trade, logistics: Logistics): Entry[] {
  const amount = toUnits(logistics.expressPayPrice)
  const ledger = cashSign(bill) > 0 ? 'carrierReceivable' : 'carrierPayable'
  return [
    { ...debtAccount(bill), reason: 'carrier', amount: -debtSign(bill) * amount },
    { ledger, subject: logistics.hmxExpressId, reason: 'bill', amount },
    ...freightEntries(logistics),
  ]
}

/** The entries of a payment. The payment of an order remains as a deposit, since an order books no debt. */
export const paymentEntries = (bill: Trade): Entry[] => [
  { ...debtAccount(bill), reason: 'money', amount: -debtSign(bill) * toUnits(bill.paid) },
  ...accountEntries(bill.accounts, cashSign(bill)),
]

const worthOf = (lines: TurnoverLine[]) => sumUnits(lines, ({ worth }) => worth)

/**
 * The stock movements of a sales bill. Goods that are returned from a linked delivery come back at their cost there.
 */
function salesPosting(bill: Trade, links: Link[]): Posting {
  const sources = new Map(
    links.map(({ line, sourceBill, sourceLine }) => [line, { bill: sourceBill, line: sourceLine }]),
  )
  return stockMovements(bill.lines, (line) => ({ source: sources.get(line.id) }))
}

/**
 * The stock movements and expenses of a purchase bill. Incoming goods are valued at their price without tax. Services,
 * and the difference between price and cost of returned goods, are expenses.
 */
function purchasePosting(bill: Trade, turnover: TurnoverLine[]): Posting {
  const incoming = new Set(bill.lines.filter((line) => line.side === 'in' && movesStock(line)).map(({ id }) => id))
  const worths = new Map(turnover.map(({ line, worth }) => [line, worth]))
  const valuation = ({ id }: { id: string }): Partial<Move> =>
    incoming.has(id) ? { value: worths.get(id) } : { counterAccount: accounts.costDifference }
  const difference = worthOf(turnover.filter(({ line }) => !incoming.has(line)))
  return {
    ...stockMovements(bill.lines, valuation),
    entries: [{ ...accounts.costDifference, reason: 'bill', amount: difference }],
  }
}

export function tradePosting(bill: Trade, links: Link[]): Posting {
  const turnover = turnoverOf(bill)
  const due = debtSign(bill) * toUnits(billAmounts(bill, billKinds[bill.kind]).due)
  const { entries = [], ...goods } = sells(bill) ? salesPosting(bill, links) : purchasePosting(bill, turnover)
  return {
    ...goods,
    turnover,
    links,
    entries: [
      ...entries,
      { ...debtAccount(bill), reason: 'bill', amount: due },
      { ...accounts.tax, reason: 'bill', amount: (sells(bill) ? 1 : -1) * (due - worthOf(turnover)) },
      ...paymentEntries(bill),
      ...(bill.logistics ? carrierEntries(bill, bill.logistics) : []),
    ],
  }
}
