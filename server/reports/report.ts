import { hiddenFigure } from '@rules/exact'
import type { Menu } from '@rules/menus'
import { may, seesCosts } from '../access/books'
import { allowedIf, pageOf, Refusal, text, type Call, type Route } from '../core/api'
import { parseQuery, intersect, type ReportQuery, type Names } from './query'
import { billReader, type BillReader } from './billRows'
import { groupsBy, type Group, type Grouping } from './groupings'
import { columnOf, finders, select, type Found, type Scope, type Selection, type Summed, type Sums } from './selection'
import type { Source } from './sources'

/** Builds reports from descriptions: the right, the table, and how rows and totals are written. */

export type Row = Record<string, unknown>

export interface Context {
  call: Call
  asked: ReportQuery
  /** Reads bills, each only once. */
  bill: BillReader
}

export interface Basis {
  /** The menus of which the user must be allowed to view at least one. */
  menu: Menu | Menu[]
  over: Source
  /** The kinds of bills in the report. The request can name some of them. */
  kinds?: number[]
  /** Field names of the request that differ from the usual ones. */
  names?: Names
  /** The report's own conditions. `asks` overrides filters of the request. */
  scope?: Scope & { asks?: Partial<ReportQuery> }
  /** Further conditions, which depend on the request. */
  scopeOf?(call: Call, asked: ReportQuery): Basis['scope']
  /** The fields that are hidden from users who may not see costs. */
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

/** A route with an answer of its own, computed from the selected rows. */
export function queryRoute(basis: Basis, answer: (rows: Selection, context: Context) => unknown): Route {
  const { menu, over, kinds, names, scopeOf } = basis
  return allowedIf(
    ({ member }) => [menu].flat().some((name) => may(member, name, 'view')),
    (call) => {
      const sent = parseQuery(call, kinds, names)
      const [fixed, own] = [basis.scope, scopeOf?.(call, sent)]
      const asked = { ...sent, ...fixed?.asks, ...own?.asks }
      const scope = { ...fixed, ...own, where: [...(fixed?.where ?? []), ...(own?.where ?? [])] }
      return answer(select(over, asked, scope), { call, asked, bill: billReader() })
    },
  )
}

/** A route that answers a single record of sums. */
export const sumsRoute = <Name extends string>(
  basis: Basis & { sums: Summed<Name>; write(sums: Sums<Name>, context: Context): Row },
): Route =>
  queryRoute(basis, (rows, context) =>
    withoutCosts(context.call, basis.write(rows.sums(basis.sums), context), basis.costs),
  )

export interface Listing<Name extends string> extends Basis {
  /** SQL expressions that are computed for each row and summed for the totals. */
  sums?: Summed<Name>
  /** The opening balances, if the sums are shown as running balances. The rows are then listed oldest first. */
  start?(context: Context): Partial<Sums<Name>>
  /** Computes the balances separately, if they also include rows that the list does not show. */
  balancesAfter?(context: Context): (found: Found) => Sums<Name>
  /** Writes a row. `own` are its figures, `balances` the running balances after it. */
  row(found: Found, context: Context & { own: Sums<Name>; balances: Sums<Name> }): Row
  /** Fields that are costs in some rows only, such as the price of a purchase in a list of all bills. */
  costsOf?(found: Found): readonly string[]
  /** The totals, in addition to `totalCount`. */
  totals?(sums: Sums<Name>, context: Context): Row
}

export const addSums = <Name extends string>(one: Sums<Name>, other?: Partial<Sums<Name>>) =>
  Object.fromEntries(
    Object.entries<number>(one).map(([name, sum]) => [name, sum + (other?.[name as Name] ?? 0)]),
  ) as Sums<Name>

/** A report with one row for each row of the table, newest first. */
export function listing<Name extends string = never>(described: Listing<Name>): Report {
  const { row, start, costs = [], costsOf, sums = {} as Summed<Name>, totals } = described
  return {
    rows: queryRoute(described, (rows, context) => {
      let balances = start ? addSums(rows.sumsBeforePage(sums), start(context)) : ({} as Sums<Name>)
      const after = described.balancesAfter?.(context)
      const records = rows.page(sums, Boolean(start ?? after)).map(({ found, own }) => {
        balances = after ? after(found) : addSums(balances, own)
        const hidden = [...costs, ...(costsOf?.(found) ?? [])]
        return withoutCosts(context.call, row(found, { ...context, own, balances }), hidden)
      })
      const total = rows.count()
      return { records, total, pages: Math.ceil(total / context.asked.pageSize) }
    }),
    totals: queryRoute(described, (rows, context) => {
      const { totalCount, ...summed } = rows.sums({ ...sums, totalCount: '1' })
      return withoutCosts(context.call, { totalCount, ...totals?.(summed as Sums<Name>, context) }, costs)
    }),
  }
}

interface Summary<Name extends string> extends Basis {
  by: Grouping
  sums: Summed<Name>
  /** The sum that sorts the rows, largest first. If the user may not see its field, they are not sorted. */
  largest?: { sum: NoInfer<Name>; shownAs: string }
  /** Also lists records without any figures. By default the request decides (显示为零的记录). */
  withIdle?: boolean
  /** Filters the rows by one of their sums. */
  keeps?(call: Call): { sum: NoInfer<Name>; test(sum: number): boolean } | undefined
  /** Writes the figures of a row. A category has only `members`, and the totals have neither `id` nor `members`. */
  figures(sums: Sums<Name>, context: Context & Partial<Omit<Group, 'about'>>): Row
  /** The totals, in addition to `totalCount`. By default `figures` of all rows together. */
  totals?(sums: Sums<Name>, context: Context): Row
}

/** The ids of all records that match the filters, also of those without figures. */
export function matchingIds({ by, scope }: Pick<Summary<string>, 'by' | 'scope'>, asked: ReportQuery): string[] {
  const named =
    asked.search && by.subject ? (by.subject in finders ? finders[by.subject as 'goods'](asked.search) : []) : undefined
  const chosen = by.subject && intersect(asked[by.subject], by.subject === 'storehouse' ? asked.workplace : undefined)
  return intersect(intersect(by.all?.() ?? [], chosen), scope?.search && named)!
}

/** Removes the rows in which all figures are zero, such as goods that were all returned. */
function dropZeros(found: Map<string, { rank: number }>, sumsOf: (only: string[]) => Map<string, Sums<string>>): void {
  const doubtful = [...found].flatMap(([id, { rank }]) => (rank ? [] : id))
  if (!doubtful.length) return
  for (const [id, sums] of sumsOf(doubtful)) if (!Object.values(sums).some(Boolean)) found.delete(id)
}

/** Sums only the sorting and filtering columns for all rows; the others are summed for the requested page. */
function groupsOf<Name extends string>(
  described: Summary<Name>,
  key: string,
  rows: Selection,
  { call, asked }: Context,
): Group[] {
  const { by, sums, largest, costs, withIdle = asked.showZero } = described
  const keeps = described.keeps?.(call)
  const sorts = largest && (seesCosts(call.member) || !costs?.includes(largest.shownAs))
  const found = rows.groups(key, { rank: sorts ? sums[largest.sum] : '0', kept: keeps ? sums[keeps.sum] : '0' })
  if ('showZero' in call.data && !asked.showZero) dropZeros(found, (only) => rows.groups(key, sums, only))
  const ids = [...new Set([...(withIdle ? matchingIds(described, asked) : []), ...found.keys()])].filter(
    (id) => !keeps || keeps.test(found.get(id)?.kept ?? 0),
  )
  const groups = groupsBy(by, ids, asked)
  const ranks = new Map(
    groups.map((group) => [group, group.members.reduce((sum, id) => sum + (found.get(id)?.rank ?? 0), 0)]),
  )
  return groups.sort((one, other) => ranks.get(other)! - ranks.get(one)!)
}

/** A report with one row for each group: a goods, a partner, a handler, or a category of them. */
export function summary<Name extends string>(described: Summary<Name>): Report {
  const { over, by, sums, figures, totals = figures, costs } = described
  const key = by.key ?? columnOf(over, by.subject!)
  const nothing = Object.fromEntries(Object.keys(sums).map((name) => [name, 0])) as Sums<Name>
  const together = (ids: string[], summed: Map<string, Sums<Name>>) =>
    ids.reduce((all, id) => addSums(all, summed.get(id)), nothing)
  return {
    rows: queryRoute(described, (rows, context) => {
      const { records, ...counts } = pageOf(groupsOf(described, key, rows, context), context.call.data)
      const summed = rows.groups(
        key,
        sums,
        records.flatMap(({ members }) => members),
      )
      const written = ({ id, members, about }: Group) => ({
        ...about(),
        ...figures(together(members, summed), { ...context, id, members }),
      })
      return { ...counts, records: records.map((group) => withoutCosts(context.call, written(group), costs)) }
    }),
    totals: queryRoute(described, (rows, context) => {
      const groups = groupsOf(described, key, rows, context)
      const ids = groups.flatMap(({ members }) => members)
      const all = described.keeps?.(context.call) ? together(ids, rows.groups(key, sums)) : rows.sums(sums)
      return withoutCosts(context.call, { totalCount: groups.length, ...totals(all, context) }, costs)
    }),
  }
}

/** Several routes under one path. Each checks its own right. */
export const routeByRequest = (chosen: (call: Call) => Route): Route =>
  allowedIf(
    (call) => (chosen(call).right as (call: Call) => boolean)(call),
    (call) => chosen(call).answer(call),
  )

/** Several reports under one path, chosen by a field of the request. */
export function views(name: string, reports: Record<string, Report>): Report {
  const chosen = (call: Call) => {
    const report = reports[text(call.data[name]) || Object.keys(reports)[0]]
    if (!report?.rows) throw new Refusal('统计方式不正确')
    return report
  }
  const route = (part: keyof Report) => routeByRequest((call) => chosen(call)[part])
  return { rows: route('rows'), totals: route('totals') }
}
