import { copyBook, sql, withCopy } from './database'

/** Emptying the current account book and filling it again from a copy; each is one transaction of the book. */

const lasting = new Set<string>()

/** Tables of settings and of the staff, which neither a reset nor a restore touches. */
export const keepThroughReset = (...tables: string[]) => tables.forEach((table) => lasting.add(table))

const names = (query: string, ...values: string[]) =>
  (sql(query).all(...values) as { name: string }[]).map(({ name }) => name)

const tables = () =>
  names("SELECT name FROM main.sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'").filter(
    (table) => !lasting.has(table),
  )

const empty = () => tables().forEach((table) => sql(`DELETE FROM main."${table}"`).run())

/** Answers the name of the copy that was made before. */
export function emptyBook(): string {
  const copy = copyBook('before-reset')
  empty()
  return copy
}

export function restoreBook(copy: string): void {
  withCopy(copy, (schema) => {
    empty()
    for (const table of tables()) {
      const columns = names("SELECT name FROM pragma_table_info(?, 'main')", table).map((name) => `"${name}"`)
      sql(`INSERT INTO main."${table}" (${columns}) SELECT ${columns} FROM ${schema}."${table}"`).run()
    }
  })
}
