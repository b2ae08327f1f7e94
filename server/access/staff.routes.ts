import { anyMember, needs, pageOf, Refusal, Success, text, type Call, type Routes } from '../core/api'
import { field, readSent } from '../core/input'
import { categoryRoutes, withSubcategories, type CategoryKind } from '../records/categories'
import { withAliases, textFields } from '../records/masters'
import { isInUse, placeOfUse } from '../records/uses'
import { addMember, may, mayGive, members, refuseBeyond, removeMember, roles, type Member } from './books'
import { noteOperation } from './operations'
import { departmentName, departments, inOrder, positions } from './staff'
import { hashPassword, newPassword, phoneNumber, users } from './users'
import { workFor } from './work'

/** Requests for employees, who are the members of the account book, and for departments and positions. */

const menu = '员工信息'

const departmentKind: CategoryKind = {
  title: '部门',
  menu,
  path: '/dept/hmxAccountBookDept',
  records: departments,
  parent: 'parentId',
  name: 'deptName',
  fields: textFields({ deptCode: '部门编码', pinYinCode: '拼音码', backup: '备注' }),
  holds: (userDeptId) => members.first({ userDeptId }) ?? isInUse('department', userDeptId),
}

const positionKind: CategoryKind = {
  title: '职务岗位',
  menu,
  path: '/post/hmxAccountBookPost',
  records: positions,
  parent: 'parentId',
  name: 'name',
  fields: textFields({ orderCode: '排序码', pinYinCode: '拼音码', backup: '备注' }),
  holds: (userPostId) => members.first({ userPostId }),
}

/** The fields of an employee that all members may see. Requests and replies identify employees by user id. */
const colleague = ({ userId, realname, userDeptId = '', userPostId = '', isResign, isAllowLogin }: Member) => ({
  id: userId,
  realname,
  userDeptId,
  deptName: departmentName(userDeptId),
  postName: text(positions.get(userPostId)?.name),
  isResign,
  isAllowLogin,
})

const whole = (member: Member) => ({
  ...member,
  ...colleague(member),
  username: member.phone,
  roleNameGroup: roles.get(member.userRoleId)?.roleName ?? '',
})

function find({ member, data }: Call) {
  const department = text(data.deptId)
  const within = department && withSubcategories(departments, 'parentId', department)
  const wanted = text(data.queryParam).trim().toLowerCase()
  const found = members.find().filter((staff) => {
    const { realname, pinYinCode, phone, userDeptId, deptName, postName, isResign } = whole(staff)
    return (
      !(data.userStatus === 'false' && isResign) &&
      (!within || within.includes(userDeptId)) &&
      [realname, pinYinCode, phone, deptName, postName].join('\n').toLowerCase().includes(wanted)
    )
  })
  return pageOf(found.map(may(member, menu, 'view') ? whole : colleague), data)
}

const staffMember = field.found('该员工', { get: (userId) => members.first({ userId }) })

function chosenStaff(call: Call, ids: unknown) {
  const chosen = field.required(field.list('员工', staffMember), '请先选择员工')(ids)
  noteOperation(call, { subject: chosen.map(({ realname }) => realname).join('、') })
  return chosen
}

const staffFields = {
  ...textFields({ realname: '姓名', pinYinCode: '拼音码', telephone: '联系电话', avatar: '头像', backup: '备注' }),
  userDeptId: field.id('部门', departments),
  userPostId: field.id('职务岗位', positions),
  userRoleId: field.id('角色', roles),
  isResign: field.bit('在职状态'),
  isAllowLogin: field.bit('允许登录'),
}

/** Validates the fields of a new or changed employee. */
function entered(call: Call, before?: Member): Partial<Member> {
  const given = readSent(staffFields, call.data)
  if (!given.realname) throw new Refusal('请输入姓名')
  if (given.userRoleId && given.userRoleId !== before?.userRoleId)
    refuseBeyond(call.member, roles.get(given.userRoleId)!)
  noteOperation(call, { subject: given.realname })
  return given
}

/** Refuses to change or remove an employee who has permissions that the acting member lacks. */
function refuseAbove({ member: acting }: Call, { userRoleId, realname }: Member): void {
  const role = roles.get(userRoleId)
  if (role && !mayGive(acting, role)) throw new Refusal(`“${realname}”的权限超出了您自己的权限，请由管理员操作`)
}

