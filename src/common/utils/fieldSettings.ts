import { randomKey } from '@/platform/randomKey'
import { getAction, postAction, putAction, type Reply } from '@/common/http/interface'

/** Reads and stores the settings of pages for the account book, as one JSON text for each key. */

const path = '/fieldshowsetting/hmxAccountBookFieldShowSetting'

interface Setting {
  id: string
  fieldSetting: string
  revision?: number
}

/** The version of each setting that this tab has read last, and the key by which the server knows the tab. */
const revisions = new Map<string, number>()
const draft = randomKey()

export async function readSetting(api: string): Promise<Reply<Setting | null>> {
  const reply = await getAction<Setting | null>(`${path}/getByApiAndAccountBookId`, { api })
  if (reply.result) revisions.set(reply.result.id, reply.result.revision ?? 0)
  return reply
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
  const reply = await postAction(`${path}/add`, { api, fieldSetting: JSON.stringify(value), revision: 0, draft })
  const stored = reply.code === 200 ? await readSetting(api).catch(() => undefined) : undefined
  return { ...reply, result: stored?.result?.id }
}

/**
 * Changes the setting with the given id. The server refuses if somebody else has changed it since it was read, or if it
 * was never read: on a slow line, a page shows its defaults first, and they must not replace what is stored.
 */
export const editSetting = (api: string | undefined, value: unknown, id = '') =>
  putAction(`${path}/edit`, {
    api,
    id: id || undefined,
    fieldSetting: JSON.stringify(value),
    revision: revisions.get(id) ?? 0,
    draft: id ? draft : undefined,
  })
