import { getAction } from '@/common/http/interface'
import { getAccountBookId } from '@/common/utils/session'
import { showToast } from '@/platform/dialogs'
import { storage } from '@/platform/storage'

/** The signed-in user as a staff member of the account book in use. */
export interface OwnRecord {
  avatar?: string
  companyName?: string
  realname?: string
  telephone?: string
  phone?: string
  postName?: string
  roleNameGroup?: string
}

/** The record; when the server refuses it, the user has been told why. */
export async function loadOwnRecord(): Promise<OwnRecord | undefined> {
  const { success, message, result } = await getAction<OwnRecord | null>(
    '/dept/hmxAccountBookDept/getDeptUserByUserId',
    { userId: storage.get('userId'), abId: getAccountBookId() },
  )
  if (success) return result ?? {}
  showToast(message)
}
