/*
 * Answers the requests for listing, adding, changing and removing the employees of an account
 * book, and builds the routes for departments and positions from two category descriptions. Each
 * employee handler is wrapped in anyMember or needs, which decides who may call it. Changes to
 * existing employees go through change and removals through remove, where the owner and employees
 * with wider permissions are protected. Clients know an employee by user id, whereas members are
 * stored under a record id of their own, so handlers look up the member first.
 */
import { anyMember, needs, pageOf, Refusal, Success, text, type Call, type Routes } from '../core/api'
import type { Stored } from '../core/collection'
import { field, readSent } from '../core/input'
import { categoryRoutes, inOrder, withSubcategories, type CategoryKind } from '../records/categories'
import { refuseOutdated, textFields, withAliases, withNextRevision } from '../records/masters'
import { isInUse, placeOfUse } from '../records/recordsInUse'
import { addMember, may, mayAssign, members, requireMayAssign, removeMember, roles, type Member } from './books'
import { noteOperation } from './operations'
import { departmentName, departments, positions } from './departments'
import { hashPassword, newPassword, phoneNumber, users } from './users'
import { inRequestTransaction } from './requestTransaction'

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
  // A department counts as held when a member belongs to it or, failing that, when isInUse finds
  // it, for example in a bill. Positions are held by members only.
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
const publicFields = ({ userId, realname, userDeptId = '', userPostId = '', isResign, isAllowLogin }: Member) => ({
  id: userId,
  realname,
  userDeptId,
  deptName: departmentName(userDeptId),
  postName: text(positions.get(userPostId)?.name),
  isResign,
  isAllowLogin,
})

/**
 * The order of the spreads matters. A stored revision replaces the default 0, draft is blanked
 * after the member's own fields, and publicFields then puts the user id over the record id. The id
 * in a reply can therefore be sent back in a request, but is not the one that members.change
 * takes.
 */
const allFields = (member: Member) => ({
  revision: 0,
  ...member,
  draft: undefined,
  ...publicFields(member),
  username: member.phone,
  roleNameGroup: roles.get(member.userRoleId)?.roleName ?? '',
})

function find({ member, data }: Call) {
  const department = text(data.deptId)
  // Stays an empty string when no department is asked for, which turns the filter off below.
  // Otherwise employees of its subcategories match too.
  const departmentIds = department && withSubcategories(departments, 'parentId', department)
  const wanted = text(data.queryParam).trim().toLowerCase()
  // Joining with line breaks keeps a search from matching across two fields: realname "ab" and
  // pinYinCode "cd" are not found by "bc". An empty search text is contained in every string and
  // so excludes nobody. The text "false" in userStatus leaves out those who have left.
  const matches = members.find().filter((staff) => {
    const { realname, pinYinCode, phone, userDeptId, deptName, postName, isResign } = allFields(staff)
    return (
      !(data.userStatus === 'false' && isResign) &&
      (!departmentIds || departmentIds.includes(userDeptId)) &&
      [realname, pinYinCode, phone, deptName, postName].join('\n').toLowerCase().includes(wanted)
    )
  })
  return pageOf(matches.map(may(member, menu, 'view') ? allFields : publicFields), data)
}

const staffMember = field.found('该员工', { get: (userId) => members.first({ userId }) })

