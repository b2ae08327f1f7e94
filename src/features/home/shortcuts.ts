import { firstShortcuts } from './applications'
import { getAction, postAction, putAction } from '@/common/http/interface'
import { getAccountBookId } from '@/common/utils/session'
import { storage } from '@/platform/storage'

/** The shortcuts that the user keeps on the home page, by their titles, one list for each account book. */

const path = '/fieldshowsetting/hmxAccountBookFieldShowSetting'
const key = () => `${getAccountBookId()}-${storage.get('userId')}-app`

interface ShortcutRecord {
  id: string
  fieldSetting: string
}

export interface Shortcuts {
  /** Tells whose list it is, and in which book. */
  api: string
  updateId?: string
  defaultList: string[]
}

export const isOfBookInUse = (shortcuts: Shortcuts) => shortcuts.api === key()

/** Nothing when the list could not be read; a user without a list gets the first one. */
export async function loadShortcuts(): Promise<Shortcuts | undefined> {
  const api = key()
  const { success, result } = await getAction<ShortcutRecord | null>(`${path}/getByApiAndAccountBookId`, { api })
  if (!success) return undefined
  if (result) return { api, updateId: result.id, defaultList: JSON.parse(result.fieldSetting || '[]') }
  const added = await postAction<ShortcutRecord | null>(`${path}/add`, {
    api,
    fieldSetting: JSON.stringify(firstShortcuts),
  })
  return { api, updateId: added.result?.id, defaultList: firstShortcuts }
}

export const saveShortcuts = ({ api, updateId, defaultList }: Shortcuts) =>
  putAction(`${path}/edit`, { api, id: updateId, fieldSetting: JSON.stringify(defaultList) })
