import type { MasterRecord } from '@/common/record/kind'
import { showText } from '@/common/utils/toast'
import { handlePermissions } from '@/common/utils/util'

/** Somebody who works in the account book; the id is that of the user. */
export interface Staff extends MasterRecord {
  id: string
  realname: string
  phone: string
  userDeptId: string
  deptName: string
  postName: string
  userRoleId: string
  roleName: string
  /** 1 for whoever has left. */
  isResign: number
  /** 1 for whoever may work in the account book. */
  isAllowLogin: number
}

export const staffPath = '/dept/hmxAccountBookDept'

const refusals = { XinZeng: '没有新增权限！', XiuGai: '没有编辑权限！', ShanChu: '没有删除权限！' }

/** Whether the user may change staff in this way; who may not is told so. */
export function mayChangeStaff(right: keyof typeof refusals): boolean {
  const allowed = handlePermissions('员工信息')[right]
  if (!allowed) showText(refusals[right])
  return allowed
}
