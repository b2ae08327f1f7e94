/*
 * Turns a bill that buys or sells into one posting for the ledgers of stock, colours and sizes,
 * serial numbers, money and turnover. `tradePosting` puts the parts together, and computes the
 * turnover first, because the worth of each line there becomes the value of the goods that come
 * in. Quantities are converted from the line's unit to basic units, and both quantities and
 * amounts are then carried in the ledgers' own units.
 */
import { billKinds } from '@rules/bill/kinds'
import type { BillLine } from '@rules/bill/types'
import { accMul, round } from '@rules/exact'
import { text } from '../core/api'
import type { CellMove } from '../ledger/cells'
import { centsOf, toUnits } from '../ledger/figures'
import type { Entry, Ledger, Posting } from '../ledger/postings'
import type { SerialMove } from '../ledger/serials'
import type { Move } from '../ledger/stock'
import { noTurnover, type TurnoverLine } from '../ledger/turnover'
import type { StoredBill } from './store'

/** What bills that buy and sell do to the books. */

interface TradeRule {
  /** Whether the partner owes the business, or the business the partner. */
  partner: Ledger
  /** Whether money comes in with the bill, or goes out. */
  money: 1 | -1
  /**
   * Where the money is booked that the carrier collects or pays on behalf of the business.
   */
  carrier: Ledger
}

/**
 * `moneyOf` needs a rule for the kind of its bill and throws if there is none.
 */
const rules: Record<number, TradeRule> = {
  2: { partner: 'payable', money: -1, carrier: 'carrierPayable' },
  6: { partner: 'receivable', money: 1, carrier: 'carrierReceivable' },
}

const service = '2'

/**
 * Two boxes with a `unitScale` of 12 going out become a movement of -24 pieces. Services and lines
 * of side `none` move no stock.
 */
export const movesOfLines = (lines: BillLine[]): Move[] =>
  lines
    .filter(({ side, goodsNatureId }) => side !== 'none' && goodsNatureId !== service)
    .map(({ id, side, goodsId, hmxStorehouseId, number, unitScale }) => ({
      line: id,
      goods: goodsId,
      storehouse: hmxStorehouseId,
      number: toUnits(accMul(number, unitScale)) * (side === 'out' ? -1 : 1),
    }))

/** Divides an amount of the whole bill among its lines, to the last cent. */
function divide(whole: number, { lines, total }: StoredBill): number[] {
  // Both figures shrink from line to line. At the last line `own` equals the `amount` that
  // remains, so that line takes everything still left, including earlier rounding.
  let [left, amount] = [toUnits(whole), toUnits(total)]
  return lines.map(({ allPrice }) => {
    const own = toUnits(allPrice)
    // A bill with a total of 0 offers nothing to divide by, and its lines get 0.
    const part = amount ? centsOf(left, own, amount) : 0
    left -= part
    amount -= own
    return part
  })
}

/** What reports count of each line. What comes back counts below zero. */
function soldOf(bill: StoredBill): TurnoverLine[] {
  const rebates = divide(bill.rebate, bill)
  const freights = divide(bill.logistics?.expressPrice ?? 0, bill)
  // For a sale the outgoing lines count as positive, so the incoming line of a return or exchange
  // is negative.
  const counted = billKinds[bill.kind].trade === 'sells' ? 'out' : 'in'
  return bill.lines.map((line, index) => {
    const sign = line.side === counted ? 1 : -1
    const number = sign * toUnits(accMul(line.number, line.unitScale))
    // The sale price applies to the line's own unit, so this quantity is not multiplied by
    // `unitScale`.
    const list = sign * toUnits(round(accMul(line.salePrice, line.number), 2))
    const [gross, tax] = [line.allPrice, line.taxPrice].map((amount) => sign * toUnits(amount))
    const place = {
      line: line.id,
      goods: line.goodsId,
      storehouse: line.hmxStorehouseId,
      partner: bill.hmxCompanyId,
      handler: bill.sysUserId,
    }
    // Gifts are reported apart, with their list price, and skip the shares of rebate and freight.
    if (line.isGive) return { ...noTurnover, ...place, given: number, giftPrice: list }
    const [rebate, freight] = [rebates, freights].map((parts) => sign * parts[index])
    // Example: a gross of 113 with 13 tax has a net of 100. A rebate of 11.30 takes 10 off the
    // net, which leaves a worth of 90. A gross of 0 would mean dividing by 0.
    const net = gross - tax
    // A rebate lowers the tax along with the price.
    const worth = gross ? net - centsOf(rebate, net, gross) : 0
    return { ...noTurnover, ...place, number, list, net, tax, gross, rebate, worth, freight }
  })
}

