import { billTypes } from '@rules/bill/numbers'
import { billStatus, type TradeBill } from '@rules/bill/types'
import { changeStatus } from '../../bills/bill/commands'
import { bills } from '../../bills/bill/store'
import { calledInLine, isInStock, isSimple, partOf } from '../billLines'
import type { Day, SampleBills } from '../days'
import { seededRandom } from '../seededRandom'
import { customerPayment, ownPayment, writeTrade, type Deal } from '../trading'

/** Returns of goods from a recent bill, and exchanges between two of its lines. */

const { receipt, purchaseReturn, purchaseExchange, delivery, salesReturn, salesExchange } = billTypes
const { audited } = billStatus

/** The latest audited bill of a kind with at least two lines whose goods are simple and in stock. */
function recentBill(kind: number) {
  const { records } = bills.page({ kinds: [kind], status: [audited] }, { pageNo: 1, pageSize: 10 })
  return records
    .map(({ id }) => bills.get<TradeBill>(id)!)
    .map(({ hmxCompanyId, lines }) => ({ partner: hmxCompanyId, lines: lines.filter(isSimple).filter(isInStock) }))
    .find(({ lines }) => lines.length > 1)
}

export default ((call) => {
  const random = seededRandom(23)
  const partOfQuantity = (number: number) => Math.ceil(number / (2 + random.roll(4)))
  const refund = (due: number) => ({ accounts: random.roll(2) ? ownPayment(due) : [] })
  const collect = (due: number) => ({ accounts: customerPayment(random, due) })

  /** The payment for an exchange. Its direction depends on which goods are worth more. */
  const difference = (ifPositive: typeof refund, ifNegative: typeof refund) => (due: number) =>
    due >= 0
      ? ifPositive(due)
      : { accounts: ifNegative(-due).accounts.map((share) => ({ ...share, price: -share.price })) }

  const deals: [
    kind: number,
    source: number,
    everyDays: number,
    createDeal: (source: Deal) => Omit<Deal, 'partner'>,
  ][] = [
    [
      salesReturn,
      delivery,
      9,
      ({ lines: [line] }) => ({
        lines: [calledInLine(delivery, line, 'in', partOfQuantity(line.number))],
        terms: refund,
      }),
    ],
    [
      purchaseReturn,
      receipt,
      22,
      ({ lines: [line] }) => ({ lines: [partOf(line, 'out', partOfQuantity(line.number))], terms: collect }),
    ],
    [salesExchange, delivery, 17, (source) => ({ lines: exchanged(source), terms: difference(collect, refund) })],
    [purchaseExchange, receipt, 29, (source) => ({ lines: exchanged(source), terms: difference(refund, collect) })],
  ]

  function exchanged({ lines: [first, second] }: Deal) {
    return [partOf(first, 'in', partOfQuantity(first.number)), partOf(second, 'out', partOfQuantity(second.number))]
  }

  /** On the last day the bills are not audited. */
  return ({ daysLeft, timeAt }: Day) => {
    for (const [kind, sourceKind, everyDays, createDeal] of deals) {
      const source = daysLeft % everyDays === 0 && recentBill(sourceKind)
      if (!source) continue
      const { id } = writeTrade(call, random, kind, { ...source, ...createDeal(source) }, timeAt(16))
      // Customers had accepted and paid what they return, also if the carrier has not handed over the money yet.
      if (daysLeft) changeStatus(call, id, audited, { compulsory: true }, timeAt(16))
    }
  }
}) satisfies SampleBills
