import type Database from 'libsql'
import { rmSync } from 'node:fs'

/** Data bears the version of its tables. */

export type Scope = 'shared' | 'book'

/**
 * The statements that lead from each version to the next, beginning with those from version 1 to 2.
 * New tables and indexes need none: they are laid out whenever a database is opened.
 */
export const upgrades: Record<Scope, string[]> = {
  shared: [],
  book: [
    // Movements are read in the order of their postings. The index is laid out anew.
    'DROP INDEX movement_order',
  ],
}

/** The data was written by a program whose tables this one does not know. */
export class ForeignData extends Error {}

/** Older data is copied first, and then changed in one transaction. Newer data is left alone. */
export function bringUpToDate(database: Database.Database, scope: Scope, file: string, layOut: () => void): void {
  const latest = upgrades[scope].length + 1
  const [{ user_version: written }] = database.pragma('user_version') as { user_version: number }[]
  const isNew = !database.prepare('SELECT name FROM sqlite_master').all().length
  const version = isNew ? latest : written
  if (version < 1 || version > latest) throw new ForeignData()
  if (version < latest) {
    const copy = `${file}.version-${version}`
    rmSync(copy, { force: true })
    database.prepare('VACUUM INTO ?').run(copy)
  }
  database.transaction(() => {
    upgrades[scope].slice(version - 1).forEach((statements) => database.exec(statements))
    layOut()
    if (written !== latest) database.exec(`PRAGMA user_version = ${latest}`)
  })()
}
