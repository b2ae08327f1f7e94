import { localColumns } from '@/features/columns/localColumn'
import { hasLeft, maySignIn, type Staff } from './staff'

/** The rows on the page of a staff member. The user can choose them for this phone. */

/** The row that is the title of the others. It also has the switch for signing in. */
export const heading = '基本信息'

/** The rows until the user has chosen some. */
export const defaultRows = localColumns([
  ...[heading, '姓名', '所属部门', '手机', '密码'],
  ...['职务岗位', '角色', '员工状态', '登录状态', '备注'],
])

/** The rows from which the user can choose. */
export const offeredRows = localColumns([
  ...[heading, '姓名', '性别', '出生年月', '婚姻状况', '人员编号', '拼音码', '所属部门', '职务岗位'],
  ...['角色', '身份证号', '手机', '联系电话', '现住址', '家庭住址', '入职时间', '员工状态', '备注'],
])

/** The storage key of the chosen rows. They are removed when a staff member is opened. */
export const chosenRowsKey = 'YuanGongLiePeiZhi'

/** The values of the rows by their names. Rows for personal data stay empty, because no page has fields for them. */
export const valuesByRow = (staff: Partial<Staff>): Record<string, unknown> => ({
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
