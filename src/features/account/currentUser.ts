import { getAction } from '@/common/http/interface'
import { getAccountBookId } from '@/common/utils/session'
import { showToast } from '@/platform/dialogs'
import { storage } from '@/platform/storage'

/** The signed-in user as a staff member of the current account book. */
export interface CurrentUser {
  avatar?: string
  companyName?: string
  realname?: string
  telephone?: string
  phone?: string
  postName?: string
  roleNameGroup?: string
}

/** After a refusal, shows the server's message and returns undefined. */
export async function loadCurrentUser(): Promise<CurrentUser | undefined> {
  const { success, message, result } = await getAction<CurrentUser | null>(
    '/dept/hmxAccountBookDept/getDeptUserByUserId',
    { userId: storage.get('userId'), abId: getAccountBookId() },
  )
  if (success) return result ?? {}
  showToast(message)
}
