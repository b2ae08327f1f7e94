import { closeSync, fsyncSync, openSync, renameSync, rmSync } from 'node:fs'
import { afterTransaction, executeOutside, fileInBook, sql, withinBackup } from './database'

/** Backing up, emptying and restoring the current account book. */

const excludedTables = new Set<string>()

/** Excludes tables, such as settings and departments, from reset and restore. */
export const keepThroughReset = (...tables: string[]) => tables.forEach((table) => excludedTables.add(table))

const keptWhenEmptied = new Set<string>()

/**
 * Keeps the counters of a reset book, so that no id is used twice: a page that was left open must not reach another
 * record. A restore replaces them like all other tables.
 */
export const countOnAfterReset = (table: string) => void keptWhenEmptied.add(table)

const names = (rows: unknown[]) => (rows as { name: string }[]).map(({ name }) => name)

const tables = () =>
  names(sql("SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'").all()).filter(
    (table) => !excludedTables.has(table),
  )

const deletionOf = (table: string) => `DELETE FROM main."${table}"`

const quoted = (path: string) => `'${path.replaceAll("'", "''")}'`

function flush(path: string): void {
  const file = openSync(path, 'r+')
  fsyncSync(file)
  closeSync(file)
}

const remove = (...files: string[]) => files.forEach((file) => rmSync(file, { force: true }))

/** Backs up the book to a file beside it. */
function backUp(backupFile: string): void {
  // If the server stops meanwhile, this file remains until the next backup.
  const unfinished = fileInBook('unfinished-backup.db')
  const removeUnfinished = () => remove(unfinished, `${unfinished}-journal`)
  removeUnfinished()
  try {
    executeOutside(`VACUUM INTO ${quoted(unfinished)}`)
    flush(unfinished)
    renameSync(unfinished, backupFile)
  } finally {
    removeUnfinished()
  }
}

/** Backs up the book. Then `finish` gets the name of the backup; if it fails, the backup is deleted. */
export function withBackup<T>(purpose: string, finish: (name: string) => T): Promise<T> {
  return afterTransaction(() => {
    const name = `${purpose}-${Date.now()}.db`
    const backupFile = fileInBook(name)
    try {
      backUp(backupFile)
      return finish(name)
    } catch (error) {
      remove(backupFile)
      throw error
    }
  })
}

export const emptyBook = () =>
  tables()
    .filter((table) => !keptWhenEmptied.has(table))
    .forEach((table) => sql(deletionOf(table)).run())

/** A query for the quoted column names of a table. Only `table_xinfo` includes generated columns. */
const columnQuery = (information: 'table_info' | 'table_xinfo') =>
  `SELECT '"' || name || '"' AS name FROM pragma_${information}(?)`

/** Replaces the data of the book with that of a backup, in one transaction. */
export function restoreBook<T>(backup: string, finish: () => T): Promise<T> {
  return afterTransaction(() => {
    const backupFile = fileInBook(backup)
    const copyStatements = withinBackup(backupFile, (database) =>
      tables().map((table) => {
        const columns = String(names(sql(columnQuery('table_info')).all(table)))
        const backupColumns = String(names(database.prepare(columnQuery('table_xinfo')).all(table)))
        // Without a list of columns SQLite copies whole rows, three times as fast. Generated columns need the list.
        return columns === backupColumns
          ? `INSERT INTO main."${table}" SELECT * FROM backup."${table}"`
          : `INSERT INTO main."${table}" (${columns}) SELECT ${columns} FROM backup."${table}"`
      }),
    )
    const copy = ['BEGIN', ...tables().map(deletionOf), ...copyStatements, 'COMMIT'].join(';')
    executeOutside(`ATTACH ${quoted(backupFile)} AS backup;${copy}`)
    return finish()
  })
}
