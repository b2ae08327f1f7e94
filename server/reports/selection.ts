import { billStatus, execution } from '@rules/bill/types'
import { sql } from '../core/database'
import { opening } from '../ledger/postings'
import { carriers } from '../records/carriers'
import { goods } from '../records/goods'
import { partners } from '../records/partners'
import { handlersNamed, type Filters, type ReportQuery } from './query'
import { billHeads, billLines, type Source } from './sources'

/** Builds the queries of reports: it selects rows by the filters, and counts, sums, groups or lists them. */

/** The texts that a search covers: those of the bill, or the names of the records in a row. */
type Searched = 'bill' | 'partner' | 'goods' | 'handler' | 'carrier'

export interface Scope {
  /** Further SQL conditions. Like all sums they can use filters and `values` as parameters, such as `date < :from`. */
  where?: readonly (string | false)[]
  values?: Record<string, unknown>
  search?: readonly Searched[]
  /** A further SQL condition that makes a search match a row. */
  alsoFound?: string
  /** Also selects the rows before the period, for balances. See `beforePeriod`. */
  withEarlier?: boolean
  /** Also selects red-reversed bills and their opposites, unless the request hides them. */
  withReversed?: boolean
}

/** The SQL expressions to sum, by name. */
export type Summed<Name extends string> = Record<Name, string>
export type Sums<Name extends string> = Record<Name, number>

/** A row of the table, with figures in ledger units. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any -- Each table has columns of its own.
export type Found = Record<string, any>

type Column = keyof Source['columns']

export const finders = {
  partner: (search: string) => partners.ids({ search }),
  goods: (search: string) => goods.ids({ search }),
  handler: handlersNamed,
  carrier: (search: string) => carriers.ids({ search }),
}

/** SQL condition for rows before the period. Openings always lie before it, whatever their date. */
export const beforePeriod = `(date < :from OR kind = ${opening})`
export const withoutOpenings = `kind <> ${opening}`

const oneOf = (name: string) => (column: string) => `${column} IN (SELECT value FROM json_each(:${name}))`
/** SQL condition for use inside a UNION, where SQLite would apply the filter only after combining all rows. */
export const matchesFilter = (name: keyof Filters, column: string) => `(:${name} IS NULL OR ${oneOf(name)(column)})`

const anyOf = (conditions: string[]) => `(${conditions.join(' OR ') || 0})`

/** A condition on a column of the table. If the table lacks the column, that of the bill or of its lines is used. */
function on(source: Source, name: Column, test: (column: string) => string): string[] {
  const direct = ({ columns }: Source) => anyOf([columns[name]!].flat().map(test))
  if (source.columns[name]) return [direct(source)]
  const other = [billHeads, billLines].find(({ columns }) => columns[name])
  return source.bill && other
    ? [`${source.bill} IN (SELECT ${other.bill} FROM ${other.table} WHERE ${direct(other)})`]
    : []
}

/** SQL for a column of the table or, if it has none, of its bill. */
export function columnOf({ table, bill, columns }: Source, name: Column): string {
  const [own] = [columns[name] ?? []].flat()
  return own ?? `(SELECT ${[billHeads.columns[name]].flat()[0]} FROM bill WHERE bill.id = ${table}.${bill})`
}

const ids = [
  'partner',
  'goods',
  'storehouse',
  'handler',
  'department',
  'carrier',
  'account',
] satisfies (keyof Filters)[]

function inWorkplace({ table, columns, placedByBill }: Source): string[] {
  if (!placedByBill) return [columns.storehouse ?? []].flat().map((one) => `${one} = '' OR ${oneOf('workplace')(one)}`)
  const own = inWorkplace(billHeads).join(') AND (')
  return [`NOT EXISTS (SELECT 1 FROM bill INDEXED BY bill_place WHERE bill.id = ${table}.bill AND NOT ((${own})))`]
}

