import { list, needs, paging, Refusal, Said, text, type Call, type Routes } from '../core/api'
import { addMember, leaveBook, may, mayGive, members, roles, type Member } from './books'
import { departments, positions } from './staff'
import { alsoAs, categoryRoutes, inBook, withBelow, type CategoryKind } from '../records/masters'
import { hashPassword, users } from './users'

/** The staff of an account book are its members, with their departments, positions and roles. */

const menu = '员工信息'

const departmentKind: CategoryKind = {
  title: '部门',
  menu,
  path: '/dept/hmxAccountBookDept',
  records: departments,
  parent: 'parentId',
  name: 'deptName',
  holds: { records: members, field: 'userDeptId' },
}

const positionKind: CategoryKind = {
  title: '职务岗位',
  menu,
  path: '/post/hmxAccountBookPost',
  records: positions,
  parent: 'parentId',
  name: 'name',
  holds: { records: members, field: 'userPostId' },
}

const { compare } = new Intl.Collator('zh', { numeric: true })

/** By the sort code that the user gave them; those without one come last. */
const inOrder = <T extends { id: string; orderCode?: unknown }>(records: T[]) =>
  records.sort((a, b) => Number(!a.orderCode) - Number(!b.orderCode) || compare(text(a.orderCode), text(b.orderCode)))

