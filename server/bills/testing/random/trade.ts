/*
 * Makes random bills that buy or sell goods, and predicts what their audit changes in the ledgers.
 * The table `kinds` steers both halves: `make` reads from it which sides a bill has and whether it
 * can call in an earlier bill, and `effects` reads the signs of money and debt. The first of the
 * `sides` is the main one, whose lines count as positive in the total and share the rebate. The
 * predictions are computed from the lines of the bill, without calling the posting code.
 */
import { nature } from '@rules/goods/choices'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import type { BillLine, Logistics, Side, TradeBill } from '@rules/bill/types'
import { accAddMoreParam, accMul, round } from '@rules/exact'
import type { Ledger } from '../../../ledger/entries'
import type { Entered } from '../../bill/family'
import type { RandomChoices, Effects, RandomFamily } from '../randomFamily'
import { openLines } from '../randomExecution'
import { lineRowWithId, type StoredBill } from '../../bill/store'

/**
 * For each kind of bill: the sides of its goods, the signs of its payment and debt, and the kind of bill that it
 * calls in.
 */
const kinds: Record<number, { sides: Side[]; cash: number; debt: [Ledger, number]; sourceKind?: number }> = {
  [billTypes.receipt]: { sides: ['in'], cash: -1, debt: ['payable', 1], sourceKind: billTypes.purchaseOrder },
  [billTypes.purchaseReturn]: { sides: ['out'], cash: 1, debt: ['payable', -1] },
  [billTypes.purchaseExchange]: { sides: ['in', 'out'], cash: -1, debt: ['payable', 1] },
  [billTypes.delivery]: { sides: ['out'], cash: 1, debt: ['receivable', 1], sourceKind: billTypes.salesOrder },
  [billTypes.salesReturn]: { sides: ['in'], cash: -1, debt: ['receivable', -1], sourceKind: billTypes.delivery },
  [billTypes.salesExchange]: { sides: ['out', 'in'], cash: 1, debt: ['receivable', 1] },
}

const amountOf = ({ isGive, taxUnitPrice, number }: BillLine) => (isGive ? 0 : round(accMul(taxUnitPrice, number), 2))
/**
 * Lines of the other side of an exchange are subtracted: 100 going out and 40 coming back make 60.
 * The total can therefore be negative.
 */
const totalOf = (lines: BillLine[], main: Side) =>
  accAddMoreParam(lines.map((line) => (line.side === main ? 1 : -1) * amountOf(line)))

/** A bill with these lines, sometimes with a rebate or a part payment. */
export function tradeBill(random: RandomChoices, lines: BillLine[], main: Side): Entered<TradeBill> {
  const total = totalOf(lines, main)
  // `amount(2)` reaches 2.00 at most, so a total above 2 keeps the rebate smaller than the total.
  const rebate = total > 2 && !random.roll(3) ? random.amount(2) : 0
  // The payment has the sign of the total and is at most half of it: a total of -40 gives a
  // payment between -20 and -0.01.
  const paid = Math.abs(total) > 10 && random.roll(2) ? Math.sign(total) * random.amount(Math.abs(total) / 2) : 0
  return {
    hmxCompanyId: random.partner(),
    hmxCompanyName: '',
    dueDate: '',
    discountRate: 100,
    logistics: null,
    hmxStorehouseId: random.warehouse(),
    hmxOutStorehouseId: random.warehouse(),
    lines,
    rebate,
    paid,
    accounts: paid ? [{ bankId: random.account(), bankName: '', price: paid }] : [],
  }
}

function logistics(random: RandomChoices): Logistics {
  // The same price goes into the single account row below, on which `balances` relies when it
  // books paid freight.
  const [expressPrice, expressPayStatus] = [random.amount(30), !random.roll(2)]
  return {
    hmxExpressId: random.carrier(),
    expressNumber: '',
    expressPrice,
    expressPayStatus,
    accounts: [{ bankId: random.account(), bankName: '', price: expressPrice }],
    expressPayPrice: random.roll(5) && random.amount(3),
  }
}

