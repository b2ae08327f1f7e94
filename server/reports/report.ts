import { hiddenFigure } from '@rules/exact'
import type { Menu } from '@rules/menus'
import { may, seesCosts } from '../access/books'
import { allowedIf, pageOf, Refusal, text, type Call, type Route } from '../core/api'
import { parseQuery, intersect, type FilterFields, type ReportQuery } from './query'
import { billReader, type BillReader } from './billRows'
import { groupsBy, type Group, type Grouping } from './groupings'
import {
  columnOf,
  finders,
  select,
  type DbRow,
  type Scope,
  type Selection,
  type SumExpressions,
  type Sums,
} from './selection'
import type { Source } from './sources'

/** Builds the routes of a report from its definition: the menu, the table, and how rows and totals are written. */

export type Row = Record<string, unknown>

/** What the functions of a report definition get besides the rows. */
export interface ReportContext {
  call: Call
  /** The filters, the period and the page that the request asks for. */
  query: ReportQuery
  /** Reads a bill by its id. Each bill is read only once for a request. */
  bill: BillReader
}

/** What all kinds of reports define. */
export interface Basis {
  /** The menus of which the user must be allowed to view at least one. */
  menu: Menu | Menu[]
  /** The table that the report reads. */
  source: Source
  /** The kinds of bills in the report. A request can select some of them. */
  kinds?: number[]
  /** The request fields that hold the filters, where they differ from the standard ones. */
  filterFields?: FilterFields
  /** The report's own conditions. `filters` override those of the request. */
  scope?: Scope & { filters?: Partial<ReportQuery> }
  /** Further conditions that depend on the request. */
  scopeOf?(call: Call, query: ReportQuery): Basis['scope']
  /** The fields of a reply that are hidden from users who may not see costs. */
  costs?: readonly string[]
}

/** A report has two requests: a page of rows, and the totals. */
export interface Report {
  rows: Route
  totals: Route
}

export const withoutCosts = <T extends Row>({ member }: Call, row: T, costs: readonly string[] = []): T =>
  seesCosts(member)
    ? row
    : { ...row, ...Object.fromEntries(costs.filter((name) => name in row).map((name) => [name, hiddenFigure])) }

/** A route that computes its reply from the selected rows. */
export function queryRoute(basis: Basis, answer: (rows: Selection, context: ReportContext) => unknown): Route {
  const { menu, source, kinds, filterFields, scopeOf } = basis
  return allowedIf(
    ({ member }) => [menu].flat().some((name) => may(member, name, 'view')),
    (call) => {
      const requested = parseQuery(call, kinds, filterFields)
      const [fixed, dynamic] = [basis.scope, scopeOf?.(call, requested)]
      const query = { ...requested, ...fixed?.filters, ...dynamic?.filters }
      const scope = { ...fixed, ...dynamic, where: [...(fixed?.where ?? []), ...(dynamic?.where ?? [])] }
      return answer(select(source, query, scope), { call, query, bill: billReader() })
    },
  )
}

/** A route whose reply is a single record of sums. */
export const sumsRoute = <Name extends string>(
  basis: Basis & { sums: SumExpressions<Name>; write(sums: Sums<Name>, context: ReportContext): Row },
): Route =>
  queryRoute(basis, (rows, context) =>
    withoutCosts(context.call, basis.write(rows.sums(basis.sums), context), basis.costs),
  )

export interface Listing<Name extends string> extends Basis {
  /** SQL expressions that are computed for each row (as `figures`) and summed for the totals. */
  sums?: SumExpressions<Name>
  /** The opening balances, if the sums are shown as running balances. The rows are then listed oldest first. */
  openingBalances?(context: ReportContext): Partial<Sums<Name>>
  /** Returns a function for the balances after a row, if they also include rows that the list does not show. */
  balancesAfter?(context: ReportContext): (dbRow: DbRow) => Sums<Name>
  /** Writes a row of the report. `figures` are its values of `sums`, `balances` the running balances after it. */
  row(dbRow: DbRow, context: ReportContext & { figures: Sums<Name>; balances: Sums<Name> }): Row
  /** Fields that are costs in some rows only, such as the price of a purchase in a list of all bills. */
  costsOf?(dbRow: DbRow): readonly string[]
  /** The totals, in addition to `totalCount`. */
  totals?(sums: Sums<Name>, context: ReportContext): Row
}

