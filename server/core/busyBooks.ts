/**
 * The account books that another thread changes, for some seconds. They can still be read, as they were before, and
 * requests that write to them wait.
 */

/** For each of these books, a promise that resolves when the thread is done. */
const busyBooks = new Map<string, Promise<void>>()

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

export const isBusy = (bookId: string) => busyBooks.has(bookId)

/** Runs work when no other thread changes the account book any more. */
export function whenFree(bookId: string, work: () => void): void {
  const done = busyBooks.get(bookId)
  if (done) done.then(() => whenFree(bookId, work)).catch(console.error)
  else work()
}

/** Must be called before an account book is changed. */
export function requireFree(bookId: string): void {
  const done = busyBooks.get(bookId)
  if (done) throw new Postponed(done)
}

/** Lets another thread change an account book, after the one that changes it now. */
export async function occupyBook<T>(bookId: string, work: () => Promise<T>): Promise<T> {
  while (isBusy(bookId)) await busyBooks.get(bookId)
  let release = () => {}
  busyBooks.set(bookId, new Promise((resolve) => (release = resolve)))
  return work().finally(() => {
    busyBooks.delete(bookId)
    release()
  })
}
