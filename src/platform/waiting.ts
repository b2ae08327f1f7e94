import { whileReading } from './dialogs'
import { usePage } from './page'

/**
 * Returns a function that waits for something the page can do without. The back key then ends only the waiting, and the
 * result is undefined, however late it comes.
 */
export function useWaiting() {
  let awaited: Promise<unknown> | undefined
  usePage().onBack(() => {
    const isWaiting = Boolean(awaited)
    awaited = undefined
    return isWaiting
  })
  return async <T>(work: Promise<T>): Promise<T | undefined> => {
    awaited = work
    try {
      const result = await whileReading(work)
      return awaited === work ? result : undefined
    } finally {
      if (awaited === work) awaited = undefined
    }
  }
}