function selectedStaff(call: Call, ids: unknown) {
  // The whole list is resolved to members before the caller touches the first one, so an unknown
  // id refuses the request before anything is changed.
  const selected = field.required(field.list('员工', staffMember), '请先选择员工')(ids)
  noteOperation(call, { subject: selected.map(({ realname }) => realname).join('、') })
  return selected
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
function readStaffFields(call: Call, before?: Member): Partial<Member> {
  const fields = readSent(staffFields, call.data)
  // Applies to edits as well, so an editor has to send the name even if it is unchanged.
  if (!fields.realname) throw new Refusal('请输入姓名')
  // An unchanged role is left to requireMayManage, which change calls later. Without before, as
  // for a new employee, any role sent is checked here.
  if (fields.userRoleId && fields.userRoleId !== before?.userRoleId)
    requireMayAssign(call.member, roles.get(fields.userRoleId)!)
  noteOperation(call, { subject: fields.realname })
  return fields
}

/** Refuses to change or remove an employee who has permissions that the acting member lacks. */
function requireMayManage({ member: actingMember }: Call, { userRoleId, realname }: Member): void {
  const role = roles.get(userRoleId)
  if (role && !mayAssign(actingMember, role)) throw new Refusal(`“${realname}”的权限超出了您自己的权限，请由管理员操作`)
}

/** Changes an employee. Role and status of the owner are fixed, so that he cannot be locked out of his book. */
function change(call: Call, member: Call['member'], changes: Partial<Member>): void {
  const fixedFields = ['userRoleId', 'isResign', 'isAllowLogin'] as const
  // The owner's fixed fields may be sent back unchanged: with isAllowLogin stored as 1, sending 1
  // passes and 0 is refused. This comes before requireMayManage, so a member with fewer
  // permissions than the owner gets this message too.
  if (member.isLeader === 1 && fixedFields.some((name) => name in changes && changes[name] !== member[name]))
    throw new Refusal('账套持有人的角色和状态不能更改')
  requireMayManage(call, member)
  // Takes the record id, not the user id by which requests name the employee.
  members.change(member.id, withNextRevision(member, changes, call.data))
}

function remove(call: Call, member: Member & Stored): void {
  if (member.isLeader === 1) throw new Refusal('不能删除账套持有人')
  requireMayManage(call, member)
  // The handler is recorded by user id, not by the member's record id. The place found, such as
  // 单据, goes into the message.
  const usedIn = placeOfUse('handler', member.userId)
  if (usedIn) throw new Refusal(`“${member.realname}”已在${usedIn}中使用，不能删除，可以停用`)
  removeMember(member)
}

/** Adds an employee by phone number. An existing account is used as it is, and keeps its password. */
async function addStaff(call: Call) {
  const { book, data } = call
  const phone = phoneNumber(data.phone)
  const fields = readStaffFields(call)
  if (!fields.userRoleId) throw new Refusal('请选择角色')
  // Hashing is awaited here because the transaction callback is synchronous. For a number that has
  // an account, newPassword is not called and a password that was sent is ignored.
  const password = users.first({ phone }) ? '' : await hashPassword(newPassword(data.password), call.address)
  return inRequestTransaction(call, () => {
    // Looked up again, because other requests may have run while the hash was awaited.
    const existingUser = users.first({ phone })
    const formerMember = existingUser && members.first({ userId: existingUser.id })
    if (formerMember && !formerMember.isResign)
      throw new Refusal('这个手机号已经是本账套的员工，请在员工列表中查看和修改')
    // Some numbers are passed on, such as a driver's. The bills and the password of who has left must stay his own.
    if (formerMember && formerMember.realname !== fields.realname)
      throw new Refusal(
        `这个手机号是离职员工“${formerMember.realname}”的，他的单据和密码不能转给别人。新员工请用另一个手机号；如果是他本人回来，请填原来的姓名`,
      )
    const newUser = { phone, realname: fields.realname!, password, accountBookId: book.id, madeIn: book.id }
    // The fields sent come last and win over the defaults, so isAllowLogin 0 in the request keeps
    // login off for a returning employee. change also compares his former role with the acting
    // member's permissions, in addition to the check of a new role in readStaffFields.
    if (formerMember) change(call, formerMember, { phone, isResign: 0, isAllowLogin: 1, ...fields })
    else addMember(existingUser ?? users.add(newUser), fields)
    if (!existingUser) return new Success('新增成功')
    const needsCode = existingUser.madeIn && existingUser.madeIn !== book.id
    return new Success(`已加入账套，该员工${needsCode ? '需先用短信验证码重设密码' : '用原来的密码登录'}`)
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
      .map(publicFields),
  ),
  [`GET ${path}/getDeptUserByUserId`]: anyMember(({ book, member }) => ({
    ...allFields(member),
    accountBookId: book.id,
    companyName: book.companyName,
  })),

  [`POST ${path}/addAccountBookUser`]: needs(menu, 'enter', addStaff),
  [`POST ${path}/editAccountBookUser`]: needs(menu, 'edit', (call) => {
    const member = staffMember(call.data.id)
    // The editor sends back the whole record, so an outdated one would restore old values of
    // fields that others have changed. The requests for status and department below set a single
    // field and do not compare revisions.
    refuseOutdated(member, call.data)
    change(call, member, readStaffFields(call, member))
    return new Success('保存成功')
  }),
  [`POST ${path}/editAccountBookUserStatus`]: needs(menu, 'edit', (call) => {
    const isAllowLogin = staffFields.isAllowLogin(call.data.isAllowLogin)
    selectedStaff(call, call.data.hmxSysUserId).forEach((member) => change(call, member, { isAllowLogin }))
    const type = isAllowLogin ? '启用' : '停用'
    noteOperation(call, { type })
    return new Success(`${type}成功`)
  }),
  [`POST ${path}/batchEditUserDept`]: needs(menu, 'edit', (call) => {
    const userDeptId = staffFields.userDeptId(call.data.deptId)
    selectedStaff(call, call.data.userIds).forEach((member) => change(call, member, { userDeptId }))
    return new Success('移动成功')
  }),
  [`POST ${path}/delAccountBookUser`]: needs(menu, 'delete', (call) => {
    // A refusal for one employee refuses the whole list: the tests send the seller followed by the
    // owner and expect both to remain.
    selectedStaff(call, call.data.id).forEach((member) => remove(call, member))
    return new Success('删除成功')
  }),

  ...categoryRoutes({ ...departmentKind, list: 'getDeptByAbId' }),

  ...withAliases(categoryRoutes(positionKind), {
    [`POST ${post}/addPost`]: `POST ${post}/add`,
    [`POST ${post}/editPost`]: `ANY ${post}/edit`,
    [`POST ${post}/delPost`]: `ANY ${post}/delete`,
  }),
  [`GET ${post}/getByAccountBookId`]: anyMember(() => inOrder(positions.find(), 'orderCode')),
} satisfies Routes
