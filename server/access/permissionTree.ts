import { field, type Read } from '../core/input'
import {
  allPermissions,
  entryNames,
  menuGroups,
  operationNames,
  otherRights,
  withEntries,
  type Permissions,
} from '@rules/menus'

/** Converts permissions to and from the tree of the role editor: groups, menus, and permissions without a menu. */

const entryOf: Record<string, string> = entryNames

export function treeOf(granted: Permissions) {
  // Some menus have two names, and old roles may contain only one of them.
  const isGranted = (menu: string, code: string) =>
    Boolean(granted[menu]?.includes(code) || (code === 'view' && granted[entryOf[menu]]?.includes(code)))
  const menuPermissionsVos = Object.entries(menuGroups).flatMap(([group, menus]) => {
    const parentId = `group:${group}`
    const menuNodes = Object.entries(menus).map(([menu, codes]) => ({
      menuId: menu,
      parentId,
      description: menu,
      selected: codes.every((code) => isGranted(menu, code)),
      permissions: codes.map((permCode) => ({
        id: `${menu}:${permCode}`,
        permCode,
        description: operationNames[permCode],
        selected: isGranted(menu, permCode),
      })),
    }))
    const selected = menuNodes.every((menu) => menu.selected)
    return [{ menuId: parentId, parentId: '0', description: group, selected, permissions: [] }, ...menuNodes]
  })
  const otherPerms = otherRights.map((id) => ({ id, description: id, selected: isGranted(id, 'view') }))
  return { menuPermissionsVos, otherPerms }
}

const entry = field.record('权限', { permCode: field.text('权限'), selected: field.flag('权限') })
const menu = field.record('菜单', { menuId: field.text('菜单'), permissions: field.list('权限', entry) })

export const treeFields = {
  menuPermissionsVos: field.required(field.list('菜单', menu), '权限尚未加载，不能保存'),
  otherPerms: field.list(
    '其它权限',
    field.record('其它权限', { id: field.text('权限'), selected: field.flag('权限') }),
  ),
}

/** Reads the permissions from the tree. A menu counts only if its first operation, usually `view`, is ticked. */
export function permissionsIn({ menuPermissionsVos, otherPerms }: Read<typeof treeFields>): Permissions {
  const ticked = new Map([
    ...menuPermissionsVos.map(
      ({ menuId, permissions }) =>
        [menuId, permissions.filter(({ selected }) => selected).map(({ permCode }) => permCode)] as const,
    ),
    ...otherPerms.map(({ id, selected }) => [id, selected ? ['view'] : []] as const),
  ] as [string, string[]][])
  const granted = Object.entries(allPermissions)
    .map(([menu, codes]) => [menu, codes.filter((code) => ticked.get(menu)?.includes(code))] as const)
    .filter(([menu, codes]) => codes.includes(allPermissions[menu][0]))
  return withEntries(Object.fromEntries(granted))
}
