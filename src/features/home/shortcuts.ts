import { defaultShortcuts } from './applications'
import { addSetting, editSetting, readSetting, settingValue } from '@/common/utils/fieldSettings'
import { getAccountBookId } from '@/common/utils/session'
import { storage } from '@/platform/storage'

/** The titles of the applications on the user's home page. Each account book has its own list. */

const key = () => `${getAccountBookId()}-${storage.get('userId')}-app`

export interface Shortcuts {
  /** The key of the list on the server, made of the account book and the user. */
  api: string
  updateId?: string
  defaultList: string[]
}

export const isOfBookInUse = (shortcuts: Shortcuts) => shortcuts.api === key()

/** Returns undefined if loading fails. A user without a list gets the default one. */
export async function loadShortcuts(): Promise<Shortcuts | undefined> {
  const api = key()
  let reply = await readSetting(api)
  if (reply.success && !reply.result) {
    const added = await addSetting(api, defaultShortcuts)
    if (added.success) reply = await readSetting(api)
  }
  const { success, result } = reply
  if (!success) return undefined
  return { api, updateId: result?.id, defaultList: result ? (settingValue<string[]>(result) ?? []) : defaultShortcuts }
}

export const saveShortcuts = ({ api, updateId, defaultList }: Shortcuts) => editSetting(api, defaultList, updateId)
