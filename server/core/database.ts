import Database from 'libsql'
import { existsSync, mkdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Refusal } from './api'
import { requireFree } from './busyBooks'
import { endTimeLimit, moveIfLong, requireWritable } from './longWork'
import { bringUpToDate, ForeignData, type Scope } from './versions'

/**
 * SQLite databases: one for each account book, and a shared one for users, sessions and the list of books.
 * `withinBook` selects the current book, and SQL statements reach only that one.
 */

interface Connection {
  database: Database.Database
  statements: Map<string, Database.Statement>
}

type Layout = (database: Database.Database) => void

const layouts: Record<Scope, Layout[]> = { shared: [], book: [] }
const openBooks = new Map<string, Connection>()

/** The data folder. Without one, all databases are in memory, as in tests. */
let folder: string | undefined
let shared: Connection | undefined
let currentId: string | undefined
/** The databases in the current transaction, each with its `total_changes()` at the beginning. */
let transactionStarts: Map<Connection, number> | undefined
const commitActions: (() => void)[] = []

/** Registers a function that creates tables in every database of the scope, including those already open. */
export function defineSchemaWith(scope: Scope, layout: Layout): void {
  layouts[scope].push(layout)
  for (const connection of scope === 'book' ? openBooks.values() : [shared]) if (connection) layout(connection.database)
}

/** Defines tables and indexes for all account books, as CREATE … IF NOT EXISTS statements. */
export const defineSchema = (statements: string) => defineSchemaWith('book', (database) => database.exec(statements))

/** Whether an error means that this machine does not let the server write to its data. */
export function isReadOnly(error: unknown): boolean {
  const { code = '', rawCode = 0 } = Object(error) as { code?: string; rawCode?: number }
  // The lowest byte is the kind of an SQLite error: 8 for read-only data, 14 for a file that cannot be opened.
  return [8, 14].includes(rawCode & 255) || /^(EACCES|EPERM|EROFS)$/.test(code)
}

/** The message for the user if an error comes from the data or the disk, not from the program. */
export function faultOfData(error: unknown): string | undefined {
  const { code } = Object(error) as { code?: string }
  if (error instanceof ForeignData) return '这个账套的数据来自更新的版本，请先升级服务器'
  if (/^SQLITE_(NOTADB|CORRUPT)/.test(code ?? '')) return '这个账套的数据文件已损坏，请用备份恢复'
  if (/^(SQLITE_FULL|ENOSPC|EDQUOT)/.test(code ?? '')) return '服务器的磁盘已满，这次操作没有保存，请清理磁盘后重试'
  if (isReadOnly(error)) return '服务器没有写入数据文件夹的权限，这次操作没有保存，请检查文件夹的权限'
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
  // A long bill writes 500 pages. With the default of 1,000, every second one would wait for a WAL checkpoint.
  database.pragma('wal_autocheckpoint = 5000')
  // After a reset or restore, the WAL is as large as the account book.
  database.pragma('journal_size_limit = 50000000')
  // Recalculating costs and yearly reports need more than the default cache of 2 MB, and would else read from disk.
  database.pragma('cache_size = -32000')
  database.pragma('temp_store = MEMORY')
  return { database, statements: new Map() }
}

export function openDatabase(dataFolder?: string): void {
  for (const connection of [shared, ...openBooks.values()]) connection?.database.close()
  openBooks.clear()
  shared = currentId = undefined
  folder = dataFolder
  if (folder) mkdirSync(folder, { recursive: true })
  shared = connect('shared', folder && join(folder, 'stockbook.db'))
}

/** The folder for uploaded files when the databases are in memory. */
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
  // An existing folder is left from a failed creation, or from a book that the shared database no longer lists.
  if (folder && existsSync(bookFolder(id))) renameSync(bookFolder(id), `${bookFolder(id)}-unknown-${Date.now()}`)
  if (folder) mkdirSync(bookFolder(id), { recursive: true })
  openBooks.set(id, connect('book', folder && bookFile(id)))
}

export function currentBookId(): string {
  if (!currentId) throw new Error('No account book has been entered')
  return currentId
}

function currentBook(): Connection {
  const id = currentBookId()
  if (!openBooks.has(id)) {
    // SQLite would create a missing file, and the book would look new and empty.
    if (!folder || !statSync(bookFile(id), { throwIfNoEntry: false })?.size)
      throw new Refusal('这个账套的数据文件不存在，请用备份恢复')
    openBooks.set(id, connect('book', bookFile(id)))
  }
  return openBooks.get(id)!
}

/** Selects the current account book for the rest of the program, such as a test. */
export function enterBook(id: string): void {
  currentId = id
}

/** Runs a synchronous function with the given current account book. Code after an `await` is no longer in the book. */
export function withinBook<T>(id: string | undefined, work: () => T): T {
  const before = currentId
  currentId = id
  try {
    return work()
  } finally {
    currentId = before
  }
}

/** Keeps a value for the current transaction. Outside one there is none. */
function perTransaction<T>(create: () => T): () => T | undefined {
  const values = new WeakMap<object, T>()
  return () => {
    if (!transactionStarts) return undefined
    if (!values.has(transactionStarts)) values.set(transactionStarts, create())
    return values.get(transactionStarts)
  }
}

/**
 * Caches a result for the current transaction and account book. Use it only for data that the transaction does not
 * change.
 */
