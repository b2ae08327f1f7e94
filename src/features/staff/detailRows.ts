import { localColumns } from '@/features/columns/localColumn'
import { hasLeft, maySignIn, type Staff } from './staff'

/** The rows in which a staff member is shown. */

/** The row that stands above the others, with the switch. */
export const heading = '基本信息'

/** What is shown while nothing is chosen. */
export const usualRows = localColumns([
  ...[heading, '姓名', '所属部门', '手机', '密码'],
  ...['职务岗位', '角色', '员工状态', '登录状态', '备注'],
])

/** What the user chooses from. */
export const offeredRows = localColumns([
  ...[heading, '姓名', '性别', '出生年月', '婚姻状况', '人员编号', '拼音码', '所属部门', '职务岗位'],
  ...['角色', '身份证号', '手机', '联系电话', '现住址', '家庭住址', '入职时间', '员工状态', '备注'],
])

/** Where the phone keeps the choice, until the next staff member is opened. */
export const chosenRowsKey = 'YuanGongLiePeiZhi'

/** What stands in the rows, by their names. The personal data are entered nowhere, and their rows stay empty. */
export const factsOf = (staff: Partial<Staff>): Record<string, unknown> => ({
  姓名: staff.realname,
  所属部门: staff.deptName,
  手机: staff.phone,
  密码: '******',
  职务岗位: staff.postName,
  角色: staff.roleName,
  员工状态: hasLeft(staff) ? '离职' : '在职',
  登录状态: maySignIn(staff) ? '允许登录账套' : '不允许登录账套',
  备注: staff.backup,
})
