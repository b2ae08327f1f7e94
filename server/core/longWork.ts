import { runInNewContext } from 'node:vm'
import { Refusal } from './api'
import type { Scope } from './versions'

/**
 * All requests share one thread, so those that take long are moved to another one, which answers them from the
 * beginning. A request may so start up to three times, and must have no effect outside its transaction before that is
 * committed. It can only be moved between two queries. Without another thread, as in tests, it simply goes on.
 */

export interface MovedRequest {
  request: Request
  /** The body, which has already been received. */
  body?: Buffer<ArrayBuffer>
  /** The IP address of the client. */
  address: string
  bookId: string
  /** Whether it is known to change the account book. Otherwise it is tried while others may still do so. */
  writes: boolean
  /** What it has found out so far, and need not look for again. */
  found?: string
}

export interface Reply {
  status: number
  headers: Record<string, string>
  body: Uint8Array<ArrayBuffer>
  /** The body for clients that accept gzip. All other replies are compressed on sending. */
  compressed?(): Promise<Uint8Array<ArrayBuffer>>
}

/** Answers a request in another thread. Undefined if that cannot answer it. */
export type OtherThread = (moved: MovedRequest) => Promise<Reply | undefined>

/** The number of milliseconds after which a request is moved. */
const longestTurn = 400
/** The number of milliseconds after which work in `withinLimit` is broken off. */
const longestReading = 2000

let otherThread: OtherThread | undefined
let deadline = Infinity

export function moveLongWorkTo(thread: OtherThread): void {
  otherThread = thread
}

/** Thrown by a request that is to be moved. */
export class Moved extends Error {
  constructor(
    readonly otherThread: OtherThread,
    readonly writes: boolean,
    readonly found?: string,
  ) {
    super('The request goes on in another thread')
  }
}

/** Moves a request that changes the account book and is known to take long. */
export function moveToOtherThread(): void {
  if (otherThread) throw new Moved(otherThread, true)
}

/** Moves a request that only reads the account book, and may take long without a query. */
export function readInOtherThread(found?: string): void {
  if (otherThread) throw new Moved(otherThread, false, found)
}

/**
 * Runs a synchronous function, and refuses the request if that takes too long. Even a regular expression is broken off.
 * Nothing in it may need its `finally`, which would not run: it must neither begin a transaction nor enter a book.
 */
export function withinLimit<T>(work: () => T, refusal: string): T {
  try {
    return runInNewContext('work()', { work }, { timeout: longestReading }) as T
  } catch (error) {
    const isTimeout = (Object(error) as { code?: string }).code === 'ERR_SCRIPT_EXECUTION_TIMEOUT'
    throw isTimeout ? new Refusal(refusal) : error
  }
}

/** Runs a synchronous function that is moved if it takes long. */
export function withTimeLimit<T>(work: () => T): T {
  deadline = performance.now() + longestTurn
  try {
    return work()
  } finally {
    endTimeLimit()
  }
}

export function endTimeLimit(): void {
  deadline = Infinity
}

/** Moves the request if it has taken long. Every SQL query calls this; long loops without any should, too. */
export function moveIfLong(): void {
  if (otherThread && performance.now() > deadline) throw new Moved(otherThread, false)
}

/** Thrown in the other thread by a request that changes data which this thread must not change. */
export class WriteRefused extends Error {
  constructor(readonly scope: Scope) {
    super(`This thread must not change the ${scope} database`)
  }
}

let refusedScopes: Scope[] = []

/** Sets which databases this thread must not change, because the main thread may be changing them. */
export function refuseWritesTo(...scopes: Scope[]): void {
  refusedScopes = scopes
}

export function requireWritable(scope: Scope): void {
  if (refusedScopes.includes(scope)) throw new WriteRefused(scope)
}
