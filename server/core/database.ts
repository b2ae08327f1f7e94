import Database from 'libsql'
import { closeSync, existsSync, fsyncSync, mkdirSync, openSync, renameSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Refusal } from './api'
import { bringUpToDate, ForeignData, type Scope } from './versions'

/**
 * Each account book is a database of its own; what belongs to no book lies in one more, the shared one.
 * Work is let into one book, and statements reach only that one.
 */

interface Connection {
  database: Database.Database
  statements: Map<string, Database.Statement>
}

type Layout = (database: Database.Database) => void

const layouts: Record<Scope, Layout[]> = { shared: [], book: [] }
const openBooks = new Map<string, Connection>()

/** Without a folder, everything is kept in memory. */
let folder: string | undefined
let shared: Connection | undefined
let entered: string | undefined
/** The databases that the running transaction has touched, each with the rows that had been written before. */
let touched: Map<Connection, number> | undefined
let followUps: (() => void)[] = []
const endings: ((kept: boolean) => void)[] = []

/** Lays out tables in every database of the scope, those that are open already among them. */
export function defineSchemaWith(scope: Scope, layout: Layout): void {
  layouts[scope].push(layout)
  for (const connection of scope === 'book' ? openBooks.values() : [shared]) if (connection) layout(connection.database)
}

/** The tables and indexes of every account book, as CREATE … IF NOT EXISTS. */
export const defineSchema = (statements: string) => defineSchemaWith('book', (database) => database.exec(statements))

/** What a user can be told of a failure that lies in his data or on the disk, and not in the program. */
export function faultOfData(error: unknown): string | undefined {
  const { code } = Object(error) as { code?: string }
  if (error instanceof ForeignData) return '这个账套的数据来自更新的版本，请先升级服务器'
  if (/^SQLITE_(NOTADB|CORRUPT)/.test(code ?? '')) return '这个账套的数据文件已损坏，请用备份恢复'
  if (/^(SQLITE_FULL|ENOSPC|EDQUOT)/.test(code ?? '')) return '服务器的磁盘已满，这次操作没有保存，请清理磁盘后重试'
}

function connect(scope: Scope, file = ':memory:'): Connection {
  const database = new Database(file)
  try {
    bringUpToDate(database, scope, file, () => layouts[scope].forEach((layout) => layout(database)))
  } catch (error) {
    database.close()
    throw error
  }
  database.pragma('journal_mode = WAL')
  database.pragma('synchronous = FULL')
  // A long bill writes half of the usual 1,000 pages, and every second one would wait for the log to be copied.
  database.pragma('wal_autocheckpoint = 5000')
  // A replay of costs and the sums of a year work on more than the usual 2 MB, and would else go through the disk.
  database.pragma('cache_size = -32000')
  database.pragma('temp_store = MEMORY')
  return { database, statements: new Map() }
}

export function openDatabase(dataFolder?: string): void {
  for (const connection of [shared, ...openBooks.values()]) connection?.database.close()
  openBooks.clear()
  shared = entered = undefined
  folder = dataFolder
  if (folder) mkdirSync(folder, { recursive: true })
  shared = connect('shared', folder && join(folder, 'stockbook.db'))
}

/** Where the files of a server without a data folder go. */
const scratchFolder = join(tmpdir(), 'stockbook')
export const dataFolder = () => folder ?? scratchFolder

const bookFolder = (id: string) => join(folder!, 'books', id)
const bookFile = (id: string) => join(bookFolder(id), 'book.db')

export function removeBookData(id: string): void {
  openBooks.get(id)?.database.close()
  openBooks.delete(id)
  if (folder) rmSync(bookFolder(id), { recursive: true, force: true })
}

export function createBookData(id: string): void {
  openBooks.get(id)?.database.close()
  // What lies there is of a book that never came to be, or of one that the shared database has forgotten.
  if (folder && existsSync(bookFolder(id))) renameSync(bookFolder(id), `${bookFolder(id)}-unknown-${Date.now()}`)
  if (folder) mkdirSync(bookFolder(id), { recursive: true })
  openBooks.set(id, connect('book', folder && bookFile(id)))
}

export function currentBookId(): string {
  if (!entered) throw new Error('No account book has been entered')
  return entered
}

function currentBook(): Connection {
  const id = currentBookId()
  if (!openBooks.has(id)) {
    // An empty file would be taken for a new book.
    if (!folder || !statSync(bookFile(id), { throwIfNoEntry: false })?.size)
      throw new Refusal('这个账套的数据文件不存在，请用备份恢复')
    openBooks.set(id, connect('book', bookFile(id)))
  }
  return openBooks.get(id)!
}

