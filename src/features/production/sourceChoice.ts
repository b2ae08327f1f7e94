import { figure, records, text, type Wire } from '@/features/bill/wire'
import { accAddMoreParam } from '@rules/exact'
import { shallowReactive } from 'vue'
import type { SourceKind } from './sourceKinds'

/** The source bills and lines that the user has chosen for calling in. The bills keep the order of choosing. */
export function useSourceChoice({ lines: listField, party, refusal }: SourceKind) {
  const chosen = shallowReactive(new Map<Wire, Wire[]>())
  /** The products on a picking only tell what its materials are for, and cannot be returned. */
  const linesOf = (bill: Wire) =>
    records(bill[listField]).filter(({ claimMaterialType }) => text(claimMaterialType) !== '1')

  /** The figures on the card of a source bill. */
  const summaryOf = (bill: Wire) => ({
    companyName: text(bill[party]),
    goodsCount: linesOf(bill).length,
    totalQuantity: accAddMoreParam(linesOf(bill).map(({ number }) => figure(number))),
    allPrice: bill.orderAllPrice ?? bill.allPrice ?? 0,
    selectedCount: chosen.get(bill)?.length ?? 0,
  })

  /** Chooses lines of a bill. Without lines, the bill is no longer chosen. */
  function choose(bill: Wire, lines: Wire[]) {
    const inOrder = linesOf(bill).filter((line) => lines.includes(line))
    if (inOrder.length) chosen.set(bill, inOrder)
    else chosen.delete(bill)
  }

  const toggle = (bill: Wire) => choose(bill, chosen.has(bill) ? [] : linesOf(bill))
  /** 全选 leaves out completed bills, which cannot be called in. */
  function callable(bills: Wire[]): Wire[] {
    const open = bills.filter((bill) => !refusal?.([bill]))
    return open.length ? open : bills
  }
  const includesAll = (bills: Wire[]) => bills.length > 0 && callable(bills).every((bill) => chosen.has(bill))

  function toggleAll(bills: Wire[]) {
    const hadAll = includesAll(bills)
    chosen.clear()
    if (!hadAll) callable(bills).forEach(toggle)
  }

  /** The chosen bills, each with only its chosen lines. */
  const chosenBills = (): Wire[] =>
    [...chosen].map(([bill, lines]) => ({
      ...bill,
      ...summaryOf(bill),
      [listField]: lines.map((line) => ({ ...line, selected: true })),
    }))

  return { chosen, linesOf, summaryOf, choose, toggle, includesAll, toggleAll, chosenBills }
}
