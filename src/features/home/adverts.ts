import { advertUrl } from '@/common/http/config'
import type { Page, Reply } from '@/common/http/interface'
import { getAccountBookId } from '@/common/utils/session'
import { storage } from '@/platform/storage'
import { dayLength } from '@/platform/timing'

export interface Advert {
  /** The only account book that it is for. */
  accountBookId?: string
  showType: number | string
  picture: string
  showTime?: number
  skipType?: number | string
  skipLink?: string
  skipPicture?: string
}

/** The show types that come again only after so many days. */
const pauses: Record<string, number> = { 3: 7, 4: 30, 5: 180 }

/** Whether the advert's turn has come; if so, the turn is noted. */
export function takesTurn({ showType }: Advert): boolean {
  const now = new Date()
  const today = `${now.getFullYear()}-${now.getMonth() + 1}-${now.getDate()}`
  const pause = pauses[showType]
  if (String(showType) === '1') {
    const due = storage.get('AD_DATE') !== today
    storage.set('AD_DATE', today)
    return due
  }
  if (!pause) return true
  const key = `AD_INTERVAL_${showType}`
  const due = now.getTime() - (storage.get<number>(key) ?? 0) >= pause * dayLength
  if (due) storage.set(key, now.getTime())
  return due
}

/** Adverts come from a server of their own, which learns nothing about the session. */
export async function loadAdvert(): Promise<Advert | undefined> {
  try {
    const response = await fetch(`${advertUrl}/credentialFreeAdvertising/list?appType=2&status=0`, {
      headers: { 'Content-Type': 'application/json' },
    })
    const { success, result }: Reply<Page<Advert>> = await response.json()
    const bookId = getAccountBookId()
    return success ? result.records.find(({ accountBookId }) => !accountBookId || accountBookId === bookId) : undefined
  } catch {
    return undefined
  }
}