export const addSums = <Name extends string>(one: Sums<Name>, other?: Partial<Sums<Name>>) =>
  Object.fromEntries(
    Object.entries<number>(one).map(([name, sum]) => [name, sum + (other?.[name as Name] ?? 0)]),
  ) as Sums<Name>

/** A report with one row for each row of the table, newest first. */
export function listing<Name extends string = never>(definition: Listing<Name>): Report {
  const { row, openingBalances, costs = [], costsOf, sums = {} as SumExpressions<Name>, totals } = definition
  return {
    rows: queryRoute(definition, (rows, context) => {
      let balances = openingBalances ? addSums(rows.sumsBeforePage(sums), openingBalances(context)) : ({} as Sums<Name>)
      const balancesAfter = definition.balancesAfter?.(context)
      const records = rows.page(sums, Boolean(openingBalances ?? balancesAfter)).map(({ dbRow, figures }) => {
        balances = balancesAfter ? balancesAfter(dbRow) : addSums(balances, figures)
        const hidden = [...costs, ...(costsOf?.(dbRow) ?? [])]
        return withoutCosts(context.call, row(dbRow, { ...context, figures, balances }), hidden)
      })
      const total = rows.count()
      return { records, total, pages: Math.ceil(total / context.query.pageSize) }
    }),
    totals: queryRoute(definition, (rows, context) => {
      const { totalCount, ...totalSums } = rows.sums({ ...sums, totalCount: '1' })
      return withoutCosts(context.call, { totalCount, ...totals?.(totalSums as Sums<Name>, context) }, costs)
    }),
  }
}

interface Summary<Name extends string> extends Basis {
  /** The records that have one row each, such as goods or partners. */
  by: Grouping
  sums: SumExpressions<Name>
  /** The sum that sorts the rows, largest first. Users who may not see the field that shows it get them unsorted. */
  sortBy?: { sum: NoInfer<Name>; field: string }
  /** Also lists records without any figures. By default the request decides (显示为零的记录). */
  includeEmpty?: boolean
  /** Filters the rows by one of their sums. */
  sumFilter?(call: Call): { sum: NoInfer<Name>; test(sum: number): boolean } | undefined
  /**
   * Writes the figures of a row or, unless there is `totals`, of the total. In the context of a category `id` is
   * missing, in that of the total also `members`.
   */
  figures(sums: Sums<Name>, context: ReportContext & Partial<Omit<Group, 'about'>>): Row
  /** The totals, in addition to `totalCount`. By default `figures` of all rows together. */
  totals?(sums: Sums<Name>, context: ReportContext): Row
}

/** The ids of all records that match the filters, also of those without figures. */
export function matchingIds({ by, scope }: Pick<Summary<string>, 'by' | 'scope'>, query: ReportQuery): string[] {
  const matchingSearch =
    query.search && by.subject ? (by.subject in finders ? finders[by.subject as 'goods'](query.search) : []) : undefined
  const filtered = by.subject && intersect(query[by.subject], by.subject === 'storehouse' ? query.workplace : undefined)
  return intersect(intersect(by.all?.() ?? [], filtered), scope?.search && matchingSearch)!
}

/** Removes the rows in which all figures are zero, such as goods that were all returned. */
function dropZeros(ranked: Map<string, { rank: number }>, sumsOf: (only: string[]) => Map<string, Sums<string>>): void {
  const withoutRank = [...ranked].flatMap(([id, { rank }]) => (rank ? [] : id))
  if (!withoutRank.length) return
  for (const [id, sums] of sumsOf(withoutRank)) if (!Object.values(sums).some(Boolean)) ranked.delete(id)
}

