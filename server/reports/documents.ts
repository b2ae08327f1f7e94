import { closingStates } from '@rules/bill/amounts'
import { billKinds } from '@rules/bill/kinds'
import { billGroups, billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import { may } from '../access/books'
import { text, type Call, type Routes } from '../core/api'
import type { ReportQuery } from './query'
import { listing, type Listing, type Report } from './report'
import type { Found } from './selection'
import { purchasePrices } from './trade'

/** What all lists have in common in which bills are found again. */

/** A list that asks for everything at once gets what a phone draws in a while, and asks on as the user scrolls. */
const everything = 10_000
const pageSizeFor = ({ data }: Call, { pageSize }: ReportQuery) =>
  Number(text(data.pageSize)) < everything ? pageSize : 100

export const viewable = ({ member }: Call, kinds: number[]) =>
  kinds.filter((kind) => may(member, billKinds[kind].menu, 'view'))

/** Something is still owed on the bill, which has to be in force for that. */
export const unsettled = `closing <> '${closingStates.settled}' AND status = ${billStatus.audited}`

/** The amounts of bills with goods are costs, unless the goods are sold or planned for a customer. */
const atCost = [
  billTypes.purchaseOrder,
  ...billGroups.purchases,
  ...billGroups.stock,
  billTypes.disassembly,
  billTypes.picking,
  billTypes.materialReturn,
  billTypes.finishedGoods,
]

export const showsCosts = (kind: number) => atCost.includes(kind)
export const amountsToHide = ({ kind }: Found) => (showsCosts(kind) ? purchasePrices : [])

/** Each kind of bill is listed for those who may view it. */
export function documents<Name extends string = never>(
  described: Omit<Listing<Name>, 'menu' | 'kinds'> & { kinds: number[] },
): Report {
  return listing({
    ...described,
    menu: described.kinds.map((kind) => billKinds[kind].menu),
    scopeOf(call: Call, asked: ReportQuery) {
      const own = described.scopeOf?.(call, asked)
      const kind = viewable(call, own?.asks?.kind ?? asked.kind!)
      return { ...own, asks: { ...own?.asks, kind, pageSize: pageSizeFor(call, asked) } }
    },
  })
}

/** The totals of a list are told at its path with "Total" behind it. */
export const withTotals = (path: string, { rows, totals }: Report): Routes => ({
  [`GET ${path}`]: rows,
  [`GET ${path}Total`]: totals,
})