/** Changes an employee. Role and status of the owner are fixed, so that he cannot be locked out of his book. */
function change(call: Call, member: Call['member'], changes: Partial<Member>): void {
  const guarded = ['userRoleId', 'isResign', 'isAllowLogin'] as const
  if (member.isLeader === 1 && guarded.some((name) => name in changes && changes[name] !== member[name]))
    throw new Refusal('账套持有人的角色和状态不能更改')
  refuseAbove(call, member)
  members.change(member.id, changes)
}

/** Adds an employee by phone number. An existing account is used as it is, and keeps its password. */
async function addStaff(call: Call) {
  const { book, data } = call
  const phone = phoneNumber(data.phone)
  const given = entered(call)
  const password = users.first({ phone }) ? '' : await hashPassword(newPassword(data.password))
  return workFor(call, () => {
    const known = users.first({ phone })
    const former = known && members.first({ userId: known.id })
    if (former && !former.isResign) throw new Refusal('这个手机号已经是本账套的员工')
    const made = { phone, realname: given.realname!, password, accountBookId: book.id, madeIn: book.id }
    if (former) change(call, former, { phone, isResign: 0, isAllowLogin: 1, ...given })
    else addMember(known ?? users.add(made), given)
    if (!known) return new Success('新增成功')
    const unproved = known.madeIn && known.madeIn !== book.id
    return new Success(`已加入账套，该员工${unproved ? '需先用短信验证码重设密码' : '用原来的密码登录'}`)
  })
}

const { path } = departmentKind
const post = positionKind.path

export default {
  [`GET ${path}/getDeptUsers`]: anyMember(find),
  [`GET ${path}/getAllDeptUsers`]: anyMember(() =>
    members
      .find()
      .sort((a, b) => a.isResign - b.isResign)
      .map(colleague),
  ),
  [`GET ${path}/getDeptUserByUserId`]: anyMember(({ book, member }) => ({
    ...whole(member),
    accountBookId: book.id,
    companyName: book.companyName,
  })),

  [`POST ${path}/addAccountBookUser`]: needs(menu, 'enter', addStaff),
  [`POST ${path}/editAccountBookUser`]: needs(menu, 'edit', (call) => {
    const member = staffMember(call.data.id)
    change(call, member, entered(call, member))
    return new Success('保存成功')
  }),
  [`POST ${path}/editAccountBookUserStatus`]: needs(menu, 'edit', (call) => {
    const isAllowLogin = staffFields.isAllowLogin(call.data.isAllowLogin)
    chosenStaff(call, call.data.hmxSysUserId).forEach((member) => change(call, member, { isAllowLogin }))
    const type = isAllowLogin ? '启用' : '停用'
    noteOperation(call, { type })
    return new Success(`${type}成功`)
  }),
  [`POST ${path}/batchEditUserDept`]: needs(menu, 'edit', (call) => {
    const userDeptId = staffFields.userDeptId(call.data.deptId)
    chosenStaff(call, call.data.userIds).forEach((member) => change(call, member, { userDeptId }))
    return new Success('移动成功')
  }),
  [`POST ${path}/delAccountBookUser`]: needs(menu, 'delete', (call) => {
    for (const member of chosenStaff(call, call.data.id)) {
      if (member.isLeader === 1) throw new Refusal('不能删除账套持有人')
      refuseAbove(call, member)
      const where = placeOfUse('handler', member.userId)
      if (where) throw new Refusal(`“${member.realname}”已在${where}中使用，不能删除，可以停用`)
      removeMember(member)
    }
    return new Success('删除成功')
  }),

  ...categoryRoutes({ ...departmentKind, list: 'getDeptByAbId' }),

  ...withAliases(categoryRoutes(positionKind), {
    [`POST ${post}/addPost`]: `POST ${post}/add`,
    [`POST ${post}/editPost`]: `ANY ${post}/edit`,
    [`POST ${post}/delPost`]: `ANY ${post}/delete`,
  }),
  [`GET ${post}/getByAccountBookId`]: anyMember(() => inOrder(positions.find())),
} satisfies Routes
