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

/** Shared by all lists of bills. */

/** Some pages ask for all rows at once. They get 100, which a phone draws quickly, and ask for more on scrolling. */
const allRows = 10_000
const pageSizeFor = ({ data }: Call, { pageSize }: ReportQuery) =>
  Number(text(data.pageSize)) < allRows ? pageSize : 100

export const viewable = ({ member }: Call, kinds: number[]) =>
  kinds.filter((kind) => may(member, billKinds[kind].menu, 'view'))

/** SQL condition for audited bills with an open amount. */
export const unsettled = `closing <> '${closingStates.settled}' AND status = ${billStatus.audited}`

/** The kinds of bills whose amounts are costs, which not every user may see. */
const kindsWithCosts = [
  billTypes.purchaseOrder,
  ...billGroups.purchases,
  ...billGroups.stock,
  billTypes.disassembly,
  billTypes.picking,
  billTypes.materialReturn,
  billTypes.finishedGoods,
]

export const showsCosts = (kind: number) => kindsWithCosts.includes(kind)
export const amountsToHide = ({ kind }: Found) => (showsCosts(kind) ? purchasePrices : [])

/** A list of bills. It leaves out the kinds that the user may not view. */
export function billList<Name extends string = never>(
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

/** The routes of a list and of its totals, whose path ends in "Total". */
export const withTotals = (path: string, { rows, totals }: Report): Routes => ({
  [`GET ${path}`]: rows,
  [`GET ${path}Total`]: totals,
})
