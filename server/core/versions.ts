import type Database from 'libsql'
import { rmSync } from 'node:fs'
import { parseWellFormed } from './wellFormed'

/** Database migrations. Each database stores its schema version in `user_version`. */

export type Scope = 'shared' | 'book'

/** Replaces the half characters in all documents, which were once stored as they came. */
export function repairTexts(database: Database.Database): void {
  const tables = database
    .prepare("SELECT one.name FROM sqlite_master AS one, pragma_table_info(one.name) AS field WHERE field.name = 'doc'")
    .all() as { name: string }[]
  for (const { name } of tables) {
    const change = database.prepare(`UPDATE "${name}" SET doc = ? WHERE id = ?`)
    const found = database.prepare(`SELECT id, doc FROM "${name}" WHERE instr(doc, '\\ud')`)
    for (const { id, doc } of found.all() as { id: number; doc: string }[])
      change.run(JSON.stringify(parseWellFormed(doc)), id)
  }
}

/**
 * The steps that migrate each schema version to the next; the first entry leads from version 1 to 2. A step consists of
 * SQL statements, or is a function. New tables and indexes need none: they are created whenever a database is opened.
 */
export const upgrades: Record<Scope, (string | ((database: Database.Database) => void))[]> = {
  shared: [repairTexts],
  book: [
    // Stock movements have other indexes now. They are created when the database is opened.
    'DROP INDEX movement_order; DROP INDEX IF EXISTS movement_posting',
    // Lines have a column for their unit, by which the last price of a unit is found.
    `ALTER TABLE line ADD COLUMN unit TEXT NOT NULL DEFAULT '';
     CREATE TEMP TABLE line_unit (id INTEGER PRIMARY KEY, unit TEXT NOT NULL);
     INSERT INTO line_unit SELECT one.value ->> 'id', one.value ->> 'unit_id' FROM bill_lines, json_each(doc) AS one
       WHERE one.value ->> 'unit_id' IS NOT NULL;
     UPDATE line SET unit = line_unit.unit FROM line_unit WHERE line_unit.id = line.id;
     DROP TABLE line_unit`,
    // The movements of a goods are found in their order, without sorting all of them.
    'DROP INDEX IF EXISTS movement_order',
    repairTexts,
  ],
}

/** The database has an unknown schema version, usually that of a newer program. */
export class ForeignData extends Error {}

/** Migrates a database to the latest schema version, in one transaction and after a backup. Refuses newer databases. */
export function bringUpToDate(database: Database.Database, scope: Scope, file: string, createTables: () => void): void {
  const latest = upgrades[scope].length + 1
  const [{ user_version: storedVersion }] = database.pragma('user_version') as { user_version: number }[]
  const isNew = !database.prepare('SELECT name FROM sqlite_master').all().length
  const version = isNew ? latest : storedVersion
  if (version < 1 || version > latest) throw new ForeignData()
  if (version < latest) {
    const copy = `${file}.version-${version}`
    rmSync(copy, { force: true })
    database.prepare('VACUUM INTO ?').run(copy)
  }
  database.transaction(() => {
    for (const step of upgrades[scope].slice(version - 1))
      if (typeof step === 'string') database.exec(step)
      else step(database)
    createTables()
    if (storedVersion !== latest) database.exec(`PRAGMA user_version = ${latest}`)
  })()
}
