import type { Menu } from '@rules/menus'
import { handlePermissions } from '@/common/utils/permissions'
import { showText } from '@/common/utils/toast'

const defaultRefusals = { XinZeng: '没有新增权限！', XiuGai: '没有编辑权限！', ShanChu: '没有删除权限！' }

/** The messages when the user saves a record. They differ from those when he opens the editor. */
export const savingRefusals = { ...defaultRefusals, XiuGai: '没有修改权限！' }

export type Refusals = typeof defaultRefusals

/** The permissions that changes to records need. */
export interface Guarded {
  /** The permission menu whose rights apply. */
  menu: Menu
  /** The messages for users without the right, if they are not the default ones. */
  refusals?: Refusals
}

/** Whether the user may add, edit or delete these records. If not, shows a message. */
export function mayChange({ menu, refusals = defaultRefusals }: Guarded, right: keyof Refusals): boolean {
  const allowed = handlePermissions(menu)[right]
  if (!allowed) showText(refusals[right])
  return allowed
}
