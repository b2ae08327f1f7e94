import type { Reply } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import { withLoading } from '@/platform/dialogs'

/** Waits for a change and tells the user what the server says to it. True when it is done. */
export async function carryOut(call: Promise<Reply>): Promise<boolean> {
  const { success, message } = await withLoading(call)
  showText(message)
  return success
}
