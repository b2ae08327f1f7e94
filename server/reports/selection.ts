import { billStatus, execution } from '@rules/bill/types'
import { sql } from '../core/database'
import { opening } from '../ledger/postings'
import { carriers } from '../records/carriers'
import { goods } from '../records/goods'
import { partners } from '../records/partners'
import { handlersNamed, type Among, type Asked } from './asked'
import { billHeads, billLines, type Source } from './sources'

/** The rows of a table that a report is asked for: counted, summed, grouped or listed. */

/** What a search looks through: the texts of a bill, or the names of what a row is about. */
type Searched = 'bill' | 'partner' | 'goods' | 'handler' | 'carrier'

export interface Scope {
  /** Further conditions. These and all sums may name what is asked, and the values, as in `date < :from`. */
  where?: readonly (string | false)[]
  values?: Record<string, unknown>
  search?: readonly Searched[]
  /** A further condition by which a search finds a row. */
  alsoFound?: string
  /** The rows before the time count as well, as they do for a balance; see `beforeTime`. */
  withEarlier?: boolean
  /** Red-reversed bills and their opposites count, unless the request hides them. */
  withReversed?: boolean
}

/** SQL for each row of the table, by the name of its sum. */
export type Summed<Name extends string> = Record<Name, string>
export type Sums<Name extends string> = Record<Name, number>

/** A row as the table holds it. Figures are in the units of the ledger. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any -- Each table has columns of its own.
export type Found = Record<string, any>

type Column = keyof Source['columns']

export const finders = {
  partner: (search: string) => partners.ids({ search }),
  goods: (search: string) => goods.ids({ search }),
  handler: handlersNamed,
  carrier: (search: string) => carriers.ids({ search }),
}

/** What the books began with lies before every time, whenever it was entered. */
export const beforeTime = `(date < :from OR kind = ${opening})`
export const sinceBeginning = `kind <> ${opening}`

const oneOf = (name: string) => (column: string) => `${column} IN (SELECT value FROM json_each(:${name}))`
/** For the parts of a source's own rows: the database narrows by a list only after it has put them together. */
export const ifAsked = (name: keyof Among, column: string) => `(:${name} IS NULL OR ${oneOf(name)(column)})`

const anyOf = (conditions: string[]) => `(${conditions.join(' OR ') || 0})`

/** A condition on a column of the source, or else on that of its bill or of the bill's lines. */
function on(source: Source, name: Column, test: (column: string) => string): string[] {
  const direct = ({ columns }: Source) => anyOf([columns[name]!].flat().map(test))
  if (source.columns[name]) return [direct(source)]
  const other = [billHeads, billLines].find(({ columns }) => columns[name])
  return source.bill && other
    ? [`${source.bill} IN (SELECT ${other.bill} FROM ${other.table} WHERE ${direct(other)})`]
    : []
}

/** What a row has for one of the columns, though only its bill may know it. */
export function columnOf({ table, bill, columns }: Source, name: Column): string {
  const [own] = [columns[name] ?? []].flat()
  return own ?? `(SELECT ${[billHeads.columns[name]].flat()[0]} FROM bill WHERE bill.id = ${table}.${bill})`
}

const ids = ['partner', 'goods', 'storehouse', 'handler', 'department', 'carrier', 'account'] satisfies (keyof Among)[]

function inWorkplace({ table, columns, placedByBill }: Source): string[] {
  if (!placedByBill) return [columns.storehouse ?? []].flat().map((one) => `${one} = '' OR ${oneOf('workplace')(one)}`)
  const own = inWorkplace(billHeads).join(') AND (')
  return [`NOT EXISTS (SELECT 1 FROM bill INDEXED BY bill_place WHERE bill.id = ${table}.bill AND NOT ((${own})))`]
}

function narrowing(source: Source, asked: Asked, { withEarlier, withReversed }: Scope): (string | false)[] {
  const { columns, keepsReversed } = source
  // Codes stand in the statement, so that one kind comes in its order from the index.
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

/** The texts of a bill name all its goods, so that a row of one goods is found only by the bill's number. */
function ofBillsWith(source: Source, search: string): string[] {
  if (source === billHeads) return ['instr(search, :search)']
  if (!source.columns.goods) return ['bill IN (SELECT id FROM bill WHERE instr(search, :search))']
  return /^[a-z\d]+$/.test(search) ? on(source, 'number', (number) => `instr(${number}, upper(:search))`) : []
}

function searching(source: Source, { search }: Asked, { search: searched, alsoFound }: Scope) {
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

/** One JSON text passes from the database many times faster than its rows would one by one. */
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

/** Where the rows are found, as SQL: all at once, and part by part. */
function clausesOf(source: Source, asked: Asked, scope: Scope) {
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

export function select(source: Source, asked: Asked, scope: Scope = {}) {
  const { from, fromParts, values } = clausesOf(source, asked, scope)
  const order = (direction = '') => ['date', ...source.sequence].map((column) => column + direction)

  /** Aggregates of any kind, such as `count(DISTINCT bill)`. */
  const figures = <Name extends string>(aggregates: Summed<Name>) => {
    const each = Object.values<string>(aggregates)
    return byName(aggregates, rowsOf(`SELECT ${each} ${from}`, each.length, values)[0])
  }

  return {
    figures,

    /** Part by part, which spares the database putting the rows together. */
    count(): number {
      const counts = fromParts.map((part) => `(SELECT count(*) ${part})`)
      return rowsOf(`SELECT ${counts.join(' + ')}`, 1, values)[0][0]
    },

    sums<Name extends string>(summed: Summed<Name>): Sums<Name> {
      const each = summing(summed)
      return byName(summed, each.length ? rowsOf(`SELECT ${each} ${from}`, each.length, values)[0] : [])
    },

    /** The sums for each value of the key, of all values or only of the named ones. Several columns are joined by commas. */
    groups<Name extends string>(by: string | string[], summed: Summed<Name>, only?: string[]): Map<string, Sums<Name>> {
      const key = [by].flat().join(" || ',' || ")
      const each = [key, ...summing(summed)]
      const statement = `SELECT ${each} ${from} ${only ? `AND ${oneOf('only')(key)}` : ''} GROUP BY ${by}`
      const rows = rowsOf(statement, each.length, { ...values, only })
      return new Map(rows.map(([id, ...sums]) => [String(id ?? ''), byName(summed, sums)]))
    },

    /** The asked page, newest first, with what each row adds to the sums. */
    page<Name extends string>(summed: Summed<Name>, oldestFirst = false): { found: Found; own: Sums<Name> }[] {
      const each = Object.values(summed).map((one) => `coalesce(${one}, 0)`)
      const page = `SELECT * ${from} ORDER BY ${order(oldestFirst ? '' : ' DESC')} LIMIT :pageSize OFFSET :skipped`
      const statement = `SELECT *, json_array(${each}) AS own FROM (${page}) AS ${source.table}`
      const rows = sql(statement).all(bound(statement, values)) as Found[]
      return rows.map(({ own, ...found }) => ({ found, own: byName(summed, JSON.parse(own)) }))
    },

    /** What the pages before the asked one come to, where the oldest rows come first. */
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
