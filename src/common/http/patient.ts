import { showToast } from '@/platform/dialogs'
import { delays, wait } from '@/platform/timing'
import { getCurrentScope, onScopeDispose } from 'vue'
import { RequestFailed, SignedOut } from './interface'

const longestPause = 5

/**
 * Asks again, after longer and longer pauses, for what a page cannot do without, as long as the page is there.
 * Only the first failure is told.
 */
export function usePatience() {
  let left = false
  if (getCurrentScope()) onScopeDispose(() => (left = true))
  return async <T>(ask: () => Promise<T>): Promise<T> => {
    for (let attempt = 1; ; attempt++) {
      try {
        return await ask()
      } catch (error) {
        if (!(error instanceof RequestFailed) || error instanceof SignedOut) throw error
        if (attempt === 1) showToast(error.message)
        await wait(delays.askAgain * Math.min(attempt, longestPause))
        // Nobody waits for the answer any more.
        if (left) return new Promise<T>(() => undefined)
      }
    }
  }
}
