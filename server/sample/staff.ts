import { addMember, members, roles } from '../access/books'
import { allPermissions, menuGroups, withEntries, type Menu, type Permissions } from '@rules/menus'
import { departments, positions } from '../access/departments'
import { users, type User } from '../access/users'
import { currentBookId } from '../core/database'

/** All permissions for some groups of menus, except the business reports, and all but deleting for single menus. */
const permissionsFor = (groups: (keyof typeof menuGroups)[], menus: Menu[] = []): Permissions =>
  withEntries(
    Object.fromEntries([
      ...groups.flatMap((group) => Object.entries(menuGroups[group])).filter(([menu]) => menu !== '经营报表'),
      ...menus.map((menu) => [menu, allPermissions[menu].filter((code) => code !== 'delete')]),
    ]),
  )

const office: Parameters<typeof permissionsFor>[0] = [
  '首页',
  '智能补货',
  '销售管理',
  '采购管理',
  '库存管理',
  '基本信息',
  '销售报表',
  '采购报表',
  '库存报表',
]
/** The permissions for each job. Every job becomes a role and a position. */
const jobs: Record<string, Permissions> = {
  业务员: permissionsFor(
    ['首页', '销售管理', '销售报表'],
    ['商品信息', '往来单位', '客户物料编码', '库存查询', '单据查询'],
  ),
  内勤: permissionsFor(office),
  仓管员: permissionsFor(
    ['库存管理', '库存报表'],
    ['今日要办', '预警信息', '快捷设置', '商品信息', '仓库信息', '物流信息', '采购入库', '销售出库'],
  ),
  出纳: permissionsFor(['财务管理', '财务报表'], ['今日要办', '快捷设置', '往来单位', '账户信息', '单据查询']),
}

const departmentTree: Record<string, string[]> = { 总经办: [], 销售部: ['门店组', '工程组'], 仓储部: [], 财务部: [] }

/** The employees. Their phone numbers follow that of the owner, in this order. */
const staff: [name: string, initials: string, job: string, department: string][] = [
  ['陈立', 'cl', '业务员', '门店组'],
  ['方敏', 'fm', '业务员', '工程组'],
  ['何静', 'hj', '内勤', '销售部'],
  ['徐大海', 'xdh', '仓管员', '仓储部'],
  ['罗秋菊', 'lqj', '出纳', '财务部'],
]

/** Creates departments, roles, positions and employees. All employees have the password of the owner. */
export function sampleStaff(owner: User & { id: string }): void {
  const ids = new Map<string, string>()
  const addDepartment = (deptName: string, parentId: string) =>
    ids.set(deptName, departments.add({ parentId, deptName }).id)
  for (const [top, below] of Object.entries(departmentTree)) {
    addDepartment(top, '0')
    below.forEach((name) => addDepartment(name, ids.get(top)!))
  }

  const holder = members.first({ userId: owner.id })!
  const manager = positions.add({ name: '总经理', orderCode: '1' })
  members.change(holder.id, { userDeptId: ids.get('总经办'), userPostId: manager.id, pinYinCode: 'lxq' })

  const jobIds = new Map(
    Object.entries(jobs).map(([name, permissions], index) => [
      name,
      {
        userRoleId: roles.add({ roleName: name, roleCode: '', permissions }).id,
        userPostId: positions.add({ name, orderCode: String(index + 2) }).id,
      },
    ]),
  )
  staff.forEach(([realname, pinYinCode, job, department], index) => {
    const phone = String(Number(owner.phone) + index + 1)
    const user = users.add({ phone, realname, password: owner.password, accountBookId: currentBookId() })
    addMember(user, { ...jobIds.get(job), pinYinCode, userDeptId: ids.get(department) })
  })
}
