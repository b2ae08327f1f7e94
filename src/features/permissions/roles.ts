import { postAction } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import type { MasterRecord } from '@/features/record/recordKind'
import { storage } from '@/platform/storage'

export const rolePath = '/role/hmxAccountBookRole'

export interface Role extends MasterRecord {
  id: string
  roleName: string
  roleCode?: string
}

/** A role as pages pass it to each other. An empty id means that the role was deleted. */
export interface NamedRole {
  rid: string
  rname?: string
  rcode?: string
}

export const toNamedRole = (role?: Role): NamedRole => ({
  rid: role?.id ?? '',
  rname: role?.roleName,
  rcode: role?.roleCode,
})

/** Reads the roles of the account book. If that fails, shows the message and returns undefined. */
export async function getRoles(): Promise<Role[] | undefined> {
  const { success, message, result } = await postAction<Role[] | null>(`${rolePath}/getAbRoleListByAbIdAndUserId`, {
    userId: storage.get('userId'),
  })
  if (success) return result ?? []
  showText(message)
}
