import Database from 'libsql'
import { existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'

export let db: Database.Database

/** Called with each database that is opened, to lay out its tables. */
const layouts: (() => void)[] = []

/** Lays out tables now, if the database is open, and in every database that is opened later. */
export function layOut(create: () => void): void {
  layouts.push(create)
  if (db) create()
}

function open(file: string): void {
  db = new Database(file)
  db.pragma('journal_mode = WAL')
  db.pragma('synchronous = FULL')
  statements.clear()
  // In one transaction: each on its own would wait for the disk.
  transaction(() => layouts.forEach((create) => create()))
}

function columns(): string[] {
  const all = sql(
    `SELECT t.name || '.' || c.name AS name FROM sqlite_master t, pragma_table_xinfo(t.name) c WHERE t.type = 'table'`,
  ).all() as { name: string }[]
  return all.map(({ name }) => name)
}

/** The data was written with other tables than this version works with. */
export class ForeignData extends Error {}

function openFile(file: string): void {
  const known = existsSync(file)
  if (!known) return open(file)
  open(':memory:')
  const needed = columns()
  try {
    open(file)
    const there = new Set(columns())
    if (needed.every((column) => there.has(column))) return
  } catch (error) {
    // An index over a column that is not there.
    if (!String(error).includes('no such column')) throw error
  }
  throw new ForeignData()
}

export function openDatabase(folder?: string): void {
  if (!folder) return open(':memory:')
  mkdirSync(folder, { recursive: true })
  openFile(join(folder, 'stockbook.db'))
}

const statements = new Map<string, Database.Statement>()

/** A statement is prepared once. */
export function sql(text: string): Database.Statement {
  const known = statements.get(text) ?? db.prepare(text)
  statements.set(text, known)
  return known
}

/** All of the work is kept, or nothing of it. Inside another transaction it is part of that one. */
export function transaction<T>(work: () => T): T {
  return db.inTransaction ? work() : db.transaction(work)()
}
