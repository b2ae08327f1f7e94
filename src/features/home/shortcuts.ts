import { firstShortcuts } from './applications'
import { addSetting, editSetting, readSetting } from '@/common/utils/fieldSettings'
import { getAccountBookId } from '@/common/utils/session'
import { storage } from '@/platform/storage'

/** The shortcuts that the user keeps on the home page, by their titles, one list for each account book. */

const key = () => `${getAccountBookId()}-${storage.get('userId')}-app`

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
  const { success, result } = await readSetting(api)
  if (!success) return undefined
  if (result) return { api, updateId: result.id, defaultList: JSON.parse(result.fieldSetting || '[]') }
  const added = await addSetting(api, firstShortcuts)
  return { api, updateId: added.success ? added.result : undefined, defaultList: firstShortcuts }
}

export const saveShortcuts = ({ api, updateId, defaultList }: Shortcuts) => editSetting(api, defaultList, updateId)
