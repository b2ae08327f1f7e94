import { showToast } from '@/platform/dialogs'
import { delays, wait } from '@/platform/timing'
import { RequestFailed, SignedOut } from './interface'

const tries = 5

/** Asks again, after longer and longer pauses, for what a page cannot do without. Only the first failure is told. */
export async function patiently<T>(ask: () => Promise<T>): Promise<T> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await ask()
    } catch (error) {
      if (!(error instanceof RequestFailed) || error instanceof SignedOut || attempt === tries) throw error
      if (attempt === 1) showToast(error.message)
      await wait(delays.askAgain * attempt)
    }
  }
}
