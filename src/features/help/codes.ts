import { getAction } from '@/common/http/interface'

/** The QR codes of the maker. A code that cannot be had leaves the placeholder, without a word. */

export interface PlacedCode {
  advertisingPositionId: string
  picture?: string
}

export const placeholderCode = '/static/wode/hmx-icon.png'

export async function askForCodes<T>(action: string, query?: Record<string, unknown>): Promise<T | undefined> {
  const path = `/hmxAdvertisementManage/hmxAdvertisementManage/${action}`
  const reply = await getAction<T>(path, query).catch(() => undefined)
  return reply?.success ? reply.result : undefined
}
