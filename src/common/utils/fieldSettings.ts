import { getAction, postAction, putAction, type Reply } from '@/common/http/interface'

/** Reads and stores the settings of pages for the account book, as one JSON text for each key. */

const path = '/fieldshowsetting/hmxAccountBookFieldShowSetting'

interface Setting {
  id: string
  fieldSetting: string
}

export const readSetting = (api: string) => getAction<Setting | null>(`${path}/getByApiAndAccountBookId`, { api })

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
  const reply = await postAction(`${path}/add`, { api, fieldSetting: JSON.stringify(value) })
  const stored = reply.code === 200 ? await readSetting(api).catch(() => undefined) : undefined
  return { ...reply, result: stored?.result?.id }
}

/** Changes the setting with the given id. */
export const editSetting = (api: string | undefined, value: unknown, id?: string) =>
  putAction(`${path}/edit`, { api, id, fieldSetting: JSON.stringify(value) })