export const cellsOfLine = (line: BillLine): CellMove[] =>
  (line.side === 'none' ? [] : line.attributeOrderInfoRequest).map(({ colorId, sizeId, number }) => ({
    goods: line.goodsId,
    storehouse: line.hmxStorehouseId,
    color: colorId,
    size: sizeId,
    number: toUnits(Number(number) * line.unitScale) * (line.side === 'out' ? -1 : 1),
  }))

export function serialsOf({ side, goodsId, hmxStorehouseId, serialNumberList }: BillLine): SerialMove[] {
  if (side === 'none') return []
  const moves = serialNumberList.map((serial) => ({
    goods: goodsId,
    storehouse: hmxStorehouseId,
    leaves: side === 'out',
    first: text(serial.hmxSerialNumber1).trim(),
    second: text(serial.hmxSerialNumber2).trim(),
    remark: text(serial.hmxSerialNumberRemark),
  }))
  // Rows whose first serial number is blank after trimming do not count as pieces.
  return moves.filter(({ first }) => first)
}

function moneyOf(bill: StoredBill): Entry[] {
  const { partner, money, carrier } = rules[bill.kind]
  const { hmxCompanyId: company, logistics } = bill
  // A positive amount raises the partner's debt, or the debt to him, and a negative one lowers it.
  const owes = (amount: number, reason: Entry['reason']): Entry => ({
    ledger: partner,
    subject: company,
    reason,
    amount,
  })
  // With 90 due and 30 paid, the partner's ledger gets 90 and -30, so 60 stay open. The account
  // gets 30 for a sale and -30 for a purchase.
  const entries = [
    owes(toUnits(bill.due), 'bill'),
    owes(-toUnits(bill.paid), 'money'),
    ...bill.accounts.map((account): Entry => ({
      ledger: 'account',
      subject: account.bankId,
      reason: 'money',
      amount: money * toUnits(account.price),
    })),
  ]
  if (!logistics) return entries

  const { hmxExpressId, expressPayPrice, expressPrice, expressPayStatus, accounts } = logistics
  const carried = toUnits(expressPayPrice)
  // The collected amount moves from the partner to the carrier, so the two entries must stay equal
  // and opposite.
  entries.push(owes(-carried, 'carrier'), {
    ledger: carrier,
    subject: hmxExpressId,
    reason: 'carrier',
    amount: carried,
  })
  if (!expressPayStatus) {
    entries.push({ ledger: 'carrierPayable', subject: hmxExpressId, reason: 'freight', amount: toUnits(expressPrice) })
    return entries
  }
  // The business bears the freight of purchases and sales alike, hence a fixed minus sign instead
  // of `money`.
  const freight = accounts.map((account): Entry => ({
    ledger: 'account',
    subject: account.bankId,
    reason: 'freight',
    amount: -toUnits(account.price),
  }))
  return [...entries, ...freight]
}

/** What comes in is worth what was paid for it, without the tax. */
export function tradePosting(bill: StoredBill): Posting {
  const turnover = soldOf(bill)
  // The worth is negative for lines that count as coming back, but the value of incoming stock has
  // to be positive.
  const paid = new Map(turnover.map(({ line, worth }) => [line, Math.abs(worth)]))
  // Only incoming movements get a value here; outgoing ones are passed on without one.
  return {
    moves: movesOfLines(bill.lines).map((move) => (move.number > 0 ? { ...move, value: paid.get(move.line) } : move)),
    cells: bill.lines.flatMap(cellsOfLine),
    serials: bill.lines.flatMap(serialsOf),
    entries: moneyOf(bill),
    turnover,
  }
}