/** What everybody in the book may know of a colleague. The wire names staff by their user. */
const colleague = ({ userId, realname, userDeptId = '', userPostId = '', isResign, isAllowLogin }: Member) => ({
  id: userId,
  realname,
  userDeptId,
  deptName: text(departments.get(userDeptId)?.deptName),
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

function find({ book, member, data }: Call) {
  const department = text(data.deptId)
  const within = department && withBelow(departments, 'parentId', department)
  const wanted = text(data.queryParam).trim().toLowerCase()
  const found = members.find({ hmxAccountBookId: book.id }).filter((staff) => {
    const { realname, pinYinCode, phone, userDeptId, deptName, postName, isResign } = whole(staff)
    return (
      !(data.userStatus === 'false' && isResign) &&
      (!within || within.includes(userDeptId)) &&
      [realname, pinYinCode, phone, deptName, postName].join('\n').toLowerCase().includes(wanted)
    )
  })
  const { pageNo, pageSize } = paging(data)
  return {
    records: found.slice((pageNo - 1) * pageSize, pageNo * pageSize).map(may(member, menu, 'view') ? whole : colleague),
    total: found.length,
    pages: Math.ceil(found.length / pageSize),
  }
}

function staffMember({ book }: Call, userId: unknown) {
  const member = members.first({ hmxAccountBookId: book.id, userId: text(userId) })
  if (!member) throw new Refusal('该员工不存在或已删除')
  return member
}

function chosenStaff(call: Call, ids: unknown) {
  const chosen = list(ids).map((id) => staffMember(call, id))
  if (!chosen.length) throw new Refusal('请先选择员工')
  return chosen
}

function roleToGive({ book, member }: Call, id: unknown) {
  const role = roles.get(id)
  if (role?.hmxAccountBookId !== book.id) throw new Refusal('这个角色不存在或已删除')
  if (!mayGive(member, role)) throw new Refusal(`角色“${role.roleName}”的权限超出了您自己的权限`)
  return role
}

const texts = ['realname', 'pinYinCode', 'userDeptId', 'userPostId', 'userRoleId', 'telephone', 'avatar', 'backup']
const switches = ['isResign', 'isAllowLogin']

/** What the request enters of a staff member, changed or new. */
function entered(call: Call, before?: Member): Partial<Member> {
  const { data } = call
  const given: Partial<Member> = Object.fromEntries([
    ...texts.filter((field) => field in data).map((field) => [field, text(data[field]).trim()]),
    ...switches.filter((field) => field in data).map((field) => [field, Number(Number(data[field]) === 1)]),
  ])
  if (!given.realname) throw new Refusal('请输入姓名')
  if (given.userDeptId) inBook(departments, call, given.userDeptId)
  if (given.userPostId) inBook(positions, call, given.userPostId)
  if (given.userRoleId && given.userRoleId !== before?.userRoleId) roleToGive(call, given.userRoleId)
  return given
}

/** The holder cannot be shut out of his own book. */
function refuseForHolder(member: Member, changes: Partial<Member>): void {
  const guarded = ['userRoleId', 'isResign', 'isAllowLogin'] as const
  if (member.isLeader === 1 && guarded.some((field) => field in changes && changes[field] !== member[field]))
    throw new Refusal('账套持有人的角色和状态不能更改')
}

/** Whoever has signed up already joins with his account, and keeps his password. */
function addStaff(call: Call) {
  const { book, data } = call
  const given = entered(call)
  const phone = text(data.phone)
  if (!/^1\d{10}$/.test(phone)) throw new Refusal('请输入正确的手机号')
  const known = users.first({ phone })
  if (known && members.first({ hmxAccountBookId: book.id, userId: known.id }))
    throw new Refusal('这个手机号已经是本账套的员工')
  const password = text(data.password)
  if (!known && (password.trim().length < 6 || password.length > 16)) throw new Refusal('登录密码应为6-16位')
  const newUser = () =>
    users.add({ phone, realname: given.realname!, password: hashPassword(password), accountBookId: book.id })
  addMember(known ?? newUser(), given)
  return new Said(known ? '已加入账套，该员工用原来的密码登录' : '新增成功')
}

const roleTexts = ['roleName', 'orderCode', 'pinYinCode', 'backup'] as const

function enteredRole({ data }: Call) {
  const [roleName, orderCode, pinYinCode, backup] = roleTexts.map((field) => text(data[field]).trim())
  if (!roleName) throw new Refusal('请输入角色名称！')
  return { roleName, orderCode, pinYinCode, backup }
}

const { path } = departmentKind
const post = positionKind.path
const role = '/role/hmxAccountBookRole'
const setsRights = ['权限设置', 'edit'] as const

export default {
  [`GET ${path}/getDeptUsers`]: find,
  [`GET ${path}/getAllDeptUsers`]: ({ book }) =>
    members
      .find({ hmxAccountBookId: book.id })
      .sort((a, b) => a.isResign - b.isResign)
      .map(colleague),
  [`GET ${path}/getDeptUserByUserId`]: ({ book, member }) => ({
    ...whole(member),
    accountBookId: book.id,
    companyName: book.companyName,
  }),

  [`POST ${path}/addAccountBookUser`]: needs(menu, 'enter', addStaff),
  [`POST ${path}/editAccountBookUser`]: needs(menu, 'edit', (call) => {
    const member = staffMember(call, call.data.id)
    const changes = entered(call, member)
    refuseForHolder(member, changes)
    members.change(member.id, changes)
    return new Said('保存成功')
  }),
  [`POST ${path}/editAccountBookUserStatus`]: needs(menu, 'edit', (call) => {
    const isAllowLogin = Number(Number(call.data.isAllowLogin) === 1)
    for (const member of chosenStaff(call, call.data.hmxSysUserId)) {
      refuseForHolder(member, { isAllowLogin })
      members.change(member.id, { isAllowLogin })
    }
    return new Said(isAllowLogin ? '启用成功' : '停用成功')
  }),
  [`POST ${path}/batchEditUserDept`]: needs(menu, 'edit', (call) => {
    const userDeptId = text(call.data.deptId)
    if (userDeptId) inBook(departments, call, userDeptId)
    chosenStaff(call, call.data.userIds).forEach(({ id }) => members.change(id, { userDeptId }))
    return new Said('移动成功')
  }),
  [`POST ${path}/delAccountBookUser`]: needs(menu, 'delete', (call) => {
    for (const member of chosenStaff(call, call.data.id)) {
      if (member.isLeader === 1) throw new Refusal('不能删除账套持有人')
      leaveBook(call.book, member)
    }
    return new Said('删除成功')
  }),

  ...alsoAs(categoryRoutes(departmentKind), { [`GET ${path}/getDeptByAbId`]: `GET ${path}/list` }),

  ...alsoAs(categoryRoutes(positionKind), {
    [`POST ${post}/addPost`]: `POST ${post}/add`,
    [`POST ${post}/editPost`]: `ANY ${post}/edit`,
    [`POST ${post}/delPost`]: `ANY ${post}/delete`,
  }),
  [`GET ${post}/getByAccountBookId`]: ({ book }) => inOrder(positions.find({ hmxAccountBookId: book.id })),

  [`GET ${role}/list`]: ({ book, member }) =>
    inOrder(roles.find({ hmxAccountBookId: book.id }))
      .filter((known) => mayGive(member, known))
      .map(({ id, roleCode, roleName, orderCode, pinYinCode, backup }) => ({
        id,
        roleCode,
        roleName,
        orderCode,
        pinYinCode,
        backup,
      })),
  [`POST ${role}/add`]: needs(...setsRights, (call) => {
    roles.add({ ...enteredRole(call), roleCode: '', permissions: {} })
    return new Said('保存成功')
  }),
  [`PUT ${role}/edit`]: needs(...setsRights, (call) => {
    roles.change(roleToGive(call, call.data.id).id, enteredRole(call))
    return new Said('保存成功')
  }),
  [`POST ${role}/delete`]: needs(...setsRights, (call) => {
    const { id } = roleToGive(call, call.data.id)
    if (members.first({ userRoleId: id })) throw new Refusal('有员工正在使用这个角色，不能删除')
    roles.remove({ id })
    return new Said('删除成功')
  }),
} satisfies Routes
