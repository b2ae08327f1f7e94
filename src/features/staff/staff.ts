import { mayChange, type Refusals } from '@/features/record/rights'
import type { Column } from '@/common/columns/column'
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
