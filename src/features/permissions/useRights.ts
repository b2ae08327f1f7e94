import { getAction, postAction } from '@/common/http/interface'
import { latestOnly } from '@/common/http/latest'
import type { PermissionMap } from '@/common/utils/permissions'
import { showText } from '@/common/utils/toast'
import { cloneObj } from '@/common/utils/util'
import { withLoading, whileReading } from '@/platform/dialogs'
import { usePage } from '@/platform/page'
import { storage } from '@/platform/storage'
import { guardUnsavedInput } from '@/platform/unsaved'
import { computed, reactive, ref } from 'vue'
import { rolePath, type NamedRole } from './roles'
import { menusBelow, changeSelected, hasSome, parentFollowSubs, tick, type Menu, type Right } from './tree'
import { useWarehouseRights, type GrantedWarehouse } from './warehouseRights'

/** The rights of a role, as the server sends and receives them. */
interface Tree {
  menuPermissionsVos?: Menu[] | null
  otherPerms?: Right[] | null
  roleStorehouses?: GrantedWarehouse[] | null
  /** Whether the role may use all warehouses, including later ones. */
  allStorehouses?: boolean
  /** Tells the server whether somebody else has changed the rights since they were read. */
  revision?: number
}

/** Returns the groups of a list of menus, which are the rows of the first tab. */
type GroupsOf = (menus: Menu[]) => Menu[]

/** The ticks on the three tabs. The browser warns before unsaved ones are lost. */
function useTicks(groupsOf: GroupsOf) {
  const menus = ref<Menu[]>([])
  const treeData = ref<Menu[]>([])
  const otherAdminPower = ref<Right[]>([])
  const { ckOptions, roleStorehouses, allStorehouses, includesLater, ...warehouses } = useWarehouseRights()
  const revision = ref<number>()
  const changed = ref(false)
  guardUnsavedInput(() => changed.value)

  function show(tree: Tree | null) {
    menus.value = tree?.menuPermissionsVos ?? []
    treeData.value = groupsOf(menus.value)
    parentFollowSubs(treeData.value, menus.value)
    otherAdminPower.value = (tree?.otherPerms ?? []).map((right) => tick(right))
    roleStorehouses.value = tree?.roleStorehouses ?? []
    allStorehouses.value = tree?.allStorehouses ?? false
    revision.value = tree?.revision
    changed.value = false
  }

  usePage().on('selectChange', (changedMenus: Menu[]) => {
    menus.value = cloneObj(changedMenus)
    parentFollowSubs(treeData.value, menus.value)
    changed.value = true
  })

  function toggle(row: Menu | Right) {
    changeSelected(row, menus.value)
    changed.value = true
  }

  function toggleLaterWarehouses() {
    warehouses.toggleLater()
    changed.value = true
  }

  const currentTree = (): Tree => ({
    menuPermissionsVos: menus.value,
    otherPerms: otherAdminPower.value,
    ...warehouses.tickedWarehouses(),
    revision: revision.value,
  })
  const isPartlyTicked = ({ menuId }: Menu) => menusBelow(menus.value, menuId).some(hasSome)

  return reactive({
    menus,
    treeData,
    otherAdminPower,
    ckOptions,
    includesLater,
    changed,
    show,
    toggle,
    toggleLaterWarehouses,
    isPartlyTicked,
    currentTree,
  })
}

/** Loads and saves the rights of a role. */
export function useRights(groupsOf: GroupsOf) {
  const ticks = useTicks(groupsOf)
  const role = ref<NamedRole>()
  const isAdmin = computed(() => role.value?.rcode === 'admin')
  const state = ref<'loading' | 'failed' | 'ready'>('loading')
  const newest = latestOnly()

  /** Changes the role. Its rights are loaded later; until then, those of the previous role cannot be saved for it. */
  function choose(chosen: NamedRole) {
    role.value = chosen
    state.value = 'loading'
    // Ignores a reply for the previous role.
    newest(Promise.resolve())
  }

  async function getTreeData() {
    state.value = 'loading'
    const request = getAction<Tree | null>(`${rolePath}/getMenusAndPermissionsByRoleId`, { roleId: role.value!.rid })
    const reply = await whileReading(newest(request)).catch((error) => {
      state.value = 'failed'
      throw error
    })
    if (!reply) return
    state.value = reply.success ? 'ready' : 'failed'
    if (reply.success) ticks.show(reply.result)
    else showText(reply.message)
  }

  async function saveSets() {
    const body = { ...ticks.currentTree(), roleId: role.value!.rid, userId: storage.get('userId') }
    const { success, message, result } = await withLoading(postAction<PermissionMap>(`${rolePath}/updatePerms`, body))
    if (!success) return showText(message)
    ticks.changed = false
    storage.set('userPermissions', result)
    showText('权限保存成功')
    await getTreeData()
  }

  return reactive({ role, isAdmin, state, ticks, choose, getTreeData, saveSets })
}

export type Rights = ReturnType<typeof useRights>
