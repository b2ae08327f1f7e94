import { postAction } from '@/common/http/interface'
import { mayChange, type Refusals } from '@/features/record/rights'
import type { MasterRecord } from '@/features/record/kind'

/** Somebody who works in the account book; the id is that of the user. */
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
  /** 1 for whoever has left. */
  isResign: number
  /** 1 for whoever may work in the account book. */
  isAllowLogin: number
}

export const staffPath = '/dept/hmxAccountBookDept'

export const mayChangeStaff = (right: keyof Refusals) => mayChange({ menu: '员工信息' }, right)

export const hasLeft = ({ isResign }: Partial<Staff>) => Number(isResign) === 1
export const maySignIn = ({ isAllowLogin }: Partial<Staff>) => Number(isAllowLogin) === 1

/** Lets these users into the account book, or keeps them out. */
export const setLogin = (ids: string[], allowed: boolean) =>
  postAction(`${staffPath}/editAccountBookUserStatus`, { hmxSysUserId: ids.join(), isAllowLogin: Number(allowed) })
