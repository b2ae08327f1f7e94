/** The rights of a role: groups of menus, their operations, and how a tick on one of them spreads. */

type Id = string | number

/** The server gets the tick twice, the second time as text. */
interface Tickable {
  selected?: boolean
  checked?: string
}

export interface Operation extends Tickable {
  id: Id
  permCode: string
  description: string
  parentId?: Id
}

export interface Menu extends Tickable {
  menuId: Id
  parentId: Id
  description: string
  permissions?: Operation[] | null
  unfold?: boolean
}

/** A right that stands alone, or a warehouse. */
export interface Right extends Tickable {
  id: string
  description: string
}

export const tick = <Row extends Tickable>(row: Row, selected = row.selected): Row =>
  Object.assign(row, { selected: Boolean(selected), checked: String(Boolean(selected)) })

export const below = (menus: Menu[], menuId?: Id) => menus.filter(({ parentId }) => String(parentId) === String(menuId))
export const topMenus = (menus: Menu[]) => below(menus, '0')

const hasAll = ({ permissions }: Menu) => (permissions ?? []).every(({ selected }) => selected)

export const hasSome = ({ permissions }: Menu) => Boolean(permissions?.some(({ selected }) => selected))

/** A menu is held when all of its operations are, and a group when all of its menus are. */
export function parentFollowSubs(groups: Menu[], menus: Menu[]): void {
  for (const group of groups) {
    const subs = below(menus, group.menuId).map((menu) => tick(menu, hasAll(menu)))
    tick(
      group,
      subs.every(({ selected }) => selected),
    )
  }
}

export function tickMenu(menu: Menu, selected: boolean): void {
  for (const row of [menu, ...(menu.permissions ?? [])]) tick(row, selected)
}

const navigation = '导航设置'

/** A group takes its menus along, and its namesake in the settings of the navigation. */
export function changeSelected(row: Tickable & Partial<Pick<Menu, 'menuId' | 'description'>>, menus: Menu[]): void {
  const selected = !row.selected
  tick(row, selected)
  const navMenuId = menus.filter(({ description }) => description === navigation).at(-1)?.menuId
  const namesakes = below(menus, navMenuId).filter(({ description }) => description === row.description)
  for (const menu of [...below(menus, row.menuId), ...namesakes]) tickMenu(menu, selected)
}

/** Nothing can be done in a menu that may not be seen. */
export function changeOperation(menu: Menu, operation: Operation): void {
  const { selected } = tick(operation, !operation.selected)
  if (!selected && operation.permCode === 'view') return tickMenu(menu, false)
  if (selected) menu.permissions!.filter(({ permCode }) => permCode === 'view').forEach((view) => tick(view, true))
  tick(menu, hasAll(menu))
}