function narrowing(source: Source, asked: ReportQuery, { withEarlier, withReversed }: Scope): (string | false)[] {
  const { columns, keepsReversed } = source
  // Codes are written into the statement, not bound, so that SQLite can use the order of the index.
  const codes = (name: 'kind' | 'status' | 'execution') =>
    asked[name] && columns[name] ? `${columns[name]} IN (${asked[name].map(Number)})` : false
  return [
    Boolean(columns.date) && (withEarlier ? `date <= :to OR kind = ${opening}` : 'date BETWEEN :from AND :to'),
    ...(['kind', 'status', 'execution'] as const).map(codes),
    Boolean(asked.execution && columns.execution) && `execution <> ${execution.open} OR status = ${billStatus.audited}`,
    Boolean(keepsReversed) && (withReversed && !asked.hideReversed ? 'live IN (0, 1)' : 'live = 1'),
    ...ids.flatMap((name) => (asked[name] ? on(source, name, oneOf(name)) : [])),
    ...(asked.workplace ? inWorkplace(source) : []),
    ...(asked.number ? on(source, 'number', (number) => `instr(${number}, :number)`) : []),
    ...(asked.dueFrom ? on(source, 'dueDate', (due) => `${due} >= :dueFrom`) : []),
    ...(asked.dueTo ? on(source, 'dueDate', (due) => `${due} BETWEEN '0' AND :dueTo`) : []),
  ]
}

/** Matches rows by their bill. For rows about one goods only the bill number is searched, not the other goods. */
function ofBillsWith(source: Source, search: string): string[] {
  if (source === billHeads) return ['instr(search, :search)']
  if (!source.columns.goods) return ['bill IN (SELECT id FROM bill WHERE instr(search, :search))']
  return /^[a-z\d]+$/.test(search) ? on(source, 'number', (number) => `instr(${number}, upper(:search))`) : []
}

function searching(source: Source, { search }: ReportQuery, { search: searched, alsoFound }: Scope) {
  if (!search || !searched) return { condition: false as const, named: {} }
  const found = searched
    .flatMap((subject) => (subject === 'bill' ? [] : { subject, ids: finders[subject](search) }))
    .filter(({ ids }) => ids.length)
  const ofSubjects = found.flatMap(({ subject }) => on(source, subject, oneOf(`${subject}Named`)))
  return {
    condition: anyOf([
      ...ofSubjects,
      ...(searched.includes('bill') ? ofBillsWith(source, search) : []),
      ...(alsoFound ? [alsoFound] : []),
    ]),
    named: Object.fromEntries(found.map(({ subject, ids }) => [`${subject}Named`, ids])),
  }
}

/** Reads all rows as one JSON text, which is many times faster than row by row. */
function rowsOf(statement: string, width: number, values: Record<string, unknown>): never[][] {
  const names = Array.from({ length: width }, (_, index) => `c${index}`)
  const text = `WITH found(${names}) AS (${statement}) SELECT json_group_array(json_array(${names})) AS rows FROM found`
  return JSON.parse((sql(text).get(bound(text, values)) as { rows: string }).rows)
}

function bound(statement: string, values: Record<string, unknown>) {
  const written = (value: unknown) =>
    Array.isArray(value) ? JSON.stringify(value) : typeof value === 'boolean' ? Number(value) : (value ?? null)
  return Object.fromEntries([...statement.matchAll(/:([a-z]\w*)/g)].map(([, name]) => [name, written(values[name])]))
}

const summing = (summed: Summed<string>) => Object.values(summed).map((each) => `coalesce(sum(${each}), 0)`)
const byName = <Name extends string>(summed: Summed<Name>, sums: number[]) =>
  Object.fromEntries(Object.keys(summed).map((name, index) => [name, sums[index]])) as Sums<Name>

