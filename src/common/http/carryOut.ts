import type { Reply } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import { withLoading } from '@/platform/dialogs'

/**
 * Waits for a request that changes something, and shows the server's message. Returns true if it has succeeded. Otherwise
 * `readAgain` updates the page: if only the reply was lost, the server has done it all the same.
 */
export async function carryOut(call: Promise<Reply>, readAgain?: () => unknown): Promise<boolean> {
  let isDone = false
  try {
    const { success, message } = await withLoading(call)
    showText(message)
    return (isDone = success)
  } finally {
    if (!isDone) readAgain?.()
  }
}
