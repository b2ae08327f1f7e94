import { closingStates } from '@rules/bill/amounts'
import { billKinds } from '@rules/bill/kinds'
import { billGroups, billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import { may } from '../access/books'
import { text, type Call, type Routes } from '../core/api'
import type { ReportQuery } from './query'
import { listing, type Listing, type Report } from './report'
import type { DbRow, SumExpressions } from './selection'
import { purchasePrices } from './trade'

/** Shared by all lists of bills: their permissions, their page size and their totals. */

/** Some pages request all rows, with at least this page size. They get 100 and request the next page on scrolling. */
const allRows = 10_000
const pageSizeFor = ({ data }: Call, { pageSize }: ReportQuery) =>
  Number(text(data.pageSize)) < allRows ? pageSize : 100

/** The kinds of bills that the user may view. */
export const viewable = ({ member }: Call, kinds: number[]) =>
  kinds.filter((kind) => may(member, billKinds[kind].menu, 'view'))

/** SQL condition for audited bills with an open amount. */
export const unsettled = `closing <> '${closingStates.settled}' AND status = ${billStatus.audited}`

/** The kinds of bills whose amounts reveal costs. */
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
/** The fields of a bill that are hidden from users who may not see costs. */
export const amountsToHide = ({ kind }: DbRow) => (showsCosts(kind) ? purchasePrices : [])

const notInForce: number[] = [billStatus.voided, billStatus.reversed]

/** The sums without bills that are not in force, unless the list has only such bills. */
const sumsInForce = <Name extends string>(sums: SumExpressions<Name>) =>
  Object.fromEntries(
    Object.entries<string>(sums).map(([name, each]) => [
      name,
      `iif(status IN (${notInForce}) AND NOT :onlyNotInForce, 0, ${each})`,
    ]),
  ) as SumExpressions<Name>

/** A list of bills. It leaves out the kinds that the user may not view. */
export function billList<Name extends string = never>(
  definition: Omit<Listing<Name>, 'menu' | 'kinds'> & { kinds: number[] },
): Report {
  const list: Listing<Name> = {
    ...definition,
    menu: definition.kinds.map((kind) => billKinds[kind].menu),
    scopeOf(call: Call, query: ReportQuery) {
      const scope = definition.scopeOf?.(call, query)
      const kind = viewable(call, scope?.filters?.kind ?? query.kind!)
      const { status } = { ...query, ...scope?.filters }
      return {
        ...scope,
        filters: { ...scope?.filters, kind, pageSize: pageSizeFor(call, query) },
        values: { ...scope?.values, onlyNotInForce: status?.every((one) => notInForce.includes(one)) ?? false },
      }
    },
  }
  const { totals } = listing({ ...list, sums: definition.sums && sumsInForce(definition.sums) })
  return { ...listing(list), totals }
}

/** The routes of a list and of its totals, whose path ends in "Total". */
export const withTotals = (path: string, { rows, totals }: Report): Routes => ({
  [`GET ${path}`]: rows,
  [`GET ${path}Total`]: totals,
})
