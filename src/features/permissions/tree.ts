/**
 * The rights of a role. Menus are in groups, and a menu has operations, such as 查看. A tick on one of them also changes
 * the ticks above and below it.
 */

type Id = string | number

/** Whether a right is ticked. The server expects it twice: as a boolean, and in `checked` as text. */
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

/** A right without operations, or a warehouse. */
export interface Right extends Tickable {
  id: string
  description: string
}

/** Sets the tick of a row. Without `selected`, only `checked` is brought into line. */
export const tick = <Row extends Tickable>(row: Row, selected = row.selected): Row =>
  Object.assign(row, { selected: Boolean(selected), checked: String(Boolean(selected)) })

/** The menus of a group. */
export const menusBelow = (menus: Menu[], menuId?: Id) =>
  menus.filter(({ parentId }) => String(parentId) === String(menuId))
/** The groups. */
export const topMenus = (menus: Menu[]) => menusBelow(menus, '0')

const hasAll = ({ permissions }: Menu) => (permissions ?? []).every(({ selected }) => selected)

export const hasSome = ({ permissions }: Menu) => Boolean(permissions?.some(({ selected }) => selected))

/** Ticks a menu if all its operations are ticked, and a group if all its menus are. */
export function parentFollowSubs(groups: Menu[], menus: Menu[]): void {
  for (const group of groups) {
    const subs = menusBelow(menus, group.menuId).map((menu) => tick(menu, hasAll(menu)))
    tick(
      group,
      subs.every(({ selected }) => selected),
    )
  }
}

/** Ticks a menu and its operations, or removes these ticks. */
export function tickMenu(menu: Menu, selected: boolean): void {
  for (const row of [menu, ...(menu.permissions ?? [])]) tick(row, selected)
}

const navigation = '导航设置'

/** Toggles a group with all its menus, and the navigation menu (导航设置) of the same name. A right just toggles. */
export function changeSelected(row: Tickable & Partial<Pick<Menu, 'menuId' | 'description'>>, menus: Menu[]): void {
  const selected = !row.selected
  tick(row, selected)
  const navMenuId = menus.filter(({ description }) => description === navigation).at(-1)?.menuId
  const namesakes = menusBelow(menus, navMenuId).filter(({ description }) => description === row.description)
  for (const menu of [...menusBelow(menus, row.menuId), ...namesakes]) tickMenu(menu, selected)
}

/**
 * Toggles an operation. All others need the right to view: a tick on one also ticks that, and without it none remains.
 */
export function changeOperation(menu: Menu, operation: Operation): void {
  const { selected } = tick(operation, !operation.selected)
  if (!selected && operation.permCode === 'view') return tickMenu(menu, false)
  if (selected) menu.permissions!.filter(({ permCode }) => permCode === 'view').forEach((view) => tick(view, true))
  tick(menu, hasAll(menu))
}
