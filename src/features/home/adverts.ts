import { advertUrl } from '@/common/http/config'
import type { Page, Reply } from '@/common/http/interface'
import { getAccountBookId } from '@/common/utils/session'
import { storage } from '@/platform/storage'
import { dayLength } from '@/platform/timing'

export interface Advert {
  /** Set if the advert is meant for a single account book. */
  accountBookId?: string
  showType: number | string
  picture: string
  showTime?: number
  skipType?: number | string
  skipLink?: string
  skipPicture?: string
}

/** Show types that pause for this many days after each display. Type 1 is shown once a day, all others every time. */
const pauseDays: Record<string, number> = { 3: 7, 4: 30, 5: 180 }

/** Whether to show the advert now. If so, also stores the time, from which its pause counts. */
export function isDue({ showType }: Advert): boolean {
  const now = new Date()
  const today = `${now.getFullYear()}-${now.getMonth() + 1}-${now.getDate()}`
  const pause = pauseDays[showType]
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

/** Adverts may come from a separate server, so the request contains no session data. */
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
