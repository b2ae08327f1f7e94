import type { BillLine } from '../../src/common/bill/types'
import { text } from '../api'
import type { CellMove } from '../ledger/cells'
import { toUnits } from '../ledger/figures'
import type { Entry, Ledger, Posting } from '../ledger/postings'
import type { SerialMove } from '../ledger/serials'
import type { Move } from '../ledger/stock'
import type { StoredBill } from './store'

/** What bills that buy and sell do to the books. */

interface TradeRule {
  /** Whether the partner owes the business, or the business the partner. */
  partner: Ledger
  /** Whether money comes in with the bill, or goes out. */
  money: 1 | -1
  carrier: Ledger
}

const rules: Record<number, TradeRule> = {
  2: { partner: 'payable', money: -1, carrier: 'carrierPayable' },
  6: { partner: 'receivable', money: 1, carrier: 'carrierReceivable' },
}

const service = '2'

/** What comes in is worth its price without the tax. */
function moveOf(line: BillLine): Move {
  const number = toUnits(line.number * line.unitScale)
  const place = { line: line.id, goods: line.goodsId, storehouse: line.hmxStorehouseId }
  if (line.side === 'out') return { ...place, number: -number }
  return { ...place, number, value: line.isGive ? 0 : toUnits(line.discountUnitPrice * line.number) }
}

export const movesOfLines = (lines: BillLine[]): Move[] =>
  lines.filter(({ side, goodsNatureId }) => side !== 'none' && goodsNatureId !== service).map(moveOf)

const cellsOf = (line: BillLine): CellMove[] =>
  line.attributeOrderInfoRequest.map(({ colorId, sizeId, number }) => ({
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
  return moves.filter(({ first }) => first)
}

function moneyOf(bill: StoredBill): Entry[] {
  const { partner, money, carrier } = rules[bill.kind]
  const { hmxCompanyId: company, logistics } = bill
  const owes = (amount: number, reason: Entry['reason']): Entry => ({
    ledger: partner,
    subject: company,
    reason,
    amount,
  })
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
  const freight = accounts.map((account): Entry => ({
    ledger: 'account',
    subject: account.bankId,
    reason: 'freight',
    amount: -toUnits(account.price),
  }))
  return [...entries, ...freight]
}

export const tradePosting = (bill: StoredBill): Posting => ({
  moves: movesOfLines(bill.lines),
  cells: bill.lines.flatMap(cellsOf),
  serials: bill.lines.flatMap(serialsOf),
  entries: moneyOf(bill),
})