/** The FROM and WHERE clauses: for the whole source, and for each part of a UNION separately. */
function clausesOf(source: Source, asked: ReportQuery, scope: Scope) {
  const { condition, named } = searching(source, asked, scope)
  const conditions = [...narrowing(source, asked, scope), condition, ...(scope.where ?? [])].filter(Boolean)
  const condensed = source.condensed?.(asked)
  const parts = [(condensed ?? source).rows ?? []].flat()
  const where = conditions.map((one) => `(${one})`).join(' AND ') || 1
  const fromRows = (rows: string) => `FROM ${rows && `(${rows}) AS `}${source.table} WHERE ${where}`
  const values = {
    ...asked,
    ...named,
    ...condensed?.values,
    ...scope.values,
    skipped: (asked.pageNo - 1) * asked.pageSize,
  }
  return { from: fromRows(parts.join(' UNION ALL ')), fromParts: (parts.length ? parts : ['']).map(fromRows), values }
}

export function select(source: Source, asked: ReportQuery, scope: Scope = {}) {
  const { from, fromParts, values } = clausesOf(source, asked, scope)
  const order = (direction = '') => ['date', ...source.sequence].map((column) => column + direction)

  /** Computes any SQL aggregates, such as `count(DISTINCT bill)`. */
  const figures = <Name extends string>(aggregates: Summed<Name>) => {
    const each = Object.values<string>(aggregates)
    return byName(aggregates, rowsOf(`SELECT ${each} ${from}`, each.length, values)[0])
  }

  return {
    figures,

    /** Counts each part of a UNION separately, which is faster. */
    count(): number {
      const counts = fromParts.map((part) => `(SELECT count(*) ${part})`)
      return rowsOf(`SELECT ${counts.join(' + ')}`, 1, values)[0][0]
    },

    sums<Name extends string>(summed: Summed<Name>): Sums<Name> {
      const each = summing(summed)
      return byName(summed, each.length ? rowsOf(`SELECT ${each} ${from}`, each.length, values)[0] : [])
    },

    /** Sums by one or several columns. The keys of several columns are joined by commas. `only` limits the keys. */
    groups<Name extends string>(by: string | string[], summed: Summed<Name>, only?: string[]): Map<string, Sums<Name>> {
      const key = [by].flat().join(" || ',' || ")
      const each = [key, ...summing(summed)]
      const statement = `SELECT ${each} ${from} ${only ? `AND ${oneOf('only')(key)}` : ''} GROUP BY ${by}`
      const rows = rowsOf(statement, each.length, { ...values, only })
      return new Map(rows.map(([id, ...sums]) => [String(id ?? ''), byName(summed, sums)]))
    },

    /** Returns the requested page, newest first, with the summed figures of each row. */
    page<Name extends string>(summed: Summed<Name>, oldestFirst = false): { found: Found; own: Sums<Name> }[] {
      const each = Object.values(summed).map((one) => `coalesce(${one}, 0)`)
      const page = `SELECT * ${from} ORDER BY ${order(oldestFirst ? '' : ' DESC')} LIMIT :pageSize OFFSET :skipped`
      const statement = `SELECT *, json_array(${each}) AS own FROM (${page}) AS ${source.table}`
      const rows = sql(statement).all(bound(statement, values)) as Found[]
      return rows.map(({ own, ...found }) => ({ found, own: byName(summed, JSON.parse(own)) }))
    },

    /** Sums the rows of all pages before the requested one, oldest first. */
    sumsBeforePage<Name extends string>(summed: Summed<Name>): Sums<Name> {
      const names = Object.keys(summed).map((name) => `"${name}"`)
      const each = Object.values(summed).map((one, index) => `${one} AS ${names[index]}`)
      const before = `SELECT ${each} ${from} ORDER BY ${order()} LIMIT :skipped`
      const statement = `SELECT ${names.map((name) => `coalesce(sum(${name}), 0)`)} FROM (${before})`
      return byName(summed, rowsOf(statement, names.length, values)[0])
    },
  }
}

export type Selection = ReturnType<typeof select>
