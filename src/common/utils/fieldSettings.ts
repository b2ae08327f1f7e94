import { randomKey } from '@/platform/randomKey'
import { getAction, postAction, putAction, type Reply } from '@/common/http/interface'

/** Reads and stores the settings of pages for the account book, as one JSON text for each key. */

const path = '/fieldshowsetting/hmxAccountBookFieldShowSetting'

interface Setting {
  id: string
  fieldSetting: string
  revision?: number
}

const tab = randomKey()
/** The key by which the server knows a setting on this tab. */
const draftOf = (api = '') => `${tab} ${api}`

/**
 * Reads a setting. The id that the page gets names the version, too, as "7@3". By this the server knows whether somebody
 * else has changed the setting since this page has read it, even if another page has read it again.
 */
export async function readSetting(api: string): Promise<Reply<Setting | null>> {
  const reply = await getAction<Setting | null>(`${path}/getByApiAndAccountBookId`, { api })
  const { result } = reply
  return { ...reply, result: result && { ...result, id: `${result.id}@${result.revision ?? 0}` } }
}

/** The value of a setting. Undefined if it is empty or not valid JSON. */
export function settingValue<T>(setting: Setting | null | undefined): T | undefined {
  try {
    return JSON.parse(setting?.fieldSetting || 'null') ?? undefined
  } catch {
    return undefined
  }
}

/**
 * Stores a new setting. The result is its id, which some servers do not return, so it is read then. Without the id, the
 * next change would add another setting.
 */
export async function addSetting(api: string, value: unknown): Promise<Reply<string | undefined>> {
  const reply = await postAction(`${path}/add`, {
    api,
    fieldSetting: JSON.stringify(value),
    revision: 0,
    draft: draftOf(api),
  })
  const stored = reply.code === 200 ? await readSetting(api).catch(() => undefined) : undefined
  return { ...reply, result: stored?.result?.id }
}

/**
 * Changes the setting with the id that `readSetting` has given. The server refuses if somebody else has changed it since
 * it was read, or if it was never read: on a slow line, a page shows its defaults first, and they must not replace what is
 * stored.
 */
export function editSetting(api: string | undefined, value: unknown, versionRead = '') {
  const [id, revision] = versionRead.split('@')
  return putAction(`${path}/edit`, {
    api,
    id: id || undefined,
    fieldSetting: JSON.stringify(value),
    revision: Number(revision) || 0,
    draft: id ? draftOf(api) : undefined,
  })
}
