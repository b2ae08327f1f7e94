import { Refusal, text } from './api'
import { currentBookId, defineSchemaWith, sharedSql, sql as bookSql } from './database'
import type { Scope } from './versions'

/** The field that every stored record has. */
export interface Stored {
  id: string
}

type Value = string | number | boolean | null | undefined
/** A filter: fields with their required value, or with an array of allowed values. */
type Match<T> = { [K in keyof (T & Stored)]?: Value | readonly Value[] }

interface Listing<T> {
  match?: Match<T>
  /** A range filter: an indexed field with its lowest and highest value. */
  between?: [field: keyof T & string, from: string, to: string]
  /** Text to find in any of the searched fields. */
  search?: string
  /** The field to sort by. By default, the newest record is first. */
  order?: keyof T & string
  pageNo?: number
  pageSize?: number
}

/** Creates the table, with a generated column for each indexed field, one for all searched fields, and the indexes. */
function defineTable(scope: Scope, name: string, indexes: string[], searched: string[]) {
  const fields = new Set(indexes.flatMap((index) => index.split(',')))
  const searchColumn = searched.join('+')
  // One index covers all filter columns, so that a list reads only the documents that it returns.
  const listColumns = [...new Set([indexes[0], searchColumn, ...fields].join().split(','))].filter(Boolean)
  const listIndex = `"${name}:${listColumns.join()}"`
  const listSource = searchColumn ? `"${name}" INDEXED BY ${listIndex}` : `"${name}"`

  defineSchemaWith(scope, (db) => {
    db.exec(`CREATE TABLE IF NOT EXISTS "${name}" (id INTEGER PRIMARY KEY AUTOINCREMENT, doc TEXT NOT NULL)`)
    const existingColumns = new Set(
      (db.pragma(`table_xinfo("${name}")`) as { name: string }[]).map((column) => column.name),
    )
    for (const field of fields) {
      if (existingColumns.has(field)) continue
      db.exec(
        `ALTER TABLE "${name}" ADD COLUMN "${field}" TEXT AS (coalesce(CAST(doc ->> '$.${field}' AS TEXT), '')) VIRTUAL`,
      )
    }
    if (searchColumn) {
      const texts = searched.map((field) => `coalesce(doc ->> '$.${field}', '')`).join(' || char(10) || ')
      if (!existingColumns.has(searchColumn))
        db.exec(`ALTER TABLE "${name}" ADD COLUMN "${searchColumn}" TEXT AS (lower(${texts})) VIRTUAL`)
      const columns = listColumns.map((column) => `"${column}"`)
      db.exec(`CREATE INDEX IF NOT EXISTS ${listIndex} ON "${name}" (${columns})`)
    }
    for (const index of indexes) {
      const columns = index.split(',').map((field) => `"${field}"`)
      db.exec(`CREATE INDEX IF NOT EXISTS "${name}:${index}" ON "${name}" (${columns})`)
    }
  })

  return { name, fields, searchColumn, listSource }
}

type Layout = ReturnType<typeof defineTable>

/**
 * Characters that users type for one another: keyboards of phones lack ×, and Chinese ones write “ for " and （ for (. In
 * copied names, µ and Ω are often other characters than the Greek letters that keyboards write.
 */
const alike = ['x×*', `"“”″＂`, '(（', ')）', '%％', '\u00b5μΜ', 'ωΩ\u2126']

