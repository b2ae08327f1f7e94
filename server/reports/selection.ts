import { billStatus, execution } from '@rules/bill/types'
import { patternOf, plainPartOf } from '../core/collection'
import { sql } from '../core/database'
import { isInWorkplace, namesWarehouse } from '../bills/bill/store'
import { opening } from '../ledger/postings'
import { carriers } from '../records/carriers'
import { goods } from '../records/goods'
import { partners } from '../records/partners'
import { handlersNamed, type Filters, type ReportQuery } from './query'
import { billHeads, billLines, type Source } from './sources'

/** Builds the SQL queries of reports, which select rows by the filters, and count, sum, group or list them. */

/** What a search text is looked for in: the texts of the bill, or the names of a record to which the row refers. */
type SearchTarget = 'bill' | 'partner' | 'goods' | 'handler' | 'carrier'

export interface Scope {
  /** Further SQL conditions. Like sums, they can use the filters and `values` as parameters, such as `date < :from`. */
  where?: readonly (string | false)[]
  values?: Record<string, unknown>
  search?: readonly SearchTarget[]
  /** An SQL condition for rows that a search finds in addition. */
  orFound?: string
  /** Also selects the rows before the period, for balances. See `beforePeriod`. */
  withEarlier?: boolean
  /** Also selects red-reversed bills and their opposites, unless the request hides them. */
  withReversed?: boolean
}

/** The SQL expressions to sum, by name. */
export type SumExpressions<Name extends string> = Record<Name, string>
export type Sums<Name extends string> = Record<Name, number>

/** A row of a database table. Its quantities and amounts are in ledger units. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any -- Each table has columns of its own.
export type DbRow = Record<string, any>

type Column = keyof Source['columns']

/** Functions that return the ids of the records found by a search text. */
export const finders = {
  partner: (search: string) => partners.ids({ search }),
  goods: (search: string) => goods.ids({ search }),
  handler: handlersNamed,
  carrier: (search: string) => carriers.ids({ search }),
}

/** SQL condition for rows before the period. Openings always lie before it, whatever their date. */
export const beforePeriod = `(date < :from OR kind = ${opening})`
export const withoutOpenings = `kind <> ${opening}`

/** SQL condition: the column has one of the values in the parameter `name`. */
const oneOf = (name: string) => (column: string) => `${column} IN (SELECT value FROM json_each(:${name}))`
/** SQL condition for a filter inside a UNION. Outside, SQLite would apply it only after combining all rows. */
export const matchesFilter = (name: keyof Filters, column: string) => `(:${name} IS NULL OR ${oneOf(name)(column)})`

const anyOf = (conditions: string[]) => `(${conditions.join(' OR ') || 0})`

/** A condition on a column of the table. If the table lacks the column, that of the bill or of its lines is used. */
function columnCondition(source: Source, name: Column, test: (column: string) => string): string[] {
  const conditionIn = (one: Source) =>
    one === billHeads && name === 'storehouse' ? namesWarehouse(test) : anyOf([one.columns[name]!].flat().map(test))
  if (source.columns[name]) return [conditionIn(source)]
  const other = [billHeads, billLines].find(({ columns }) => columns[name])
  return source.bill && other
    ? [`${source.bill} IN (SELECT ${other.bill} FROM ${other.table} WHERE ${conditionIn(other)})`]
    : []
}

/** SQL for a column of the table or, if it has none, of its bill. */
export function columnOf({ table, bill, columns }: Source, name: Column): string {
  const [column] = [columns[name] ?? []].flat()
  return column ?? `(SELECT ${[billHeads.columns[name]].flat()[0]} FROM bill WHERE bill.id = ${table}.${bill})`
}

/** The filters whose values are ids. */
const idFilters = [
  'partner',
  'goods',
  'storehouse',
  'handler',
  'department',
  'carrier',
  'account',
] satisfies (keyof Filters)[]

/** Conditions for a user who is restricted to some warehouses. */
function inWorkplace(source: Source): string[] {
  const isOwn = oneOf('workplace')
  const { table, columns, placedByBill } = source
  if (source === billHeads) return [isInWorkplace(isOwn)]
  if (!placedByBill)
    return columns.storehouse ? columnCondition(source, 'storehouse', (one) => `${one} = '' OR ${isOwn(one)}`) : []
  return [
    `NOT EXISTS (SELECT 1 FROM bill INDEXED BY bill_place WHERE bill.id = ${table}.bill AND NOT ${isInWorkplace(isOwn)})`,
  ]
}