export function onceInTransaction<T>(work: () => T): () => T {
  const results = perTransaction(() => new Map<string, T>())
  return () => {
    const byBook = results()
    if (!byBook) return work()
    const book = currentBookId()
    if (!byBook.has(book)) byBook.set(book, work())
    return byBook.get(book)!
  }
}

const rowsWritten = (connection: Connection) =>
  (prepared(connection, 'SELECT total_changes() AS count').get() as { count: number }).count

/** The database that the current transaction has changed: the account book, if it is among them. */
export function changedScope(): Scope | undefined {
  const changed = [...transactionStarts!].flatMap(([one, before]) => (rowsWritten(one) > before ? [one] : []))
  return changed.length ? (changed.some((one) => one !== shared) ? 'book' : 'shared') : undefined
}

/** Whether the current transaction has changed any data. */
const hasWritten = () => changedScope() !== undefined

/** Results that are kept for each account book, by their key, with the state of the data to which they belong. */
const keptResults = new WeakMap<Connection, Map<string, { state: string; result: unknown }>>()

/** Changes whenever this or another thread has written to the database. */
const stateOf = (connection: Connection) =>
  `${rowsWritten(connection)} ${Object.values(prepared(connection, 'PRAGMA data_version').all()[0] as object)}`

/**
 * Computes a result only if any data has changed since it was last computed for the same key. The result must depend on
 * nothing but the key, the current account book and the shared database.
 */
export function onceUntilDataChanges<T>(key: string, compute: () => T): T {
  // What an unfinished transaction has written can still be undone.
  if (transactionStarts && hasWritten()) return compute()
  const book = currentBook()
  const results = keptResults.get(book) ?? new Map<string, { state: string; result: unknown }>()
  keptResults.set(book, results)
  const state = `${stateOf(shared!)} ${stateOf(book)}`
  if (results.get(key)?.state !== state) results.set(key, { state, result: compute() })
  return results.get(key)!.result as T
}

/** Runs writes that `hasWritten` ignores, because the data could be computed again: caches and default settings. */
export function writeUnnoticed<T>(work: () => T): T {
  const book = currentBook()
  const before = rowsWritten(book)
  const result = work()
  transactionStarts?.set(book, transactionStarts.get(book)! + rowsWritten(book) - before)
  return result
}

/** Runs a function after the current transaction is committed, for effects that cannot be rolled back. */
export const afterCommit = (work: () => void) => void commitActions.push(work)

function prepared(connection: Connection, text: string): Database.Statement {
  const { database, statements } = connection
  if (transactionStarts && !transactionStarts.has(connection)) {
    database.exec('BEGIN')
    transactionStarts.set(connection, 0).set(connection, rowsWritten(connection))
  }
  if (!statements.has(text)) statements.set(text, database.prepare(text))
  return statements.get(text)!
}

const isQuery = (text: string) => /^\s*(SELECT|WITH)/.test(text)

/** A prepared SQL statement for the current account book; cached by its text. */
export function sql(text: string): Database.Statement {
  const book = currentBook()
  moveIfLong()
  if (!isQuery(text)) {
    requireWritable('book')
    requireFree(currentBookId())
  }
  return prepared(book, text)
}

export function sharedSql(text: string): Database.Statement {
  if (!isQuery(text)) requireWritable('shared')
  return prepared(shared!, text)
}

/**
 * Runs a function in a transaction over all databases that it uses. A nested call joins the outer transaction.
 * Account books are committed before the shared database, so that this never refers to data that is missing.
 */
export function transaction<T>(work: () => T): T {
  if (transactionStarts) return work()
  const connections = (transactionStarts = new Map<Connection, number>())
  let isCommitted = false
  try {
    const result = work()
    const books = [...connections.keys()].filter((connection) => connection !== shared)
    for (const { database } of connections.has(shared!) ? [...books, shared!] : books) database.exec('COMMIT')
    isCommitted = true
    return result
  } catch (error) {
    for (const { database, statements } of connections.keys()) {
      if (database.inTransaction) database.exec('ROLLBACK')
      // After an SQL error, a prepared statement would keep failing, so all are prepared again. Moved and postponed
      // requests end here, too, but are rare.
      if (!(error instanceof Refusal)) statements.clear()
    }
    throw error
  } finally {
    transactionStarts = undefined
    // What is committed must not be moved and done again.
    endTimeLimit()
    const actions = commitActions.splice(0)
    if (isCommitted) actions.forEach((action) => action())
  }
}

/** The path of a file beside the database of the current account book. */
export function fileInBook(name: string): string {
  if (!folder) throw new Refusal('这台服务器的数据不在文件中，无法备份')
  return join(bookFolder(currentBookId()), name)
}

/** Runs a function in the current account book as soon as the current transaction has ended. */
export function afterTransaction<T>(work: () => T): Promise<T> {
  const id = currentBookId()
  return Promise.resolve().then(() => withinBook(id, work))
}

/** Executes SQL that cannot be part of a transaction in the current account book, such as ATTACH. */
export function executeOutside(statements: string): void {
  requireWritable('book')
  const database = new Database(fileInBook('book.db'))
  try {
    database.exec(statements)
  } finally {
    database.close()
  }
}

/** Runs a function with a backup of an account book. One from an older version of the server is migrated first. */
export function withinBackup<T>(file: string, work: (database: Database.Database) => T): T {
  if (!existsSync(file)) throw new Refusal('备份文件已不存在')
  const { database } = connect('book', file)
  try {
    return work(database)
  } finally {
    database.close()
  }
}
