import type { Column } from '@/common/columns/column'
import type { MasterRecord } from '@/features/record/kind'
import { showText } from '@/common/utils/toast'
import { handlePermissions } from '@/common/utils/util'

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

const refusals = { XinZeng: '没有新增权限！', XiuGai: '没有编辑权限！', ShanChu: '没有删除权限！' }

/** Whether the user may change staff in this way; who may not is told so. */
export function mayChangeStaff(right: keyof typeof refusals): boolean {
  const allowed = handlePermissions('员工信息')[right]
  if (!allowed) showText(refusals[right])
  return allowed
}

const details = {
  realname: '姓名',
  deptName: '所属部门',
  phone: '手机',
  password: '密码',
  postName: '职务岗位',
  roleName: '角色',
  isResign: '员工状态',
  isAllowLogin: '登录状态',
  backup: '备注',
}

/** What the details of a staff member show until the user arranges them, and where the phone keeps his choice. */
export const detailRows: Column[] = Object.entries(details).map(([props, morenName]) => ({
  props,
  morenName,
  zidingyiName: '',
  morenState: true,
  zidingyiState: true,
}))
export const detailRowsKey = 'YuanGongLiePeiZhi'
