import { postAction } from '@/common/http/interface'
import { mayChange, type Refusals } from '@/features/record/rights'
import type { MasterRecord } from '@/features/record/recordKind'

/** A staff member of the account book. The id is that of the user. */
export interface Staff extends MasterRecord {
  id: string
  realname: string
  phone: string
  password?: string
  userDeptId: string
  deptName: string
  postName: string
  userRoleId: string
  roleName: string
  /** 1 if the staff member has left. */
  isResign: number
  /** 1 if the staff member may sign in to the account book. */
  isAllowLogin: number
}

export const staffPath = '/dept/hmxAccountBookDept'

export const mayChangeStaff = (right: keyof Refusals) => mayChange({ menu: '员工信息' }, right)

export const hasLeft = ({ isResign }: Partial<Staff>) => Number(isResign) === 1
export const maySignIn = ({ isAllowLogin }: Partial<Staff>) => Number(isAllowLogin) === 1

/** Allows or forbids these users to sign in to the account book. */
export const setSignInAllowed = (ids: string[], allowed: boolean) =>
  postAction(`${staffPath}/editAccountBookUserStatus`, { hmxSysUserId: ids.join(), isAllowLogin: Number(allowed) })
