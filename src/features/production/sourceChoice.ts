import { figure, records, text, type Wire } from '@/features/bill/wire'
import { accAddMoreParam } from '@rules/exact'
import { shallowReactive } from 'vue'
import type { SourceKind } from './sourceKinds'

/** Which bills are chosen to be called in, and which of their lines. They stay in the order in which they were chosen. */
export function useSourceChoice({ lines: listField, party }: SourceKind) {
  const chosen = shallowReactive(new Map<Wire, Wire[]>())
  const linesOf = (bill: Wire) => records(bill[listField])

  /** What the card of a bill says of it. */
  const summaryOf = (bill: Wire) => ({
    companyName: text(bill[party]),
    goodsCount: linesOf(bill).length,
    totalQuantity: accAddMoreParam(linesOf(bill).map(({ number }) => figure(number))),
    allPrice: bill.orderAllPrice ?? bill.allPrice ?? 0,
    selectedCount: chosen.get(bill)?.length ?? 0,
  })

  /** A bill of which no line is wanted is not chosen. */
  function choose(bill: Wire, lines: Wire[]) {
    const inOrder = linesOf(bill).filter((line) => lines.includes(line))
    if (inOrder.length) chosen.set(bill, inOrder)
    else chosen.delete(bill)
  }

  const toggle = (bill: Wire) => choose(bill, chosen.has(bill) ? [] : linesOf(bill))
  const holdsAll = (bills: Wire[]) => bills.length > 0 && bills.every((bill) => chosen.has(bill))

  function toggleAll(bills: Wire[]) {
    const had = holdsAll(bills)
    chosen.clear()
    if (!had) bills.forEach(toggle)
  }

  /** Each bill with the chosen lines alone. */
  const entries = (): Wire[] =>
    [...chosen].map(([bill, lines]) => ({
      ...bill,
      ...summaryOf(bill),
      [listField]: lines.map((line) => ({ ...line, selected: true })),
    }))

  return { chosen, linesOf, summaryOf, choose, toggle, holdsAll, toggleAll, entries }
}
