import { firstShortcuts } from './applications'
import { getAction, postAction, putAction } from '@/common/http/interface'
import { getAccountBookId } from '@/common/utils/session'
import { storage } from '@/platform/storage'

/** The shortcuts that the user keeps on the home page, by their titles, one list for each account book. */

const path = '/fieldshowsetting/hmxAccountBookFieldShowSetting'
const api = () => `${getAccountBookId()}-${storage.get('userId')}-app`

interface ShortcutRecord {
  id: string
  fieldSetting: string
}

/** Nothing when the list could not be read; a user without a list gets the first one. */
export async function loadShortcuts(): Promise<string[] | undefined> {
  const reply = await getAction<ShortcutRecord | null>(`${path}/getByApiAndAccountBookId`, { api: api() })
  if (!reply.success) return undefined
  if (reply.result) return JSON.parse(reply.result.fieldSetting || '[]')
  await postAction(`${path}/add`, { api: api(), fieldSetting: JSON.stringify(firstShortcuts) })
  return firstShortcuts
}

export const saveShortcuts = (titles: string[]) =>
  putAction(`${path}/edit`, { api: api(), fieldSetting: JSON.stringify(titles) })
