import { addMember, members, roles } from '../access/books'
import { allPermissions, menuGroups, withEntries, type Menu, type Permissions } from '@rules/menus'
import { departments, positions } from '../access/staff'
import { users, type User } from '../access/users'
import { currentBookId } from '../core/database'

/** Whole groups of menus but for the figures of the owner, and single menus in which nothing can be deleted. */
const rights = (groups: (keyof typeof menuGroups)[], menus: Menu[] = []): Permissions =>
  withEntries(
    Object.fromEntries([
      ...groups.flatMap((group) => Object.entries(menuGroups[group])).filter(([menu]) => menu !== '经营报表'),
      ...menus.map((menu) => [menu, allPermissions[menu].filter((code) => code !== 'delete')]),
    ]),
  )

const office: Parameters<typeof rights>[0] = [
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
const duties: Record<string, Permissions> = {
  业务员: rights(['首页', '销售管理', '销售报表'], ['商品信息', '往来单位', '客户物料编码', '库存查询', '单据查询']),
  内勤: rights(office),
  仓管员: rights(
    ['库存管理', '库存报表'],
    ['今日要办', '预警信息', '快捷设置', '商品信息', '仓库信息', '物流信息', '采购入库', '销售出库'],
  ),
  出纳: rights(['财务管理', '财务报表'], ['今日要办', '快捷设置', '往来单位', '账户信息', '单据查询']),
}

const tree: Record<string, string[]> = { 总经办: [], 销售部: ['门店组', '工程组'], 仓储部: [], 财务部: [] }

/** Whoever works beside the owner, in the order of the phone numbers that follow the owner's. */
const staff: [name: string, initials: string, duty: string, department: string][] = [
  ['陈立', 'cl', '业务员', '门店组'],
  ['方敏', 'fm', '业务员', '工程组'],
  ['何静', 'hj', '内勤', '销售部'],
  ['徐大海', 'xdh', '仓管员', '仓储部'],
  ['罗秋菊', 'lqj', '出纳', '财务部'],
]

/** They all sign in with the owner's password. */
export function sampleStaff(owner: User & { id: string }): void {
  const ids = new Map<string, string>()
  const addDepartment = (deptName: string, parentId: string) =>
    ids.set(deptName, departments.add({ parentId, deptName }).id)
  for (const [top, below] of Object.entries(tree)) {
    addDepartment(top, '0')
    below.forEach((name) => addDepartment(name, ids.get(top)!))
  }

  const holder = members.first({ userId: owner.id })!
  const manager = positions.add({ name: '总经理', orderCode: '1' })
  members.change(holder.id, { userDeptId: ids.get('总经办'), userPostId: manager.id, pinYinCode: 'lxq' })

  const places = new Map(
    Object.entries(duties).map(([name, permissions], index) => [
      name,
      {
        userRoleId: roles.add({ roleName: name, roleCode: '', permissions }).id,
        userPostId: positions.add({ name, orderCode: String(index + 2) }).id,
      },
    ]),
  )
  staff.forEach(([realname, pinYinCode, duty, department], index) => {
    const phone = String(Number(owner.phone) + index + 1)
    const user = users.add({ phone, realname, password: owner.password, accountBookId: currentBookId() })
    addMember(user, { ...places.get(duty), pinYinCode, userDeptId: ids.get(department) })
  })
}
