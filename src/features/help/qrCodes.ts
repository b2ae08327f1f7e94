import { getAction } from '@/common/http/interface'

/** The QR codes on the feedback and contact pages. If one cannot be loaded, a placeholder remains, without message. */

export interface QrCode {
  advertisingPositionId: string
  picture?: string
}

export const placeholderCode = '/static/wode/hmx-icon.png'

export async function loadCodes<T>(action: string, query?: Record<string, unknown>): Promise<T | undefined> {
  const path = `/hmxAdvertisementManage/hmxAdvertisementManage/${action}`
  const reply = await getAction<T>(path, query).catch(() => undefined)
  return reply?.success ? reply.result : undefined
}
