import { open, rename, rm } from 'node:fs/promises'
import { fileInBook, inBackground, sql, withinBackup } from './database'

/** Backing up, emptying and restoring the current account book. */

const excludedTables = new Set<string>()

/** Excludes tables, such as settings and departments, from reset and restore. */
export const keepThroughReset = (...tables: string[]) => tables.forEach((table) => excludedTables.add(table))

const names = (rows: unknown[]) => (rows as { name: string }[]).map(({ name }) => name)

const tables = () =>
  names(sql("SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'").all()).filter(
    (table) => !excludedTables.has(table),
  )

const deleteStatements = () => tables().map((table) => `DELETE FROM main."${table}"`)

const quoted = (path: string) => `'${path.replaceAll("'", "''")}'`

async function flush(path: string): Promise<void> {
  const file = await open(path, 'r+')
  await file.sync().finally(() => file.close())
}

const remove = (files: string[]) => Promise.all(files.map((file) => rm(file, { force: true })))

/** Backs up the book to a file beside it. Then `finish` gets its name; if it fails, the backup is deleted. */
export async function withBackup<T>(purpose: string, finish: (name: string) => T): Promise<T> {
  const name = `${purpose}-${Date.now()}.db`
  const backupFile = fileInBook(name)
  // If the server stops meanwhile, this file remains until the next backup.
  const unfinished = fileInBook('unfinished-backup.db')
  const removeUnfinished = () => remove([unfinished, `${unfinished}-journal`])
  async function write(run: (statements: string) => Promise<void>) {
    await removeUnfinished()
    try {
      await run(`VACUUM INTO ${quoted(unfinished)}`)
      await flush(unfinished)
      await rename(unfinished, backupFile)
    } finally {
      await removeUnfinished()
    }
  }
  try {
    return await inBackground(write, () => finish(name))
  } catch (error) {
    await remove([backupFile])
    throw error
  }
}

export const emptyBook = () => deleteStatements().forEach((statement) => sql(statement).run())

/** Replaces the data of the book with that of a backup, in one transaction. */
export function restoreBook<T>(backup: string, finish: () => T): Promise<T> {
  const backupFile = fileInBook(backup)
  const copyStatements = withinBackup(backupFile, (database) =>
    tables().map((table) => {
      const columns = String(names(sql(`SELECT '"' || name || '"' AS name FROM pragma_table_info(?)`).all(table)))
      const backupColumns = database.prepare(`SELECT '"' || name || '"' AS name FROM pragma_table_xinfo(?)`).all(table)
      // Without a list of columns SQLite copies whole rows, three times as fast. Generated columns need the list.
      return columns === String(names(backupColumns))
        ? `INSERT INTO main."${table}" SELECT * FROM backup."${table}"`
        : `INSERT INTO main."${table}" (${columns}) SELECT ${columns} FROM backup."${table}"`
    }),
  )
  const statements = [
    `ATTACH ${quoted(backupFile)} AS backup`,
    'BEGIN',
    ...deleteStatements(),
    ...copyStatements,
    'COMMIT',
  ].join(';')
  return inBackground((run) => run(statements), finish)
}
