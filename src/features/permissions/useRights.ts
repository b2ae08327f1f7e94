import { getAction, postAction } from '@/common/http/interface'
import { latestOnly } from '@/common/http/latest'
import type { PermissionMap } from '@/common/utils/permissions'
import { showText } from '@/common/utils/toast'
import { cloneObj } from '@/common/utils/util'
import { withLoading } from '@/platform/dialogs'
import { usePage } from '@/platform/page'
import { storage } from '@/platform/storage'
import { guardWork } from '@/platform/unsaved'
import { computed, reactive, ref } from 'vue'
import { rolePath, type NamedRole } from './roles'
import { below, changeSelected, hasSome, parentFollowSubs, tick, type Menu, type Right } from './tree'
import { useWarehouseRights, type Place } from './warehouseRights'

interface Tree {
  menuPermissionsVos?: Menu[] | null
  otherPerms?: Right[] | null
  roleStorehouses?: Place[] | null
}

/** Answers the rows of the first tab for a list of menus. */
type GroupsOf = (menus: Menu[]) => Menu[]

/** What is ticked on the three tabs. The browser asks before it drops ticks that are not saved. */
function useTicks(groupsOf: GroupsOf) {
  const menus = ref<Menu[]>([])
  const treeData = ref<Menu[]>([])
  const otherAdminPower = ref<Right[]>([])
  const { ckOptions, roleStorehouses, tickedPlaces } = useWarehouseRights()
  const changed = ref(false)
  guardWork(() => changed.value)

  function take(tree: Tree | null) {
    menus.value = tree?.menuPermissionsVos ?? []
    treeData.value = groupsOf(menus.value)
    parentFollowSubs(treeData.value, menus.value)
    otherAdminPower.value = (tree?.otherPerms ?? []).map((right) => tick(right))
    roleStorehouses.value = tree?.roleStorehouses ?? []
    changed.value = false
  }

  usePage().on('selectChange', (answered: Menu[]) => {
    menus.value = cloneObj(answered)
    parentFollowSubs(treeData.value, menus.value)
    changed.value = true
  })

  function toggle(row: Menu | Right) {
    changeSelected(row, menus.value)
    changed.value = true
  }

  const written = (): Tree => ({
    menuPermissionsVos: menus.value,
    otherPerms: otherAdminPower.value,
    roleStorehouses: tickedPlaces(),
  })
  const holdsSome = ({ menuId }: Menu) => below(menus.value, menuId).some(hasSome)

  return reactive({ menus, treeData, otherAdminPower, ckOptions, changed, take, toggle, holdsSome, written })
}

/** The rights of one role, from their loading to their saving. */
export function useRights(groupsOf: GroupsOf) {
  const ticks = useTicks(groupsOf)
  const role = ref<NamedRole>()
  const isAdmin = computed(() => role.value?.rcode === 'admin')
  const state = ref<'loading' | 'failed' | 'ready'>('loading')
  const newest = latestOnly()

  /** The ticks of the role before must not be saved for this one. */
  function choose(chosen: NamedRole) {
    role.value = chosen
    state.value = 'loading'
    newest(Promise.resolve())
  }

  async function getTreeData() {
    state.value = 'loading'
    const asking = getAction<Tree | null>(`${rolePath}/getMenusAndPermissionsByRoleId`, { roleId: role.value!.rid })
    const reply = await withLoading(newest(asking)).catch((error) => {
      state.value = 'failed'
      throw error
    })
    if (!reply) return
    state.value = reply.success ? 'ready' : 'failed'
    if (reply.success) ticks.take(reply.result)
    else showText(reply.message)
  }

  async function saveSets() {
    const body = { ...ticks.written(), roleId: role.value!.rid, userId: storage.get('userId') }
    const { success, message, result } = await withLoading(postAction<PermissionMap>(`${rolePath}/updatePerms`, body))
    if (!success) return showText(message)
    ticks.changed = false
    storage.set('userPermissions', result)
    showText('权限保存成功')
  }

  return reactive({ role, isAdmin, state, ticks, choose, getTreeData, saveSets })
}

export type Rights = ReturnType<typeof useRights>
