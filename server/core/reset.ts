import { copyBook, sql, withCopy } from './database'

/** Resetting the current account book, and restoring it from a backup. Callers run each in a transaction. */

const lasting = new Set<string>()

/** Excludes tables, such as settings and departments, from reset and restore. */
export const keepThroughReset = (...tables: string[]) => tables.forEach((table) => lasting.add(table))

const names = (query: string, ...values: string[]) =>
  (sql(query).all(...values) as { name: string }[]).map(({ name }) => name)

const tables = () =>
  names("SELECT name FROM main.sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'").filter(
    (table) => !lasting.has(table),
  )

const empty = () => tables().forEach((table) => sql(`DELETE FROM main."${table}"`).run())

/** Deletes the data of the book after a backup, and returns the file name of the backup. */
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
