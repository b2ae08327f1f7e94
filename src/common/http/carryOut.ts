import type { Reply } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import { withLoading } from '@/platform/dialogs'

/** Waits for a request that changes something, and shows the server's message. Returns true if it has succeeded. */
export async function carryOut(call: Promise<Reply>): Promise<boolean> {
  const { success, message } = await withLoading(call)
  showText(message)
  return success
}
