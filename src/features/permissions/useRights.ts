import { getAction, postAction } from '@/common/http/interface'
import { latestOnly } from '@/common/http/latest'
import type { PermissionMap } from '@/common/utils/permissions'
import { showText } from '@/common/utils/toast'
import { cloneObj } from '@/common/utils/util'
import { withLoading } from '@/platform/dialogs'
import { usePage } from '@/platform/page'
import { storage } from '@/platform/storage'
import { computed, reactive, ref, watch } from 'vue'
import { rolePath, type NamedRole } from './roles'
import { below, changeSelected, hasSome, parentFollowSubs, tick, type Menu, type Tickable } from './tree'

type Right = Tickable & { id: string; description: string }
type Place = { hmxStorehouseId: string }

interface Tree {
  menuPermissionsVos?: Menu[] | null
  otherPerms?: Right[] | null
  roleStorehouses?: Place[] | null
}

/** The rights of one role while they are changed. `groupsOf` answers the rows of the first tab for a list of menus. */
export function useRights(groupsOf: (menus: Menu[]) => Menu[]) {
  const page = usePage()
  const role = ref<NamedRole>()
  const state = ref<'loading' | 'failed' | 'ready'>('loading')
  const menuPermissionsVos = ref<Menu[]>([])
  const treeData = ref<Menu[]>([])
  const otherAdminPower = ref<Right[]>([])
  const roleStorehouses = ref<Place[]>([])
  /** Unknown while the warehouses have not come. */
  const ckOptions = ref<Right[]>()
  const isAdmin = computed(() => role.value?.rcode === 'admin')

  async function getWarehouseData() {
    const path = '/hmxStorehouse/hmxStorehouse/queryListByPole'
    const { code, message, result } = await getAction<{ id: string; storehouseName: string }[] | null>(path)
    if (code !== 200) return showText(message)
    ckOptions.value = (result ?? []).map(({ id, storehouseName }) => ({ id, description: storehouseName }))
  }
  getWarehouseData()

  watch([ckOptions, roleStorehouses], ([rows, places]) => {
    const granted = places.map(({ hmxStorehouseId }) => String(hmxStorehouseId))
    rows?.forEach((row) => tick(row, granted.includes(String(row.id))))
  })

  const newest = latestOnly()
  async function getTreeData() {
    state.value = 'loading'
    const asking = getAction<Tree | null>(`${rolePath}/getMenusAndPermissionsByRoleId`, { roleId: role.value!.rid })
    const reply = await withLoading(newest(asking)).catch((error) => {
      state.value = 'failed'
      throw error
    })
    if (!reply) return
    state.value = reply.success ? 'ready' : 'failed'
    if (!reply.success) return showText(reply.message)
    menuPermissionsVos.value = reply.result?.menuPermissionsVos ?? []
    treeData.value = groupsOf(menuPermissionsVos.value)
    parentFollowSubs(treeData.value, menuPermissionsVos.value)
    otherAdminPower.value = (reply.result?.otherPerms ?? []).map((right) => tick(right))
    roleStorehouses.value = reply.result?.roleStorehouses ?? []
  }

  page.on('selectChange', (menus: Menu[]) => {
    menuPermissionsVos.value = cloneObj(menus)
    parentFollowSubs(treeData.value, menuPermissionsVos.value)
  })

  async function saveSets() {
    const ticked = ckOptions.value?.filter(({ selected }) => selected).map(({ id }) => ({ hmxStorehouseId: id }))
    const body = {
      menuPermissionsVos: menuPermissionsVos.value,
      otherPerms: otherAdminPower.value,
      roleStorehouses: ticked ?? roleStorehouses.value,
      roleId: role.value!.rid,
      userId: storage.get('userId'),
    }
    const { success, message, result } = await withLoading(postAction<PermissionMap>(`${rolePath}/updatePerms`, body))
    if (success) storage.set('userPermissions', result)
    showText(success ? '权限保存成功' : message)
  }

  return reactive({
    ...{ role, state, isAdmin, treeData, otherAdminPower, ckOptions, getTreeData, saveSets },

    /** The ticks of the role before must not be saved for this one. */
    choose(chosen: NamedRole) {
      role.value = chosen
      state.value = 'loading'
      newest(Promise.resolve())
    },

    holdsSome: ({ menuId }: Menu) => below(menuPermissionsVos.value, menuId).some(hasSome),

    toggle: (row: Menu | Right) => isAdmin.value || changeSelected(row, menuPermissionsVos.value),

    toSetDetail: ({ menuId, description }: Menu) =>
      page.open('/pages/power_sets/power_sets_detail', {
        list: JSON.stringify(menuPermissionsVos.value),
        pid: menuId,
        title: description,
        isAdmin: String(isAdmin.value),
      }),
  })
}

export type Rights = ReturnType<typeof useRights>
