import { isDeepStrictEqual } from 'node:util'
import { anyMember, needs, Refusal, Success, type Call, type Routes } from '../core/api'
import { field, onlyTyped, read } from '../core/input'
import { inOrder } from '../records/categories'
import { isOutdated, refuseOutdated, textFields, withNextRevision } from '../records/masters'
import { warehouses } from '../records/warehouses'
import { grantedBy, mayAssign, members, permissionsOf, requireMayAssign, roles, type Role } from './books'
import { noteOperation } from './operations'
import { permissionsIn, treeFields, treeOf } from './permissionTree'

/** Requests for roles and permissions. Members see and change only roles without permissions beyond their own. */

const path = '/role/hmxAccountBookRole'
const menu = '权限设置'

const roleFields = {
  ...textFields({ orderCode: '排序码', pinYinCode: '拼音码', backup: '备注' }),
  roleName: field.required(field.text('角色名称'), '请输入角色名称！'),
}

const listRoles = anyMember(({ member }) =>
  inOrder(roles.find(), 'orderCode')
    .filter((role) => mayAssign(member, role))
    .map((role) => ({ ...role, permissions: undefined, storehouseIds: undefined, draft: undefined })),
)

function requestedRole(call: Call, id: unknown) {
  const role = field.found('角色', roles)(id)
  requireMayAssign(call.member, role)
  noteOperation(call, { subject: role.roleName })
  return role
}

function tree(call: Call) {
  const role = requestedRole(call, call.data.roleId)
  const ids = role.storehouseIds ?? warehouses.ids({})
  const roleStorehouses = ids.map((hmxStorehouseId) => ({ hmxStorehouseId }))
  const allStorehouses = !role.storehouseIds
  return { ...treeOf(grantedBy(role)), roleStorehouses, allStorehouses, revision: role.revision ?? 0 }
}

const warehouse = field.record('仓库', { hmxStorehouseId: field.id('仓库', warehouses) })

/** Staff get their role by its name, so two roles with one name could not be told apart. */
function refuseTakenName(roleName?: string): void {
  if (roleName && roles.find().some((other) => other.roleName === roleName))
    throw new Refusal(`角色“${roleName}”已存在`)
}

/**
 * The warehouses ticked for a role, or undefined if it may use all of them, including later ones. A role that may not
 * does not get this right by ticks on all that there are. Requests without `allStorehouses` leave it as it is.
 */
function warehousesIn({ allStorehouses, roleStorehouses }: Call['data'], role: Role): string[] | undefined {
  if (allStorehouses === true) return undefined
  const ticked = new Set(
    field
      .list(
        '仓库',
        warehouse,
      )(roleStorehouses)
      .map(({ hmxStorehouseId }) => hmxStorehouseId),
  )
  const all = warehouses.ids({})
  const keepsAll = allStorehouses === undefined && !role.storehouseIds && all.every((id) => ticked.has(id))
  return keepsAll ? undefined : all.filter((id) => ticked.has(id))
}

function updatePerms(call: Call) {
  const { data, member } = call
  const role = requestedRole(call, data.roleId)
  const changes = {
    permissions: permissionsIn(read(treeFields, data)),
    storehouseIds: warehousesIn(data, role),
  }
  // The editor also sends the administrator role. Its permissions cannot be changed, and are ignored.
  if (role.roleCode !== 'admin') {
    requireMayAssign(member, { ...role, ...changes })
    // It is no conflict if somebody else has saved the same rights.
    if (!isDeepStrictEqual(changes, { permissions: role.permissions, storehouseIds: role.storehouseIds }))
      refuseOutdated(role, data)
    // Unchanged rights are stored as well: only then are the earlier requests refused that this one replaces.
    if (!isOutdated(role, data)) roles.change(role.id, withNextRevision(role, changes, data))
  }
  return permissionsOf(member)
}

export default {
  [`GET ${path}/list`]: listRoles,
  [`POST ${path}/getAbRoleListByAbIdAndUserId`]: listRoles,
  [`GET ${path}/getUsersByAbIdAndRoleId`]: needs(menu, 'view', (call) =>
    members
      .find({ userRoleId: requestedRole(call, call.data.roleId).id })
      .map(({ userId, realname, phone }) => ({ id: userId, realname, username: phone })),
  ),
  [`GET ${path}/getMenusAndPermissionsByRoleId`]: needs(menu, 'view', tree),
  // Nothing to clear: permissions are not cached, but read for every request.
  [`GET ${path}/clearAccountBookAllPerms`]: anyMember(() => undefined),
  [`POST ${path}/updatePerms`]: needs(menu, 'edit', updatePerms),

  [`POST ${path}/add`]: needs(menu, 'edit', (call) => {
    const { storehouseIds } = roles.get(call.member.userRoleId)!
    const fields = read(roleFields, call.data)
    refuseTakenName(fields.roleName)
    const { roleName } = roles.add({ ...fields, roleCode: '', permissions: {}, storehouseIds })
    noteOperation(call, { type: '新增', subject: roleName })
    return new Success('保存成功')
  }),
  [`PUT ${path}/edit`]: needs(menu, 'edit', (call) => {
    const role = requestedRole(call, call.data.id)
    const changes = onlyTyped(read(roleFields, call.data), field.typed(call.data.typedFields))
    if (changes.roleName !== role.roleName) refuseTakenName(changes.roleName)
    roles.change(role.id, changes)
    return new Success('保存成功')
  }),
  [`POST ${path}/delete`]: needs(menu, 'edit', (call) => {
    const { id } = requestedRole(call, call.data.id)
    if (members.first({ userRoleId: id })) throw new Refusal('有员工正在使用这个角色，不能删除')
    roles.remove({ id })
    noteOperation(call, { type: '删除' })
    return new Success('删除成功')
  }),
} satisfies Routes
