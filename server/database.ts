import Database from 'libsql'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'

export let db: Database.Database

/** Called with each database that is opened, to lay out its tables. */
const layouts: (() => void)[] = []

/** Lays out tables now, if the database is open, and in every database that is opened later. */
export function layOut(create: () => void): void {
  layouts.push(create)
  if (db) create()
}

export function openDatabase(folder?: string): void {
  if (folder) mkdirSync(folder, { recursive: true })
  db = new Database(folder ? join(folder, 'stockbook.db') : ':memory:')
  db.pragma('journal_mode = WAL')
  db.pragma('synchronous = FULL')
  statements.clear()
  // In one transaction: each on its own would wait for the disk.
  transaction(() => layouts.forEach((create) => create()))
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
