import { firstShortcuts } from './applications'
import { addSetting, editSetting, readSetting, valueOf } from '@/common/utils/fieldSettings'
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
  let reply = await readSetting(api)
  if (reply.success && !reply.result) {
    const added = await addSetting(api, firstShortcuts)
    if (added.success) reply = await readSetting(api)
  }
  const { success, result } = reply
  if (!success) return undefined
  return { api, updateId: result?.id, defaultList: result ? (valueOf<string[]>(result) ?? []) : firstShortcuts }
}

export const saveShortcuts = ({ api, updateId, defaultList }: Shortcuts) => editSetting(api, defaultList, updateId)
