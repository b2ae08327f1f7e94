import { confirms, showToast } from '@/platform/dialogs'
import { delays, wait } from '@/platform/timing'
import { getCurrentScope, onScopeDispose } from 'vue'
import { RequestFailed, SignedOut, type Reply } from './interface'

const maxPauseFactor = 5

/** Resolves when the phone is connected to a network again. */
const reconnected = () => new Promise((resolve) => addEventListener('online', resolve, { once: true }))

/**
 * Repeats a request that the page needs until it succeeds or the page is closed, with growing pauses that end when the
 * phone is connected again. Only the first failure is shown, or none if it is `silent`.
 */
export function useRetry({ silent = false } = {}) {
  let closed = false
  if (getCurrentScope()) onScopeDispose(() => (closed = true))
  return async <T>(send: () => Promise<T>): Promise<T> => {
    for (let attempt = 1; ; attempt++) {
      try {
        return await send()
      } catch (error) {
        if (!(error instanceof RequestFailed) || error instanceof SignedOut) throw error
        if (attempt === 1 && !silent) showToast(error.message)
        await Promise.race([wait(delays.askAgain * Math.min(attempt, maxPauseFactor)), reconnected()])
        // The page is closed, so the promise never resolves.
        if (closed) return new Promise<T>(() => undefined)
      }
    }
  }
}

/**
 * Reads the bill that a page was opened for. If that fails, the user can try again or leave, which returns undefined.
 * An empty bill must not be shown instead, because the user would enter the bill a second time.
 */
export async function readBill<T>(read: () => Promise<Reply<T | null>>, isOpen: () => boolean): Promise<T | undefined> {
  for (;;) {
    const { code, message, result } = await read().catch((error: Error) => {
      if (error instanceof SignedOut) throw error
      return { code: 0, message: error.message, result: null }
    })
    if (code === 200 && result) return result
    if (!isOpen()) return
    if (!(await confirms({ title: '单据没有加载出来', content: message, confirmText: '重试' }))) return
  }
}