/** The amount of each line without tax, after its share of the rebate, which lowers price and tax in proportion. */
function netAmounts({ lines, rebate }: TradeBill, main: Side): number[] {
  const inCents = (amount: number) => Math.round(amount * 100)
  // `left` and `weight` are what remains of the rebate and of the main side, so the lines must be
  // visited in order. A rebate of 1.00 on three lines of 10.00 is split into 0.33, 0.34 and 0.33;
  // the last line takes the whole rest.
  let left = inCents(rebate)
  let weight = inCents(accAddMoreParam(lines.map((line) => (line.side === main ? amountOf(line) : 0))))
  return lines.map((line) => {
    const amount = inCents(amountOf(line))
    // Gifts end here, since the last step divides by the amount.
    if (!amount) return 0
    const ownWeight = line.side === main ? amount : 0
    const share = ownWeight && Math.round((left * ownWeight) / weight)
    left -= share
    weight -= ownWeight
    const net = amount - inCents(line.taxPrice)
    // For a line of 113.00 with 13.00 tax and a share of 1.13, the net 100.00 drops by 1.00 to
    // 99.00.
    return (net - Math.round((share * net) / amount)) / 100
  })
}

function balances({ kind, lines, rebate, paid, accounts, hmxCompanyId, logistics }: StoredBill<TradeBill>) {
  const { sides, cash, debt } = kinds[kind]
  // The partner no longer owes what the carrier collects: a delivery of 100 with a rebate of 2, a
  // payment of 30 and 3 to collect leaves 65.
  const owed = totalOf(lines, sides[0]) - rebate - paid - (logistics?.expressPayPrice ?? 0)
  const changes: Effects['balances'] = [[debt[0], hmxCompanyId, debt[1] * owed]]
  accounts.forEach(({ bankId, price }) => changes.push(['account', bankId, cash * price]))
  if (!logistics) return changes
  const { hmxExpressId, expressPrice, expressPayPrice, expressPayStatus } = logistics
  changes.push([cash > 0 ? 'carrierReceivable' : 'carrierPayable', hmxExpressId, expressPayPrice])
  // Paid freight leaves the account at once, and unpaid freight becomes a debt to the carrier.
  if (expressPayStatus) changes.push(['account', logistics.accounts[0].bankId, -expressPrice])
  else changes.push(['carrierPayable', hmxExpressId, expressPrice])
  return changes
}

export default {
  kinds: Object.keys(kinds).map(Number),

  make(kind, random) {
    const { sides, sourceKind } = kinds[kind]
    // If no bill of the source kind has been audited yet, the bill gets random lines after all.
    const source = sourceKind && random.roll(2) ? random.audited<TradeBill>(sourceKind) : undefined
    const randomLines = (side: Side) =>
      Array.from({ length: 1 + random.roll(3) }, () => random.line(side, random.warehouse()))
    const bill = tradeBill(random, source ? openLines(source, sides[0], random) : sides.flatMap(randomLines), sides[0])
    return sides.length === 1 && random.roll(2) ? { ...bill, logistics: logistics(random) } : bill
  },

  effects(bill) {
    const { sides, sourceKind } = kinds[bill.kind]
    const sells = billKinds[bill.kind].trade === 'sells'
    const worth = netAmounts(bill, sides[0])
    const lines = bill.lines.map((line, index) => ({
      ...line,
      worth: worth[index],
      pieces: line.number * line.unitScale,
    }))
    // A sales return calls in a delivery but does not execute it, so its lines are left out.
    const ordered = lines.filter(
      ({ callDocumentId }) => bill.kind !== billTypes.salesReturn && sourceKind === lineRowWithId(callDocumentId)?.kind,
    )
    // `value` is predicted just for bought goods that come in. For other movements it stays
    // undefined, and `compareWithBills` then skips it.
    return {
      moved: lines
        .filter(({ goodsNatureId }) => goodsNatureId !== nature.service)
        .map(({ id, side, goodsId, hmxStorehouseId, pieces, worth }) => ({
          line: id,
          goods: goodsId,
          storehouse: hmxStorehouseId,
          number: side === 'in' ? pieces : -pieces,
          value: !sells && side === 'in' ? worth : undefined,
        })),
      balances: balances(bill),
      revenue: sells ? accAddMoreParam(lines.map(({ side, worth }) => (side === 'out' ? worth : -worth))) : 0,
      executes: sourceKind ? ordered.map(({ callDocumentId, pieces }) => [callDocumentId, pieces]) : [],
    }
  },
} satisfies RandomFamily<TradeBill>