/** The conditions for all filters but the search. */
function filterConditions(
  source: Source,
  query: ReportQuery,
  { withEarlier, withReversed }: Scope,
): (string | false)[] {
  const { columns, keepsReversed } = source
  // Codes are written into the statement, not bound, so that SQLite can use the order of the index.
  const codes = (name: 'kind' | 'status' | 'execution') =>
    query[name] && columns[name] ? `${columns[name]} IN (${query[name].map(Number)})` : false
  return [
    Boolean(columns.date) && (withEarlier ? `date <= :to OR kind = ${opening}` : 'date BETWEEN :from AND :to'),
    ...(['kind', 'status', 'execution'] as const).map(codes),
    Boolean(query.execution && columns.execution) && `execution <> ${execution.open} OR status = ${billStatus.audited}`,
    Boolean(keepsReversed) && (withReversed && !query.hideReversed ? 'live IN (0, 1)' : 'live = 1'),
    ...idFilters.flatMap((name) => (query[name] ? columnCondition(source, name, oneOf(name)) : [])),
    ...(query.workplace ? inWorkplace(source) : []),
    ...(query.number ? columnCondition(source, 'number', (number) => `instr(${number}, :number)`) : []),
    ...(query.dueFrom ? columnCondition(source, 'dueDate', (due) => `${due} >= :dueFrom`) : []),
    ...(query.dueTo ? columnCondition(source, 'dueDate', (due) => `${due} BETWEEN '0' AND :dueTo`) : []),
  ]
}

const foundInBill = 'instr(search, :plainPart) AND search GLOB :pattern'

/** Searches the texts of the bill. For rows about one goods only the bill number: the texts also name other goods. */
function billSearchConditions(source: Source, search: string): string[] {
  if (source === billHeads) return [foundInBill]
  if (!source.columns.goods) return [`bill IN (SELECT id FROM bill WHERE ${foundInBill})`]
  return /^[a-z\d]+$/.test(search)
    ? columnCondition(source, 'number', (number) => `instr(${number}, upper(:search))`)
    : []
}

/** The condition for the search text, with the ids of the records found by their names as its parameters. */
function searchCondition(source: Source, { search }: ReportQuery, { search: targets, orFound }: Scope) {
  if (!search || !targets) return { condition: false as const, parameters: {} }
  const found = targets
    .flatMap((subject) => (subject === 'bill' ? [] : { subject, ids: finders[subject](search) }))
    .filter(({ ids }) => ids.length)
  const byRecords = found.flatMap(({ subject }) => columnCondition(source, subject, oneOf(`${subject}Named`)))
  return {
    condition: anyOf([
      ...byRecords,
      ...(targets.includes('bill') ? billSearchConditions(source, search) : []),
      ...(orFound ? [orFound] : []),
    ]),
    parameters: {
      pattern: patternOf(search),
      plainPart: plainPartOf(search),
      ...Object.fromEntries(found.map(({ subject, ids }) => [`${subject}Named`, ids])),
    },
  }
}

/** Reads all rows as one JSON text, which is many times faster than row by row. */
function rowsOf(statement: string, width: number, values: Record<string, unknown>): never[][] {
  const names = Array.from({ length: width }, (_, index) => `c${index}`)
  const text = `WITH found(${names}) AS (${statement}) SELECT json_group_array(json_array(${names})) AS rows FROM found`
  return JSON.parse((sql(text).get(bound(text, values)) as { rows: string }).rows)
}

/** The values of the parameters in an SQL text. Lists become JSON, for `json_each`. */
function bound(statement: string, values: Record<string, unknown>) {
  const toSql = (value: unknown) =>
    Array.isArray(value) ? JSON.stringify(value) : typeof value === 'boolean' ? Number(value) : (value ?? null)
  return Object.fromEntries([...statement.matchAll(/:([a-z]\w*)/g)].map(([, name]) => [name, toSql(values[name])]))
}

/** The sums of these expressions. */
const sumsInSql = (sums: SumExpressions<string>) => Object.values(sums).map((each) => `coalesce(sum(${each}), 0)`)

