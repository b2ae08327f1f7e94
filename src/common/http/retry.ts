import { confirms, showToast } from '@/platform/dialogs'
import { delays, wait } from '@/platform/timing'
import { getCurrentScope, onScopeDispose } from 'vue'
import { RequestFailed, SignedOut, type Reply } from './interface'

const longestPause = 5

/**
 * Asks again, after longer and longer pauses, for what a page cannot do without, as long as the page is there.
 * Only the first failure is told.
 */
export function useRetry() {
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

/**
 * Reads the bill that a page was opened for. When it does not come, the user chooses between another try and leaving,
 * for which nothing is returned: an empty bill in its place would be written twice.
 */
export async function readBill<T>(read: () => Promise<Reply<T | null>>): Promise<T | undefined> {
  for (;;) {
    const { code, message, result } = await read().catch((error: Error) => {
      if (error instanceof SignedOut) throw error
      return { code: 0, message: error.message, result: null }
    })
    if (code === 200 && result) return result
    if (!(await confirms({ title: '单据没有加载出来', content: message, confirmText: '重试' }))) return
  }
}