/** For a program that works in one book from here on, as a test does. */
export function enterBook(id: string): void {
  entered = id
}

/** The book is left when the work returns: what runs after an `await` is in no book. */
export function withinBook<T>(id: string | undefined, work: () => T): T {
  const before = entered
  entered = id
  try {
    return work()
  } finally {
    entered = before
  }
}

/** Stands for the running transaction, so that something can be kept for as long as that lasts. */
export const runningTransaction = (): object | undefined => touched

/** For what many steps of a request ask for while none of them changes it: it is worked out once for all of them. */
export function onceInTransaction<T>(work: () => T): () => T {
  const known = new WeakMap<object, T>()
  return () => {
    if (!touched) return work()
    if (!known.has(touched)) known.set(touched, work())
    return known.get(touched)!
  }
}

const rowsWritten = (connection: Connection) =>
  (prepared(connection, 'SELECT total_changes() AS count').get() as { count: number }).count

/** Whether the running transaction has changed anything. */
export const hasWritten = () => [...touched!].some(([connection, before]) => rowsWritten(connection) > before)

/** For rows that only keep what could be worked out again: writing them changes nothing of the book. */
export function withoutChanging(work: () => void): void {
  const book = currentBook()
  const before = rowsWritten(book)
  work()
  touched?.set(book, touched.get(book)! + rowsWritten(book) - before)
}

/** For what cannot be taken back: it happens once the running transaction is kept. */
export const afterCommit = (work: () => void) => void followUps.push(work)

/** For what no transaction can do or undo: it happens once the running one has ended, whether that is kept or not. */
const afterTransaction = (work: (kept: boolean) => void) => void endings.push(work)

function prepared(connection: Connection, text: string): Database.Statement {
  const { database, statements } = connection
  if (touched && !touched.has(connection)) {
    database.exec('BEGIN')
    touched.set(connection, 0).set(connection, rowsWritten(connection))
  }
  if (!statements.has(text)) statements.set(text, database.prepare(text))
  return statements.get(text)!
}

/** A statement over the current account book; it is prepared once. */
export const sql = (text: string) => prepared(currentBook(), text)
export const sharedSql = (text: string) => prepared(shared!, text)

/**
 * All of the work is kept, or nothing of it. Inside another transaction it is part of that one.
 * Books are kept before the shared database, which therefore never names what is not there.
 */
export function transaction<T>(work: () => T): T {
  if (touched) return work()
  const connections = (touched = new Map<Connection, number>())
  let kept = false
  try {
    const result = work()
    const books = [...connections.keys()].filter((connection) => connection !== shared)
    for (const { database } of connections.has(shared!) ? [...books, shared!] : books) database.exec('COMMIT')
    touched = undefined
    kept = true
    followUps.forEach((followUp) => followUp())
    return result
  } catch (error) {
    for (const { database, statements } of connections.keys()) {
      if (database.inTransaction) database.exec('ROLLBACK')
      // A statement that has failed would fail again, whatever it is asked.
      if (!(error instanceof Refusal)) statements.clear()
    }
    throw error
  } finally {
    touched = undefined
    followUps = []
    endings.splice(0).forEach((ending) => ending(kept))
  }
}

/** Copies the current book, as it was last kept, into a file beside it, and answers the name of the file. */
export function copyBook(purpose: string): string {
  if (!folder) throw new Refusal('这台服务器的数据不在文件中，无法备份')
  const [id, name] = [currentBookId(), `${purpose}-${Date.now()}.db`]
  const copy = join(bookFolder(id), name)
  afterTransaction((kept) => kept || [copy, `${copy}-journal`].forEach((file) => rmSync(file, { force: true })))
  const reader = new Database(bookFile(id))
  try {
    reader.prepare('VACUUM INTO ?').run(copy)
  } finally {
    reader.close()
  }
  const written = openSync(copy, 'r+')
  fsyncSync(written)
  closeSync(written)
  return name
}

/** Lets statements over the current book read one of its copies, which is brought up to date first. */
export function withCopy(name: string, work: (schema: string) => void): void {
  const file = join(bookFolder(currentBookId()), name)
  if (!existsSync(file)) throw new Refusal('备份文件已不存在')
  connect('book', file).database.close()
  const { database } = currentBook()
  const schema = `copy${Date.now()}`
  database.prepare(`ATTACH ? AS ${schema}`).run(file)
  afterTransaction(() => database.exec(`DETACH ${schema}`))
  work(schema)
}