/** Assigns the results of a query to the names of its expressions. */
const byName = <Name extends string>(expressions: SumExpressions<Name>, results: number[]) =>
  Object.fromEntries(Object.keys(expressions).map((name, index) => [name, results[index]])) as Sums<Name>

/** The FROM and WHERE clauses: for the whole source, and for each part of a UNION separately. */
function clausesOf(source: Source, query: ReportQuery, scope: Scope) {
  const { condition, parameters } = searchCondition(source, query, scope)
  const conditions = [...filterConditions(source, query, scope), condition, ...(scope.where ?? [])].filter(Boolean)
  const condensed = source.condensed?.(query)
  const parts = [(condensed ?? source).rows ?? []].flat()
  const where = conditions.map((one) => `(${one})`).join(' AND ') || 1
  const fromRows = (rows: string) => `FROM ${rows && `(${rows}) AS `}${source.table} WHERE ${where}`
  const values = {
    ...query,
    ...parameters,
    ...condensed?.values,
    ...scope.values,
    skipped: (query.pageNo - 1) * query.pageSize,
  }
  return { from: fromRows(parts.join(' UNION ALL ')), fromParts: (parts.length ? parts : ['']).map(fromRows), values }
}

export function select(source: Source, query: ReportQuery, scope: Scope = {}) {
  const { from, fromParts, values } = clausesOf(source, query, scope)
  const order = (direction = '') => ['date', ...source.sequence].map((column) => column + direction)

  return {
    /** Computes any SQL aggregates, such as `count(DISTINCT bill)`. */
    aggregates<Name extends string>(expressions: Record<Name, string>): Record<Name, number> {
      const each = Object.values<string>(expressions)
      return byName(expressions, rowsOf(`SELECT ${each} ${from}`, each.length, values)[0])
    },

    /** Counts each part of a UNION separately, which is faster. */
    count(): number {
      const counts = fromParts.map((part) => `(SELECT count(*) ${part})`)
      return rowsOf(`SELECT ${counts.join(' + ')}`, 1, values)[0][0]
    },

    sums<Name extends string>(sums: SumExpressions<Name>): Sums<Name> {
      const each = sumsInSql(sums)
      return byName(sums, each.length ? rowsOf(`SELECT ${each} ${from}`, each.length, values)[0] : [])
    },

    /** Sums by one or several columns. The keys of several columns are joined by commas. `only` limits the keys. */
    groups<Name extends string>(
      by: string | string[],
      sums: SumExpressions<Name>,
      only?: string[],
    ): Map<string, Sums<Name>> {
      const key = [by].flat().join(" || ',' || ")
      const each = [key, ...sumsInSql(sums)]
      const statement = `SELECT ${each} ${from} ${only ? `AND ${oneOf('only')(`+${key}`)}` : ''} GROUP BY ${by}`
      const rows = rowsOf(statement, each.length, { ...values, only })
      return new Map(rows.map(([id, ...results]) => [String(id ?? ''), byName(sums, results)]))
    },

    /** Returns the rows of the requested page, newest first, each with its values of `sums`. */
    page<Name extends string>(
      sums: SumExpressions<Name>,
      oldestFirst = false,
    ): { dbRow: DbRow; figures: Sums<Name> }[] {
      const each = Object.values(sums).map((one) => `coalesce(${one}, 0)`)
      const page = `SELECT * ${from} ORDER BY ${order(oldestFirst ? '' : ' DESC')} LIMIT :pageSize OFFSET :skipped`
      const statement = `SELECT *, json_array(${each}) AS figures FROM (${page}) AS ${source.table}`
      const rows = sql(statement).all(bound(statement, values)) as DbRow[]
      return rows.map(({ figures, ...dbRow }) => ({ dbRow, figures: byName(sums, JSON.parse(figures)) }))
    },

    /** Sums the rows of all pages before the requested one, oldest first. */
    sumsBeforePage<Name extends string>(sums: SumExpressions<Name>): Sums<Name> {
      const names = Object.keys(sums).map((name) => `"${name}"`)
      const each = Object.values(sums).map((one, index) => `${one} AS ${names[index]}`)
      const before = `SELECT ${each} ${from} ORDER BY ${order()} LIMIT :skipped`
      const statement = `SELECT ${names.map((name) => `coalesce(sum(${name}), 0)`)} FROM (${before})`
      return byName(sums, rowsOf(statement, names.length, values)[0])
    },
  }
}

export type Selection = ReturnType<typeof select>
