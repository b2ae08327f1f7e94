import { Refusal } from './api'

/**
 * The account books in which another thread works, for some seconds. A reset or restore closes its book, and all its
 * requests wait. While the thread answers a long request, the book stays readable, and only requests that write wait.
 */

interface BusyBook {
  state: 'closed' | 'readable'
  /** Resolves when the thread is done. */
  done: Promise<void>
}

const busyBooks = new Map<string, BusyBook>()

/** Thrown by work that must wait for another thread. It should be repeated when `done` resolves. */
class Postponed extends Error {
  constructor(readonly done: Promise<void>) {
    super('The account book is busy')
  }
}

export async function repeatWhilePostponed<T>(work: () => Promise<T>): Promise<T> {
  for (;;) {
    try {
      return await work()
    } catch (error) {
      if (!(error instanceof Postponed)) throw error
      await error.done
    }
  }
}

/** Whether an account book is being reset or restored, and so cannot be used. */
export const isClosed = (bookId: string) => busyBooks.get(bookId)?.state === 'closed'

/** Whether an account book cannot be changed now. */
export const isBusy = (bookId: string) => busyBooks.has(bookId)

/** Resolves when an account book can be used again; undefined if it can be used now. */
export const untilOpen = (bookId: string) => (isClosed(bookId) ? busyBooks.get(bookId)!.done : undefined)

export function refuseIfClosed(bookId: string): void {
  if (isClosed(bookId)) throw new Refusal('账套正在重置或恢复，请稍后再试')
}

/** Must be called before an account book is changed. */
export function requireFree(bookId: string): void {
  refuseIfClosed(bookId)
  const busy = busyBooks.get(bookId)
  if (busy) throw new Postponed(busy.done)
}

/**
 * Lets another thread work in an account book, after the one that works there now. `finish` runs before any request
 * that waits.
 */
export async function occupyBook<T, Result>(
  bookId: string,
  state: BusyBook['state'],
  work: () => Promise<T>,
  finish: (result: T) => Result,
): Promise<Result> {
  while (isBusy(bookId)) {
    refuseIfClosed(bookId)
    await busyBooks.get(bookId)!.done
  }
  let release = () => {}
  busyBooks.set(bookId, { state, done: new Promise((resolve) => (release = resolve)) })
  try {
    return finish(await work().finally(() => busyBooks.delete(bookId)))
  } finally {
    release()
  }
}
