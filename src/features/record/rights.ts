import type { Menu } from '@rules/menus'
import { handlePermissions } from '@/common/utils/permissions'
import { showText } from '@/common/utils/toast'

const usualRefusals = { XinZeng: '没有新增权限！', XiuGai: '没有编辑权限！', ShanChu: '没有删除权限！' }

/** Where a change is not begun but carried out. */
export const savingRefusals = { ...usualRefusals, XiuGai: '没有修改权限！' }

export type Refusals = typeof usualRefusals

export interface Guarded {
  /** The menu whose rights count. */
  menu: Menu
  refusals?: Refusals
}

/** Whether the user may change the records in this way; who may not is told so. */
export function mayChange({ menu, refusals = usualRefusals }: Guarded, right: keyof Refusals): boolean {
  const allowed = handlePermissions(menu)[right]
  if (!allowed) showText(refusals[right])
  return allowed
}