/**
 * All rows of a summary, filtered and sorted. Only the sums for that are computed here; `summary` computes the others
 * for the requested page.
 */
function groupsOf<Name extends string>(
  definition: Summary<Name>,
  key: string,
  rows: Selection,
  { call, query }: ReportContext,
): Group[] {
  const { by, sums, sortBy, costs, includeEmpty = query.showZero } = definition
  const sumFilter = definition.sumFilter?.(call)
  const isSorted = sortBy && (seesCosts(call.member) || !costs?.includes(sortBy.field))
  const ranked = rows.groups(key, {
    rank: isSorted ? sums[sortBy.sum] : '0',
    filtered: sumFilter ? sums[sumFilter.sum] : '0',
  })
  if ('showZero' in call.data && !query.showZero) dropZeros(ranked, (only) => rows.groups(key, sums, only))
  const ids = [...new Set([...(includeEmpty ? matchingIds(definition, query) : []), ...ranked.keys()])].filter(
    (id) => !sumFilter || sumFilter.test(ranked.get(id)?.filtered ?? 0),
  )
  const groups = groupsBy(by, ids, query)
  const ranks = new Map(
    groups.map((group) => [group, group.members.reduce((sum, id) => sum + (ranked.get(id)?.rank ?? 0), 0)]),
  )
  return groups.sort((one, other) => ranks.get(other)! - ranks.get(one)!)
}

/**
 * The ids of a row and of the one before it. By these, the phone notices that bills of others have changed the order of a
 * report while the user scrolls.
 */
export const placeAmong = (ids: (string | undefined)[], id?: string) => ({
  rowKey: id,
  previousKey: ids[ids.indexOf(id) - 1],
})

/** A report with one row for each group: a goods, a partner, a handler, or a category of them. */
export function summary<Name extends string>(definition: Summary<Name>): Report {
  const { source, by, sums, figures, totals = figures, costs } = definition
  const key = by.key ?? columnOf(source, by.subject!)
  const zeros = Object.fromEntries(Object.keys(sums).map((name) => [name, 0])) as Sums<Name>
  const sumOf = (ids: string[], sumsById: Map<string, Sums<Name>>) =>
    ids.reduce((all, id) => addSums(all, sumsById.get(id)), zeros)
  return {
    rows: queryRoute(definition, (rows, context) => {
      const groups = groupsOf(definition, key, rows, context)
      const ids = groups.map(({ id }) => id)
      const { records, ...counts } = pageOf(groups, context.call.data)
      const sumsById = rows.groups(
        key,
        sums,
        records.flatMap(({ members }) => members),
      )
      const rowOf = ({ id, members, about }: Group) => ({
        ...about(),
        ...figures(sumOf(members, sumsById), { ...context, id, members }),
        ...placeAmong(ids, id),
      })
      return { ...counts, records: records.map((group) => withoutCosts(context.call, rowOf(group), costs)) }
    }),
    totals: queryRoute(definition, (rows, context) => {
      const groups = groupsOf(definition, key, rows, context)
      const ids = groups.flatMap(({ members }) => members)
      const all = definition.sumFilter?.(context.call) ? sumOf(ids, rows.groups(key, sums)) : rows.sums(sums)
      return withoutCosts(context.call, { totalCount: groups.length, ...totals(all, context) }, costs)
    }),
  }
}

/** Several routes under one path: `choose` selects one by the request. Each checks its own permission. */
export const routeByRequest = (choose: (call: Call) => Route): Route =>
  allowedIf(
    (call) => (choose(call).right as (call: Call) => boolean)(call),
    (call) => choose(call).answer(call),
  )

/** Several reports under one path, selected by the request field `name`. */
export function views(name: string, reports: Record<string, Report>): Report {
  const selected = (call: Call) => {
    const report = reports[text(call.data[name]) || Object.keys(reports)[0]]
    if (!report?.rows) throw new Refusal('统计方式不正确')
    return report
  }
  const route = (part: keyof Report) => routeByRequest((call) => selected(call)[part])
  return { rows: route('rows'), totals: route('totals') }
}
