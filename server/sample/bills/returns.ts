import { billTypes } from '@rules/bill/numbers'
import { billStatus, type TradeBill } from '@rules/bill/types'
import { changeStatus } from '../../bills/commands'
import { bills } from '../../bills/store'
import { calling, canLeave, isPlain, partOf } from '../billLines'
import type { Day, SampleBills } from '../days'
import { dice } from '../dice'
import { collected, spent, writeTrade, type Deal } from '../trading'

/** Now and then something of a recent bill comes back, or is exchanged for something else of it. */

const { receipt, purchaseReturn, purchaseExchange, delivery, salesReturn, salesExchange } = billTypes
const { audited } = billStatus

/** The latest audited bill of a kind that has two lines of which a part can go either way. */
function recent(kind: number) {
  const { records } = bills.page({ kinds: [kind], status: [audited] }, { pageNo: 1, pageSize: 10 })
  return records
    .map(({ id }) => bills.get<TradeBill>(id)!)
    .map(({ hmxCompanyId, lines }) => ({ partner: hmxCompanyId, lines: lines.filter(isPlain).filter(canLeave) }))
    .find(({ lines }) => lines.length > 1)
}

export default ((call) => {
  const chance = dice(23)
  const some = (number: number) => Math.ceil(number / (2 + chance.roll(4)))
  const refund = (due: number) => ({ accounts: chance.roll(2) ? spent(due) : [] })
  const collect = (due: number) => ({ accounts: collected(chance, due) })

  /** The difference is paid, whichever way it goes. */
  const difference = (ours: typeof refund, theirs: typeof refund) => (due: number) =>
    due >= 0 ? ours(due) : { accounts: theirs(-due).accounts.map((share) => ({ ...share, price: -share.price })) }

  const deals: [kind: number, source: number, everyDays: number, make: (source: Deal) => Omit<Deal, 'partner'>][] = [
    [
      salesReturn,
      delivery,
      9,
      ({ lines: [line] }) => ({ lines: [calling(delivery, line, 'in', some(line.number))], terms: refund }),
    ],
    [
      purchaseReturn,
      receipt,
      22,
      ({ lines: [line] }) => ({ lines: [partOf(line, 'out', some(line.number))], terms: collect }),
    ],
    [salesExchange, delivery, 17, (source) => ({ lines: exchanged(source), terms: difference(collect, refund) })],
    [purchaseExchange, receipt, 29, (source) => ({ lines: exchanged(source), terms: difference(refund, collect) })],
  ]

  function exchanged({ lines: [one, other] }: Deal) {
    return [partOf(one, 'in', some(one.number)), partOf(other, 'out', some(other.number))]
  }

  /** Those of the last day still wait. */
  return ({ left, at }: Day) => {
    for (const [kind, sourceKind, everyDays, make] of deals) {
      const source = left % everyDays === 0 && recent(sourceKind)
      if (!source) continue
      const { id } = writeTrade(call, chance, kind, { ...source, ...make(source) }, at(16))
      if (left) changeStatus(call, id, audited, {}, at(16))
    }
  }
}) satisfies SampleBills