const varied = /(?![a-wyz])\p{Changes_When_Uppercased}|[×*?["“”″＂()（）%％]/gu

/** The longest part of a search text without such characters. Looking for it first spares slow comparisons. */
export const plainPartOf = (search: string): string =>
  search
    .toLowerCase()
    .split(varied)
    .reduce((longest, part) => (part.length > longest.length ? part : longest), '')

/**
 * A GLOB pattern that finds the text in a lower-case column. SQLite may have made only the letters from A to Z lower case
 * there, and not those in 钢管 Φ20, Ⅱ型 or Öko.
 */
export function patternOf(search: string): string {
  const variants = (one: string) => alike.find((group) => group.includes(one)) ?? one + one.toUpperCase()
  return `*${search.toLowerCase().replace(varied, (one) => `[${variants(one)}]`)}*`
}

function conditionOf<T>(
  { name, fields, searchColumn }: Layout,
  { match = {}, search, between }: Listing<T>,
): [string, string[]] {
  const values: string[] = []
  const conditions = Object.entries(match as Record<string, Value | Value[]>).map(([field, wanted]) => {
    if (field !== 'id' && !fields.has(field)) throw new Error(`${name} has no index of ${field}`)
    const given = [wanted].flat().map((value) => String(value ?? ''))
    values.push(given.length === 1 ? given[0] : JSON.stringify(given))
    // With `json_each` the SQL is the same for any number of values, so the prepared statement is reused.
    return `"${field}" ${given.length === 1 ? '= ?' : 'IN (SELECT value FROM json_each(?))'}`
  })
  if (between) {
    const [field, from, to] = between
    conditions.push(`"${field}" BETWEEN ? AND ?`)
    values.push(from, to)
  }
  if (search) {
    conditions.push(`"${searchColumn}" GLOB ?`)
    values.push(patternOf(search))
  }
  return [conditions.length ? `WHERE ${conditions.join(' AND ')}` : '', values]
}

type Sql = typeof bookSql

function recordOf<T>(row: unknown): (T & Stored) | undefined {
  const { id, doc } = (row ?? {}) as { id?: number; doc?: string }
  return doc ? Object.assign(JSON.parse(doc), { id: String(id) }) : undefined
}

function readers<T extends object>(sql: Sql, layout: Layout) {
  const { name, listSource } = layout
  const table = `"${name}"`
  const where = (listing: Listing<T>) => conditionOf(layout, listing)

  function select(
    { pageNo = 1, pageSize = -1, ...filters }: Listing<T>,
    sorting: string,
    from = table,
  ): (T & Stored)[] {
    const [condition, values] = where(filters)
    const found = `SELECT id FROM ${from} ${condition} ORDER BY ${sorting} LIMIT ? OFFSET ?`
    return sql(`SELECT id, doc FROM "${name}" WHERE id IN (${found}) ORDER BY ${sorting}`)
      .all(...values, pageSize, (pageNo - 1) * Math.max(pageSize, 0))
      .map((row) => recordOf<T>(row)!)
  }

  return {
    get: (id: unknown) => recordOf<T>(sql(`SELECT id, doc FROM "${name}" WHERE id = ?`).get(text(id))),

    /** All matching records, oldest first. */
    find: (match: Match<T> = {}) => select({ match }, 'id'),
    first: (match: Match<T> = {}) => select({ match, pageSize: 1 }, 'id').at(0),

    /** One page of the matching records, with the total count. */
    page(listing: Listing<T>) {
      const { order, pageSize = 10 } = listing
      const [condition, values] = where(listing)
      // Without a filter the table itself is faster: it is already in the order of the ids.
      const source = condition ? listSource : table
      const { total } = sql(`SELECT count(*) AS total FROM ${source} ${condition}`).get(...values) as {
        total: number
      }
      return {
        records: select({ ...listing, pageSize }, order ? `doc ->> '$.${order}', id` : 'id DESC', source),
        total,
        pages: Math.ceil(total / pageSize),
      }
    },

    /** The ids of the matching records, newest first, to page a list without reading all documents. */
    ids({ match, search }: Pick<Listing<T>, 'match' | 'search'>): string[] {
      const [condition, values] = where({ match, search })
      const rows = sql(`SELECT id FROM ${listSource} ${condition} ORDER BY id DESC`).all(...values) as { id: number }[]
      return rows.map(({ id }) => String(id))
    },

    /** The distinct values of an indexed field. */
    valuesOf: (field: keyof T & string) =>
      (sql(`SELECT DISTINCT "${field}" AS value FROM ${table}`).all() as { value: string }[]).map(({ value }) => value),
  }
}

const largestListed = 16_000

/**
 * A collection of JSON documents in one table. Each entry of `indexes` is an index over one or more fields, separated
 * by commas; only indexed fields can be filtered by. The `searched` fields are for substring search.
 */
function documents<T extends object>(scope: Scope, name: string, indexes: string[], searched: (keyof T & string)[]) {
  const sql = scope === 'book' ? bookSql : sharedSql
  const layout = defineTable(scope, name, indexes, searched)

  /** Serialises a record. Searchable records have a size limit, since lists return up to a thousand of them. */
  function serialised(doc: T): string {
    const document = JSON.stringify({ ...doc, id: undefined })
    if (searched.length && document.length > largestListed)
      throw new Refusal(`一条记录的内容不能超过${largestListed}个字，请减少内容`)
    return document
  }

  const records = readers<T>(sql, layout)
  return {
    ...records,

    add(doc: T): T & Stored {
      const { lastInsertRowid } = sql(`INSERT INTO "${name}" (doc) VALUES (?)`).run(serialised(doc))
      return { ...doc, id: String(lastInsertRowid) }
    },

    /** Updates the given fields of a record. */
    change(id: string, changes: Partial<T>): T & Stored {
      const changed = { ...records.get(id)!, ...changes, id }
      sql(`UPDATE "${name}" SET doc = ? WHERE id = ?`).run(serialised(changed), id)
      return changed
    },

    remove: (match: Match<T>) => {
      const [condition, values] = conditionOf<T>(layout, { match })
      if (!condition) throw new Error(`Nothing says which records of ${name} to remove`)
      sql(`DELETE FROM "${name}" ${condition}`).run(...values)
    },
  }
}

export type Collection<T extends object> = ReturnType<typeof documents<T>>

/** A collection in the database of the current account book. */
export const collection = <T extends object>(
  name: string,
  indexes: string[] = [],
  searched: (keyof T & string)[] = [],
) => documents<T>('book', name, indexes, searched)

/** A collection in the shared database, outside any account book. */
export const sharedCollection = <T extends object>(
  name: string,
  indexes: string[] = [],
  searched: (keyof T & string)[] = [],
) => documents<T>('shared', name, indexes, searched)

/** Restricts a shared collection to the records of the current account book, for reading and writing. */
export function ofCurrentBook<T extends { hmxAccountBookId: string }>(all: Collection<T>) {
  const withBook = <Fields extends object>(fields: Fields) => ({ ...fields, hmxAccountBookId: currentBookId() })
  const first = (match: Match<T> = {}) => all.first(withBook(match))
  const get = (id: unknown) => first({ id: text(id) } as Match<T>)
  return {
    get,
    first,
    find: (match: Match<T> = {}) => all.find(withBook(match)),
    add: (doc: Omit<T, 'hmxAccountBookId'>) => all.add(withBook(doc) as T),
    change: (id: string, changes: Partial<T>) => all.change(get(id)!.id, withBook(changes)),
    remove: (match: Match<T>) => all.remove(withBook(match)),
  }
}
